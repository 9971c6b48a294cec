/*
 * Reads the colours of a PICT file into three planes of 16-bit samples. parseHeader loads the
 * fixed header and then one or two small packets that tell how colour and alpha rows are stored,
 * moving m_readOffset on to the first row. checkData refuses unsupported kinds and files that are
 * surely too short. decode then goes through the rows with one cursor, where an alpha row follows
 * each colour row if the file has alpha.
 */
#include "io/readers/ImgReadOpPict.h"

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
    Version = 4,
    Comment = 8,
    Identification = 88,
    Width = 92,
    Height = 94,
    Ratio = 96,
    Fields = 100,
    Pad = 102
};

constexpr int fullFrame = 3;
constexpr int uncompressed = 0;
constexpr int mixedRuns = 2;
constexpr int rgbChannels = 0xE0;
constexpr int alphaChannel = 0x10;
constexpr const char* dataContext = "error reading image data";

ReaderFormat pictFormat()
{
    ReaderFormat format("ImgReadOpPict", ImageSourceType::Pict, "Failed to read PICT file %s.");
    format.readHeader.context = "readHeader failed.";
    format.readImageToImage = {false, "failed to read PICT image"};
    return format;
}

// Unpacks one row from the cursor into the row writer, pixel by pixel with the channels side by
// side. The cursor ends at the next row's first byte, so rows have to be read in order.
template <std::size_t Channels>
void readRow(ByteCursor& data, int compression, RunWriter<Channels>& row)
{
    const auto nextPixel = [&] {
        const unsigned char* bytes = data.take(Channels);
        typename RunWriter<Channels>::Pixel pixel;
        // Moves 8 bits to the upper half of 16, so 0xFF becomes 0xFF00.
        for (std::uint16_t& sample : pixel)
            sample = *bytes++ << 8;
        return pixel;
    };
    row.restart();
    // This fills the row in one go with separate pixels, so no room is left and the loop below
    // doesn't start.
    if (compression == uncompressed)
        row.write(row.room(), false, nextPixel);
    while (row.room() > 0) {
        const int code = data.takeByte();
        // Codes below 128 announce separate pixels, the others one repeated pixel: 5 stands for 6
        // different pixels, 130 for a run of 3. Code 128 is the long form, with the count in the
        // next two bytes, the high one first.
        int count = code < 128 ? code + 1 : code - 127;
        if (code == 128)
            count = ByteView(data.take(2), 2, ByteView::Order::Big).read<std::uint16_t>(0);
        // A run may not continue in the next row. Stopping here keeps the writer inside its row.
        if (!row.write(count, code >= 128, nextPixel))
            throw ErrorValue("run of %d pixels passes the end of its row", count);
    }
}

}

ImgReadOpPict::ImgReadOpPict(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(pictFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

void ImgReadOpPict::parseHeader(MetaDataMap&)
{
    logDebug("Will read %d header bytes in file.", m_header.size);
    m_header.load(filePart(0, m_header.size));
    // Starts behind the header on each call, as readPacket moves the offset on.
    m_readOffset = m_header.size;
    m_image.isByteSwapped = m_header.detectBigEndian<std::uint32_t>(0x5380F634);
    logDebug(m_image.isByteSwapped ? "ImgReadOpPict::readHeader: Swapping mHeader."
                                   : "ImgReadOpPict::readHeader: NOT swapping mHeader.");
    m_image.width = m_header.shortAt(Width);
    m_image.height = m_header.shortAt(Height);
    m_image.depth = 3;

    m_rgb = readPacket("error reading info packet for RGB channels");
    m_image.bitsPerComponent = m_rgb.bits;
    // Drops the alpha packet of a file read before; a file without a chained packet would
    // otherwise seem to have alpha rows.
    m_alpha.reset();
    if (m_rgb.isChained)
        m_alpha = readPacket("error reading info packet for alpha channels");
}

ImgReadOpPict::Packet ImgReadOpPict::readPacket(const char* context)
{
    // The packet is four single bytes, so the byte order of the header doesn't matter here.
    const unsigned char* const bytes = withContext([&] { return filePart(m_readOffset, 4).data(); }, context);
    m_readOffset += 4;
    return {bytes[0] != 0, bytes[1], bytes[2], bytes[3]};
}

void ImgReadOpPict::checkFormat() const
{
    const auto isKnown = [](int compression) { return compression == uncompressed || compression == mixedRuns; };
    if (m_header.shortAt(Fields) != fullFrame)
        throw ErrorValue("unsupported image fields (%d)", m_header.shortAt(Fields));
    if (!isKnown(m_rgb.compression))
        throw ErrorValue("unsupported file compression");
    if (m_rgb.channels != rgbChannels || m_rgb.bits != 8)
        throw ErrorValue("unsupported image channel format");
    // A third packet isn't supported: parseHeader reads two at most, so a further chained one
    // would be taken for pixels.
    if (m_alpha && (m_alpha->channels != alphaChannel || m_alpha->bits != 8 || m_alpha->isChained))
        throw ErrorValue("unsupported alpha format");
    if (m_alpha && !isKnown(m_alpha->compression))
        throw ErrorValue("unsupported alpha channel compression");
}

void ImgReadOpPict::checkData(const ImageShape&)
{
    checkFormat();
    const auto shortestRow = [&](const Packet& packet, int channels) {
        // The fewest bytes a row can take. A mixed row needs at least one code and one pixel, so 4
        // bytes for colours and 2 for alpha.
        return packet.compression == uncompressed ? channels * m_image.width : 1 + channels;
    };
    // A lower bound for run-length rows: 1080 mixed rows with mixed alpha need 1080 * (4 + 2) =
    // 6480 bytes. A longer file that still breaks off is noticed by the cursor in decode.
    const std::uint64_t size = m_image.height * (shortestRow(m_rgb, 3) + (m_alpha ? shortestRow(*m_alpha, 1) : 0));
    withContext([&] { filePart(m_readOffset, size); }, dataContext);
}

void ImgReadOpPict::decode(Image& image)
{
    withMemoryText("failed to allocate scanline buffer", [&] {
        const PlaneMapper mapper(image, 3, {}, nullptr);
        // One cursor serves both kinds of rows, because a compressed row's length is known only
        // once it has been unpacked.
        ByteCursor data(file(), m_readOffset, endOfFile().addContext(dataContext));
        RunWriter<3> colors(width());
        RunWriter<1> alpha(width());
        for (int y = 0; y < height(); ++y) {
            readRow(data, m_rgb.compression, colors);
            mapper.storeLine(colors.samples(), width(), {y});
            // The alpha samples aren't stored, but their row has to be unpacked to bring the
            // cursor to the next colour row.
            if (m_alpha)
                readRow(data, m_alpha->compression, alpha);
        }
    });
}

void ImgReadOpPict::describe(ImageInfo& info) const
{
    ByteView asStored = m_header.view();
    // Changes the order of this local view; the numbers read through it are shown as
    // little-endian, whichever order was detected for the file.
    asStored.setOrder(ByteView::Order::Little);
    const unsigned char* const id = asStored.data() + Identification;

    info.addByteOrder("byte order   ", m_image.isByteSwapped);
    info.addLine("version      ", "%ld", asStored.read<std::int32_t>(Version));
    info.addLine("id           ", "%x%x%x%x", id[0], id[1], id[2], id[3]);
    info.addLine("ratio        ", "%d", asStored.read<std::int32_t>(Ratio));
    info.addLine("fields       ", "%s",
                 nameOf(m_header.shortAt(Fields),
                        {{0, "no field"}, {1, "odd field"}, {2, "even field"}, {fullFrame, "full frame"}}));
    info.addLine("pad          ", "%d", asStored.read<std::uint16_t>(Pad));
    info.addLine("rgb packing  ", "%s",
                 nameOf(m_rgb.compression,
                        {{uncompressed, "uncompressed"}, {1, "pure run length"}, {mixedRuns, "mixed run length"}}));
    // The text may fill the whole field, 88 - 8 = 80 bytes.
    info.addLine("comment      ", "%s", asStored.text(Comment, Identification - Comment));
}

}
