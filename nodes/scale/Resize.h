#pragma once

#include "nodes/scale/ResizeNodeBase.h"

namespace Kova
{

/// Resizes to a given size, or by a fraction, with a choice of methods. Proxies are made with it.
class Resize : public ResizeNodeBase
{
public:
    static const ParameterTable<Resize>& parameters();

    explicit Resize(bool hasFixedOutputSize) : ResizeNodeBase(hasFixedOutputSize, 1140, 798) {}

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    Tobrik::AOI area(const ImageShape& /*input*/) const override { return m_area; }
    ImageShape outputShape(const ImageShape& input) const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;
    bool needsThreads() const override { return false; }

private:
    static constexpr int border = 12; ///< around the picture, for a filter that follows

    bool setFor83DownSampling(const boost::any& value);
    void logViews(const ErrorObject& node, const Image& input, const Image& output) const;
    ImageShape wantedSize(const ImageShape& input, const ImageShape& remainder);
    /// A side of the output for that side of the picture.
    std::int64_t padded(std::int64_t length) const;
    void resizePlane(Tobrik::matrix<std::uint16_t>& destination, const Tobrik::matrix<std::uint16_t>& source) const;

    bool m_for83DownSampling = false;

    bool m_hasArea = false; ///< the parameters choose a part of the input
    Tobrik::AOI m_area;
    ImageShape m_picture; ///< size of the picture in the output
};

/// Bilinear interpolation in fixed point; the centres of both images lie on each other, but for the offsets, which move
/// the picture down and to the right by source pixels. What lies beyond the outermost source pixels is black.
ErrorValue resampleBilinearFixedPoint(Tobrik::matrix<std::uint16_t>& destination,
                                      const Tobrik::matrix<std::uint16_t>& source, double scaleY, double scaleX,
                                      double offsetY, double offsetX);

}
