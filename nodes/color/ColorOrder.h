#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// What one plane of the output is made from.
struct SourceChannel
{
    enum class Type
    {
        Plane,
        Constant
    };

    Type type;
    int value; ///< the index of the input's plane, or the constant
};

/// One entry for each of r, g, b, a (planes), 0, m (black, white), [n] (plane n) and (n) (constant n). Throws for
/// anything else, and for exactly two entries.
std::vector<SourceChannel> parseColorOrder(std::string_view order);

/// Puts a new image together from planes of the input and from constants. An empty order hands the input on.
class ColorOrder : public ImageOperation
{
public:
    static const ParameterTable<ColorOrder>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    ImageShape outputShape(const ImageShape& input) const override;
    bool isIdentity() const override { return m_sources.empty(); }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    int computedPlanes() const override { return allPlanes; }

protected:
    std::vector<SourceChannel> m_sources;

private:
    bool setOrder(const std::string& text);

    std::string m_order;
};

/// Makes at most four planes. Constants above white give white, and an empty order a copy.
class ColorOrderGpu : public ColorOrder
{
public:
    void prepare(Frame& frame, const ImageShape& input) override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;
};

}
