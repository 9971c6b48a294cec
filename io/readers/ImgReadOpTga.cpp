/*
 * Decodes TGA pixels row by row into three colour planes. parseHeader works out the pixel layout,
 * loads the colour map if the pixels are indices, and leaves m_readOffset at the first pixel.
 * checkData then tests for the least amount of data the image can take. readRows unpacks runs into
 * a row, gets colours through colorOfPixel and places the row according to the origin and
 * interleaving in the descriptor.
 */
#include "io/readers/ImgReadOpTga.h"

#include "io/readers/samples/ByteCursor.h"
#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/samples/RunWriter.h"

namespace Kova
{

using namespace Strak;

namespace
{

enum Field
{
    IdLength = 0,
    MapType = 1,
    ImageType = 2,
    MapFirstIndex = 3,
    MapLength = 5,
    MapEntryBits = 7,
    Width = 12,
    Height = 14,
    PixelBits = 16,
    Descriptor = 17
};

// Bits of the descriptor byte. The interleaving is in its top two bits, so the shift leaves a
// value from 0 to 3.
constexpr int rightToLeft = 0x10;
constexpr int topDown = 0x20;
constexpr int interleaveShift = 6;
constexpr int maxMapEntries = 16384;
constexpr int longestRun = 128;

struct TypeInfo
{
    int code;
    const char* colors;
    const char* compression;
    const char* refusal = nullptr;
};

const TypeInfo& typeInfo(int code)
{
    static constexpr TypeInfo types[] = {
        {0, "none", "none", "TGA file does not contain image data (type %d file)"},
        {1, "RGB mapped", "none"},
        {2, "RGB unmapped", "none"},
        {3, "B&W unmapped", "none"},
        {9, "RGB mapped", "RLE"},
        {10, "RGB unmapped", "RLE"},
        {11, "B&W unmapped", "RLE"},
        {32, "RGB mapped", "Huffman,Delta & RLE", "cannot handle TGA type %d files"},
        {33, "RGB mapped", "Quadtree Huffman,Delta & RLE", "cannot handle TGA type %d files"},
        {-1, "Unknown", "Unknown", "invalid TGA image type %d"}};
    // The search leaves out the last entry and returns it when nothing matches, so the entry for
    // unknown types must stay last.
    return *std::find_if(std::begin(types), std::end(types) - 1, [&](const TypeInfo& t) { return t.code == code; });
}

ReaderFormat tgaFormat()
{
    ReaderFormat format("ImgReadOpTga", ImageSourceType::Tga, "Failed to read TGA file %s.");
    format.leavesGaps = true;
    format.readHeader.context = "readHeader failed.";
    format.readImageToImage.isLogged = false;
    return format;
}

int bytesOf(int bits, const char* refusal)
{
    if (bits != 8 && bits != 15 && bits != 16 && bits != 24 && bits != 32)
        throw ErrorValue(refusal, bits);
    // Rounds up to whole bytes: 15 bits take 2.
    return (bits + 7) / 8;
}

/// Grey in one byte, five bits a colour in two, else blue, green and red.
RunWriter<3>::Pixel colorOf(const unsigned char* bytes, int size)
{
    if (size == 1)
        return {bytes[0], bytes[0], bytes[0]};
    if (size > 2)
        return {bytes[2], bytes[1], bytes[0]};
    // The first byte is the low one. Bytes 0x1F 0x7C make 0x7C1F, which gives red 31, green 0 and
    // blue 31; the top bit is ignored.
    const auto field = [&](int shift) { return static_cast<std::uint16_t>((bytes[0] | bytes[1] << 8) >> shift & 31); };
    return {field(10), field(5), field(0)};
}

/// The rows in the order of the file, counted from its origin.
std::vector<int> rowOrder(int height, int interleave)
{
    // Height 6 with interleave 2 gives the rows 0, 4, 1, 5, 2, 3. An interleave of 3 is treated
    // like 0, as plain order.
    const int step = interleave == 2 ? 4 : interleave == 1 ? 2 : 1;
    std::vector<int> rows;
    for (int first = 0; first < step; ++first)
        for (int row = first; row < height; row += step)
            rows.push_back(row);
    return rows;
}

}

ImgReadOpTga::ImgReadOpTga(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(tgaFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

void ImgReadOpTga::parseHeader(MetaDataMap&)
{
    m_header.load(filePart(0, m_header.size));
    m_image.width = m_header.shortAt(Width);
    m_image.height = m_header.shortAt(Height);
    m_readOffset = m_header.size + filePart(m_header.size, m_header.byte(IdLength)).size();

    const int type = m_header.byte(ImageType);
    // Must precede the bit tests below, which hold just for the types that pass: 33, for instance,
    // would look mapped.
    if (const char* refusal = typeInfo(type).refusal)
        throw ErrorValue(refusal, type);
    // The low two bits tell mapped, colour and grey apart, and 8 marks runs: type 9 is mapped with
    // runs, type 3 is plain grey.
    m_isMapped = (type & 3) == 1;
    m_hasRuns = type & 8;
    const int pixelBits = m_header.byte(PixelBits);
    m_pixelBytes = bytesOf(pixelBits, "unknown pixel size (#2) - %d");
    m_image.depth = m_pixelBytes == 4 ? 4 : 3;
    // Such a pixel has its grey in the first byte. Its colour size becomes 1, or colorOf would
    // split it into five-bit fields, while m_pixelBytes stays 2 to step over the second byte.
    const bool isGreyWithAlpha = (type & 3) == 3 && pixelBits == 16;
    m_colorBytes = isGreyWithAlpha ? 1 : m_pixelBytes;

    const int entryBytes = (m_header.byte(MapEntryBits) + 7) / 8;
    // Reads at m_readOffset, so it must run before the offset moves past the map.
    if (m_isMapped)
        readColorMap();
    // An unmapped image may carry a map as well, and it has to be skipped. An ID of 10 bytes and
    // 256 entries of 3 bytes put the pixels at 18 + 10 + 768 = 796.
    if (m_header.byte(MapType) != 0)
        m_readOffset += m_header.shortAt(MapLength) * entryBytes;
    if (m_isMapped && m_pixelBytes > 2)
        throw ErrorValue("invalid pixel size %d", pixelBits);
    m_image.bitsPerComponent = (m_isMapped ? entryBytes : m_colorBytes) == 2 ? 5 : 8;
}

void ImgReadOpTga::readColorMap()
{
    if (const int type = m_header.byte(MapType); type != 1)
        throw ErrorValue(type == 0 ? "missing color map" : "invalid color map type %d", type);
    m_firstIndex = m_header.shortAt(MapFirstIndex);
    const int length = m_header.shortAt(MapLength);
    // The limit applies to the end of the index range, not to the length: first index 16000 with
    // 500 entries is refused.
    if (m_firstIndex + length > maxMapEntries)
        throw ErrorValue("color map contains too many (%d) colors", m_firstIndex + length);
    const int entryBytes = bytesOf(m_header.byte(MapEntryBits), "invalid colormap size %d");

    withMemoryText("Run out of memory.", [&] { m_colorMap.resize(length); });
    ByteCursor entries(file(), m_readOffset, ErrorValue("error reading color map in file."));
    for (Color& color : m_colorMap)
        color = colorOf(entries.take(entryBytes), entryBytes);
}

void ImgReadOpTga::checkData(const ImageShape&)
{
    const std::uint64_t pixels = m_image.width * m_image.height;
    // A run covers up to 128 pixels and takes a count byte and at least one pixel. At 640 by 480
    // with 3-byte pixels that makes 2400 runs and 9600 bytes. Runs may cross rows, so the whole
    // image is counted at once.
    const std::uint64_t fewestRuns = (pixels + longestRun - 1) / longestRun;
    filePart(m_readOffset, m_hasRuns ? fewestRuns * (1 + m_pixelBytes) : pixels * m_pixelBytes);
}

ImgReadOpTga::Color ImgReadOpTga::colorOfPixel(const unsigned char* bytes) const
{
    if (!m_isMapped)
        return colorOf(bytes, m_colorBytes);
    const int index = m_pixelBytes == 1 ? bytes[0] : bytes[0] | bytes[1] << 8;
    // The map holds its entries from m_firstIndex on: with a first index of 16, index 20 is entry
    // 4. Indices come from the file and may miss the map on either side.
    if (index < m_firstIndex || index - m_firstIndex >= static_cast<int>(m_colorMap.size()))
        throw ErrorValue("color index %d lies outside of the color map", index);
    return m_colorMap[index - m_firstIndex];
}

void ImgReadOpTga::decode(Image& image)
{
    if (!lut()) {
        logError("No LUT files selected");
        throw ErrorValue("System error : No LUT file.");
    }
    try {
        readRows(image);
    } catch (const std::bad_alloc&) {
        logError("Ran out of memory.");
        throw ErrorValue("Error loading image.");
    }
}

void ImgReadOpTga::readRows(Image& image) const
{
    const PlaneMapper mapper(image, 3, {}, lut());
    ByteCursor data(file(), m_readOffset, endOfFile());
    RunWriter<3> row(width());

    // A run may go on in the next row.
    int left = 0;
    bool isRepeat = false;
    const unsigned char* repeated = nullptr;
    // Code 133 repeats one pixel 133 % 128 + 1 = 6 times; code 5 announces 6 separate pixels.
    // Without runs, a row counts as one run of separate pixels.
    const auto startRun = [&] {
        const int code = m_hasRuns ? data.takeByte() : 0;
        left = m_hasRuns ? code % longestRun + 1 : width();
        isRepeat = code >= longestRun;
        repeated = isRepeat ? data.take(m_pixelBytes) : nullptr;
    };

    const int descriptor = m_header.byte(Descriptor);
    const bool isMirrored = descriptor & rightToLeft;
    for (const int y : rowOrder(height(), descriptor >> interleaveShift)) {
        for (row.restart(); row.room() > 0;) {
            if (left == 0)
                startRun();
            // Splits a run at the row's end: at width 100, a run of 128 gives 100 pixels here and
            // leaves 28 for the next row in file order.
            const int count = std::min(left, row.room());
            row.write(count, isRepeat, [&] { return colorOfPixel(isRepeat ? repeated : data.take(m_pixelBytes)); });
            left -= count;
        }
        // y counts from the file's origin. Unless that is at the top, row 0 lands on the last
        // image row; a mirrored row starts at the last column and goes left.
        mapper.storeLine(
            row.samples(), width(),
            {descriptor & topDown ? y : height() - 1 - y, isMirrored ? width() - 1 : 0, 0, isMirrored ? -1 : 1});
    }
}

void ImgReadOpTga::describe(ImageInfo& info) const
{
    const TypeInfo& type = typeInfo(m_header.byte(ImageType));
    const int descriptor = m_header.byte(Descriptor);
    info.addLine("color type       ", "%s", type.colors);
    info.addLine("compression      ", "%s", type.compression);
    info.addLine("inverleaved      ", "%s", nameOf(descriptor >> interleaveShift, {{0, "no"}, {1, "2x"}, {2, "4x"}}));
    info.addLine("orientation      ", "%s", descriptor & topDown ? "top left" : "bottom left");
    info.addLine("PixelSize        ", "%d", m_header.byte(PixelBits));
    info.addLine("MaxVal           ", "%d", (1 << m_image.bitsPerComponent) - 1);
    info.addLine("IDLength         ", "%d", m_header.byte(IdLength));
    info.addLine("CoMapType        ", "%d", m_header.byte(MapType));
    info.addLine("CoMap first index", "%d", m_header.shortAt(MapFirstIndex));
    info.addLine("CoMap size       ", "%d", m_header.shortAt(MapLength));
}

}
