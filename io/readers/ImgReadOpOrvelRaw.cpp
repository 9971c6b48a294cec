/*
 * Reads 16-bit raw images with one to four interleaved channels into a plane for each. parseHeader
 * fills m_header from the file or, without the magic, from the default header, and works out the
 * channel count. checkData and decode then take the place of the samples from that header and
 * their amount from the parsed shape.
 */
#include "io/readers/ImgReadOpOrvelRaw.h"

#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/samples/SampleStream.h"

namespace Kova
{

using namespace Strak;

namespace
{

enum Field
{
    Version = 8,
    DataOffset = 12,
    Width = 32,
    Height = 40,
    Channels = 432 ///< from version 2 on
};

ReaderFormat orvelRawFormat()
{
    ReaderFormat format("ReadOpOrvelRaw", ImageSourceType::OrvelRaw, nullptr);
    format.usesLut = false;
    format.read.isLogged = format.readHeader.isLogged = format.readImageToImage.isLogged = false;
    return format;
}

}

ImgReadOpOrvelRaw::ImgReadOpOrvelRaw(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(orvelRawFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

void ImgReadOpOrvelRaw::parseHeader(MetaDataMap&)
{
    const std::uint64_t fileSize = file().size();
    // Tested first, because the magic and the header are read from these bytes next.
    if (fileSize < headerSize)
        throw ErrorValue(fileSize == 0 ? "File is empty." : "File is too small for header.");
    const bool hasMagic = file().text(0, 8) == "ORVELRAW";
    // A file without the magic gives nothing but its length and samples; version, sides and data
    // offset come from the default header, whose version isn't checked.
    m_header.load(hasMagic ? file() : ByteView(m_defaultHeader.data(), headerSize));
    const int version = m_header.shortAt(Version);
    if (hasMagic && version > 2)
        throw ErrorValue("Unsupported Orvel Raw file version %d", version);

    m_image.width = m_header.word(Width);
    m_image.height = m_header.word(Height);
    m_image.bitsPerComponent = 16;
    // A channel byte of 0 counts as 1 and one of 7 as 4.
    m_image.depth = version == 2 ? std::clamp(m_header.byte(Channels), 1, 4) : 1;
    if (version > 1)
        return;
    // Before, only the file's length tells how many samples a pixel has.
    const std::uint64_t pixels = std::uint64_t{m_header.word(Width)} * m_header.word(Height);
    // With 1000 x 1000 pixels a file of 8000440 bytes has room for four samples of two bytes each,
    // so depth becomes 4. At 4000440 bytes there are two for each pixel, which are kept in one
    // plane of 2000 columns.
    if (pixels <= fileSize / 8)
        m_image.depth = 4;
    else if (pixels <= fileSize / 4)
        m_image.width *= 2;
}

void ImgReadOpOrvelRaw::checkTarget(const Image& image) const
{
    // An empty image passes, as decode allocates it to fit.
    if (image.rows() > 0)
        SkImgReadOp::checkTarget(image);
}

void ImgReadOpOrvelRaw::checkData(const ImageShape&)
{
    if (!file().contains(m_header.word(DataOffset), dataSize()))
        throw ErrorValue("File is too small for specified dimensions.");
}

void ImgReadOpOrvelRaw::decode(Image& image)
{
    if (image.rows() == 0)
        allocateImage(image, m_image.depth, height(), width()).throwIfError();
    const PlaneMapper mapper(image, m_image.depth, {m_image.depth}, nullptr);
    // An odd offset is rounded down, 441 to 440. The range that checkData tested still covers
    // this.
    SampleStream stream(filePart(m_header.word(DataOffset) / 2 * 2, dataSize()), 16);
    const std::size_t samplesPerLine = m_image.width * m_image.depth;
    for (int y = 0; y < height(); ++y)
        mapper.storeLine(stream.read(y * samplesPerLine, samplesPerLine), width(), {y});
}

void ImgReadOpOrvelRaw::print(ImageInfo& info, bool) const
{
    // Shows the header's own values: the width before any doubling and the channel byte before it
    // is limited to 1 to 4.
    info = {m_image.sourceType,
            m_header.word(Width),
            m_header.word(Height),
            static_cast<std::uint32_t>(m_header.byte(Channels)),
            {}};
}

}
