/*
 * Copies what a DPX header, a V3 header or a legacy header says into the one ImageMetaData record
 * of a map. Each fill function gets the record from recordIn, which finds or creates it, and then
 * sets the timing and the texts; fields that its format does not provide keep what they held. The
 * V3 and legacy variants also put a KovaFileHeaderV3 into the map.
 */
#include "io/readers/header/ImageMetaDataFill.h"

#include "foundation/metadata/ImageMetaData.h"

#include <cmath>

namespace Kova
{
namespace
{

std::shared_ptr<ImageMetaData> recordIn(MetaDataMap& metaData)
{
    std::shared_ptr<ImageMetaData> record;
    // An entry of another type makes the cast fail, and the error goes on to the caller before
    // anything is overwritten.
    if (metaData.count(imageMetaDataEntry))
        asResult([&] { record = boost::any_cast<decltype(record)>(metaData.find(imageMetaDataEntry)); }).throwIfError();
    // An entry that holds a null pointer of the right type is replaced as well.
    if (!record) {
        record = std::make_shared<ImageMetaData>();
        metaData.set(imageMetaDataEntry, record);
    }
    return record;
}

void setTiming(ImageMetaData& record, std::uint32_t timeCode, float timeCodeRate, float frameRate)
{
    record.timeCode = timecodeFromBcd(timeCode, timeCodeRate);
    record.timeCodeBcd = timeCode;
    record.frameRate = frameRate;
}

template <std::size_t Size>
std::string textOf(const char (&field)[Size], std::size_t length = Size)
{
    return frameHeaderText({field, length});
}

std::string nameText(const KovaRawMeta::CameraInfo& camera)
{
    std::string name = textOf(camera.CreatorName);
    if (name.empty())
        name = "0";
    // The numbers are printed as signed ones, so 0xFFFFFFFF shows up as "_-0000001".
    for (const std::uint32_t number :
         {camera.IdentificationB, camera.IdentificationC, camera.IdentificationA, camera.ModelId})
        name += formatString("_%08d", static_cast<std::int32_t>(number));
    return name;
}

}

std::string frameHeaderText(const ByteView& field)
{
    const std::string text = field.text(0, field.size());
    return text.find_first_not_of('\xFF') == std::string::npos ? std::string() : text;
}

void fillImageMetaDataFromDpx(const Strak::DpxHeader& header, MetaDataMap& metaData)
{
    const auto record = recordIn(metaData);
    // An unset rate is infinite in film headers; it becomes 0, as does NaN.
    const float rate = std::isfinite(header.frameRate) ? header.frameRate : 0.0F;
    setTiming(*record, header.timeCode, rate, rate);
    record->userBits = header.userBits;
    record->creatorName = header.creator;
    record->projectName = header.project;
    record->fileName = header.fileName;
}

void fillImageMetaDataFromHeaderV3(const KovaFileHeaderV3& header, MetaDataMap& metaData, const std::string& fileName)
{
    const auto record = recordIn(metaData);
    const KovaRawMeta::CameraInfo& camera = header.cameraInfo;
    // Both rates come in thousandths: 24000 becomes 24.0.
    setTiming(*record, camera.Timecode, static_cast<float>(camera.FrameRate) / 1000.0F,
              static_cast<float>(camera.SensorFrameRate / 1000.0));
    record->userBits = camera.UserBits;
    record->creatorName = nameText(camera);
    record->longText = textOf(camera.LongText);
    // The project name is the beginning of the long text, which is kept whole too.
    record->projectName = textOf(camera.LongText, 32);
    record->shortTextA = textOf(camera.ShortTextA);
    record->shortTextB = textOf(camera.ShortTextB);
    record->shortTextC = textOf(camera.ShortTextC);
    record->fileName = fileName;
    metaData.set(fileHeaderEntry, std::make_shared<KovaFileHeaderV3>(header));
}

void fillImageMetaDataFromLegacyHeader(const ByteView& header, MetaDataMap& metaData, const std::string& fileName)
{
    const ByteView legacy = header.part(0, legacyHeaderSize);
    const auto record = recordIn(metaData);
    const auto rate = static_cast<float>(legacy.read<std::uint32_t>(64));
    setTiming(*record, legacy.read<std::uint32_t>(68), rate, rate);
    record->projectName = frameHeaderText(legacy.part(80, 256 - 80));
    record->creatorName = frameHeaderText(legacy.part(256, legacyHeaderSize - 256));
    record->fileName = fileName;

    const auto stored = std::make_shared<KovaFileHeaderV3>();
    auto* const bytes = reinterpret_cast<unsigned char*>(stored.get());
    initFileHeaderV3(*stored);
    // Moves the fresh V3 header back to make room for the legacy bytes in front. Source and target
    // overlap, hence memmove, and the last legacyHeaderSize bytes of the V3 header drop out so
    // that the total size stays the same.
    std::memmove(bytes + legacyHeaderSize, bytes, sizeof *stored - legacyHeaderSize);
    std::memcpy(bytes, legacy.data(), legacyHeaderSize);
    metaData.set(fileHeaderEntry, stored);
}

}
