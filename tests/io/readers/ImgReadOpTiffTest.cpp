#include "io/readers/ImgReadOpTiff.h"

#include "ReaderTest.h"
#include "support/TestImages.h"

#include <tiffio.h>
#include <zlib.h>

#include <map>

namespace Kova::test
{
namespace
{

using Tags = std::map<int, std::vector<std::uint32_t>>;

/// Appends a directory with these tags, all as 16-bit numbers but for the few that need another type.
std::uint32_t addDirectory(FileBytes& file, const Tags& tags)
{
    FileBytes entries(0, false);
    for (const auto& [tag, values] : tags) {
        const int size = tag == TIFFTAG_DNGVERSION ? 1 : tag == TIFFTAG_SUBIFD ? 4 : 2;
        entries.add(2, {std::uint32_t(tag), size == 1 ? TIFF_BYTE : size == 4 ? TIFF_LONG : TIFF_SHORT});
        entries.add(4, {std::uint32_t(values.size())});
        if (size * values.size() <= 4) {
            entries.bytes += FileBytes(0, false).add(size, values).add(4, {0}).bytes.substr(0, 4);
        } else {
            entries.add(4, {std::uint32_t(file.bytes.size())});
            file.add(size, values);
        }
    }
    const std::uint32_t offset = file.bytes.size();
    file.add(2, {std::uint32_t(tags.size())}).putText(offset + 2, entries.bytes).add(4, {0});
    return offset;
}

/// An uncompressed picture in one strip, grey or RGB unless further tags say otherwise.
FileBytes tiffFile(std::uint32_t width, std::uint32_t height, std::uint32_t bits, std::uint32_t channels,
                   const std::vector<std::uint32_t>& samples, Tags tags = {})
{
    FileBytes file = FileBytes(8, false).putText(0, "II*").add(bits / 8, samples);
    tags.insert({{TIFFTAG_IMAGEWIDTH, {width}},
                 {TIFFTAG_IMAGELENGTH, {height}},
                 {TIFFTAG_BITSPERSAMPLE, {bits}},
                 {TIFFTAG_SAMPLESPERPIXEL, {channels}},
                 {TIFFTAG_PHOTOMETRIC, {channels < 3 ? 1u : 2u}}});
    if (!tags.count(TIFFTAG_TILEOFFSETS))
        tags.insert(
            {{TIFFTAG_STRIPOFFSETS, {8}}, {TIFFTAG_STRIPBYTECOUNTS, {std::uint32_t(samples.size() * bits / 8)}}});
    return file.put(4, 4, addDirectory(file, tags));
}

/// A picture whose strips, or tiles where the tags give their size, are these bytes. An empty one was never written.
FileBytes compressedFile(std::uint32_t compression, std::uint32_t width, std::uint32_t height, std::uint32_t bits,
                         std::uint32_t channels, const std::vector<std::string>& pieces, Tags tags = {})
{
    const bool isTiled = tags.count(TIFFTAG_TILEWIDTH);
    std::vector<std::uint32_t> bytes;
    for (const std::string& piece : pieces) {
        tags[isTiled ? TIFFTAG_TILEOFFSETS : TIFFTAG_STRIPOFFSETS].push_back(piece.empty() ? 0 : 8 + bytes.size());
        tags[isTiled ? TIFFTAG_TILEBYTECOUNTS : TIFFTAG_STRIPBYTECOUNTS].push_back(piece.size());
        bytes.insert(bytes.end(), piece.begin(), piece.end());
    }
    tags.insert({{TIFFTAG_COMPRESSION, {compression}}, {TIFFTAG_BITSPERSAMPLE, {bits}}});
    return tiffFile(width, height, 8, channels, bytes, tags);
}

/// Level 0 keeps the bytes as they are, behind seven others.
std::string deflated(const std::string& bytes, int level = 6)
{
    uLongf size = compressBound(bytes.size());
    std::string result(size, '\0');
    compress2(reinterpret_cast<Bytef*>(result.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()),
              bytes.size(), level);
    return result.substr(0, size);
}

/// The JPEG stream, with its tables, of 8 x 8 pixels whose samples all have this value.
std::string flatJpeg(int channels, char value)
{
    const TemporaryDirectory directory;
    const std::string path = directory.write("flat", "");
    std::string bytes(8 * 8 * channels, value);
    TIFF* file = TIFFOpen(path.c_str(), "w");
    for (const auto& [tag, number] : {std::pair(TIFFTAG_IMAGEWIDTH, 8),
                                      {TIFFTAG_IMAGELENGTH, 8},
                                      {TIFFTAG_BITSPERSAMPLE, 8},
                                      {TIFFTAG_SAMPLESPERPIXEL, channels},
                                      {TIFFTAG_PHOTOMETRIC, channels == 1 ? PHOTOMETRIC_MINISBLACK : PHOTOMETRIC_RGB},
                                      {TIFFTAG_COMPRESSION, COMPRESSION_JPEG},
                                      {TIFFTAG_JPEGQUALITY, 100},
                                      {TIFFTAG_JPEGTABLESMODE, 0}})
        TIFFSetField(file, tag, number);
    TIFFWriteEncodedStrip(file, 0, bytes.data(), bytes.size());
    TIFFClose(file);

    file = TIFFOpen(path.c_str(), "r");
    bytes.resize(TIFFRawStripSize(file, 0));
    TIFFReadRawStrip(file, 0, bytes.data(), bytes.size());
    TIFFClose(file);
    return bytes;
}

Planes flat(int planes, int pixels, int value)
{
    return Planes(planes, std::vector<int>(pixels, value));
}

class Tiff : public ReaderTest<ImgReadOpTiff>
{
protected:
    Tiff()
    {
        messages.clear();
        TIFFSetWarningHandler(nullptr);
        TIFFSetErrorHandler([](const char*, const char* format, va_list arguments) {
            char line[1024];
            std::vsnprintf(line, sizeof line, format, arguments);
            messages += line;
        });
    }

    static inline std::string messages;
};

}

TEST_F(Tiff, KeepsGreyAsItIsStored)
{
    EXPECT_EQ(read(tiffFile(1, 2, 16, 1, {1, 60000})), (Planes{{1, 60000}}));
    EXPECT_EQ(read(tiffFile(2, 1, 8, 1, {1, 255})), (Planes{{1, 255}}));
    EXPECT_EQ(read(tiffFile(2, 1, 8, 1, {1, 255}, {{TIFFTAG_SAMPLEFORMAT, {2}}})), (Planes{{1, 65535}}));
    EXPECT_EQ(read(tiffFile(2, 1, 8, 1, {1, 255}, {{TIFFTAG_PHOTOMETRIC, {0}}})), (Planes{{254, 0}}));
    EXPECT_EQ(read(tiffFile(2, 1, 16, 1, {1, 255}, {{TIFFTAG_PHOTOMETRIC, {0}}})), (Planes{{65534, 65280}}));
    EXPECT_EQ(printed("photometric"), "PHOTOMETRIC_MINISWHITE");
}

TEST_F(Tiff, RendersEightBitColoursWithoutMultiplyingByAlpha)
{
    EXPECT_EQ(read(tiffFile(1, 2, 8, 4, {10, 20, 30, 40, 50, 60, 70, 80}, {{TIFFTAG_EXTRASAMPLES, {2}}})),
              (Planes{{10, 50}, {20, 60}, {30, 70}, {40, 80}}));
    EXPECT_EQ(printed("bits per sample"), "8 8 8 8 ");

    open(tiffFile(2, 1, 8, 3, {1, 2, 3, 4, 5, 6}, {{TIFFTAG_ORIENTATION, {2}}})).setExpand8Bit(true);
    EXPECT_EQ(read(), (Planes{{1024, 256}, {1280, 512}, {1536, 768}}));

    std::vector<std::uint32_t> palette(3 * 256);
    palette[1] = 0x0900;
    palette[256 + 1] = 0x0800;
    EXPECT_EQ(read(tiffFile(2, 1, 8, 1, {1, 0}, {{TIFFTAG_PHOTOMETRIC, {3}}, {TIFFTAG_COLORMAP, palette}})),
              (Planes{{9, 0}, {8, 0}, {0, 0}}));
}

TEST_F(Tiff, ReadsSixteenBitStripsAlsoWithoutTheirAlpha)
{
    EXPECT_EQ(read(tiffFile(2, 1, 16, 4, {1, 2, 3, 4, 5, 6, 7, 60000})), (Planes{{1, 5}, {2, 6}, {3, 7}, {4, 60000}}));
    Image image = noiseImage(3, 1, 2);
    EXPECT_FALSE(reader->readImageToImage(metaData, image).isError());
    EXPECT_EQ(planesOf(image), (Planes{{1, 5}, {2, 6}, {3, 7}}));
}

TEST_F(Tiff, CutsTilesAtTheEdges)
{
    for (const std::uint32_t bits : {8, 16}) {
        const auto value = [&](int plane, int y, int x) { return (10000 * plane + 100 * y + x) % (1 << bits); };
        const std::uint32_t tileSize = 16 * 16 * 3 * bits / 8;
        std::vector<std::uint32_t> samples;
        Tags tags = {{TIFFTAG_TILEWIDTH, {16}}, {TIFFTAG_TILELENGTH, {16}}};
        for (int tile = 0; tile < 4; ++tile) {
            tags[TIFFTAG_TILEOFFSETS].push_back(8 + tile * tileSize);
            tags[TIFFTAG_TILEBYTECOUNTS].push_back(tileSize);
            for (int i = 0; i < 16 * 16 * 3; ++i)
                samples.push_back(value(i % 3, tile / 2 * 16 + i / 48, tile % 2 * 16 + i / 3 % 16));
        }
        EXPECT_EQ(read(tiffFile(21, 19, bits, 3, samples, tags)), planesOf(makeImage(3, 19, 21, value))) << bits;
    }
}

TEST_F(Tiff, PassesOverTheThumbnailOfADng)
{
    FileBytes file = tiffFile(2, 1, 16, 1, {7, 8});
    const std::uint32_t picture = ByteView(file.bytes.data(), 8).read<std::uint32_t>(4);
    Tags thumbnail = {{TIFFTAG_SUBFILETYPE, {1}},     {TIFFTAG_IMAGEWIDTH, {1}},  {TIFFTAG_IMAGELENGTH, {1}},
                      {TIFFTAG_BITSPERSAMPLE, {8}},   {TIFFTAG_PHOTOMETRIC, {1}}, {TIFFTAG_STRIPOFFSETS, {8}},
                      {TIFFTAG_STRIPBYTECOUNTS, {1}}, {TIFFTAG_SUBIFD, {picture}}};
    const auto withThumbnail = [&] { return file.put(4, 4, addDirectory(file, thumbnail)); };
    EXPECT_EQ(read(withThumbnail()), Planes{{7}});
    thumbnail[TIFFTAG_DNGVERSION] = {1, 4, 0, 0};
    EXPECT_EQ(read(withThumbnail()), (Planes{{7, 8}}));
    thumbnail[TIFFTAG_SUBIFD] = {9000};
    expectRefused({{withThumbnail(), "Unable to read TIFF tags."}});
}

TEST_F(Tiff, ReportsDamagedStrips)
{
    for (const std::uint32_t compression : {COMPRESSION_ADOBE_DEFLATE, COMPRESSION_LZW}) {
        const Tags tags = {{TIFFTAG_COMPRESSION, {compression}}};
        expectRefused({{tiffFile(1, 1, 8, 3, {1, 2, 3}, tags), "error reading image"},
                       {tiffFile(1, 1, 16, 3, {1, 2, 3}, tags), "corrupt image"},
                       {tiffFile(3, 1, 8, 1, {1, 2, 3}, tags), "corrupt image"}});
    }
}

TEST_F(Tiff, InflatesEachStripAndTileToItsEnd)
{
    const Tags strips = {{TIFFTAG_ROWSPERSTRIP, {16}}};
    const Tags tiles = {{TIFFTAG_TILEWIDTH, {16}}, {TIFFTAG_TILELENGTH, {16}}};
    const std::tuple<int, int, Tags, const char*> layouts[] = {{8, 1, strips, "corrupt image"},
                                                               {8, 3, strips, "error reading image"},
                                                               {8, 3, tiles, "error reading image"},
                                                               {16, 3, strips, "corrupt image"},
                                                               {16, 3, tiles, "corrupt image"}};
    for (const std::uint32_t code : {COMPRESSION_ADOBE_DEFLATE, COMPRESSION_DEFLATE})
        for (const auto& [bits, channels, tags, error] : layouts) {
            SCOPED_TRACE(testing::Message() << code << ' ' << bits << ' ' << channels << ' ' << tags.size());
            const std::string full(16 * 16 * channels * bits / 8, '\1');
            const std::string sound = deflated(full, 0);
            std::string spoilt = sound;
            spoilt[7] = 0;

            // The second piece reaches beyond the picture: some writers fill up their last strip.
            EXPECT_EQ(read(compressedFile(code, 16, 19, bits, channels, {sound, sound}, tags)),
                      flat(channels, 16 * 19, bits == 8 ? 1 : 257));
            for (const std::string& second : {spoilt, deflated(full + "ab", 0), sound.substr(0, sound.size() - 4)})
                for (const int height : {19, 32})
                    expectRefused({{compressedFile(code, 16, height, bits, channels, {sound, second}, tags), error}});
        }
}

TEST_F(Tiff, InflatesBytesWithTheirLowestBitFirstAndAnOnlyStripThatIsFilledUp)
{
    std::string reversed = deflated("\1\2\3");
    TIFFReverseBits(reinterpret_cast<std::uint8_t*>(reversed.data()), reversed.size());
    EXPECT_EQ(read(compressedFile(COMPRESSION_DEFLATE, 1, 1, 8, 3, {reversed}, {{TIFFTAG_FILLORDER, {2}}})),
              (Planes{{1}, {2}, {3}}));

    const std::string twoRows = deflated("\1\2\3\4\5\6", 0);
    EXPECT_EQ(read(compressedFile(COMPRESSION_DEFLATE, 1, 1, 8, 3, {twoRows}, {{TIFFTAG_ROWSPERSTRIP, {2}}})),
              (Planes{{1}, {2}, {3}}));
    expectRefused({{compressedFile(COMPRESSION_DEFLATE, 1, 1, 8, 3, {twoRows}), "error reading image"}});
}

TEST_F(Tiff, ClearsWhatAFailedReadDoesNotWrite)
{
    open(compressedFile(COMPRESSION_LZW, 2, 1, 8, 3, {"\xFF\xFF"})).read(metaData, false);
    Image view = reader->image();
    view.plane(1).fill(0xABCD);
    EXPECT_TRUE(failsWith(reader->read(metaData, false), "error reading image"));
    EXPECT_EQ(planesOf(reader->image()), flat(3, 2, 0));
}

TEST_F(Tiff, FailsWhereACodecWarnsOfDamage)
{
    const auto withoutItsScan = [](const std::string& jpeg) { return jpeg.substr(0, jpeg.size() - 4) + "\xFF\xD9"; };
    const std::string runOfNine = "\xF8\1";
    expectRefused({{compressedFile(COMPRESSION_JPEG, 8, 8, 8, 1, {withoutItsScan(flatJpeg(1, 50))}), "corrupt image"},
                   {compressedFile(COMPRESSION_JPEG, 8, 8, 8, 3, {withoutItsScan(flatJpeg(3, 50))}), "error reading"},
                   {compressedFile(COMPRESSION_JPEG, 16, 8, 8, 3, {flatJpeg(3, 50)}), "error reading image"},
                   {compressedFile(COMPRESSION_PACKBITS, 4, 2, 8, 1, {runOfNine + runOfNine}), "corrupt image"},
                   {compressedFile(COMPRESSION_PACKBITS, 2, 1, 8, 3, {runOfNine}), "error reading image"},
                   {compressedFile(COMPRESSION_PACKBITS, 1, 1, 16, 3, {runOfNine}), "corrupt image"}});
}

TEST_F(Tiff, ReadsSoundFilesThatLibtiffWarnsOf)
{
    // Codes of nine bits from the lowest bit on: clear, 7, 8, end.
    const std::string oldLzw = FileBytes(0, false).add(4, {256 | 7 << 9 | 8 << 18 | 1 << 27, 8}).bytes;
    EXPECT_EQ(read(compressedFile(COMPRESSION_LZW, 2, 1, 8, 1, {oldLzw})), (Planes{{7, 8}}));

    const std::string jpeg = flatJpeg(3, '\x80');
    EXPECT_EQ(read(compressedFile(COMPRESSION_OJPEG, 8, 8, 8, 3, {jpeg})), flat(3, 64, 128));
    EXPECT_EQ(read(compressedFile(COMPRESSION_JPEG, 8, 11, 8, 3, {jpeg, jpeg}, {{TIFFTAG_ROWSPERSTRIP, {8}}})),
              flat(3, 88, 128));
    // Old-style JPEG may keep all its data outside the strips.
    const Tags outside = {{TIFFTAG_COMPRESSION, {COMPRESSION_OJPEG}},
                          {TIFFTAG_JPEGIFOFFSET, {8}},
                          {TIFFTAG_JPEGIFBYTECOUNT, {std::uint32_t(jpeg.size())}},
                          {TIFFTAG_STRIPOFFSETS, {0}},
                          {TIFFTAG_STRIPBYTECOUNTS, {0}}};
    EXPECT_EQ(read(tiffFile(8, 8, 8, 3, {jpeg.begin(), jpeg.end()}, outside)), flat(3, 64, 128));

    const Tags narrowPalette = {
        {TIFFTAG_PHOTOMETRIC, {3}}, {TIFFTAG_COLORMAP, std::vector<std::uint32_t>(3 * 256, 9)}, {65000, {1}}};
    EXPECT_EQ(read(tiffFile(1, 1, 8, 1, {0}, narrowPalette)), flat(3, 1, 9));
}

TEST_F(Tiff, RefusesStripsAndTilesThatWereNeverWritten)
{
    const auto twoStrips = [](int bits, int channels, std::vector<std::uint32_t> offsets, std::uint32_t secondCount) {
        return tiffFile(1, 2, bits, channels, std::vector<std::uint32_t>(2 * channels),
                        {{TIFFTAG_ROWSPERSTRIP, {1}},
                         {TIFFTAG_STRIPOFFSETS, offsets},
                         {TIFFTAG_STRIPBYTECOUNTS, {std::uint32_t(channels * bits / 8), secondCount}}});
    };
    const Tags tiles = {{TIFFTAG_TILEWIDTH, {16}}, {TIFFTAG_TILELENGTH, {16}}};
    expectRefusedBeforeAllocating(
        {{twoStrips(8, 1, {8, 0}, 1), "corrupt image"},
         {twoStrips(16, 3, {8}, 6), "corrupt image"},
         {twoStrips(8, 3, {8, 11}, 0), "error reading image"},
         {compressedFile(COMPRESSION_NONE, 17, 1, 16, 3, {std::string(1536, 'a'), ""}, tiles), "corrupt image"}});
}

TEST_F(Tiff, RefusesWhatItCannotReadBeforeAllocating)
{
    const std::tuple<FileBytes, const char*, const char*> cases[] = {
        {tiffFile(1, 1, 16, 3, {1, 2, 3}, {{TIFFTAG_ORIENTATION, {3}}}), "unsupported image type",
         "unsupported orientation ORIENTATION_BOTRIGHT"},
        {tiffFile(1, 1, 8, 3, {1, 2, 3}, {{TIFFTAG_ORIENTATION, {5}}}), "unsupported image type",
         "unsupported orientation ORIENTATION_LEFTTOP"},
        {tiffFile(1, 1, 8, 1, {1}, {{TIFFTAG_ORIENTATION, {4}}}), "unsupported image type", ""},
        {tiffFile(1, 1, 16, 1, {1}, {{TIFFTAG_SAMPLEFORMAT, {3}}}), "unsupported image type", ""},
        {tiffFile(1, 1, 16, 4, {1, 2, 3, 4}, {{TIFFTAG_PHOTOMETRIC, {5}}}), "unsupported image type",
         "PHOTOMETRIC_SEPARATED"},
        {tiffFile(4, 4, 8, 3, std::vector<std::uint32_t>(18, 128),
                  {{TIFFTAG_PHOTOMETRIC, {6}}, {TIFFTAG_YCBCRSUBSAMPLING, {4, 4}}}),
         "unsupported image type", "unsupported vertical subsampling 4"},
        {tiffFile(1, 1, 8, 2, {1, 2}), "unspecified TIFF error", "with 2 color channels not supported"},
        {tiffFile(1, 1, 8, 1, {1}, {{TIFFTAG_BITSPERSAMPLE, {4}}}), "unsupported bits per sample value 4.", ""},
        {tiffFile(1, 1, 8, 1, {1}, {{TIFFTAG_PHOTOMETRIC, {3}}}), "Unable to read TIFF tags.", ""},
        {tiffFile(9000, 9000, 16, 3, {1, 2, 3}), "corrupt image", ""}};
    for (const auto& [file, error, reason] : cases) {
        expectRefusedBeforeAllocating({{file, error}});
        EXPECT_NE(messages.find(reason), std::string::npos) << messages;
    }
    reader->close();
    EXPECT_TRUE(failsWith(reader->readHeader(metaData), "TIFF handler not opened."));
    EXPECT_EQ(ImgReadOpTiff("ftp://me:secret@host/a.tif").open().message().find("secret"), std::string::npos);
    EXPECT_EQ(messages.find("secret"), std::string::npos);
}

}
