/*
 * Applies one table to all planes on the CPU and as a curve on the GPU. Both read `m_entries`, so
 * `prepare` has to run first.
 */
#include "nodes/curves/CurveOperation.h"

#include "nodes/shared/SampleTable.h"

namespace Kova
{

void CurveOperation::prepare(Frame& /*frame*/, const ImageShape& /*input*/)
{
    if (!m_lutDirty)
        return;
    // If `generateLut` throws, the flag stays set and the next call tries again.
    m_entries = generateLut().channel(0);
    m_lutDirty = false;
}

void CurveOperation::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    lookUpRows(in, out, in.planes(), width, m_entries);
}

GpuPasses CurveOperation::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    return {GpuPass(mapsAlphaOnGpu() ? "void main() { gl_FragColor = lut(pixel()); }"
                                     : "void main() { gl_FragColor = vec4(lut(pixel().rgb), 1.0); }")
                .curve("lut", m_entries)};
}

// Presets with other names log nothing.
void logPreset(const std::string& preset, const char* orvelLine, const char* zarnLine, const char* freeLine)
{
    if (preset == "Orvel")
        logDbg("%s", orvelLine);
    else if (preset == "Zarn1" || preset == "Zarn2")
        logDbg("%s", zarnLine);
    else if (preset == "free")
        logDbg("%s", freeLine);
}

}
