/*
 * Decodes one element of a DPX file into the first three planes of an image. The constructor
 * matches the element to a row of a format table, then works out from the room in the file how far
 * apart the lines lie, and throws if they are not all there. After that the object does not
 * change: `read` and paintOver both walk the lines through forEachLine, which unpacks the samples,
 * and hand them to a PlaneMapper, to the YUV conversion or to setPixel. Error texts come from the
 * table row, so they differ by format.
 */
#include "io/readers/dpx/DpxElementReader.h"

#include "io/readers/SkImgReadOp.h"

namespace Kova::Strak
{

// A row is chosen by bits, descriptor and packings, the last indexed by effectivePacking. The
// other numbers tell readColors which samples of a pixel to take.
struct DpxPixelFormat
{
    /// Stands for the descriptors below that of RGB, whose pixels have one sample.
    static constexpr int anySingle = -1;

    struct Texts
    {
        const char* noMemory;
        const char* seek;
        const char* read; ///< takes the line
        const char* context = "";
        /// Null: the image may be larger.
        const char* otherSize = "ImgReadOpDpx::read1BitMatteToTImage: internal error : image sizes do not match";
        const char* noLut = "no LUT selected";
        const char* fewPlanes = "image has only %d colors, must be at least 3";
    };

    int bits;
    int descriptor;
    std::array<bool, 3> packings;
    int samplesPerPixel;
    std::array<int, 3> colors; ///< where red, green and blue lie in a pixel
    int alpha;                 ///< the sample that the alpha option shows, -1 for none
    Texts texts;
};

namespace
{

// Returns a reference into a static table, so m_format stays valid as long as the program runs.
// The packing index lies between 0 and 2, because effectivePacking maps larger values to 1. An
// element with packing 5 is therefore found as 10-bit RGB, but not as 8-bit RGB, whose row accepts
// packing 0 only.
const DpxPixelFormat& formatOf(const DpxElement& element)
{
    using Texts = DpxPixelFormat::Texts;
    constexpr const char* seekToStart = "unexpected EOF while seeking to start of image data";
    constexpr Texts byLine = {"Out of memory", seekToStart, "Unexpected EOF while trying to read scanline %d"};
    constexpr Texts fourFields = {"Out of memory",
                                  "Unexpected EOF (8).",
                                  "Unexpected EOF.",
                                  "",
                                  nullptr,
                                  "no LUT file selected",
                                  "image object has less than 3 color channels"};
    // clang-format off
    static constexpr DpxPixelFormat formats[] = {
        {8,  DpxElement::Rgb,    {true, false, false}, 3, {0, 1, 2}, -1,
         {"Out of memory.", "Unexpected EOF (6).", "Unexpected EOF (7).", "",
          "ImgReadOpDpx::read8BitRGBToTImage: internal error : image sizes do not match"}},
        {8,  DpxElement::Rgba,   {true, false, false}, 4, {0, 1, 2}, -1,
         {"Out of memory.", "Unexpected EOF (8).", "Unexpected EOF (9)."}},
        {8,  DpxElement::Abgr,   {true, false, false}, 4, {3, 2, 1}, -1,
         {"Out of memory.", "Unexpected EOF (10).", "Unexpected EOF (11)."}},
        {16, DpxElement::Rgb,    {true, true, false},  3, {0, 1, 2}, -1,
         {"Out of memory.", "Unexpected EOF (12).", "Unexpected EOF (13).",
          "read16Bit_RGB_FILLED_RAW_ToTImage failed."}},
        {16, DpxElement::Rgba,   {true, true, false},  4, {0, 1, 2}, 3,  byLine},
        {16, DpxElement::Abgr,   {true, true, false},  4, {3, 2, 1}, 0,  byLine},
        {10, DpxElement::Rgb,    {false, true, true},  3, {0, 1, 2}, -1,
         {"OutOfMem", "Unexpected EOF (14).", "Unexpected EOF (15).", "read10Bit_RGB_FILLED_RAW_ToTImage failed"}},
        {10, DpxElement::Rgba,   {false, true, false}, 4, {0, 1, 2}, 3,  fourFields},
        {10, DpxElement::Abgr,   {false, true, false}, 4, {3, 2, 1}, 0,  fourFields},
        {10, DpxElement::CbYCr,  {false, true, true},  3, {},        -1, byLine},
        {10, DpxElement::CbYCrY, {false, true, false}, 2, {},        -1,
         {"failed to allocatate buffer for unpacked data", seekToStart, "Unexpected EOF."}},
        {1,  DpxPixelFormat::anySingle, {true, false, false}, 1, {0, 0, 0}, -1,
         {"failed to allocate line buffers", "Unexpected EOF.", "Unexpected EOF."}}};
    // clang-format on

    constexpr int runLength = 1;
    // 10-bit elements must state encoding 0, the others anything but run length. An encoding of 2
    // passes with 8 bits and is refused with 10.
    const bool isPlain = element.bits == 10 ? element.encoding == 0 : element.encoding != runLength;
    for (const DpxPixelFormat& format : formats)
        if (isPlain && format.bits == element.bits && format.packings[element.effectivePacking()] &&
            (format.descriptor == element.descriptor ||
             (format.descriptor == DpxPixelFormat::anySingle && element.descriptor < DpxElement::Rgb)))
            return format;
    throw ErrorValue("Unsupported image format.");
}

/// Where the next element's data begin, or the file ends.
std::uint64_t endOfRoom(const ByteView& file, const DpxHeader& header, int element, std::uint32_t dataOffset)
{
    // Elements may lie in any order, so the nearest larger offset counts. In a file of 10000 bytes
    // with elements at 2048 and 6000, the first has room up to 6000 and the second up to 10000.
    // The element count comes from the file and can exceed the array, hence the limit in the loop.
    std::uint64_t end = file.size();
    for (int other = 0; other < std::min(header.elementCount, DpxHeader::maxElements); ++other)
        if (other != element && header.elements[other].dataOffset > dataOffset)
            end = std::min<std::uint64_t>(end, header.elements[other].dataOffset);
    return end;
}

// What judgeRoom concludes about the lines. CutShort means that the room matches neither layout,
// and locateLines then refuses the element.
enum class Lines
{
    WithoutGaps,
    OnWords,
    CutShort
};

/// Some writers start each line on a 32-bit word and others leave no gaps; only the room that the lines have tells.
/// The last two arguments are the bytes that all lines take in either layout, which must differ.
Lines judgeRoom(const ByteView& file, const DpxHeader& header, int element, std::uint64_t dataOffset,
                std::uint64_t withoutGaps, std::uint64_t onWords)
{
    const std::uint64_t end = endOfRoom(file, header, element, dataOffset);
    const std::uint64_t padding = header.elements[element].endPadding;
    // Only an element that reaches the end of the file can have lost bytes there, and a total size
    // that agrees with the file speaks against a cut.
    const bool mayBeCut = end == file.size() && header.totalSize != end;
    // A file that has lost its last bytes may still say what it had. Many writers state a wrong size, so only one that
    // fits to the byte counts.
    if (mayBeCut && header.totalSize > end) {
        // With data at 2048, 1500 bytes without gaps, 1600 on words and no padding, a stated total
        // of 3648 means words even if only 3000 bytes are left. locateLines then finds 952 bytes
        // where 1600 are needed and throws.
        if (header.totalSize == dataOffset + onWords + padding)
            return Lines::OnWords;
        if (header.totalSize == dataOffset + withoutGaps + padding)
            return Lines::WithoutGaps;
    }

    // Can't wrap: locateLines has refused an offset behind the file, and endOfRoom takes only
    // larger offsets of other elements.
    std::uint64_t room = end - dataOffset;
    // Noted before the padding is subtracted, as the test for a cut below still needs to know it.
    const bool holdsPadding = room >= withoutGaps + padding;
    // Where lines on words fill the room to the byte and the other layout doesn't, the padding was never written.
    if (room == onWords && room >= withoutGaps + padding + 4)
        return Lines::OnWords;
    if (holdsPadding)
        room -= padding;
    // A room that fits neither layout is what a cut has left, unless it is enough for gaps and padding.
    if (mayBeCut && room > withoutGaps && room != onWords && (room < onWords || !holdsPadding))
        return Lines::CutShort;
    // A room smaller than both layouts also ends as WithoutGaps; locateLines then measures the
    // lines against the rest of the file.
    return room >= onWords ? Lines::OnWords : Lines::WithoutGaps;
}

/// ITU-R BT.709, without an expansion of the video range.
std::array<std::uint16_t, 3> rgbOf(int cb, int y, int cr)
{
    // Takes 10-bit codes with the chroma zero at 512. Green is worked out last, from the luma and
    // the red and blue that are not yet clamped. For cb = cr = 512 and y = 1023, luma is about
    // 1022.001 and all three colors become 1022.
    const double luma = y * 0.9990234375;
    const double blue = luma + (cb - 512) * 1.853787890625;
    const double red = luma + (cr - 512) * 1.5732621093749999;
    const double green = luma * 1.3982102908277405 - red * 0.2972595078299777 - blue * 0.10095078299776288;
    const auto code = [](double value) {
        // The cast drops the fraction before the clamp, so 511.5 gives 511, and colors outside the
        // range end at 0 or 1023.
        return static_cast<std::uint16_t>(std::clamp(static_cast<int>(value), 0, 1023));
    };
    return {code(red), code(green), code(blue)};
}

void setPixel(Image& image, int y, int x, const std::array<std::uint16_t, 3>& color)
{
    for (int plane = 0; plane < 3; ++plane)
        image.plane(plane).rowAddress(y)[x] = color[plane];
}

constexpr std::array<std::uint16_t, 3> yellow = {65535, 65535, 0};

}

// A lack of memory is turned into an ErrorValue inside withContext, so that it gets the context
// like the other errors.
template <class Work>
void DpxElementReader::inContext(Work&& work) const
{
    withContext([&] { withMemoryText(m_format.texts.noMemory, work); }, m_format.texts.context);
}

template <class Store>
void DpxElementReader::forEachLine(Store&& store) const
{
    FieldShifts shifts = m_packing == DpxElement::PaddedAbove ? fieldsPaddedAbove : fieldsPaddedBelow;
    // In little-endian 4:2:2 the first and last field of a word change places, while the middle
    // one stays.
    if (m_format.descriptor == DpxElement::CbYCrY && m_data.order() == ByteView::Order::Little)
        std::swap(shifts.front(), shifts.back());
    SampleStream stream(m_data, m_format.bits, shifts);
    for (int y = 0; y < m_height; ++y)
        store(stream.read(y * m_lineStride, m_lineSamples), y);
}

DpxElementReader::DpxElementReader(const ByteView& file, const DpxHeader& header, int element, std::uint32_t dataOffset)
    : m_format(formatOf(header.elements[element])), m_packing(header.elements[element].effectivePacking()),
      m_width(static_cast<int>(header.width)), m_height(static_cast<int>(header.height)),
      m_lineSamples(std::uint64_t{header.width} * m_format.samplesPerPixel)
{
    // Two pixels share one group of four samples. With 5 columns a line would have 10 samples, and
    // readYuv would look for the Cr of the last pixel at index 10, behind the end.
    if (m_format.descriptor == DpxElement::CbYCrY && m_width % 2 != 0)
        throw ErrorValue("Unsupported image format.");
    inContext([&] { locateLines(file, header, element, dataOffset); });
}

void DpxElementReader::locateLines(const ByteView& file, const DpxHeader& header, int element, std::uint32_t dataOffset)
{
    if (dataOffset < DpxHeader::genericSize)
        throw ErrorValue(offsetInsideHeader, dataOffset);
    if (dataOffset > file.size())
        throw ErrorValue(m_format.texts.seek);
    m_data = file.part(dataOffset, file.size() - dataOffset);
    // Measures all lines as one run of samples, since lines without gaps need not end on a whole
    // byte.
    const auto sizeWith = [&](std::uint64_t stride) {
        return SampleStream::byteCount(m_format.bits, stride * m_height);
    };

    const int samplesPerWord = 32 / m_format.bits;
    // Rounds a line up to whole 32-bit words. Five pixels of 10-bit RGBA are 20 samples at 3 to a
    // word, so the stride becomes 21 and one field stays unused.
    const std::uint64_t wholeWords = (m_lineSamples + samplesPerWord - 1) / samplesPerWord * samplesPerWord;
    const std::uint64_t withoutGaps = sizeWith(m_lineSamples);
    const std::uint64_t onWords = sizeWith(wholeWords);
    // Where both layouts take the same bytes, as in 10-bit RGB with one word for each pixel, there
    // is nothing to judge, and judgeRoom must not be asked.
    const Lines lines =
        withoutGaps == onWords ? Lines::OnWords : judgeRoom(file, header, element, dataOffset, withoutGaps, onWords);
    m_lineStride = lines == Lines::OnWords ? wholeWords : m_lineSamples;
    // Once this has passed, forEachLine and showMask stay within the data. The number for the text
    // is how many full lines the file holds, which is the index of the first one missing.
    if (lines == Lines::CutShort || sizeWith(m_lineStride) > m_data.size())
        throw ErrorValue(m_format.texts.read, m_data.size() / SampleStream::byteCount(m_format.bits, m_lineSamples));
}

void DpxElementReader::checkImage(const Image& image) const
{
    if (m_format.texts.otherSize && (image.cols() != m_width || image.rows() != m_height))
        throw ErrorValue(m_format.texts.otherSize);
    if (image.planeCount() < 3)
        throw ErrorValue(m_format.texts.fewPlanes, image.planeCount());
}

void DpxElementReader::read(Image& image, const ConversionLut* lut, const DpxOptions& options, bool keepYuv) const
{
    inContext([&] {
        const bool isMatte = m_format.bits == 1;
        // A matte needs no LUT from the caller: it is read with a full-range one for 1 bit, which
        // lives until readColors returns.
        if (!lut && !isMatte)
            throw ErrorValue(m_format.texts.noLut);
        checkImage(image);
        if (isMatte)
            readColors(image, *ConversionLut::fullRange(1), false);
        else if (m_format.descriptor == DpxElement::CbYCr || m_format.descriptor == DpxElement::CbYCrY)
            readYuv(image, *lut, keepYuv);
        else
            readColors(image, *lut, options.showsAlpha);
        // Has to follow the colors, which would otherwise overwrite the mask.
        if (options.mask != DpxOptions::Mask::Off && m_format.bits == 10 && m_format.descriptor == DpxElement::Rgb)
            showMask(image, options.mask);
    });
}

void DpxElementReader::readColors(Image& image, const ConversionLut& lut, bool showsAlpha) const
{
    PlaneMapper::Layout layout{m_format.samplesPerPixel, {m_format.colors[0], m_format.colors[1], m_format.colors[2]}};
    // The alpha sample goes to all three planes through the same LUT channel, so the result is
    // grey even if the channels of the LUT differ. Formats without an alpha entry ignore the
    // option.
    if (showsAlpha && m_format.alpha >= 0) {
        layout.samples.fill(m_format.alpha);
        layout.lutChannels.fill(1);
    }
    const PlaneMapper mapper(image, 3, layout, &lut);
    forEachLine([&](const std::uint16_t* samples, int y) { mapper.storeLine(samples, m_width, {y}); });
}

void DpxElementReader::readYuv(Image& image, const ConversionLut& lut, bool keepYuv) const
{
    const PlaneMapper mapper(image, 3, {}, &lut);
    const bool sharesChroma = m_format.descriptor == DpxElement::CbYCrY;
    std::vector<std::uint16_t> line(3 * static_cast<std::size_t>(m_width));
    forEachLine([&](const std::uint16_t* samples, int y) {
        for (std::size_t x = 0; x < line.size() / 3; ++x) {
            // Cb, Y, Cr, and in 4:2:2 the Y of the second pixel.
            const std::uint16_t* const group = samples + (sharesChroma ? x / 2 * 4 : 3 * x);
            // Pixels 2 and 3 of a 4:2:2 line both use the group at sample 4; their luma lies at
            // samples 5 and 7.
            const std::uint16_t luma = group[sharesChroma && x % 2 ? 3 : 1];
            const auto pixel = keepYuv ? std::array{group[2], luma, group[0]} : rgbOf(group[0], luma, group[2]);
            std::copy(pixel.begin(), pixel.end(), &line[3 * x]);
        }
        mapper.storeLine(line.data(), m_width, {y});
    });
}

void DpxElementReader::showMask(Image& image, DpxOptions::Mask mask) const
{
    // Counts bytes, one word for each pixel. It runs on from line to line because 10-bit RGB fills
    // whole words and so has no gaps.
    std::uint64_t offset = 0;
    for (int y = 0; y < m_height; ++y)
        for (int x = 0; x < m_width; ++x, offset += 4) {
            // The lowest two bits give the levels 0, 21845, 43690 and 65535. In the overlay,
            // pixels at level 0 keep their color.
            const auto level = static_cast<std::uint16_t>((m_data.read<std::uint32_t>(offset) & 3) * (65535 / 3));
            if (mask == DpxOptions::Mask::Grey)
                setPixel(image, y, x, {level, level, level});
            else if (level != 0)
                setPixel(image, y, x, yellow);
        }
}

// Pixels whose bit is 0 stay as they are, so the picture has to be in the image before this runs.
// The matte must have exactly the size of the image.
void DpxElementReader::paintOver(Image& image) const
{
    inContext([&] {
        checkImage(image);
        forEachLine([&](const std::uint16_t* bits, int y) {
            for (int x = 0; x < m_width; ++x)
                if (bits[x])
                    setPixel(image, y, x, yellow);
        });
    });
}

}
