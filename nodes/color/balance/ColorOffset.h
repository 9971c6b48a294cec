#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Adds a whole number to red, green and blue. It declares one offset for all, but also takes one for each.
class ColorOffset : public ImageOperation
{
public:
    static const ParameterTable<ColorOffset>& parameters();

    bool isIdentity() const override { return m_offsets == std::array<int, 3>{}; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    template <std::size_t plane>
    int& offsetOf()
    {
        return m_offsets[plane];
    }
    bool setAll(const boost::any& value);

    std::array<int, 3> m_offsets{};
};

/// The same node, which declares an offset for each colour.
class ColorOffsetRgb : public ColorOffset
{
public:
    static const ParameterTable<ColorOffsetRgb>& parameters();
};

}
