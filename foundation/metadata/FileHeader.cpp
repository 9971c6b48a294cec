/*
 * Creates, finds and converts the 4096-byte frame header. A new header starts with all bits set,
 * while a converted legacy header starts with zeros and receives the old fields together with
 * fixed picture settings. The helpers at the end serve that conversion: they snap the frame rate
 * to a standard one and turn a binary-coded decimal timecode into a frame count.
 */
#include "foundation/metadata/FileHeader.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <iterator>

namespace Kova
{

static_assert(__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__, "the header is used as it lies in the file");
// A field that is inserted, resized or padded differently stops the build here instead of shifting
// everything read from files.
static_assert(sizeof(KovaFileHeaderV3) == 4096);
static_assert(offsetof(KovaFileHeaderV3, imageDataInfo.FullImage) == 60);
static_assert(offsetof(KovaFileHeaderV3, imageContentInfo) == 84);
static_assert(offsetof(KovaFileHeaderV3, imageContentInfo.TargetColorSpace) == 188);
static_assert(offsetof(KovaFileHeaderV3, imageContentInfo.Look) == 204);
static_assert(offsetof(KovaFileHeaderV3, imageContentInfo.Look.Mode) == 304);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo) == 352);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo.SensorFrameRate) == 416);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo.CreatorName) == 668);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo.SensorFlags) == 782);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo.NdFilter) == 904);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo.ShortTextA) == 1272);
static_assert(offsetof(KovaFileHeaderV3, cameraInfo.LongText) == 1368);

void initFileHeaderV3(KovaFileHeaderV3& header)
{
    // An unset integer thus reads as its highest unsigned value, and an unset float as NaN.
    std::memset(&header, 0xFF, sizeof header);
    std::memcpy(header.Magic, "KOVA", sizeof header.Magic);
    // On a little-endian machine its bytes lie in the file as 12 34 56 78.
    header.ByteOrderMark = 0x78563412;
    header.HeaderSize = sizeof header;
    header.Version = 3;
}

SharedFileHeader findFileHeader(const MetaDataMap& metaData)
{
    const boost::any entry = metaData.find(fileHeaderEntry);
    // Gives null for an empty entry and also for one that holds another type.
    const auto* header = boost::any_cast<SharedFileHeader>(&entry);
    return header ? *header : nullptr;
}

void clearLook(KovaFileHeaderV3& header)
{
    std::memset(&header.imageContentInfo.Look, 0xFF, sizeof header.imageContentInfo.Look);
}

KovaFileHeaderV3 convertLegacyHeader(const ByteView& legacyHeader)
{
    const auto field = [&](std::uint64_t offset) { return legacyHeader.read<std::uint32_t>(offset); };
    const std::uint32_t framesPerSecond = field(64);
    const std::uint32_t timecode = field(68);

    KovaFileHeaderV3 header{};
    header.HeaderSize = field(8);
    // The old versions are named after the way in which they store samples.
    header.imageDataInfo.DataType = field(12);
    header.imageDataInfo.Width = field(16);
    header.imageDataInfo.Height = field(20);

    header.imageContentInfo.WhitePoint = 5600;
    header.imageContentInfo.GainsValid = 1;
    header.imageContentInfo.ExposureIndex = 200;
    header.imageContentInfo.Sharpness = 100;
    header.imageContentInfo.AnamorphicFactor = 1.0f;

    header.cameraInfo.CameraType = 1;
    // Stored in thousandths: 23 snaps to 23.976 and gives 23976.
    header.cameraInfo.FrameRate =
        static_cast<std::uint32_t>(std::lround(snapToStandardFrameRate(framesPerSecond) * 1000));
    // The product is formed before the mask applies, so 24 gives 24000, without snapping.
    header.cameraInfo.RecordedFrameRate = framesPerSecond * 1000 & 0x7FFFFFFF;
    header.cameraInfo.Timecode = timecode;
    header.cameraInfo.FrameCount = bcdTimecodeToFrames(timecode, framesPerSecond);
    return header;
}

std::uint32_t bcdToInteger(std::uint32_t digits)
{
    return (digits >> 4 & 0xF) * 10 + (digits & 0xF);
}

std::uint32_t bcdTimecodeToFrames(std::uint32_t timecode, std::uint32_t framesPerSecond)
{
    // From the top byte down the timecode holds hours, minutes, seconds and frames. bcdToInteger
    // ignores higher digits, so the shifts need no mask. 0x01020304 at 25 frames per second gives
    // 4 + 25 * 3723 = 93079.
    const std::uint32_t minutes = bcdToInteger(timecode >> 16) + 60 * bcdToInteger(timecode >> 24);
    const std::uint32_t seconds = bcdToInteger(timecode >> 8) + 60 * minutes;
    return bcdToInteger(timecode) + framesPerSecond * seconds;
}

double snapToStandardFrameRate(double framesPerSecond)
{
    static constexpr double rates[] = {23.976, 24, 25, 29.97, 30, 59.94, 60};
    // Rates outside the list go to its ends: 0 gives 23.976 and 120 gives 60.
    return *std::min_element(std::begin(rates), std::end(rates), [&](double a, double b) {
        return std::abs(a - framesPerSecond) < std::abs(b - framesPerSecond);
    });
}

bool isStandardFrameRate(double framesPerSecond)
{
    // The tolerance absorbs rounding only; 23.98 does not pass for 23.976.
    return std::abs(snapToStandardFrameRate(framesPerSecond) - framesPerSecond) < 1e-6;
}

}
