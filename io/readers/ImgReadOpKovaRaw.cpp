/*
 * Reads the sensor samples of a KOVARAW frame into a single plane and puts its header and look LUT
 * into the metadata. parseHeader looks at the 16-byte prefix and takes one of two ways: versions
 * below 3 have a short legacy header, later ones fill m_header. Both leave the size, bits and
 * m_dataOffset that checkData and decode work with. readAttachments depends on m_header too, so
 * the legacy way has to reset it.
 */
#include "io/readers/ImgReadOpKovaRaw.h"

#include "foundation/PackedSamples.h"
#include "foundation/lut/LookLutCodec.h"
#include "io/readers/header/ImageMetaDataFill.h"
#include "io/readers/samples/SampleStream.h"

namespace Kova
{

using namespace Strak;

namespace
{

// Byte offsets from the start of the file, except PrefixSize, which is a length. It equals
// LegacyWidth because the width of a legacy header follows directly after the prefix.
enum Field
{
    ByteOrderMark = 4,
    HeaderSize = 8,
    Version = 12,
    PrefixSize = 16,
    LegacyWidth = 16,
    LegacyHeight = 20
};

// The value that the bytes 12 34 56 78 give when they are read as a little-endian number.
constexpr std::uint32_t littleEndianMark = 0x78563412;

ReaderFormat kovaRawFormat()
{
    ReaderFormat format("ReadOpKovaRaw", ImageSourceType::KovaRaw, nullptr);
    format.usesLut = false;
    format.leavesGaps = true;
    format.read.isLogged = format.readHeader.isLogged = format.readImageToImage.isLogged = false;
    format.headerStep = "readHeader failed.";
    format.pixelStep = "readImageToImage failed.";
    format.noHeader = "Unknown version %ld. Please read header first.";
    return format;
}

// Throws for unknown types, so a caller gets 12 or 16. It also takes the version number of a
// legacy header, which serves as the data type there.
int bitsOf(std::uint32_t dataType)
{
    if (dataType == KovaRawMeta::Packed12Bit)
        return 12;
    if (dataType == KovaRawMeta::Plain16Bit || dataType == KovaRawMeta::Bayer16Bit)
        return 16;
    throw ErrorValue("unknown image type %d", static_cast<std::int32_t>(dataType))
        .addContext("Could not retrieve image data size from KOVARAW header V3");
}

/// Sides that are not set give more than any file has.
std::int64_t bytesOf(const KovaRawMeta::ImageSize& size, int bits)
{
    // The product of two 32-bit sides fits into 64 bits, but times 16 it might not. The cap keeps
    // the product at 2^60 or less, which also fits the signed result.
    constexpr std::uint64_t beyondAnyFile = std::uint64_t{1} << 56;
    return static_cast<std::int64_t>(std::min(std::uint64_t{size.Width} * size.Height, beyondAnyFile) * bits / 8);
}

bool hasLookLut(const KovaRawMeta::ImageContentInfo& content)
{
    const auto& field = content.Look.Name;
    // A name made of 0xFF bytes alone counts as never filled in. A single other byte makes it set,
    // and then the text "none" in any case still means no LUT.
    const bool isSet = std::any_of(std::begin(field), std::end(field), [](char c) { return c != '\xFF'; });
    return content.ColorProcessingVersion >= 4 && isSet && content.Look.LutPresent == 1 &&
           lowerCase(ByteView(field, sizeof field).text(0, sizeof field)) != "none";
}

}

ImgReadOpKovaRaw::ImgReadOpKovaRaw(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(kovaRawFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

ErrorValue ImgReadOpKovaRaw::checkFileHeader(const ByteView& prefix)
{
    // asResult hands back what is thrown inside as an ErrorValue, so callers can test a prefix
    // without catching anything.
    return asResult([&] {
        const auto size = prefix.read<std::uint32_t>(HeaderSize);
        const auto version = prefix.read<std::uint32_t>(Version);
        if (prefix.read<std::uint32_t>(ByteOrderMark) != littleEndianMark)
            throw ErrorValue("Non little endian byte order not supported yet.");
        if (prefix.text(0, 4) != "KOVA")
            throw ErrorValue("Bad magic number.");
        if (version == 0)
            throw ErrorValue("Unknown version %02d.", version);
        if (version < 3 && size != legacyHeaderSize)
            throw ErrorValue("Version %02d / Size %05d mismatch. Should be 512 bytes.", version, size);
        // The header's size has to fit the version: 2 with 4096 bytes is refused, and so is 3 with
        // 512.
        if (version >= 3 && size != sizeof(KovaFileHeaderV3))
            throw ErrorValue("Version %02d / Size %05d mismatch. Should be 4096 bytes.", version, size);
    });
}

void ImgReadOpKovaRaw::parseHeader(MetaDataMap& metaData)
{
    // The mark, size and version are read below without further tests, so the prefix has to be
    // there.
    if (!file().contains(0, PrefixSize))
        throw ErrorValue("Error reading header.");
    // A prefix that makes no sense is given a try as the current version.
    const std::int32_t version = checkFileHeader(file()).isError() ? 3 : file().read<std::int32_t>(Version);
    // The prefix check compares the version as unsigned. 0xFFFFFFFF with a matching size passes
    // there as a large version and becomes -1 here.
    if (version < 0)
        throw ErrorValue("Unknown KOVARAW file version %ld.", version);
    m_image.depth = 1;
    m_image.isByteSwapped = file().read<std::uint32_t>(ByteOrderMark) != littleEndianMark;
    if (version < 3)
        readLegacyHeader(metaData);
    else
        readHeaderV3(metaData, file().read<std::uint32_t>(HeaderSize));
}

void ImgReadOpKovaRaw::readLegacyHeader(MetaDataMap& metaData)
{
    m_dataOffset = legacyHeaderSize;
    if (!file().contains(0, legacyHeaderSize))
        throw ErrorValue("Error reading %d bytes as an KOVARAW header.", legacyHeaderSize);
    // Removes the values of a file read before. readAttachments looks at m_header for legacy files
    // as well and could otherwise take over that file's look LUT.
    initFileHeaderV3(m_header);
    m_image.width = file().read<std::uint32_t>(LegacyWidth);
    m_image.height = file().read<std::uint32_t>(LegacyHeight);
    // The old versions are named after the way in which they store samples.
    m_image.bitsPerComponent = bitsOf(file().read<std::uint32_t>(Version));
    fillImageMetaDataFromLegacyHeader(file(), metaData, fileName());
}

void ImgReadOpKovaRaw::readHeaderV3(MetaDataMap& metaData, std::uint32_t statedSize)
{
    // The pixels are expected right behind the structure; the stated header size serves for the
    // size comparison and the error text.
    m_dataOffset = sizeof m_header;
    if (!file().contains(0, sizeof m_header))
        throw ErrorValue("Error reading %d bytes as an KOVARAW header V3.", statedSize);
    std::memcpy(&m_header, file().data(), sizeof m_header);
    // Must be set before sizeOfData, which turns the sides into bytes with it.
    m_image.bitsPerComponent = bitsOf(m_header.imageDataInfo.DataType);
    const KovaRawMeta::ImageSize size = sizeOfData(statedSize);
    m_image.width = size.Width;
    m_image.height = size.Height;
    fillImageMetaDataFromHeaderV3(m_header, metaData, fileName());
}

/// The header states the size of the picture and that of the whole sensor; the file's length tells which it holds.
KovaRawMeta::ImageSize ImgReadOpKovaRaw::sizeOfData(std::uint32_t headerSize) const
{
    const KovaRawMeta::ImageDataInfo& data = m_header.imageDataInfo;
    const KovaRawMeta::LookInfo& look = m_header.imageContentInfo.Look;
    const KovaRawMeta::ImageSize picture = {data.Width, data.Height};
    const std::int64_t fullBytes = bytesOf(data.FullImage, m_image.bitsPerComponent);
    // What remains after header and LUT must be pixels. With 2880 x 1620 samples of 12 bits a
    // picture takes 6998400 bytes, so a file of 7002496 bytes with a 4096-byte header and no LUT
    // matches it. The difference is signed, so a file shorter than its header gives a negative
    // number and fails below.
    const std::int64_t bytes =
        static_cast<std::int64_t>(file().size()) - headerSize - (look.LutPresent == 1 ? look.LutSize : 0);
    // The picture's size is tried before that of the full sensor.
    if (bytes == bytesOf(picture, m_image.bitsPerComponent))
        return picture;
    if (bytes == fullBytes)
        return data.FullImage;

    logWarning("imageDataInfo.Width x Height : %d x %d\n", data.Width, data.Height);
    logWarning("imageDataInfo.FullImage.Width x Height : %d x %d\n", data.FullImage.Width, data.FullImage.Height);
    logWarning("image data offset %d\n", data.DataOffset);
    logWarning("image data size %d\n", data.DataSize);
    logWarning("image type %d\n", data.DataType);
    logWarning("HeaderSize : %d\n", headerSize);
    logWarning("file size  : %d\n", file().size());
    logWarning(
        "Image Data size (%d bytes) of file did not match any size in the KOVARAW header V3 IGNOREd FOR S2 DEBUG",
        bytes);
    // Too few bytes for the full image are an error. A longer file is read as the full image after
    // the warnings, and the surplus is ignored.
    if (bytes < fullBytes)
        throw ErrorValue("Image Data size (%d bytes) of file did not match any size in the KOVARAW header V3", bytes);
    return data.FullImage;
}

std::uint64_t ImgReadOpKovaRaw::dataSize() const
{
    // Two samples of 12 bits take three bytes; an odd total is rounded down.
    return m_image.width * m_image.height * m_image.bitsPerComponent / 8;
}

void ImgReadOpKovaRaw::checkData(const ImageShape&)
{
    // Refused here and not in parseHeader, so that parsing the header of such a file doesn't fail
    // for this reason.
    if (m_image.isByteSwapped)
        throw ErrorValue("Non little endian byte order is not supported yet.");
    if (!file().contains(m_dataOffset, dataSize()))
        throw ErrorValue("Error reading %ld bytes (%d x %d x %d) @ offset %d as KOVARAW image data.", dataSize(),
                         width(), height(), m_image.bitsPerComponent, m_dataOffset);
}

void ImgReadOpKovaRaw::decode(Image& image)
{
    // checkTarget accepts any image, so the size is put right here. Otherwise the rows copied
    // below could run past the image.
    if (image.rows() != height() || image.cols() != width())
        allocateImage(image, 1, height(), width()).throwIfError();
    // Packed samples behind the last whole group are lost.
    const bool isPacked = m_image.bitsPerComponent == 12;
    // Packed data are counted in whole groups, 16-bit data with two bytes for a sample.
    const std::uint64_t samples = isPacked ? dataSize() / packedGroupSize * samplesPerGroup : dataSize() / 2;
    SampleStream stream(filePart(m_dataOffset, dataSize()), m_image.bitsPerComponent);
    int row = 0;
    // Samples are numbered through the whole image and not from the start of each row, as rows
    // needn't begin at a packed group. A width of 0 gives no samples, so the loop doesn't run.
    for (std::uint64_t first = 0; first < samples; first += width()) {
        // Lost samples can leave the last row short: 10 samples at a width of 4 are copied as 4, 4
        // and 2, and the rest of that row isn't written.
        const std::size_t count = std::min<std::uint64_t>(width(), samples - first);
        std::copy_n(stream.read(first, count), count, image.plane(0).rowAddress(row++));
    }
}

void ImgReadOpKovaRaw::readAttachments(MetaDataMap& metaData)
{
    if (!hasLookLut(m_header.imageContentInfo))
        return;
    const KovaRawMeta::LookInfo& look = m_header.imageContentInfo.Look;
    // The offset counts from the start of the file. Both numbers come from the header, so a part
    // that can't be read is reported with them.
    const ByteView bytes =
        withContext([&] { return filePart(look.LutOffset, look.LutSize); },
                    "Error reading %d bytes at offset %d as an KOVARAW Look LUT.", look.LutSize, look.LutOffset);
    metaData.set(lookLutEntry, PackedLookLut(bytes.data(), bytes.data() + bytes.size()));
}

void ImgReadOpKovaRaw::describe(ImageInfo& info) const
{
    info.addLine("data encoding   ", "Zarn-2 RAW");
}

}
