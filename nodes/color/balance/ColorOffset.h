#pragma once

#include "graph/node/ParameterTable.h"
#include "nodes/shared/OffsetOperation.h"

namespace Kova
{

/// Declares one offset for all colours, but also takes one for each.
class ColorOffset : public OffsetOperation
{
public:
    static const ParameterTable<ColorOffset>& parameters();

    void compute(const Image& input, Image& output, Frame& frame) const override;
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    template <std::size_t plane>
    int& offsetOf()
    {
        return m_offsets[plane];
    }
    bool setAll(const boost::any& value);
};

/// The same node, which declares an offset for each colour.
class ColorOffsetRgb : public ColorOffset
{
public:
    static const ParameterTable<ColorOffsetRgb>& parameters();
};

}
