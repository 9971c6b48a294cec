#pragma once

#include "nodes/curves/ToneMapCurveV3.h"

namespace Kova
{

/// Applies the tone curve that the camera uses for an exposure index, or one from a file.
class OrvelLookToneMapLut : public CurveOperation
{
public:
    static const ParameterTable<OrvelLookToneMapLut>& parameters();

    /// Also publishes a new curve.
    void prepare(Frame& frame, const ImageShape& input) override;

private:
    const SKlut<std::uint16_t>& generateLut() override;
    void readLutFile();

    std::string m_mode = "CameraDefault";
    int m_asa = 800;
    std::string m_lutFile;
    ToneMapCurveV3Generator m_generator;
    SKlut<std::uint16_t> m_lut{0, 0};
};

}
