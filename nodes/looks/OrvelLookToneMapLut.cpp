/*
 * Supplies the curve of the base class with a tone map, either generated for m_asa or read from
 * m_lutFile. Changed parameters mark the LUT dirty, and only then does prepare do any work.
 * generateLut leaves its result in m_lut, which is also what prepare publishes.
 */
#include "nodes/looks/OrvelLookToneMapLut.h"

#include "foundation/BasicLogger.h"

namespace Kova
{

const ParameterTable<OrvelLookToneMapLut>& OrvelLookToneMapLut::parameters()
{
    using Self = OrvelLookToneMapLut;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            Parameter<Self>("mode", &Self::m_mode, "CameraDefault").allowed({"CameraDefault", "File"}),
            {"Asa", &Self::m_asa, "800"},
            {"LutFile", &Self::m_lutFile, ""},
            Parameter<Self>::published("lutForDisplay", ValueType::Custom, ""),
        }
            .marking(&Self::m_lutDirty);
    return table;
}

void OrvelLookToneMapLut::prepare(Frame& frame, const ImageShape& input)
{
    if (!m_lutDirty)
        return;
    CurveOperation::prepare(frame, input);
    // Published after the base call, since m_lut may still hold the previous curve before it.
    frame.node.publish({{"lutForDisplay", m_lut}});
}

const SKlut<std::uint16_t>& OrvelLookToneMapLut::generateLut()
{
    if (m_mode == "CameraDefault") {
        logDbg("OrvelLookToneMapLutNodeBase::generateLut: Using preset 'CameraDefault %d ASA'", m_asa);
        m_lut = m_generator.lutFor(ToneMapSpline::builtInShape, ToneMapSpline::builtInShape, m_asa,
                                   defaultNolicv3Parameters, 65535, {});
    } else if (m_mode == "File") {
        readLutFile();
    } else {
        throw ErrorValue("invalid preset %s", m_mode);
    }
    return m_lut;
}

void OrvelLookToneMapLut::readLutFile()
{
    if (m_lutFile.empty())
        throw ErrorValue("not lut file specified");
    // Read into a local table, so that a missing or unsuitable file does not disturb m_lut.
    SKlut<std::uint16_t> file(0, 0);
    file.readFileAuto(m_lutFile).throwIfError();
    const std::uint32_t depth = file.isEmpty() ? 0 : file.depth();
    // A depth of 1 would make the scale below divide by zero. An empty table counts as 0 and is
    // refused too.
    if (depth < 2 || depth > lutEntries)
        throw ErrorValue("luts with %d values are not supported", depth);
    // A table of full length is taken over with its values unscaled.
    if (depth == lutEntries) {
        m_lut = std::move(file);
        return;
    }
    // The values of a short table have as many bits as its index.
    m_lut.resample(file, lutEntries, 1).throwIfError();
    std::uint16_t* const entries = m_lut.channel(0);
    // With 1024 entries the scale is 65535 / 1023, about 64.06, so that 1023 becomes 65535. The
    // transform covers all channels in one run and relies on them lying one after another.
    const double scale = 65535.0 / (depth - 1);
    std::transform(entries, entries + std::size_t{m_lut.channels()} * lutEntries, entries,
                   [scale](std::uint16_t entry) { return toSample(entry * scale); });
}

}
