#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Cuts a rectangle out of the picture. On the CPU the output is a view of it.
class Crop : public ImageOperation
{
public:
    static const ParameterTable<Crop>& parameters();

    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::Propagate; }
    void prepare(Frame& frame, const ImageShape& input) override;
    Tobrik::AOI area(const ImageShape& input) const override;
    bool isIdentity() const override { return true; }
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    int m_x = 0;
    int m_y = 0;
    int m_width = 0; ///< the whole image where this or the height is below 1
    int m_height = 0;
};

}
