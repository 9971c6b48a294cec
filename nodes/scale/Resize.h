#pragma once

#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Resizes to a given size, or by a fraction, with a choice of methods. Proxies are made with it.
class Resize : public ImageOperation
{
public:
    static const ParameterTable<Resize>& parameters();

    explicit Resize(bool hasFixedOutputSize) : m_hasFixedOutputSize(hasFixedOutputSize) {}

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& frame, const ImageShape& input) override;
    Tobrik::AOI area(const ImageShape& /*input*/) const override { return m_area; }
    ImageShape outputShape(const ImageShape& input) const override;
    void compute(const Image& input, Image& output, Frame& frame) const override;

private:
    enum Method
    {
        Bilinear,
        NearestNeighbour,
        Bicubic, ///< the others up to the last are those of GenericResampler
        LastMethod = 10
    };
    static constexpr int border = 12; ///< around the picture, for a filter that follows

    void logMethodChange(const ErrorObject& node) const;
    void logViews(const ErrorObject& node, const Image& input, const Image& output) const;
    ImageShape scaledSize(int cols, int rows) const;
    ImageShape wantedSize(const ImageShape& input, int cols, int rows);
    void resizePlane(Tobrik::matrix<std::uint16_t>& destination, const Tobrik::matrix<std::uint16_t>& source) const;

    const bool m_hasFixedOutputSize;
    // One of these two may be 0 and follows from the other; both: the size of the input area.
    int m_outputWidth = 1140;
    int m_outputHeight = 798;
    int m_scaleNumerator = 0;
    int m_scaleDenominator = 1;
    int m_inputOffsetX = 0;
    int m_inputOffsetY = 0;
    int m_xCut = 0; ///< columns left out in all; 0 where the offset is left out on both sides
    int m_yCut = 0;
    int m_inputWidth = 0;
    int m_inputHeight = 0;
    bool m_scaleAnamorph = false;
    double m_anamorphFactor = 1.0;
    bool m_for83DownSampling = false;
    int m_method = Bilinear;
    mutable int m_loggedMethod = Bilinear;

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
