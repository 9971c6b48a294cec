/*
 * Edits the metadata of a frame and leaves its pixels alone. In prepare, the remove mode erases
 * the LUT entry and clears the look in the file header, while the overwrite mode loads the look
 * file if its name has changed and then writes its values into every frame. The look lives in two
 * places, the header and the LUT entry, and both modes keep the two in step.
 */
#include "nodes/looks/KovaLookModifier.h"

#include "foundation/Path.h"
#include "foundation/metadata/FileHeader.h"

#include <cstring>

namespace Kova
{
namespace
{

/// Unlike removeExtension, this also drops a dot that nothing follows.
std::string lookNameOf(const std::string& path)
{
    const std::string file = fileNameOfPath(path);
    // Only the last dot counts: "show.look.xml" gives "show.look". Without a dot, rfind returns
    // npos and the whole name stays.
    return file.size() < 2 ? std::string() : file.substr(0, file.rfind('.'));
}

void store(const RgbTriplet& values, float (&fields)[3])
{
    std::transform(values.begin(), values.end(), fields, [](double value) { return static_cast<float>(value); });
}

/// Copies the header before it changes: nodes before this one may still show the frame as it came.
template <class Change>
void changeHeader(MetaDataMap& metaData, const KovaFileHeaderV3& header, const Change& change)
{
    const auto changed = std::make_shared<KovaFileHeaderV3>(header);
    change(*changed);
    metaData.set(fileHeaderEntry, changed);
}

// Without a file header there is nothing to clear, and none is created. Other fields of the header
// keep their values.
void removeLook(MetaDataMap& metaData)
{
    metaData.erase(lookLutEntry);
    if (const SharedFileHeader header = findFileHeader(metaData))
        changeHeader(metaData, *header, [](KovaFileHeaderV3& changed) {
            KovaRawMeta::LookInfo& look = changed.imageContentInfo.Look;
            std::memset(look.Name, 0, sizeof look.Name);
            look.LutPresent = 0;
            look.LutSize = 0;
        });
}

}

const ParameterTable<KovaLookModifier>& KovaLookModifier::parameters()
{
    using Self = KovaLookModifier;
    static const ParameterTable<Self> table{
        Parameter<Self>("lookFileName", &Self::m_lookFileName, "").marks(&Self::m_lookIsStale),
        {"mode", "mode", &Self::m_mode,
         Choices{{{"overwrite", static_cast<int>(Mode::Overwrite)}, {"remove", static_cast<int>(Mode::Remove)}},
                 "Unknown mode '%s'"},
         "overwrite"},
    };
    return table;
}

void KovaLookModifier::prepare(Frame& frame, const ImageShape& /*input*/)
{
    if (m_mode == Mode::Remove)
        return removeLook(frame.metaData);
    if (m_lookIsStale)
        loadLook();
    if (!m_lookFileName.empty())
        writeLook(frame.metaData);
}

void KovaLookModifier::loadLook()
{
    // Loads into a local object, so that a file that fails or has an unsuitable LUT leaves m_look
    // and m_packedLut as a matching pair. The stale flag then stays set, and the next frame tries
    // again.
    OrvelLookFile look;
    look.load(m_lookFileName).throwIfError();
    const SKlut<std::uint16_t>& lut = look.getToneMapLut();
    // The depth and channel checks must precede the packing, which reads lookLutEntries values
    // straight from channel 0.
    if (lut.depth() != lookLutEntries)
        throw ErrorValue("Only 12 bit LUTs are supported");
    if (lut.channels() != 1)
        throw ErrorValue("Only single channel LUTs are supported");
    const std::vector<unsigned char> packed = packLookLut({lut.channel(0), lut.channel(0) + lookLutEntries});
    m_packedLut = PackedLookLut(packed.begin(), packed.end());
    m_look = std::move(look);
    m_lookIsStale = false;
}

void KovaLookModifier::writeLook(MetaDataMap& metaData) const
{
    // Stands in for the header where the frame has none, so that the look can still be stored.
    KovaFileHeaderV3 unset;
    initFileHeaderV3(unset);
    const SharedFileHeader header = findFileHeader(metaData);
    changeHeader(metaData, header ? *header : unset, [&](KovaFileHeaderV3& changed) {
        changed.imageContentInfo.ColorProcessingVersion = 4;
        KovaRawMeta::LookInfo& look = changed.imageContentInfo.Look;
        const std::string name = lookNameOf(m_lookFileName);
        // Zeroing first removes the rest of a longer earlier name; a new name that exceeds the
        // field is cut.
        std::memset(look.Name, 0, sizeof look.Name);
        std::memcpy(look.Name, name.data(), std::min(name.size(), sizeof look.Name));
        look.LutPresent = 1;
        look.LutSize = packedLookLutSize;
        look.Saturation = static_cast<float>(m_look.getSaturation());
        store(m_look.getSlope(), look.Slope);
        store(m_look.getOffset(), look.Offset);
        store(m_look.getPower(), look.Power);
        store(m_look.getPrinterLight(), look.PrinterLights);
    });
    metaData.set(lookLutEntry, m_packedLut);
}

}
