#pragma once

#include "foundation/lut/LookLutCodec.h"
#include "nodes/curves/CurveOperation.h"

namespace Kova
{

/// Unpacks the look LUT that a frame carries in its metadata, to show it, apply it or write it to a file.
class KovaLookLutDecoder : public CurveOperation
{
public:
    static const ParameterTable<KovaLookLutDecoder>& parameters();

    void prepare(Frame& frame, const ImageShape& input) override;
    bool isIdentity() const override { return !m_appliesLut || !m_hasLut; }
    /// On the GPU the LUT can be shown and written, but not applied.
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

private:
    const SKlut<std::uint16_t>& generateLut() override;
    /// False where the frame has none.
    bool decodeLut(const MetaDataMap& metaData);
    void writeFile();

    bool m_displaysLut = false;
    bool m_appliesLut = false;
    std::string m_outputFile;
    bool m_mustWrite = false;

    bool m_hasLut = false;
    PackedLookLut m_packedLut;
    SKlut<std::uint16_t> m_decodedLut{1, lookLutEntries};
    SKlut<std::uint16_t> m_sampleLut{0, 0};
};

}
