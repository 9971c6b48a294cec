/*
 * Reads the input as an image file with one of ten readers. Nine of them go through readWith,
 * which constructs the reader, and exercise, which opens it, reads the header and then the
 * picture. The raw import has no header and takes its layout from the options byte instead. For
 * the others that byte holds the loader options, a setter flag, the choice of target image and the
 * change to that image's shape.
 */
#include "foundation/BasicLogger.h"
#include "fuzz/MemoryFile.h"
#include "io/readers/CRaw.h"
#include "io/readers/ImgReadOpCineon.h"
#include "io/readers/ImgReadOpKovaRaw.h"
#include "io/readers/ImgReadOpOrvelRaw.h"
#include "io/readers/ImgReadOpPict.h"
#include "io/readers/ImgReadOpSgi.h"
#include "io/readers/ImgReadOpStwoDpx.h"
#include "io/readers/ImgReadOpTga.h"
#include "io/readers/ImgReadOpTiff.h"

#include <tiffio.h>

using namespace Kova;

namespace
{

// Keeps a tiny file whose header claims a huge picture from using up time and memory.
constexpr std::int64_t mostPixels = 1'000'000;

// The bits of the options byte, above the three that choose the loader options.
constexpr int withSetter = 0x08;
constexpr int intoCallersImage = 0x10;
constexpr int resizeShift = 5;

constexpr const char* loaderOptions[] = {
    "",           "DPX(alpha)CIN(alpha)",        "DPX(element:1)",       "DPX(overlay:1)",
    "DPX(Mask2)", "DPX(Mask2Overlay,overlay:1)", "DPX(reswapImageData)", "DPX(overlay:1,element:1,alpha)"};

// Taken for readers without an overload of their own. The choice depends on the static type, so
// the call belongs in readWith; exercise knows only the base class.
void useSetter(Strak::SkImgReadOp&) {}

void useSetter(ImgReadOpDpx& reader)
{
    reader.setKeepYuv(true);
}

void useSetter(ImgReadOpTiff& reader)
{
    reader.setExpand8Bit(true);
}

/// Without padding or spare rows, so that a write beyond the picture is seen.
Image tightImage(int planes, std::int64_t rows, std::int64_t cols)
{
    Image image;
    Strak::ImgReadOp::allocateImage(image, planes, static_cast<int>(rows), static_cast<int>(cols), {2, 2, 0, 1, 0})
        .throwIfError();
    return image;
}

void exercise(Strak::SkImgReadOp& reader, int options)
{
    MetaDataMap metaData;
    ImageInfo info;
    // There are eight texts, so the remainder is the low three bits: 0x0B picks "DPX(overlay:1)"
    // and also has the setter bit.
    reader.setLoaderOptions(loaderOptions[options % std::size(loaderOptions)]);
    reader.open();
    const bool hasHeader = !reader.readHeader(metaData).isError();
    reader.print(info, true);
    const Strak::ImageShape shape = reader.shape();
    // The sides are checked first, so that neither factor of the product is above a million.
    if (!hasHeader || std::max(shape.rows, shape.cols) > mostPixels || shape.rows * shape.cols > mostPixels)
        return;
    if (!(options & intoCallersImage)) {
        reader.read(metaData, false);
        return;
    }
    constexpr int changes[][3] = {{0, 0, 0},  {0, 0, 1},  {0, 1, 0}, {0, 0, -1},
                                  {0, -1, 0}, {-1, 0, 0}, {2, 0, 0}, {-2, 0, 0}};
    // The top three bits of the byte give 0 to 7, one for each row. 0x30 asks for the caller's
    // image with one column too many.
    const int* const change = changes[options >> resizeShift];
    // Apart from the first row, the image doesn't fit the file's shape, which the reader has to
    // notice or adapt to.
    Image image = tightImage(std::min(shape.planes + change[0], 5), shape.rows + change[1], shape.cols + change[2]);
    reader.selectLut();
    reader.readImageToImage(metaData, image);
}

template <class Reader>
void readWith(const std::string& path, int options)
{
    Reader reader(path);
    if (options & withSetter)
        useSetter(reader);
    exercise(reader, options);
}

/// The options are all that describes such a file.
void importRaw(const std::string& path, int options)
{
    constexpr std::uint32_t bits[] = {1, 2, 4, 8, 10, 12, 16, 32};
    // The shift comes before the mask. Options of 0x2D give the fields 1, 3, 1 and 0, and so the
    // parameters 3, 3, 8, 2, 5 and 0.
    const auto field = [&](int shift, int mask) { return static_cast<std::uint32_t>(options >> shift & mask); };
    const CRaw::Parameters parameters = {1 + 2 * field(0, 3), 3, bits[field(2, 7)], 1 + field(5, 3), 5, field(7, 1)};
    CRaw raw(parameters);
    // Sized by the same parameters that the reader was given.
    Image image = tightImage(static_cast<int>(parameters.channels), parameters.height, parameters.width);
    raw.open(path, "r");
    raw.read(image);
}

// The position in the table is part of the input format: a reader added anywhere changes what
// stored inputs mean.
constexpr void (*readers[])(const std::string& path,
                            int options) = {readWith<ImgReadOpSgi>,      readWith<ImgReadOpPict>,
                                            readWith<ImgReadOpTga>,      readWith<ImgReadOpCineon>,
                                            readWith<ImgReadOpDpx>,      readWith<ImgReadOpStwoDpx>,
                                            readWith<ImgReadOpTiff>,     readWith<ImgReadOpKovaRaw>,
                                            readWith<ImgReadOpOrvelRaw>, importRaw};

}

/// The first byte chooses the reader and the second its options; the others are the file.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    // Two bytes alone are enough and stand for an empty file.
    if (size < 2)
        return 0;
    BasicLogger::instance().disableAll();
    // The library's own handlers print to the error stream, which would flood the output with
    // messages about broken files.
    TIFFSetErrorHandler(nullptr);
    TIFFSetWarningHandler(nullptr);
    const MemoryFile file(data + 2, size - 2);
    asResult([&] { readers[data[0] % std::size(readers)](file.path(), data[1]); });
    return 0;
}
