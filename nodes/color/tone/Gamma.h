#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

namespace Kova
{

/// Raises red, green and blue, taken as 0 to 1, to a power. Results are cut, not rounded.
class Gamma : public ImageOperation
{
public:
    static const ParameterTable<Gamma>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    bool isIdentity() const override { return m_gamma == 1.0; }
    void compute(const Image& input, Image& output, Frame& frame) const override;
    void row(ConstRows in, Rows out, int width, int y) const override;

protected:
    double m_gamma = 1.0;

private:
    bool m_tableIsStale = true;
    std::vector<std::uint16_t> m_table;
};

/// Needs no table, and raises alpha too.
class GammaGpu : public Gamma
{
public:
    void prepare(Frame& /*frame*/, const ImageShape& /*input*/) override {}
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;
};

}
