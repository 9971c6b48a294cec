#pragma once

#include "foundation/ErrorValue.h"
#include "foundation/lut/SKlut.h"
#include "nodes/looks/RgbTriplet.h"

#include <cstdint>
#include <string>

class TiXmlElement;

namespace Kova
{

/// The look that an XML file describes. What the file leaves out keeps its neutral value.
class OrvelLookFile
{
public:
    ErrorValue load(const std::string& fileName);
    /// Reads a "kovacam" element. What was read before a failure stays.
    ErrorValue setXML(const TiXmlElement& look);

    double getSaturation() const { return m_saturation; }
    const RgbTriplet& getPrinterLight() const { return m_printerLight; }
    const RgbTriplet& getSlope() const { return m_slope; }
    const RgbTriplet& getOffset() const { return m_offset; }
    const RgbTriplet& getPower() const { return m_power; }
    /// One channel for each column of the file, one entry for each row; empty without a tone map.
    const SKlut<std::uint16_t>& getToneMapLut() const { return m_toneMapLut; }

private:
    double m_saturation = 1.0;
    RgbTriplet m_printerLight{0.0, 0.0, 0.0};
    RgbTriplet m_slope{1.0, 1.0, 1.0};
    RgbTriplet m_offset{0.0, 0.0, 0.0};
    RgbTriplet m_power{1.0, 1.0, 1.0};
    SKlut<std::uint16_t> m_toneMapLut{0, 0};
};

}
