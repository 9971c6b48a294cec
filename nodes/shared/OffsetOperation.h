#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"

namespace Kova
{

/// Adds a whole number to each of red, green and blue, as far as the image has them.
class OffsetOperation : public ImageOperation
{
public:
    bool isIdentity() const override { return m_offsets == std::array<int, 3>{}; }
    void row(ConstRows in, Rows out, int width, int y) const override;

protected:
    /// Also writes the type's debug line, whose format takes rows, columns and the three offsets.
    GpuPasses offsetPasses(const Frame& frame, const char* format, const ImageShape& input) const;

    std::array<int, 3> m_offsets{};
};

}
