#pragma once

#include "foundation/ErrorValue.h"
#include "foundation/lut/SKlut.h"

#include <array>
#include <cstdint>
#include <string>

class TiXmlElement;

namespace Kova
{

/// The look that an XML file describes. What the file leaves out keeps its neutral value.
class OrvelLookFile
{
public:
    /// Red, green, blue.
    using Triple = std::array<double, 3>;

    ErrorValue load(const std::string& fileName);
    /// Reads a "kovacam" element. What was read before a failure stays.
    ErrorValue setXML(const TiXmlElement& look);

    double getSaturation() const { return m_saturation; }
    const Triple& getPrinterLight() const { return m_printerLight; }
    const Triple& getSlope() const { return m_slope; }
    const Triple& getOffset() const { return m_offset; }
    const Triple& getPower() const { return m_power; }
    /// One channel for each column of the file, one entry for each row; empty without a tone map.
    const SKlut<std::uint16_t>& getToneMapLut() const { return m_toneMapLut; }

private:
    double m_saturation = 1.0;
    Triple m_printerLight{0.0, 0.0, 0.0};
    Triple m_slope{1.0, 1.0, 1.0};
    Triple m_offset{0.0, 0.0, 0.0};
    Triple m_power{1.0, 1.0, 1.0};
    SKlut<std::uint16_t> m_toneMapLut{0, 0};
};

}
