/*
 * Turns the rows of a file with a 512-byte header into three colour planes, passing the samples
 * through the LUT. parseHeader fills m_header and m_image, on which the later steps rest.
 * storage() picks one of four variants by storage code and sample size, along with its error
 * texts, and refuses other values. checkData measures the file against that variant; decode then
 * runs readVerbatim or readRuns. Both go channel by channel from the bottom row up and turn the
 * rows over on the way into the image.
 */
#include "io/readers/ImgReadOpSgi.h"

#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/samples/RunWriter.h"
#include "io/readers/samples/SampleStream.h"

namespace Kova
{

using namespace Strak;

namespace
{

// Byte offsets from the start of the header. The width of a field isn't recorded here: it lies in
// the accessor used, such as byte, shortAt or word.
enum Field
{
    StorageCode = 2,
    BytesPerSample = 3,
    Dimensions = 4,
    Width = 6,
    Height = 8,
    Channels = 10,
    Minimum = 12,
    Maximum = 16,
    ColorMap = 104
};

// Channels that are decoded, even if the header counts four. Positions in the offset tables must
// use m_image.depth instead, since the tables have entries for the fourth channel too.
constexpr int colors = 3;
/// The channels lie apart in the file.
constexpr PlaneMapper::Layout oneChannel = {1, {0, 0, 0}};

ReaderFormat sgiFormat()
{
    ReaderFormat format("ImgReadOpSgi", ImageSourceType::Sgi, "Failed to read SGI file %s.");
    // With four channels the last plane gets no samples, so it has to be cleared beforehand.
    format.leavesGaps = true;
    format.readHeader.context = "readHeader failed.";
    format.moreColumns = {"ImgReadOpSgi::readImageToImage: File contains more columns than image."};
    format.moreLines = {"ImgReadOpSgi::readImageToImage: File contains more lines than image."};
    return format;
}

/// Each run begins with a sample that holds its length in the lowest seven bits; the eighth marks a literal run, and a
/// length of 0 closes the row. The row may still have room then.
ErrorValue rle_decompress(const std::uint16_t* input, std::size_t size, RunWriter<1>& row)
{
    const std::uint16_t* const end = input + size;
    while (input != end) {
        // A count fills a whole sample, so in 16-bit files it sits in the low bits of a two-byte
        // value. For example, 0x83 a b c 0x02 d 0 gives a b c d d: three literals, then d twice.
        const int count = *input & 0x7F;
        const bool isLiteral = *input++ & 0x80;
        // Tested before the room, so a full row still needs its closing 0. Without one the input
        // runs out and the last error is returned.
        if (count == 0)
            return {};
        if (count > row.room())
            return ErrorValue("rle_decompress: Too much input data (space left %d, need %d).", row.room(), count);
        // count is at least 1 here, so a literal run that passes has input left, and the next test
        // concerns repeats.
        if (isLiteral && end - input < count)
            return ErrorValue("rle_decompress: Not enough data for literal run (data left %d, need %d).", end - input,
                              count);
        if (input == end)
            return ErrorValue("rle_decompress: Not enough data for replicate run.");
        row.write(count, !isLiteral, [&] { return RunWriter<1>::Pixel{*input++}; });
    }
    return ErrorValue("rle_decompress: no terminating 0-byte.");
}

// missing is the room left in the row after decoding. The fault is tested first because a row that
// broke off has room left as well; its own text gives way to one that names row and channel.
void checkEightBitRow(const ErrorValue& fault, int missing, int row, int channel)
{
    if (fault.isError())
        throw ErrorValue("ImgReadOpSgi::readRLE_8to10Bit: Too many pixels in RLE encoded scanline %d color channel %d.",
                         row, channel);
    if (missing > 0)
        throw ErrorValue(
            "ImgReadOpSgi::readRLE_8to10Bit: Corrupted SGI image : %d %s pixels in line %d color channel %d.", missing,
            " missing", row, channel);
}

// The thrown text doesn't tell the cause, so the fault's own message goes to the log first. A row
// that was closed too early has no fault and is known by missing alone.
void checkSixteenBitRow(const ErrorValue& fault, int missing)
{
    if (fault.isError())
        logErr("%s", fault.message());
    if (fault.isError() || missing > 0)
        throw ErrorValue("ImgReadOpSgi::readRLE_16to10Bit: RLE decompress failed.");
}

}

// What differs between the four variants, so that checking and decoding work from the same choice.
struct ImgReadOpSgi::Storage
{
    bool hasRuns;
    int bits; ///< that a sample takes up
    const char* endOfFile;
    const char* noMemory;
    const char* noLut;
};

ImgReadOpSgi::ImgReadOpSgi(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(sgiFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

void ImgReadOpSgi::parseHeader(MetaDataMap&)
{
    logDebug("Will read %d header bytes in file.", m_header.size);
    m_header.load(filePart(0, m_header.size));
    // Comes before the first field of more than one byte is read, as the values of those fields
    // depend on the byte order.
    m_image.isByteSwapped = m_header.detectBigEndian<std::uint16_t>(474);
    logDebug(m_image.isByteSwapped ? "ImgReadOpSgi::readHeader: Swapping mHeader."
                                   : "ImgReadOpSgi::readHeader: NOT swapping mHeader.");
    m_image.width = m_header.shortAt(Width);
    m_image.height = m_header.shortAt(Height);
    m_image.depth = m_header.shortAt(Channels);

    const int minimum = m_header.signedWord(Minimum);
    const int maximum = m_header.signedWord(Maximum);
    const int bytes = m_header.byte(BytesPerSample);
    // Two-byte samples with a stated maximum below 4096 count as 12 bits. A maximum of 1023 gives
    // 12 bits and a largest value of 4095, hence a warning; 65535 gives 16 bits and no warning.
    const int bits = m_image.bitsPerComponent = bytes == 2 && maximum < 4096 ? 12 : 8 * bytes;
    // The byte count hasn't been tested yet and may be as high as 255, which makes 2040 bits. The
    // limit of 32 keeps the shift within the 64-bit type.
    const std::int64_t largest = (std::int64_t{1} << std::min(bits, 32)) - 1;
    if (minimum != 0)
        logWarning("pixMin value = %d (assuming 0)", minimum);
    if (maximum != largest)
        logWarning("pixMax value = %d (assuming %d for %d bit image)", maximum, largest, bits);
}

const ImgReadOpSgi::Storage& ImgReadOpSgi::storage() const
{
    static constexpr Storage storages[2][2] = {
        {{false, 8, "ImgReadOpSgi::readRAW_8to10Bit: Unexpected end of file.",
          "ImgReadOpSgi::readRAW_8to10Bit: Ran out of memory.", "ImgReadOpSgi::readRAW_8to10Bit: missing lut."},
         {false, 16, "ImgReadOpSgi::readRAW_16to10Bit: Unexpected end of file.",
          "ImgReadOpSgi::readRAW_16to10Bit: Ran out of memory.",
          "ImgReadOpSgi::readRAW_16to10Bit: Ran out of memory."}},
        {{true, 8, "ImgReadOpSgi::readRLE_8to10Bit: Unexpected end of file.",
          "ImgReadOpSgi::readRLE_8to10Bit: Ran out of memory. Scanline could not be allocated.",
          "ImgReadOpSgi::readRLE_8to10Bit: missing lut."},
         {true, 16, "ImgReadOpSgi::readRLE_16to10Bit: Unexpected end of file.",
          "ImgReadOpSgi::readRLE_16to10Bit: Ran out of memory.", "ImgReadOpSgi::readRLE_16to10Bit: missing lut."}}};

    const int code = m_header.byte(StorageCode);
    const int bytes = m_header.byte(BytesPerSample);
    // This test and the next guard the index into the table: code must be 0 or 1, and bytes 1 or
    // 2.
    if ((m_image.depth != 3 && m_image.depth != 4) || code > 1)
        throw ErrorValue("ImgReadOpSgi::readImageToImage: Unsupported image format.");
    if (bytes != 1 && bytes != 2)
        throw ErrorValue("ImgReadOpSgi::readImageToRBG: Unsupported bit depth %d.", m_image.bitsPerComponent);
    return storages[code][bytes - 1];
}

void ImgReadOpSgi::checkData(const ImageShape&)
{
    const Storage& stored = storage();
    // Runs need both tables in full: 100 rows of four channels take 2 * 4 * 100 * 4 = 3200 bytes.
    // Verbatim data need to reach no further than the third channel.
    const std::uint64_t size = stored.hasRuns
                                   ? 2 * sizeof(std::uint32_t) * m_image.height * m_image.depth
                                   : SampleStream::byteCount(stored.bits, colors * m_image.width * m_image.height);
    if (!file().contains(m_header.size, size))
        throw ErrorValue(stored.endOfFile);
    // Called for its check alone, so that a row lying outside the file is refused before decoding.
    // It reads the tables, whose presence must therefore be tested first.
    if (stored.hasRuns)
        for (int channel = 0; channel < colors; ++channel)
            for (int row = 0; row < height(); ++row)
                encodedRow(channel, row);
}

void ImgReadOpSgi::decode(Image& image)
{
    const Storage& stored = storage();
    if (!lut())
        throw ErrorValue(stored.noLut);
    withMemoryText(stored.noMemory, [&] { stored.hasRuns ? readRuns(image) : readVerbatim(image); });
}

void ImgReadOpSgi::readVerbatim(Image& image) const
{
    const PlaneMapper mapper(image, colors, oneChannel, lut());
    // The sample size comes from storage(), because m_image.bitsPerComponent may be 12 for samples
    // that take up 16 bits.
    SampleStream stream(file(byteOrder()).part(m_header.size, file().size() - m_header.size), storage().bits);
    // Whole planes follow one another. With width 4 and height 3, row 2 of channel 1 starts at
    // sample (1 * 3 + 2) * 4 = 20.
    for (int channel = 0; channel < colors; ++channel)
        for (int row = 0; row < height(); ++row)
            mapper.storePlaneLine(channel, stream.read((channel * m_image.height + row) * width(), width()), width(),
                                  {image.rows() - 1 - row});
}

/// Behind the header stand a table of the rows' offsets and one of their lengths, channel by channel, bottom row first.
ByteView ImgReadOpSgi::encodedRow(int channel, int row) const
{
    const ByteView bytes = file(byteOrder());
    const auto entry = [&](int table) {
        // Table 0 holds offsets, table 1 lengths. With 100 rows and three channels, row 5 of
        // channel 1 has its offset at 512 + 4 * 105 = 932 and its length at 512 + 4 * 405 = 2132.
        return bytes.read<std::uint32_t>(m_header.size + 4 * ((table * m_image.depth + channel) * height() + row));
    };
    if (!bytes.contains(entry(0), entry(1)))
        throw ErrorValue(storage().endOfFile);
    return bytes.part(entry(0), entry(1));
}

void ImgReadOpSgi::readRuns(Image& image) const
{
    const PlaneMapper mapper(image, colors, oneChannel, lut());
    const int bits = storage().bits;
    // No row needs more than a count for each sample and the closing one, whatever length the table gives it.
    const std::size_t longestRow = 2 * width() + 1;
    RunWriter<1> samples(width());
    for (int channel = 0; channel < colors; ++channel)
        for (int row = 0; row < height(); ++row) {
            const ByteView bytes = encodedRow(channel, row);
            // Counts samples, not bytes, so an odd last byte of a 16-bit row is dropped. At width
            // 4 no more than 9 samples are read.
            const std::size_t size = std::min<std::size_t>(bytes.size() / (bits / 8), longestRow);
            // Makes the whole row free again; what room() gives after decoding is then the number
            // of missing samples.
            samples.restart();
            // The temporary stream lives until the end of this statement, so the samples it
            // returns must be used up within the call.
            const ErrorValue fault = rle_decompress(SampleStream(bytes, bits).read(0, size), size, samples);
            // Both checks throw, so a faulty or short row doesn't reach the mapper.
            if (bits == 8)
                checkEightBitRow(fault, samples.room(), row, channel);
            else
                checkSixteenBitRow(fault, samples.room());
            mapper.storePlaneLine(channel, samples.samples(), width(), {image.rows() - 1 - row});
        }
}

// Relies on the header alone and doesn't call storage(), so files whose pixels would be refused
// can still be described.
void ImgReadOpSgi::describe(ImageInfo& info) const
{
    info.addByteOrder("byte order   ", m_image.isByteSwapped);
    info.addLine("compression  ", "%s", nameOf(m_header.byte(StorageCode), {{0, "uncompressed"}, {1, "RLE"}}));
    info.addLine("zSize        ", "%d", m_image.depth);
    info.addLine("bytes per color", "%d", m_header.byte(BytesPerSample));
    info.addLine("min & max    ", "%d,%d", m_header.signedWord(Minimum), m_header.signedWord(Maximum));
    info.addLine("dimension    ", "%d", m_header.shortAt(Dimensions));
    info.addLine("colorMap     ", "%lu", m_header.word(ColorMap));
}

}
