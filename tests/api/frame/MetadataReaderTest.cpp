/*
 * Feeds the same frame bytes to readMetadataFromBuffer and readMetadataFromFile and compares the
 * metadata or the error each one gives. makeFrame serialises a header followed by a look LUT,
 * after an optional callback has altered the header. readBuffer and readFile wrap the two readers
 * in one signature with a text result, so a test can loop over both or hold their messages side by
 * side.
 */
#include "api/frame/MetadataReader.h"
#include "foundation/metadata/FileHeader.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

namespace KovaRawPrivate
{
namespace
{

using KovaRaw::ErrorValue;
using KovaRaw::RawImageMetadata;
using KovaRawMeta::KovaFileHeaderV3;

/// A frame whose look LUT stands behind its header.
std::string makeFrame(const std::function<void(KovaFileHeaderV3&)>& change = [](KovaFileHeaderV3&) {})
{
    KovaFileHeaderV3 header;
    Kova::initFileHeaderV3(header);
    header.imageContentInfo.ColorProcessingVersion = 4;
    header.imageContentInfo.Look.LutPresent = 1;
    // Has to equal the size of the header, because the LUT bytes are appended directly to it. The
    // whole frame is then 4096 + 6144 = 10240 bytes.
    header.imageContentInfo.Look.LutOffset = 4096;
    header.imageContentInfo.Look.LutSize = 6144;
    // Runs after the defaults are set, so a caller can override each of them.
    change(header);
    return std::string(reinterpret_cast<const char*>(&header), sizeof header) + std::string(6144, 'L');
}

std::string describe(const ErrorValue& result)
{
    return result.isError() ? std::to_string(result.getErrorCode()) + " " + result.getMsg() : "";
}

std::string readBuffer(RawImageMetadata& metadata, const std::string& frame)
{
    return describe(readMetadataFromBuffer(metadata, frame.data(), frame.size()));
}

std::string readFile(RawImageMetadata& metadata, const std::string& frame)
{
    // The temporary file disappears when fclose runs, also if an assertion leaves early.
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::tmpfile(), &std::fclose);
    std::fwrite(frame.data(), frame.size(), 1, file.get());
    // Writing left the position at the end, and a stream must be repositioned before it switches
    // from writing to reading.
    std::rewind(file.get());
    return describe(readMetadataFromFile(metadata, file.get()));
}

}

TEST(MetadataReader, TakesHeaderAndLook)
{
    // The LUT bytes and LutPresent stay in this frame. The processing version alone must make the
    // readers ignore the look.
    const std::string withoutLook =
        makeFrame([](KovaFileHeaderV3& header) { header.imageContentInfo.ColorProcessingVersion = 3; });
    // A zeroed block with only two bytes set, and no KovaFileHeaderV3 in it. The readers still
    // have to deliver a filled header.
    std::string legacy(4096, '\0');
    legacy[9] = 2;
    legacy[12] = 1;
    for (const auto read : {readBuffer, readFile}) {
        // One object serves all three reads, so the second also proves that the LUT from the first
        // is dropped.
        RawImageMetadata metadata;
        EXPECT_EQ(read(metadata, makeFrame()), "");
        ASSERT_EQ(metadata.lookLutSize(), 6144);
        EXPECT_EQ(std::string(metadata.lookLut(), 6144), std::string(6144, 'L'));

        EXPECT_EQ(read(metadata, withoutLook), "");
        EXPECT_EQ(metadata.lookLut(), nullptr);
        // The frame says 1 here. Reading has to reset the field, or the header would announce a
        // LUT that was not loaded.
        EXPECT_EQ(metadata.kovaFileHeader().imageContentInfo.Look.LutPresent, KovaRawMeta::unsetField);
        EXPECT_FALSE(metadata.hasLook());

        EXPECT_EQ(read(metadata, legacy), "");
        EXPECT_EQ(metadata.kovaFileHeader().HeaderSize, 512u);
        EXPECT_EQ(metadata.kovaFileHeader().imageDataInfo.DataType, KovaRawMeta::Packed12Bit);
    }
}

TEST(MetadataReader, RefusesDamagedFrames)
{
    const std::string unknownVersion = makeFrame([](KovaFileHeaderV3& header) { header.Version = 4; });
    // The end of the LUT is 4294967294 + 6144 = 4294973438, beyond 32 bits. A 32-bit sum would
    // wrap to 6142 and pass the check against a buffer of 10240 bytes.
    const std::string lookLutAtTheEnd =
        makeFrame([](KovaFileHeaderV3& header) { header.imageContentInfo.Look.LutOffset = 0xFFFFFFFE; });
    // The first frame is one byte short of a header, and fread reports 0 because it counts
    // complete items only. The second has a complete header but ends within the LUT.
    const struct
    {
        std::string frame;
        std::string bufferResult;
        std::string fileResult;
    } cases[] = {
        {makeFrame().substr(0, 4095), "2700 Error reading meta data from buffer. Unknown exception.",
         "1200 Error reading meta data from file (result from fread =  0)"},
        {makeFrame().substr(0, 5000),
         "2700 Error reading look LUT data from buffer. Incorrect buffer size: 5000. Should be at least: 10240",
         "2200 Error reading LUT data from file header."},
        {lookLutAtTheEnd,
         "2700 Error reading look LUT data from buffer. Incorrect buffer size: 10240. Should be at least: 4294973438",
         "2200 Error reading LUT data from file header."},
        {unknownVersion, "2200 Error reading meta data from buffer. Incorrect version 4 of KOVARAW data",
         "2200 Error reading meta data from file. Incorrect version of KOVARAW data"},
    };
    for (const auto& [frame, bufferResult, fileResult] : cases) {
        RawImageMetadata metadata;
        EXPECT_EQ(readBuffer(metadata, frame), bufferResult);
        EXPECT_EQ(readFile(metadata, frame), fileResult);
    }
}

}
