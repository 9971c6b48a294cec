#include "io/readers/ImgReadOpTiff.h"

#include "ReaderTest.h"
#include "support/TestImages.h"

#include <tiffio.h>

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
    const Tags deflated = {{TIFFTAG_COMPRESSION, {COMPRESSION_ADOBE_DEFLATE}}};
    expectRefused({{tiffFile(1, 1, 8, 3, {1, 2, 3}, deflated), "error reading image"},
                   {tiffFile(1, 1, 16, 3, {1, 2, 3}, deflated), "corrupt image"},
                   {tiffFile(3, 1, 8, 1, {1, 2, 3}, deflated), "corrupt image"}});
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
