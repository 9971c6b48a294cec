/*
 * Opens a TIFF file with libtiff and reads its main picture into the 16-bit planes of an image.
 * read first runs check, which loads the tags that the later steps rely on and refuses unfit files
 * before pixels are written. One plane is read as grey line by line, colour of more than 8 bits by
 * scanlines or tiles, and the rest through libtiff's RGBA raster. Codec warnings gather in
 * m_wasWarnedOfDamage and turn a successful read into an error.
 */
#include "io/readers/tiff/CTiff.h"

#include "foundation/BasicLogger.h"
#include "io/readers/SkImgReadOp.h"
#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/tiff/TiffNames.h"
#include "io/readers/tiff/TiffPieces.h"

#include <cstdio>
#include <cstdlib>
#include <string_view>
#include <utility>

#include <tiffio.h>

namespace Kova::Strak
{
namespace
{

constexpr int photometricLinearRaw = 34892;
constexpr const char* unsupportedOrientation = "unsupported orientation %s";
constexpr const char* unsupportedPhotometric = "unsupported photometric %s";
constexpr const char* unsupportedPlanes = "target data structure with %ld color channels not supported, must be 3 or 4";

// Logs the message and hands the result back, so that a check can refuse in a single return
// statement.
template <class... Arguments>
TiffResult toLog(TiffResult result, const char* format, const Arguments&... arguments)
{
    logErr(format, arguments...);
    return result;
}

// Like toLog, but through libtiff's error handler. The finished text goes in as an argument of
// "%s", so that a percent sign in it is not taken for a format.
template <class... Arguments>
TiffResult toHandler(TiffResult result, const char* format, const Arguments&... arguments)
{
    TIFFError("CTiff", "%s", formatString(format, arguments...).c_str());
    return result;
}

/// Zeroed memory whose pages cost nothing until they are written: a damaged file may claim far more than it delivers.
/// Null where it can't be had.
template <class T>
std::unique_ptr<T[], void (*)(void*)> makeBuffer(std::uint64_t bytes)
{
    // A negative size from libtiff arrives here as a huge unsigned number and is refused like one
    // over the limit. Zero bytes give null as well, so pictures without pixels end in the callers'
    // allocation errors.
    const bool isSane = bytes > 0 && bytes <= 8 * SkImgReadOp::maxPixels;
    return {static_cast<T*>(isSane ? std::calloc(bytes, 1) : nullptr), std::free};
}

/// The codecs only warn of much damage, and make up the pixels. A few warnings come with sound files too.
int noteDamage(TIFF*, void* wasWarnedOfDamage, const char*, const char* format, va_list arguments)
{
    constexpr std::string_view harmless[] = {"Assuming 8-bit colormap",
                                             "Old-style LZW codes",
                                             "Deprecated and troublesome old-style JPEG",
                                             "JPEG strip size exceeds", // a last strip of full height
                                             "The JPEG strip/tile is encoded with progressive mode",
                                             "Warning: unknown JFIF revision",
                                             "Invalid SOS parameters for sequential JPEG"};
    char text[80] = "";
    std::vsnprintf(text, sizeof text, format, arguments);
    const auto begins = [&](std::string_view start) { return std::string_view(text).substr(0, start.size()) == start; };
    // What is not on the list counts as damage. The flag is only set here; read clears it before
    // decoding.
    if (std::none_of(std::begin(harmless), std::end(harmless), begins))
        *static_cast<bool*>(wasWarnedOfDamage) = true;
    constexpr int alsoToTheUsualHandler = 0;
    return alsoToTheUsualHandler;
}

/// libtiff leaves some blocks of such a picture green. Those of JPEG are spread out by the codec.
bool sharesChromaOverFourRows(TIFF* file, const TiffTags& tags)
{
    std::uint16_t across = 0;
    std::uint16_t down = 0;
    // A file without the subsampling tag gets libtiff's default of 2 by 2, and so passes.
    return tags.photometric == PHOTOMETRIC_YCBCR && tags.compression != COMPRESSION_JPEG &&
           TIFFGetFieldDefaulted(file, TIFFTAG_YCBCRSUBSAMPLING, &across, &down) && down == 4;
}

bool render(TIFF* file, const TiffTags& tags, std::uint32_t* raster)
{
    // Otherwise libtiff would carry on after a bad strip or tile and still report success.
    constexpr int stopOnError = 1;
    return TIFFReadRGBAImage(file, tags.width, tags.height, raster, stopOnError);
}

/// libtiff 4.5 takes the size of its read buffer, which it rounds up to 1024 bytes, for that of an uncompressed tile,
/// and refuses to render the tile where the two differ. So it is lent a buffer that fits.
bool renderUncompressedTiles(TIFF* file, const TiffTags& tags, std::uint32_t* raster)
{
    const tmsize_t tileSize = TIFFTileSize(file);
    const auto tile = makeBuffer<std::uint8_t>(tileSize);
    if (!tile || !TIFFReadBufferSetup(file, tile.get(), tileSize))
        return false;
    // The result is kept instead of returned at once, because the lent buffer must be taken back
    // after a failure too.
    const bool isRendered = render(file, tags, raster);
    // With a null pointer libtiff allocates a buffer of its own again. This has to happen before
    // the lent tile is freed at the end of the function, or the handle would keep a dangling
    // pointer.
    return TIFFReadBufferSetup(file, nullptr, 1) && isRendered;
}

/// Whether the current directory, as it stands in the file, calls the samples indices. libtiff passes them off as grey
/// where it can't read their palette.
bool statesPalette(TIFF* file)
{
    const thandle_t client = TIFFClientdata(file);
    // Room for one BigTIFF entry of 20 bytes; a classic one has 12. The view looks at this same
    // array, so each take changes what it reads.
    unsigned char bytes[20] = {};
    const auto take = [&](tmsize_t size) { return TIFFGetReadProc(file)(client, bytes, size) == size; };
    const ByteView view(bytes, sizeof bytes, TIFFIsBigEndian(file) ? ByteView::Order::Big : ByteView::Order::Little);
    const bool isWide = TIFFIsBigTIFF(file);

    TIFFGetSeekProc(file)(client, TIFFCurrentDirOffset(file), SEEK_SET);
    if (!take(isWide ? 8 : 2))
        return false;
    // The directory begins with its number of entries, in 8 bytes for BigTIFF and 2 for classic
    // files.
    std::uint64_t entries = isWide ? view.read<std::uint64_t>(0) : view.read<std::uint16_t>(0);
    // An entry is a tag, a type, a count and a value. The value begins at byte 8 in classic files
    // (2 + 2 + 4) and at byte 12 in BigTIFF (2 + 2 + 8). A directory that is cut short ends the
    // loop, whatever number of entries it claims.
    while (entries-- > 0 && take(isWide ? 20 : 12))
        if (view.read<std::uint16_t>(0) == TIFFTAG_PHOTOMETRIC)
            return view.read<std::uint16_t>(isWide ? 12 : 8) == PHOTOMETRIC_PALETTE;
    return false;
}

/// The number of the TIFF field type that holds one sample.
int sampleTypeCode(const TiffTags& tags)
{
    constexpr std::array<int, 3> types[] = {
        {SAMPLEFORMAT_UINT, 8, TIFF_BYTE},     {SAMPLEFORMAT_UINT, 16, TIFF_SHORT},
        {SAMPLEFORMAT_UINT, 32, TIFF_LONG},    {SAMPLEFORMAT_INT, 8, TIFF_SBYTE},
        {SAMPLEFORMAT_INT, 16, TIFF_SSHORT},   {SAMPLEFORMAT_INT, 32, TIFF_SLONG},
        {SAMPLEFORMAT_IEEEFP, 32, TIFF_FLOAT}, {SAMPLEFORMAT_IEEEFP, 64, TIFF_DOUBLE}};
    for (const auto& [format, bits, type] : types)
        if (format == tags.sampleFormat && bits == tags.bitsPerSample)
            return type;
    // Reached for combinations outside the table, such as 12 bits or a void format. checkGrey
    // makes an exception for one of them.
    return TIFF_UNDEFINED;
}

}

const char* tiffResultText(TiffResult result)
{
    // Indexed by the number of the TiffResult, so the order of the texts must follow the enum.
    static constexpr const char* texts[] = {"success",
                                            "unspecified TIFF error",
                                            "unsupported image type",
                                            "corrupt image",
                                            "out of memory",
                                            "invalid tiff directory",
                                            "cannot read tiff tag",
                                            "cannot set tiff tag",
                                            "invalid samples per pixel",
                                            "error reading image",
                                            "error writing image",
                                            "cannot open image",
                                            "no open tiff image",
                                            "lut error"};
    const auto index = static_cast<std::size_t>(result);
    return index < std::size(texts) ? texts[index] : "unknown error";
}

int TiffTags::planes() const
{
    // A palette picture stores one index per pixel, but its colours fill three planes.
    return photometric == PHOTOMETRIC_PALETTE && samplesPerPixel == 1 ? 3 : samplesPerPixel;
}

void CTiff::Closer::operator()(tiff* handle) const
{
    TIFFClose(handle);
}

bool CTiff::open(const std::string& path)
{
    // Drops the former file with its tags, so that they can't be taken for those of the new one,
    // also where opening fails.
    close();
    const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                               TIFFOpenOptionsFree);
    if (!options)
        return false;
    // libtiff keeps the address of the flag for as long as the handle lives, so the flag must not
    // move while the file is open.
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), noteDamage, &m_wasWarnedOfDamage);
    // Not mapped: a file that somebody shortens meanwhile would end the process.
    m_handle.reset(TIFFOpenExt(path.c_str(), "rm", options.get()));
    return m_handle != nullptr;
}

void CTiff::close()
{
    m_handle.reset();
    // The tags belong to the closed handle. Clearing them together with m_hasTriedTags makes the
    // next file read its own.
    m_tags.reset();
    m_hasTriedTags = false;
}

const TiffTags& CTiff::tags()
{
    if (!m_handle)
        throw ErrorValue("TIFF handler not opened.");
    // Only once: a failed change of directory leaves libtiff with half of one.
    if (!std::exchange(m_hasTriedTags, true) && enterMainPicture())
        m_tags = readTags();
    // After a failed first attempt later calls end here too, without asking libtiff again.
    if (!m_tags)
        throw ErrorValue("Unable to read TIFF tags.");
    return *m_tags;
}

bool CTiff::enterMainPicture()
{
    // libtiff writes through these pointers unseen: the types must be exactly its own.
    TIFF* const file = m_handle.get();
    std::uint8_t* dngVersion = nullptr;
    std::uint32_t subfileType = 0;
    std::uint16_t count = 0;
    std::uint64_t* offsets = nullptr;
    // A DNG file may begin with a reduced picture, marked by subfile type 1, and keep the main one
    // in a sub-directory. Each call fills what the next condition looks at, so their order
    // matters. Where one of them fails, the first directory is taken as the main picture.
    const bool isThumbnail = TIFFGetField(file, TIFFTAG_DNGVERSION, &dngVersion) && dngVersion &&
                             TIFFGetField(file, TIFFTAG_SUBFILETYPE, &subfileType) && subfileType == 1 &&
                             TIFFGetField(file, TIFFTAG_SUBIFD, &count, &offsets) && count > 0 && offsets;
    // The offset is passed by value: the array belongs to the directory that libtiff gives up when
    // it changes to another. An offset of 0 counts as failure.
    return !isThumbnail || (offsets[0] != 0 && TIFFSetSubDirectory(file, offsets[0]));
}

std::optional<TiffTags> CTiff::readTags()
{
    // Defaults of libtiff count as found, so a tag that the file leaves out fails only where there
    // is no default.
    const auto get = [&](std::uint32_t tag, auto& value) {
        return TIFFGetFieldDefaulted(m_handle.get(), tag, &value) != 0;
    };
    TiffTags found;
    // Start values for two tags that may stay without an answer: the sample format is not demanded
    // below, and the planar configuration only where a pixel has several samples.
    found.sampleFormat = SAMPLEFORMAT_VOID;
    found.planarConfig = PLANARCONFIG_CONTIG;
    get(TIFFTAG_IMAGEDEPTH, found.depth);
    get(TIFFTAG_SAMPLEFORMAT, found.sampleFormat);
    const bool isComplete =
        get(TIFFTAG_IMAGEWIDTH, found.width) && get(TIFFTAG_IMAGELENGTH, found.height) &&
        get(TIFFTAG_ORIENTATION, found.orientation) && get(TIFFTAG_PHOTOMETRIC, found.photometric) &&
        get(TIFFTAG_SAMPLESPERPIXEL, found.samplesPerPixel) && found.samplesPerPixel > 0 &&
        get(TIFFTAG_COMPRESSION, found.compression) && get(TIFFTAG_BITSPERSAMPLE, found.bitsPerSample) &&
        (get(TIFFTAG_PLANARCONFIG, found.planarConfig) || found.samplesPerPixel == 1);
    // The directory is read a second time only for pictures that libtiff calls grey, as only they
    // can be palette pictures in disguise.
    const bool lacksPalette = found.photometric == PHOTOMETRIC_MINISBLACK && statesPalette(m_handle.get());
    return isComplete && !lacksPalette ? std::optional(found) : std::nullopt;
}

CTiff::Path CTiff::pathFor(int planes) const
{
    // The target decides first: with one plane even a colour file takes the grey path, where
    // checkGrey refuses it. Otherwise the depth decides, so 8-bit RGB and palette pictures go
    // through the RGBA raster, while 12 bits go to the path for 16-bit colour and are refused
    // there.
    return planes == 1 ? Path::Grey : m_tags->bitsPerSample > 8 ? Path::SixteenBitColor : Path::Rgba;
}

TiffResult CTiff::damageOn(Path path)
{
    // Keeps damage found before or after decoding in line with what the readers report: readRgba
    // fails with ReadError, readStrips and readTiles with Corrupt.
    return path == Path::Rgba ? TiffResult::ReadError : TiffResult::Corrupt;
}

bool CTiff::holdsUncompressedData() const
{
    TIFF* const file = m_handle.get();
    const std::uint64_t fileSize = TIFFGetSizeProc(file)(TIFFClientdata(file));
    // Divides the file size instead of multiplying the line size, which could overflow. With 1000
    // rows, a file of 5000000 bytes allows lines of up to 5000 bytes. The test for a height of 0
    // must come first, as it keeps the division from failing.
    return m_tags->height == 0 || TIFFScanlineSize64(file) <= fileSize / m_tags->height;
}

TiffResult CTiff::check(int planes, std::int64_t rows, std::int64_t cols)
{
    // Reads the tags on first use and throws where that fails. The helpers below take m_tags as
    // given.
    const TiffTags& file = tags();
    const Path path = pathFor(planes);
    // Format is checked before size, and size before the data, so a file with several faults is
    // reported by the first in this order.
    TiffResult result = path == Path::Grey   ? checkGrey(cols)
                        : path == Path::Rgba ? checkRgba(planes)
                                             : checkSixteenBitColor();
    if (result == TiffResult::Success && path == Path::SixteenBitColor)
        result = checkSixteenBitTarget(planes, rows, cols);
    if (result != TiffResult::Success)
        return result;
    // A smaller picture passes: 8-bit grey and RGBA pictures then fill only the top left part of
    // the target. For 16-bit colour equal sizes have been demanded already.
    if (file.width > cols || file.height > rows)
        return TiffResult::Unspecified;
    if (file.compression == COMPRESSION_NONE && !holdsUncompressedData())
        return damageOn(path);
    // Old-style JPEG may keep its data outside the strips, and its codec passes over those that have no place.
    if (file.compression != COMPRESSION_OJPEG && !TiffPieces(m_handle.get()).areAllWritten())
        return toHandler(damageOn(path), "a strip or tile was never written");
    return TiffResult::Success;
}

TiffResult CTiff::checkGrey(std::int64_t cols) const
{
    constexpr TiffResult refused = TiffResult::Unsupported;
    const TiffTags& file = *m_tags;
    const int bits = file.bitsPerSample;
    if (file.samplesPerPixel != 1)
        return refused;
    // The samples are indices into a colour table, not brightness, so a single plane can't take
    // them as they are.
    if (file.photometric == PHOTOMETRIC_PALETTE)
        return toLog(refused, unsupportedPhotometric, tiffPhotometricName(file.photometric));
    if (file.orientation != ORIENTATION_TOPLEFT)
        return toLog(refused, unsupportedOrientation, tiffOrientationName(file.orientation));
    if (file.sampleFormat == SAMPLEFORMAT_IEEEFP)
        return toLog(refused, "cannot read floating point tiff image into integer matrix");
    if (bits > 16 && file.sampleFormat == SAMPLEFORMAT_INT)
        return toLog(refused, "signed image with %d bps cannot be read into %zu bytes matrix", bits, 2);
    if (bits > 16)
        return toLog(refused, "Unsigned image with %d bps cannot be read into %zu bytes %s matrix", bits, 2,
                     "unsigned");

    const int type = sampleTypeCode(file);
    // Sixteen bits of void format are let through as plain numbers. Other samples without a type
    // code, such as those of 12 bits, are refused.
    if (type == TIFF_UNDEFINED && (bits != 16 || file.sampleFormat != SAMPLEFORMAT_VOID))
        return toLog(refused, "unsupported tiff data type %ld", type);
    const std::int64_t lineSize = TIFFScanlineSize(m_handle.get());
    // 16-bit lines are read straight into the target's rows, so they must have exactly their
    // length: 1920 columns need 3840 bytes. 8-bit lines go through a buffer of one byte per pixel
    // and must match the file's width instead.
    if (bits == 16 ? lineSize != 2 * cols : lineSize != file.width)
        return toLog(refused, "scanline size %ld bytes does not match matrix scanline %ld*%ld bytes", lineSize,
                     bits / 8, cols);
    return TiffResult::Success;
}

TiffResult CTiff::checkSixteenBitColor() const
{
    constexpr TiffResult refused = TiffResult::Unsupported;
    const TiffTags& file = *m_tags;
    // Signed and floating-point samples are valid TIFF and only Unsupported. What is neither these
    // nor unsigned or void counts as Corrupt in the next step, and orientations are split in the
    // same way.
    if (file.sampleFormat == SAMPLEFORMAT_INT || file.sampleFormat == SAMPLEFORMAT_IEEEFP)
        return toHandler(refused, "unsupported sampleformat %s", tiffSampleFormatName(file.sampleFormat));
    if (file.sampleFormat != SAMPLEFORMAT_UINT && file.sampleFormat != SAMPLEFORMAT_VOID)
        return toHandler(TiffResult::Corrupt, "invalid sampleformat tag");
    if (file.orientation < ORIENTATION_TOPLEFT || file.orientation > ORIENTATION_LEFTBOT)
        return toHandler(TiffResult::Corrupt, "invalid orientation tag");
    if (file.orientation != ORIENTATION_TOPLEFT)
        return toHandler(refused, unsupportedOrientation, tiffOrientationName(file.orientation));
    // Linear raw data of DNG files are stored like RGB, without any conversion of colours.
    if (file.photometric != PHOTOMETRIC_RGB && file.photometric != photometricLinearRaw)
        return toHandler(refused, unsupportedPhotometric, tiffPhotometricName(file.photometric));
    if (file.samplesPerPixel != 3 && file.samplesPerPixel != 4)
        return toHandler(refused, "can only handle 3 and 4 channel images.\n");
    if (file.planarConfig != PLANARCONFIG_CONTIG && file.planarConfig != PLANARCONFIG_SEPARATE)
        return toHandler(refused,
                         "unknown planar config. Works only with PLANARCONFIG_CONTIG or PLANARCONFIG_SEPARATE\n");
    // Separate planes and depths other than 16, such as 12 or 32 bits, end here as Unsupported
    // without a message.
    return file.planarConfig == PLANARCONFIG_CONTIG && file.bitsPerSample == 16 ? TiffResult::Success : refused;
}

TiffResult CTiff::checkSixteenBitTarget(int planes, std::int64_t rows, std::int64_t cols) const
{
    constexpr TiffResult refused = TiffResult::Unspecified;
    const TiffTags& file = *m_tags;
    // The file may have more samples than the target has planes: three planes take the first three
    // of four samples, and the mapper steps over the last.
    if (planes > file.samplesPerPixel)
        return toHandler(refused, "failed to read %ld channel TIFF image into RGBA image : need %ld color channels",
                         file.samplesPerPixel, planes);
    if (planes < 3)
        return toHandler(refused, unsupportedPlanes, planes);
    // The sizes must be equal, because readStrips and readTiles loop over the rows and columns of
    // the image, not over those of the file.
    if (file.width != cols || file.height != rows)
        return toHandler(refused, "failed to read TIFF image of size %ldx%ld into a buffer of size %ldx%ld", file.width,
                         file.height, cols, rows);
    return TiffResult::Success;
}

TiffResult CTiff::checkRgba(int planes) const
{
    // libtiff expects room for 1024 characters here.
    char reason[1024] = "";
    if (!TIFFRGBAImageOK(m_handle.get(), reason))
        return toHandler(TiffResult::Unsupported, "%s", reason);
    // libtiff mirrors, but takes these for their twins whose lines are rows.
    if (m_tags->orientation >= ORIENTATION_LEFTTOP)
        return toHandler(TiffResult::Unsupported, unsupportedOrientation, tiffOrientationName(m_tags->orientation));
    if (sharesChromaOverFourRows(m_handle.get(), *m_tags))
        return toHandler(TiffResult::Unsupported, "unsupported vertical subsampling 4");
    // The raster delivers red, green, blue and alpha, so there is nothing to fill a fifth plane
    // with.
    if (planes != 3 && planes != 4)
        return toHandler(TiffResult::Unspecified, unsupportedPlanes, planes);
    return TiffResult::Success;
}

TiffResult CTiff::read(Image& image)
{
    if (const TiffResult result = check(image.planeCount(), image.rows(), image.cols()); result != TiffResult::Success)
        return result;
    const Path path = pathFor(image.planeCount());
    // Needs the tags that check has loaded, and must come before the first strip or tile is
    // decoded, since it may change the inflater.
    if (!prepareDeflate())
        return toHandler(damageOn(path), "a deflated strip or tile is damaged");

    // Warnings from opening and checking the file don't count, only those that come while pixels
    // are decoded.
    m_wasWarnedOfDamage = false;
    const TiffResult result = path == Path::Grey            ? readGrey(image)
                              : path == Path::Rgba          ? readRgba(image)
                              : TIFFIsTiled(m_handle.get()) ? readTiles(image)
                                                            : readStrips(image);
    // An error of the reader itself is passed on as it is. On success with a warning the image has
    // been written, but the caller is told of the damage.
    return result == TiffResult::Success && m_wasWarnedOfDamage ? damageOn(path) : result;
}

/// False where the file is deflated and damaged.
bool CTiff::prepareDeflate()
{
    if (m_tags->compression != COMPRESSION_ADOBE_DEFLATE && m_tags->compression != COMPRESSION_DEFLATE)
        return true;
    // Of the possible findings, Sound keeps the inflater as it is, FilledUp switches to zlib, and
    // the rest makes read refuse the file.
    const TiffPieces::Deflate found = TiffPieces(m_handle.get()).checkDeflate();
    // libtiff's faster inflater leaves pixels unwritten where a strip holds more than is asked for.
    if (found == TiffPieces::Deflate::FilledUp)
        return TIFFSetField(m_handle.get(), TIFFTAG_DEFLATE_SUBCODEC, DEFLATE_SUBCODEC_ZLIB);
    return found == TiffPieces::Deflate::Sound;
}

TiffResult CTiff::readGrey(Image& image)
{
    const TiffTags& file = *m_tags;
    const bool isNarrow = file.bitsPerSample == 8;
    const bool isSigned = file.sampleFormat == SAMPLEFORMAT_INT;
    // Where 0 means white, exclusive or with all bits set turns the scale round: with 8 bits, 10
    // becomes 10 ^ 255 = 245. Signed samples are left as they are, and an inversion of 0 changes
    // nothing.
    const int inversion = file.photometric == PHOTOMETRIC_MINISWHITE && !isSigned ? (1 << file.bitsPerSample) - 1 : 0;
    const auto bytes = makeBuffer<std::uint8_t>(file.width);
    if (!bytes)
        return toLog(TiffResult::Unsupported, "failed to allocate scanline buffer");

    for (std::uint32_t y = 0; y < file.height; ++y) {
        std::uint16_t* const row = image.plane(0).rowAddress(static_cast<int>(y));
        // 16-bit lines land directly in the image row; 8-bit ones need the buffer, since they are
        // half as long as the row.
        if (TIFFReadScanline(m_handle.get(), isNarrow ? static_cast<void*>(bytes.get()) : row, y, 0) < 0)
            return toLog(isNarrow ? TiffResult::Corrupt : TiffResult::Unsupported, "failed to read scanline %ld", y);
        for (std::uint32_t x = 0; x < file.width; ++x) {
            // Signed bytes keep their sign on the way to 16 bits: 0xFF is -1 and is stored as
            // 65535. Unsigned ones stay within 0 to 255 and are not stretched. A 16-bit row is
            // rewritten in place.
            const int sample = !isNarrow ? row[x] : isSigned ? static_cast<std::int8_t>(bytes[x]) : bytes[x];
            row[x] = static_cast<std::uint16_t>(sample ^ inversion);
        }
    }
    return TiffResult::Success;
}

TiffResult CTiff::readStrips(Image& image)
{
    const auto line = makeBuffer<std::uint16_t>(TIFFScanlineSize64(m_handle.get()));
    if (!line)
        return TiffResult::OutOfMemory;
    // The layout's other members keep their defaults, so plane n takes sample n of each pixel.
    // Without a LUT the values are stored unchanged.
    const PlaneMapper mapper(image, image.planeCount(), {m_tags->samplesPerPixel}, nullptr);
    for (int y = 0; y < image.rows(); ++y) {
        if (TIFFReadScanline(m_handle.get(), line.get(), y, 0) < 0)
            return toHandler(TiffResult::Corrupt, "error reading scanline %ld", y);
        // Only the row is given; the line begins at column 0 and moves on by one column per pixel.
        mapper.storeLine(line.get(), image.cols(), {y});
    }
    return TiffResult::Success;
}

TiffResult CTiff::readTiles(Image& image)
{
    TIFF* const file = m_handle.get();
    std::uint32_t tileWidth = 0;
    std::uint32_t tileHeight = 0;
    TIFFGetField(file, TIFFTAG_TILEWIDTH, &tileWidth);
    TIFFGetField(file, TIFFTAG_TILELENGTH, &tileHeight);
    const tmsize_t tileSize = TIFFTileSize(file);
    const auto tile = makeBuffer<std::uint16_t>(tileSize);
    if (!tile)
        return TiffResult::OutOfMemory;

    // Tiles have their full size also where they reach beyond the picture.
    const PlaneMapper mapper(image, image.planeCount(), {m_tags->samplesPerPixel}, nullptr);
    // Counted in 16-bit values, not bytes: a tile 256 pixels wide with 3 samples has rows of 768.
    const std::size_t stride = std::size_t{tileWidth} * m_tags->samplesPerPixel;
    // TIFF numbers the tiles of interleaved pictures from left to right and then downwards, which
    // is the order of these loops.
    std::uint32_t index = 0;
    for (int top = 0; top < image.rows(); top += static_cast<int>(tileHeight))
        for (int left = 0; left < image.cols(); left += static_cast<int>(tileWidth), ++index) {
            // A tile that delivers fewer bytes than its full size is an error, so leftovers of the
            // tile before can't get into the picture.
            if (TIFFReadEncodedTile(file, index, tile.get(), tileSize) != tileSize)
                return toHandler(TiffResult::Corrupt, "error reading tile %ld", index);
            // Cuts off what reaches beyond the picture: with 1000 columns and tiles of 256, the
            // last tile begins at 768 and gives 232 pixels of each row.
            for (int y = 0; y < std::min<int>(tileHeight, image.rows() - top); ++y)
                mapper.storeLine(tile.get() + y * stride, std::min<int>(tileWidth, image.cols() - left),
                                 {top + y, left});
        }
    return TiffResult::Success;
}

TiffResult CTiff::readRgba(Image& image)
{
    TIFF* const file = m_handle.get();
    const std::size_t width = m_tags->width;
    const std::size_t height = m_tags->height;
    const auto raster = makeBuffer<std::uint32_t>(4 * width * height);
    if (!raster)
        return TiffResult::OutOfMemory;

    // Else libtiff multiplies the colours by alpha.
    std::uint16_t extraCount = 0;
    std::uint16_t* extras = nullptr;
    // Declares the alpha as already multiplied in. libtiff copies the value, so a local variable
    // will do, and only the open handle changes, not the file.
    std::uint16_t associated = EXTRASAMPLE_ASSOCALPHA;
    if (TIFFGetField(file, TIFFTAG_EXTRASAMPLES, &extraCount, &extras) && extraCount == 1 &&
        extras[0] == EXTRASAMPLE_UNASSALPHA)
        TIFFSetField(file, TIFFTAG_EXTRASAMPLES, 1, &associated);

    const bool hasUncompressedTiles = TIFFIsTiled(file) && m_tags->compression == COMPRESSION_NONE;
    if (!(hasUncompressedTiles ? renderUncompressedTiles : render)(file, *m_tags, raster.get()))
        return toHandler(TiffResult::ReadError, "failed to read tiff image as RGBA image");

    // The raster begins with the bottom row, and a pixel with red in its lowest byte.
    const int shift = m_expands8Bit ? 8 : 0;
    // Planes 0 to 3 take red, green, blue and alpha from bits 0, 8, 16 and 24 of a pixel. With the
    // shift a sample moves to the high byte: 0x80 becomes 0x8000, and 255 becomes 65280, not
    // 65535.
    for (int plane = 0; plane < image.planeCount(); ++plane)
        for (std::size_t y = 0; y < height; ++y) {
            // Turns the raster upside down: with 1080 rows, row 0 of the image comes from row 1079
            // of the raster.
            const std::uint32_t* const pixels = raster.get() + (height - 1 - y) * width;
            std::transform(pixels, pixels + width, image.plane(plane).rowAddress(static_cast<int>(y)),
                           [&](std::uint32_t pixel) { return (pixel >> 8 * plane & 0xFF) << shift; });
        }
    return TiffResult::Success;
}

}
