/*
 * Builds one table that takes the camera signal through the logarithmic encoding and the tone
 * curve to video levels. Parameter changes set `m_lutDirty`, upon which `CurveOperation::prepare`
 * calls `generateLut` and keeps a pointer to the entries. `compute` only adds log lines before the
 * shared lookup.
 */
#include "nodes/curves/Camera2VideoCurve.h"

namespace Kova
{

// The last loop runs downwards because each entry is copied from a lower index, which must not be
// overwritten yet. With 14 bits, entry 65535 takes entry 16383 and entry 4 takes entry 1.
void fillCamera2VideoCurve(std::uint16_t* entries, const NolicParameters& encoding, double exposureIndex,
                           const ToneCurveShape& shape, int inputBits)
{
    // Keeps the shift below between 0 and 15.
    if (inputBits < 1 || inputBits > 16)
        throw ErrorValue("invalid lut bit depth %d", inputBits);
    const NolicCurve curve(encoding, exposureIndex);
    const ToneCurve toneCurve(shape);
    // Black is anchored at the default `blackSignal`, not at that of `encoding`.
    fillVideoRange(entries, NolicParameters().blackSignal, 0.0,
                   [&](double signal) { return toneCurve.evaluate(curve.encode(signal)); });

    // Fewer bits use the lower part of the table, stretched over all samples.
    for (int i = lutEntries - 1; i > 0; --i)
        entries[i] = entries[i >> (16 - inputBits)];
}

const ParameterTable<Camera2VideoCurve>& Camera2VideoCurve::parameters()
{
    using Self = Camera2VideoCurve;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            Parameter<Self>("preset", &Self::m_preset, "Orvel").allowed({"Orvel", "Zarn1", "free"}),
            {"Asa", &Self::m_asa, "400.000000"},
            {"maxValue", &Self::m_maxValue, "65535"},
            {"lutBitDepth", &Self::m_lutBitDepth, "16"},
        }
            .with(numberParameters(&Self::m_encoding))
            .with(numberParameters(&Self::m_shape))
            .marking(&Self::m_lutDirty);
    return table;
}

const SKlut<std::uint16_t>& Camera2VideoCurve::generateLut()
{
    logPreset(m_preset, "Camera2VideoCurveNodeBase::generateLut: Using preset 'Orvel'",
              "Camera2VideoCurveNodeBase::generateLut: Using preset 'Zarn1/Zarn2'",
              "Camera2VideoCurveNodeBase::generateLut: Using custom parameters");
    // The result lives in `m_generator`, which therefore has to last as long as the pointer that
    // `prepare` keeps.
    return m_generator.lutFor(nolicPreset(m_preset, m_encoding), m_asa, toneCurvePreset(m_preset, m_shape),
                              m_lutBitDepth);
}

void Camera2VideoCurve::compute(const Image& input, Image& output, Frame& frame) const
{
    if (m_lutBitDepth == 16)
        frame.node.logDebug("Lut bit depth is 16");
    else if (m_lutBitDepth == 14)
        frame.node.logDebug("Lut bit depth is 14");
    else
        frame.node.logDebug("Lut bit depth is other: '%d'", m_lutBitDepth);
    CurveOperation::compute(input, output, frame);
}

}
