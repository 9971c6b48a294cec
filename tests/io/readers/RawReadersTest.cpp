/*
 * Tests two readers of raw picture files and a plain raw importer against small files built byte
 * by byte. The builders write only the header fields that matter, and a test patches further
 * fields by offset before the fixture writes the file and opens it. What comes back is compared as
 * samples, metadata or error text. The importer instead works on one file of ten fixed bytes and
 * varies its parameters. In the refusal tests the wanted text also tells which check stopped the
 * read.
 */
#include "ReaderTest.h"
#include "foundation/lut/LookLutCodec.h"
#include "foundation/metadata/ImageMetaData.h"
#include "io/readers/CRaw.h"
#include "io/readers/ImgReadOpKovaRaw.h"
#include "io/readers/ImgReadOpOrvelRaw.h"
#include "support/TestImages.h"

namespace Kova::test
{
namespace
{

class KovaRawFile : public ReaderTest<ImgReadOpKovaRaw>
{
protected:
    // Returns a copy of the record, which a read must have put into the map before.
    ImageMetaData record() { return *metaData.get<std::shared_ptr<ImageMetaData>>("ImageMetaData"); }
};
using OrvelRawFile = ReaderTest<ImgReadOpOrvelRaw>;

FileBytes frame(int headerSize, int version)
{
    // The 0xFF fill has to come first, because the fields are written over it. A field that is not
    // set reads as -1 when taken as a signed number.
    return FileBytes(0, false)
        .putText(0, std::string(headerSize, '\xFF'))
        .putText(0, "KOVA")
        .put(4, 4, 0x78563412)
        .put(8, 4, headerSize)
        .put(12, 4, version);
}

/// A picture of 2 x 1 on a sensor of 2 x 2.
FileBytes frameV3(const std::vector<std::uint32_t>& samples)
{
    // The samples have 16 bits, so the picture takes 4 bytes after the header and the sensor 8.
    return frame(4096, 3).put(20, 4, 2).put(24, 4, 1).put(28, 4, 2).put(60, 4, 2).put(64, 4, 2).add(2, samples);
}

FileBytes withLook(const std::string& name)
{
    // The picture takes the bytes 4096 to 4099, so the third sample starts at 4100, the offset
    // stored at 240. Its two bytes, 7 and then 8, are the LUT, and 244 holds their count.
    return frameV3({1, 2, 0x0807}).putText(204, name + '\0').put(236, 4, 1).put(240, 4, 4100).put(244, 4, 2);
}

FileBytes orvel(int version, int width, int height, int channels)
{
    return FileBytes(440, false)
        .putText(0, "ORVELRAW")
        .put(8, 2, version)
        .put(12, 4, 440)
        .put(32, 4, width)
        .put(40, 4, height)
        .put(432, 1, channels);
}

/// Source type, width, height, bits per component and the number of lines.
std::vector<std::size_t> printedNumbers(const Strak::ImgReadOp& reader, bool verbose)
{
    ImageInfo info;
    reader.print(info, verbose);
    return {static_cast<std::size_t>(info.sourceType), info.width, info.height, info.bitsPerComponent,
            info.lines.size()};
}

class RawImport : public testing::Test
{
protected:
    RawImport() { BasicLogger::instance().disableAll(); }

    ErrorValue import(const CRaw::Parameters& parameters, Image image, const char* mode = "r")
    {
        CRaw raw(parameters);
        // Both reads use the same open CRaw and the caller sees the samples of the second, so a
        // read that went on where the first one ended would show. The first error ends the loop
        // and is returned.
        ErrorValue result = raw.open(path, mode);
        for (int time = 0; time < 2 && !result.isError(); ++time)
            result = raw.read(image);
        return result;
    }

    TemporaryDirectory directory;
    // No byte may be zero, since a string made from a literal ends there. The first two bytes
    // serve the depths below 8 bits; the count from 1 to 8 makes swapped bytes visible.
    const std::string content = "\xE4\x1B\x01\x02\x03\x04\x05\x06\x07\x08";
    // Has to stay below the directory and the content, because members are initialised in the
    // order of their declaration.
    const std::string path = directory.write("a", content);
};

}

TEST_F(KovaRawFile, TellsPictureFromSensorByTheFileSize)
{
    EXPECT_EQ(read(frameV3({1, 60000})), (Planes{{1, 60000}}));
    EXPECT_EQ(read(frameV3({1, 2, 3, 4})), (Planes{{1, 2, 3, 4}}));
    // Without its first four bytes intact the file may have a size that fits neither picture nor
    // sensor: the fifth sample is dropped.
    EXPECT_EQ(read(frameV3({1, 2, 3, 4, 5}).putText(0, "none")), (Planes{{1, 2, 3, 4}}));
}

TEST_F(KovaRawFile, UnpacksLegacyFramesAcrossRowsAndClearsTheRest)
{
    // Ten samples of 12 bits take 15 bytes. They are unpacked from little endian words of 32 bits,
    // here 0x11122233, 0x34445556 and 0x66777888, with the samples of each pair swapped: 0x222
    // comes before 0x111. These three words hold eight samples, five for the first row and three
    // for the second. The last 3 bytes make no full word, so the last two samples become 0.
    const FileBytes file =
        frame(512, 1)
            .put(16, 4, 5)
            .put(20, 4, 2)
            .put(64, 4, 25)
            .put(68, 4, 0x0A000024)
            .putText(80, std::string(176, 'p'))
            .add(1, {0x33, 0x22, 0x12, 0x11, 0x56, 0x55, 0x44, 0x34, 0x88, 0x78, 0x77, 0x66, 1, 2, 3});
    EXPECT_EQ(read(file), (Planes{{0x222, 0x111, 0x444, 0x333, 0x666, 0x555, 0x888, 0x777, 0, 0}}));
    EXPECT_EQ(record().timeCode.hours, 10);
    // The low byte 0x24 is read as two decimal digits, giving 24 and not 36.
    EXPECT_EQ(record().timeCode.frames, 24);
    EXPECT_EQ(record().projectName, std::string(176, 'p'));
    EXPECT_EQ(record().creatorName, "");
    // The stored block starts with the file's own header of 512 bytes. A second header, which
    // gives its size as 4096, follows directly behind it.
    const ByteView stored(findFileHeader(metaData).get(), 4096);
    EXPECT_EQ(stored.read<std::uint32_t>(8), 512u);
    EXPECT_EQ(stored.read<std::uint32_t>(512 + 8), 4096u);
}

TEST_F(KovaRawFile, FillsTheRecordFromTheHeader)
{
    const std::string project(40, 'p');
    read(frameV3({1, 2})
             .put(372, 4, 1)
             .put(376, 4, 2)
             .put(360, 4, 3)
             .put(416, 4, 48000)
             .put(420, 4, 23976)
             .put(424, 4, 0x23595924)
             .putText(1272, "abcdefghijkl")
             .put(1284, 1, 0)
             .putText(1368, project + '\0'));
    const ImageMetaData filled = record();
    // The last number was never set, so it is the -1 of the 0xFF fill, padded with zeros to eight
    // characters.
    EXPECT_EQ(filled.creatorName, "0_00000001_00000002_00000003_-0000001");
    // The twelve letters at 1272 are split into pieces of eight, which leaves four for the second
    // text and none for the third. The long text keeps all 40 characters of the project, the
    // project name only 32.
    EXPECT_EQ((std::vector{filled.shortTextA, filled.shortTextB, filled.shortTextC, filled.longText, filled.projectName,
                           filled.fileName}),
              (std::vector<std::string>{"abcdefgh", "ijkl", "", project, project.substr(8), "picture"}));
    // The header counts in thousandths, so 48000 becomes 48.
    EXPECT_EQ(filled.frameRate, 48);
    EXPECT_EQ(filled.timeCode.rateCode, 1);
    EXPECT_EQ(filled.timeCode.hours, 0);
    EXPECT_EQ(findFileHeader(metaData)->cameraInfo.FrameRate, 23976u);
}

TEST_F(KovaRawFile, AttachesTheLutOfALook)
{
    // An empty name still counts as a look, but "none" in any mix of cases does not, nor does a
    // name whose first byte is 255. The value 3 at offset 88 also keeps the LUT out.
    const std::pair<FileBytes, bool> cases[] = {{withLook("warm"), true},
                                                {withLook(""), true},
                                                {withLook("NoNe"), false},
                                                {withLook("warm").put(88, 4, 3), false},
                                                {withLook("").put(204, 1, 255), false}};
    const std::string lut = "\7\10";
    for (const auto& [file, isAttached] : cases) {
        // Without this a LUT attached by an earlier case could still be found in a case that
        // expects none.
        metaData.clear();
        EXPECT_EQ(read(file), (Planes{{1, 2}}));
        EXPECT_TRUE(metaData.get<PackedLookLut>(lookLutEntry) ==
                    (isAttached ? PackedLookLut(lut.begin(), lut.end()) : PackedLookLut()));
    }
    // The file ends after byte 4101, so two bytes from there run one past the end.
    expectRefused(
        {{withLook("warm").put(240, 4, 4101), "Error reading 2 bytes at offset 4101 as an KOVARAW Look LUT."}});
}

TEST_F(KovaRawFile, PrintsItsSizeAndOnRequestItsEncoding)
{
    open(frame(512, 1).put(16, 4, 5).put(20, 4, 2)).readHeader(metaData);
    EXPECT_EQ(printedNumbers(*reader, false), (std::vector<std::size_t>{16, 5, 2, 12, 0}));
    EXPECT_EQ(printed("data encoding   "), "Zarn-2 RAW");
}

TEST_F(KovaRawFile, RefusesWhatItCannotReadBeforeAllocating)
{
    // The sides of 65536 guard against overflow: their product is 2^32, which is 0 in 32 bits and
    // would match a file without samples. In the legacy frame the same sides at two bytes per
    // sample must give the full 8589934592. Three samples make 6 bytes, which is neither the 4 of
    // the picture nor the 8 of the sensor.
    expectRefusedBeforeAllocating(
        {{FileBytes(15), "readHeader failed.\n  - Error reading header."},
         {frame(512, 2).cut(1), "Error reading 512 bytes as an KOVARAW header."},
         {frame(4096, -1), "Unknown KOVARAW file version"},
         {frameV3({}).put(28, 4, 3), "unknown image type 3"},
         {frameV3({1, 2, 3}), "Image Data size (6 bytes) of file did not match"},
         {frameV3({}).put(20, 4, 65536).put(24, 4, 65536), "did not match"},
         {withLook("warm").put(244, 4, 9000), "did not match"},
         {frameV3({1, 2}).put(4, 4, 0x12345678), "readImageToImage failed.\n  - Non little endian"},
         {frame(512, 2).put(16, 4, 65536).put(20, 4, 65536), "Error reading 8589934592 bytes"}});
}

TEST_F(OrvelRawFile, GivesEachChannelAPlane)
{
    // The samples of a pixel lie side by side, so the first row holds 1 and 2 and each plane takes
    // one of them.
    EXPECT_EQ(read(orvel(2, 1, 2, 2).add(2, {1, 2, 3, 60000})), (Planes{{1, 3}, {2, 60000}}));
    // Nine channels are cut to four, and the fifth sample is left unread. The 441 at offset 12
    // does not move the start of the samples.
    EXPECT_EQ(read(orvel(2, 1, 1, 9).put(12, 4, 441).add(2, {1, 2, 3, 4, 5})), (Planes{{1}, {2}, {3}, {4}}));
    Image image;
    EXPECT_FALSE(reader->readImageToImage(metaData, image).isError());
    EXPECT_EQ(planesOf(image), planesOf(reader->image()));
}

TEST_F(OrvelRawFile, TakesTheChannelsOfOldVersionsFromTheFileSize)
{
    // The header's 3 channels are ignored. For 300 pixels, 1200 samples give four planes, but 600
    // give one plane of double width, 60 columns, and not two planes.
    for (const auto& [samples, planes, cols] : {std::tuple(4, 4, 30), {2, 1, 60}, {1, 1, 30}}) {
        EXPECT_EQ(read(orvel(1, 30, 10, 3).add(2, std::vector<std::uint32_t>(300 * samples))).size(),
                  std::size_t(planes));
        EXPECT_EQ(reader->image().cols(), cols);
    }
}

TEST_F(OrvelRawFile, UsesTheDefaultHeaderWhereTheMagicIsMissing)
{
    // A missing magic is no error, even before a default header has been set.
    EXPECT_TRUE(open(FileBytes(440, false).add(2, {7})).read(metaData, false).isError());
    ImgReadOpOrvelRaw::Header header;
    std::copy_n(orvel(2, 1, 1, 1).bytes.data(), header.size(), header.begin());
    reader->setDefaultHeader(header);
    // The reader was opened before the default was set, so the default has to be taken up on
    // reading and not on opening.
    EXPECT_EQ(read(), Planes{{7}});
}

TEST_F(OrvelRawFile, PrintsTheHeadersSizeAndItsChannelsInPlaceOfBits)
{
    // The image of this file is twice as wide as its header says.
    open(orvel(1, 30, 10, 3).add(2, std::vector<std::uint32_t>(600))).readHeader(metaData);
    EXPECT_EQ(printedNumbers(*reader, true), (std::vector<std::size_t>{18, 30, 10, 3, 0}));
}

TEST_F(OrvelRawFile, RefusesWhatItCannotReadBeforeAllocating)
{
    // 65536 x 65536 would be 0 in 32 bits and so seem to fit into the file.
    expectRefusedBeforeAllocating({{FileBytes(0), "File is empty."},
                                   {FileBytes(439), "File is too small for header."},
                                   {orvel(3, 1, 1, 1), "Unsupported Orvel Raw file version 3"},
                                   {orvel(1, 65536, 65536, 1), "File is too small for specified dimensions."}});
}

TEST_F(RawImport, ReadsEachDepthAndByteOrder)
{
    // The parameters are width, height, bits, channels, offset and byte order. With 2 bits the
    // lowest pair of a byte comes first: 0xE4 gives 0, 1, 2, 3 and 0x1B gives 3, 2, 1, 0. The
    // native 16 bit case expects 0x0201 from the bytes 1 and 2, which holds only on a little
    // endian machine.
    const std::pair<CRaw::Parameters, Planes> cases[] = {
        {{1, 2, 16, 2, 2, CRaw::Native}, {{0x0201, 0x0605}, {0x0403, 0x0807}}},
        {{1, 2, 16, 2, 2, CRaw::BigEndian}, {{0x0102, 0x0506}, {0x0304, 0x0708}}},
        {{2, 1, 8, 4, 2, CRaw::BigEndian}, {{1, 5}, {2, 6}, {3, 7}, {4, 8}}},
        {{4, 2, 2, 1, 0, CRaw::LittleEndian}, {{0, 1, 2, 3, 3, 2, 1, 0}}},
        {{3, 2, 4, 1, 0, CRaw::Native}, {{4, 14, 0, 11, 1, 0}}}};
    for (const auto& [parameters, expected] : cases) {
        const Image image = noiseImage(parameters.channels, parameters.height, parameters.width);
        EXPECT_EQ(import(parameters, image).message(), "");
        EXPECT_EQ(planesOf(image), expected);
    }
}

TEST_F(RawImport, RefusesWhatDoesNotFitAndLeavesTheFileAlone)
{
    const Image one = noiseImage(1, 1, 1);
    EXPECT_TRUE(failsWith(import({0, 1, 8, 1}, one), "RAW parameters were not all set (0 x 1 x1 x 8)."));
    EXPECT_TRUE(failsWith(import({1, 1, 8, 1}, one, ""), "Invalid file access mode ''"));
    // An offset of 10 is the very end of the file, with no byte left for the one sample.
    EXPECT_TRUE(failsWith(import({1, 1, 8, 1, 10}, one), "in mode 'r' : Could not open file accessor."));
    EXPECT_TRUE(failsWith(import({65536, 65536, 8, 1}, one), "Could not open file accessor"));
    EXPECT_TRUE(failsWith(import({1, 1, 8, 4}, one), "Not same number of channels (4 != 1)."));
    EXPECT_TRUE(failsWith(import({1, 1, 8, 5}, noiseImage(5, 1, 1)), "wrong count of linepointers"));
    EXPECT_TRUE(failsWith(import({1, 1, 10, 1, 0, CRaw::BigEndian}, one), "non-native byte order"));
    EXPECT_TRUE(failsWith(import({1, 1, 10, 1}, one), "10 bits are not supported"));
    EXPECT_TRUE(failsWith(import({2, 1, 8, 1}, one), "smaller than the RAW file"));
    EXPECT_TRUE(failsWith(import({1, 1, 8, 1}, one, "w"), "No file is open for reading."));
    // The import with mode "w" came just before, so this shows that it neither emptied nor changed
    // the file.
    EXPECT_EQ(readFile(path, 100), content);
}

}
