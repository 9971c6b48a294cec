#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"
#include "nodes/shared/BayerPattern.h"

#include <array>

namespace Kova
{

/// An operation that moves samples between a mosaic and colour planes. It takes any text as its pattern, and refuses
/// every frame for as long as that text is none.
class PatternOperation : public ImageOperation
{
public:
    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    void prepare(Frame& /*frame*/, const ImageShape& /*input*/) override { m_pattern = BayerPattern(m_patternText); }

protected:
    template <class Owner>
    static Parameter<Owner> patternParameter()
    {
        return Parameter<Owner>("Pattern", &PatternOperation::m_patternText, "grbg").allowed(BayerPattern::names());
    }

    const BayerPattern& pattern() const { return m_pattern; }
    /// Where in the colour cell the planes of a split mosaic belong.
    std::array<BayerPattern::Position, 4> splitPositions() const
    {
        return {m_pattern.red(), m_pattern.green1(), m_pattern.blue(), m_pattern.green2()};
    }
    /// The same as numbers of sites, row by row.
    std::array<int, 4> splitSites() const
    {
        std::array<int, 4> sites{};
        for (std::size_t plane = 0; plane < 4; ++plane)
            sites[plane] = 2 * splitPositions()[plane].row + splitPositions()[plane].column;
        return sites;
    }

private:
    std::string m_patternText = "rggb";
    BayerPattern m_pattern{m_patternText};
};

}
