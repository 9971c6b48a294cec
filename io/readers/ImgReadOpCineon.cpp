/*
 * Decodes Cineon pictures with 10-bit samples in one, three or four channels into three planes.
 * The header is loaded first and its byte order found; the picture's size and every later step
 * rest on its fields. Before pixels are touched, the layout is checked and the sample data is
 * confirmed to lie within the file. Decoding then walks through the samples line by line and
 * places each line as the orientation asks. The description uses the header alone, so it can also
 * name layouts that decoding refuses.
 */
#include "io/readers/ImgReadOpCineon.h"

#include "io/readers/header/LoaderOptions.h"
#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/samples/SampleStream.h"

namespace Kova
{

using namespace Strak;

namespace
{

// Byte offsets into the header, to be read with the accessor that fits the field's width: byte,
// word, signedWord or floatAt.
enum Field
{
    DataOffset = 4,
    TotalSize = 20,
    Orientation = 192,
    Channels = 193,
    // Of the first channel; the records of the others follow.
    Bits = 198,
    PixelsPerLine = 200,
    Lines = 204,
    MinimumData = 208,
    MinimumQuantity = 212,
    MaximumData = 216,
    MaximumQuantity = 220,

    WhitePoint = 420,
    RedPrimary = 428,
    GreenPrimary = 436,
    BluePrimary = 444,
    Interleave = 680,
    Packing = 681,
    LinePadding = 684,
    ChannelPadding = 688
};

constexpr std::uint32_t genericHeaderSize = 1024;
constexpr int channelRecords = 8;
// Distance between the records of two channels: the minimum of channel 2 is at 208 + 2 * 28 = 264.
constexpr int channelRecordSize = 28;
constexpr int firstTransposed = 4;

// A channel count that can be decoded, with the texts for pixel data that runs past the file's end
// and for memory that runs out.
struct ChannelCount
{
    int channels;
    const char* readContext;
    const char* noMemory;
};

const ChannelCount& channelCount(int channels)
{
    // Static, because the caller gets a reference into the table.
    static constexpr ChannelCount counts[] = {
        {1, "Error reading image data.", "Out of memory."},
        {3, "", "Out of memory (scanlineBuf)."},
        {4, "unexpected end of file while reading image data", "Out of memory (cannot allocate RGBA buffer)."}};
    for (const ChannelCount& count : counts)
        if (count.channels == channels)
            return count;
    throw ErrorValue("Cineon images with %d channels are not supported.", channels);
}

FieldShifts shiftsOf(int packing)
{
    if (packing != 5 && packing != 6 && packing != 99)
        throw ErrorValue("Unknown packing %d.", packing).addContext("Could not set masks.");
    // The check above leaves 99 as the only value for the last branch; a new packing has to be
    // added in both places.
    return packing == 5 ? fieldsPaddedBelow : packing == 6 ? fieldsPaddedAbove : fieldsFromLowestBit;
}

/// Bit 0 of the orientation turns the order of the lines round, bit 1 that of a line's pixels; bit 2 makes lines
/// columns.
LinePlace placeOf(int orientation, int line, int lines, int pixels)
{
    const int across = orientation & 1 ? lines - 1 - line : line;
    const int start = orientation & 2 ? pixels - 1 : 0;
    const int step = orientation & 2 ? -1 : 1;
    return orientation >= firstTransposed ? LinePlace{start, across, step, 0} : LinePlace{across, start, 0, step};
}

ReaderFormat cineonFormat()
{
    ReaderFormat format("ImgReadOpCineon", ImageSourceType::Cineon, "Failed to read CIN file %s.");
    format.readHeader.isLogged = false;
    format.moreColumns = {"readImageToImage failed. File contains more columns than image",
                          "file contains more columns than image"};
    format.moreLines = {"readImageToImage failed. File contains more lines than image",
                        "file contains more lines than image"};
    return format;
}

}

ImgReadOpCineon::ImgReadOpCineon(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(cineonFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

ErrorValue ImgReadOpCineon::setLoaderOptions(const std::string& options)
{
    std::string own;
    if (extractLoaderOptions(m_image.sourceType, own, options) != 0)
        return logged(ErrorValue("invalid Cineon loader options %s", options));
    // An unknown option also switches alpha off before it is refused, whereas a failed extraction
    // above leaves the earlier choice in place.
    m_showsAlpha = own == "alpha";
    if (!m_showsAlpha && !own.empty() && own != "default")
        return logged(ErrorValue("invalid Cineon loader option '%s'", own));
    return {};
}

void ImgReadOpCineon::parseHeader(MetaDataMap&)
{
    if (!file().contains(0, m_header.size))
        throw ErrorValue("Could not read Fido header.");
    m_header.load(file());
    // The byte order has to be known before the multi-byte fields below are read.
    m_image.isByteSwapped = m_header.detectBigEndian<std::uint32_t>(0x802A5FD7);
    m_image.bitsPerComponent = m_header.byte(Bits);
    m_image.width = m_header.word(PixelsPerLine);
    m_image.height = m_header.word(Lines);
    // The image has the size after turning: 200 pixels per line and 100 lines with orientation 4
    // become 100 columns and 200 rows.
    if (m_header.byte(Orientation) >= firstTransposed)
        std::swap(m_image.width, m_image.height);
    // Holds for one channel too, since decode then fills all three planes from that channel.
    m_image.depth = 3;
}

void ImgReadOpCineon::checkLayout() const
{
    const bool isGrey = m_header.byte(Channels) == 1;
    // Read as signed, so that a field of all ones compares as -1.
    const int padding = m_header.signedWord(LinePadding);
    const int interleave = m_header.byte(Interleave);
    // The size calculation and the sample stream are both fixed to 10 bits.
    if (m_image.bitsPerComponent != 10)
        throw ErrorValue("Unsupported image type (bits %d).", m_image.bitsPerComponent);
    if (m_header.byte(Orientation) > 7)
        throw ErrorValue("Unsupported image type (orientation %d).", m_header.byte(Orientation));
    // All ones stands for a field that is not set.
    if (padding != 0 && (isGrey || padding != -1))
        throw ErrorValue("Unsupported image type (EOL padding %d).", padding);
    if (isGrey && m_header.byte(Packing) == 99)
        throw ErrorValue("Unsupported image type (packing %d).", m_header.byte(Packing));
    // Decoding expects the channels of a pixel side by side. Values other than 1 and 2 are taken
    // to mean that, and with a single channel the field does not matter.
    if (!isGrey && (interleave == 1 || interleave == 2))
        throw ErrorValue("Unsupported image type (interleave %d).", interleave);
}

/// The samples run on from line to line, whatever the channel count.
ByteView ImgReadOpCineon::pixelData() const
{
    const std::uint32_t offset = m_header.word(DataOffset);
    if (offset > file().size())
        throw ErrorValue("Illegal seek offset.").addContext("Could not fseek to %d.", offset);
    if (offset < genericHeaderSize)
        throw ErrorValue(offsetInsideHeader, offset);
    const ChannelCount& count = channelCount(m_header.byte(Channels));
    checkLayout();
    // Counted for the whole picture at once, without rounding for each line. The swap of width and
    // height for turned pictures does not change the product.
    const std::uint64_t size = SampleStream::byteCount(10, m_image.width * m_image.height * count.channels);
    ByteView data = withContext([&] { return filePart(offset, size); }, count.readContext);
    // The view from filePart is little-endian by default, so the order found in the header has to
    // be set on it.
    data.setOrder(byteOrder());
    return data;
}

void ImgReadOpCineon::checkData(const ImageShape&)
{
    // Both calls are made only for what they throw. An unknown packing is therefore reported ahead
    // of any fault in the layout.
    shiftsOf(m_header.byte(Packing));
    pixelData();
}

void ImgReadOpCineon::decode(Image& image)
{
    const int channels = m_header.byte(Channels);
    // Taken from the header and not from m_image, whose width and height are swapped for turned
    // pictures; lines are walked here as they are stored.
    const int pixels = m_header.signedWord(PixelsPerLine);
    const int lines = m_header.signedWord(Lines);
    PlaneMapper::Layout layout{channels};
    // Each plane takes the last sample of a pixel: the only one of a grey picture, or the fourth
    // when alpha is to be shown. With three channels the alpha option changes nothing.
    if (channels == 1 || (channels == 4 && m_showsAlpha))
        layout.samples.fill(channels - 1);

    const PlaneMapper mapper(image, 3, layout, lut());
    SampleStream stream(pixelData(), 10, shiftsOf(m_header.byte(Packing)));
    const std::size_t samplesPerLine = static_cast<std::size_t>(pixels) * channels;
    withMemoryText(channelCount(channels).noMemory, [&] {
        for (int line = 0; line < lines; ++line)
            mapper.storeLine(stream.read(line * samplesPerLine, samplesPerLine), pixels,
                             placeOf(m_header.byte(Orientation), line, lines, pixels));
    });
}

void ImgReadOpCineon::describe(ImageInfo& info) const
{
    const auto addPair = [&](std::string label, const char* format, int first, int second) {
        info.addLine(std::move(label), format, floatText(m_header.floatAt(first)), floatText(m_header.floatAt(second)));
    };
    info.addByteOrder("byte order              ", m_image.isByteSwapped);
    info.addLine("channels                ", "%d", m_header.byte(Channels));
    info.addLine("packing                 ", "%d", m_header.byte(Packing));
    // Interleaves 1 and 2 are named here although checkLayout refuses them for pictures with more
    // than one channel.
    info.addNamedValue("dataInterleave          ", m_header.byte(Interleave),
                       {{0, "pixel interleave (rgbrgbrgbrgb...)"},
                        {1, "line interleave (rrr...ggg...bbb...)"},
                        {2, "channel interleave"}});
    info.addLine("data offset             ", "%lu", m_header.word(DataOffset));
    info.addLine("total file size         ", "%lu", m_header.word(TotalSize));
    info.addLine("end of line padding     ", "%d", m_header.signedWord(LinePadding));
    info.addLine("end of channel padding  ", "%d", m_header.signedWord(ChannelPadding));
    addPair("colourTemperature      x,y ", "%s,%s", WhitePoint, WhitePoint + 4);
    addPair("redPrimaryChromaticity x,y ", "%s,%s", RedPrimary, RedPrimary + 4);
    addPair("grnPrimaryChromaticity x,y ", "%s,%s", GreenPrimary, GreenPrimary + 4);
    addPair("bluPrimaryChromaticity x,y ", "%s,%s", BluePrimary, BluePrimary + 4);
    // The channel byte can claim up to 255 records, but there is room for 8. A ninth would start
    // its minimum at 208 + 224 = 432, inside the red primary.
    for (int channel = 0; channel < std::min(m_header.byte(Channels), channelRecords); ++channel) {
        const std::string name = formatString("channel[%d]", channel);
        const int record = channel * channelRecordSize;
        addPair(name + " dataRange     ", "%s ... %s", record + MinimumData, record + MaximumData);
        addPair(name + " quantityRange ", "%s ... %s", record + MinimumQuantity, record + MaximumQuantity);
    }
}

}
