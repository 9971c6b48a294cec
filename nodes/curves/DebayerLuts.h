#pragma once

#include "nodes/curves/CurveOperation.h"
#include "nodes/curves/LutGenerator.h"

namespace Kova
{

/// Into ("PQX-In") and out of ("PQX-Out") the domain of the directional debayer methods: values up to 254 stay, the
/// rest is logarithmic.
void fillDebayerLut(std::uint16_t* entries, const std::string& direction, int inBitDepth, int outBitDepth);

class DebayerLutsGenerator : public CurveGenerator<fillDebayerLut>
{
public:
    DebayerLutsGenerator() { setParameters({}, 16, 16); }
};

class DebayerLuts : public CurveOperation
{
public:
    static const ParameterTable<DebayerLuts>& parameters();

private:
    const SKlut<std::uint16_t>& generateLut() override;
    bool mapsAlphaOnGpu() const override { return true; }

    DebayerLutsGenerator m_generator;
    std::string m_direction = "PQX-In";
    int m_inBitDepth = 16;
    int m_outBitDepth = 16;
};

}
