/*
 * Takes the packed look LUT from the metadata of a frame, and publishes it, writes it to a file or
 * feeds it to the curve of the base class. Decoding has to come first in prepare, because it fills
 * m_decodedLut and settles m_hasLut, on which isIdentity depends. The decoded table stays between
 * frames and is redone only when the packed data differ.
 */
#include "nodes/looks/KovaLookLutDecoder.h"

namespace Kova
{

const ParameterTable<KovaLookLutDecoder>& KovaLookLutDecoder::parameters()
{
    using Self = KovaLookLutDecoder;
    static const ParameterTable<Self> table{
        {"displayLut", &Self::m_displaysLut, "false"},
        {"applyLut", &Self::m_appliesLut, "false"},
        Parameter<Self>("outputFile", &Self::m_outputFile, "").marks(&Self::m_mustWrite),
        Parameter<Self>::published("KovaLookLut", ValueType::Custom, ""),
    };
    return table;
}

void KovaLookLutDecoder::prepare(Frame& frame, const ImageShape& input)
{
    const bool mustWrite = m_mustWrite && !m_outputFile.empty();
    m_hasLut = (m_displaysLut || m_appliesLut || mustWrite) && decodeLut(frame.metaData);
    if (m_hasLut && mustWrite)
        writeFile();
    // A frame without a LUT publishes an empty table, so that the one of an earlier frame is not
    // shown for it.
    if (m_displaysLut)
        frame.node.publish({{"KovaLookLut", m_hasLut ? m_decodedLut : SKlut<std::uint16_t>(0, 0)}}, PostKind::Forward);
    if (!isIdentity())
        CurveOperation::prepare(frame, input);
}

GpuPasses KovaLookLutDecoder::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    if (!isIdentity())
        throw ErrorValue("Applying LUt on GPU not yet implemented");
    return {};
}

bool KovaLookLutDecoder::decodeLut(const MetaDataMap& metaData)
{
    const auto packed = metaData.get<PackedLookLut>(lookLutEntry);
    if (packed.size() == 0)
        return false;
    if (packed != m_packedLut) {
        const std::vector<std::uint16_t> entries = unpackLookLut({packed.constData(), packed.size()});
        // The table has a fixed room of lookLutEntries, which the unpacked values must not exceed.
        std::copy(entries.begin(), entries.end(), m_decodedLut.channel(0));
        m_packedLut = packed;
        m_lutDirty = true;
    }
    return true;
}

void KovaLookLutDecoder::writeFile()
{
    if (m_decodedLut.writeFile(m_outputFile, LutWriteMode::ByName).isError())
        throw ErrorValue("Could not write Look LUT to file %s", m_outputFile);
    // Cleared only after a success: a request outlasts a failed write as well as frames that carry
    // no LUT.
    m_mustWrite = false;
}

const SKlut<std::uint16_t>& KovaLookLutDecoder::generateLut()
{
    m_sampleLut.resample(m_decodedLut, 65536, 0).throwIfError();
    std::uint16_t* const entries = m_sampleLut.channel(0);
    // Stretches 12 bit values to 16 bits: 4095 reaches 65535 before the half is added, and 1
    // reaches about 16.
    std::transform(entries, entries + 65536, entries,
                   [](std::uint16_t entry) { return toSample(entry * (65535.0 / 4095.0) + 0.5); });
    return m_sampleLut;
}

}
