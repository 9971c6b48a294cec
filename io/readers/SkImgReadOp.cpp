/*
 * Runs a read in a fixed order and leaves the steps that differ between formats to virtual
 * methods. `read` parses the header, checks the kind, selects a LUT where the format uses one,
 * checks sizes and data, allocates m_image and decodes into it. readImageToImage decodes into the
 * caller's image instead and builds on an earlier readHeader. The steps throw, and `reported`
 * turns what they throw into the returned ErrorValue, with the log line and context that m_format
 * asks for.
 */
#include "io/readers/SkImgReadOp.h"

namespace Kova::Strak
{
namespace
{

void throwWithContext(ErrorValue result, const char* context)
{
    if (context)
        result.addContext(context);
    result.throwIfError();
}

ErrorValue unsupportedSize(const ImageShape& shape)
{
    return ErrorValue("Unsupported image size %d x %d x %d.", shape.planes, shape.rows, shape.cols);
}

}

SkImgReadOp::SkImgReadOp(const ReaderFormat& format, std::string path, std::string lutFileName,
                         std::unique_ptr<FileSystem> fileSystem)
    : ImgReadOp(std::move(path), std::move(fileSystem)), ErrorObject(format.name), m_format(format),
      m_lutFileName(std::move(lutFileName))
{
    m_image.sourceType = format.sourceType;
}

ErrorValue SkImgReadOp::read(MetaDataMap& metaData, bool headerOnly)
{
    return reported(m_format.read, [&] {
        throwWithContext(readHeader(metaData), m_format.headerStep);
        checkKind();
        if (!headerOnly)
            readPixels(metaData);
    });
}

void SkImgReadOp::readPixels(MetaDataMap& metaData)
{
    if (m_format.usesLut)
        selectLut().throwIfError();
    const ImageShape size = shape();
    throwWithContext(reported(m_format.readImageToImage, [&] { checkFile(size); }), m_format.pixelStep);
    // Tested after checkFile, so that a reader's own refusal of the file comes before this general
    // one. With 5 planes the read ends here, before the image is allocated.
    if (size.planes < 1 || size.planes > 4)
        throw unsupportedSize(size);

    if (m_format.usesLut)
        logDebug("Will read image file in image memory %d x %d x %d", size.planes, size.rows, size.cols);
    allocateImage(m_image, size.planes, static_cast<int>(size.rows), static_cast<int>(size.cols)).throwIfError();
    // decode does not write all pixels in such formats, so the planes are zeroed first and the
    // gaps come out as 0.
    if (m_format.leavesGaps)
        for (int plane = 0; plane < size.planes; ++plane)
            m_image.plane(plane).zero();
    throwWithContext(reported(m_format.readImageToImage, [&] { decode(m_image); }), m_format.pixelStep);
    readAttachments(metaData);
}

ErrorValue SkImgReadOp::readHeader(MetaDataMap& metaData)
{
    const ErrorValue result = reported(m_format.readHeader, [&] { parseHeader(metaData); });
    // Set anew by each call: a header that fails to parse after a good one locks readImageToImage
    // again.
    m_hasHeader = !result.isError();
    return result;
}

ErrorValue SkImgReadOp::readImageToImage(MetaDataMap&, Image& image)
{
    return reported(m_format.readImageToImage, [&] {
        if (!m_hasHeader)
            throw ErrorValue(m_format.noHeader, 0);
        checkTarget(image);
        checkFile({image.planeCount(), image.rows(), image.cols()});
        decode(image);
    });
}

void SkImgReadOp::checkTarget(const Image& image) const
{
    // Only a larger picture is refused: 1920 columns fit into an image of 2048.
    if (m_image.width > image.cols())
        refuse(m_format.moreColumns, image);
    if (m_image.height > image.rows())
        refuse(m_format.moreLines, image);
}

void SkImgReadOp::refuse(const ReaderFormat::Refusal& refusal, const Image& image) const
{
    if (refusal.logged)
        logError(refusal.logged, m_image.width, image.cols());
    throw ErrorValue(refusal.returned, m_image.width, image.cols());
}

void SkImgReadOp::checkFile(const ImageShape& target)
{
    // With the sides bounded, no size that a reader works out overflows, and the reader's own refusals come first.
    const ImageShape size = shape();
    if (std::min(size.rows, size.cols) < 1 || std::max(size.rows, size.cols) > maxPixels)
        throw unsupportedSize(size);
    checkData(target);
    // Each side can pass alone while the area does not: maxPixels rows of 2 columns get past the
    // first test and hold twice the allowed number.
    if (size.rows * size.cols > maxPixels)
        throw unsupportedSize(size);
}

ErrorValue SkImgReadOp::selectLut()
{
    // Dropped first, so a failed selection leaves lut() null and not a LUT made for the bit depth
    // of an earlier header.
    m_lut.reset();
    return asResult([&] {
        const int bits = m_image.bitsPerComponent;
        if (bits < 1 || bits > ConversionLut::maxBits)
            throw ErrorValue("no default lut for unsupported bit depth %d", bits);
        withMemoryText("System error. Out of memory.", [&] {
            const bool isDefault = m_lutFileName.empty() || m_lutFileName == "auto";
            m_lut = isDefault ? ConversionLut::fullRange(bits) : ConversionLut::fromFile(m_lutFileName, bits);
        });
    });
}

ErrorValue SkImgReadOp::setLoaderOptions(const std::string&)
{
    return {};
}

void SkImgReadOp::print(ImageInfo& info, bool verbose) const
{
    const ImageShape size = shape();
    info = {m_image.sourceType,
            static_cast<std::uint32_t>(size.cols),
            static_cast<std::uint32_t>(size.rows),
            static_cast<std::uint32_t>(m_image.bitsPerComponent),
            {}};
    if (verbose)
        describe(info);
}

ErrorValue SkImgReadOp::logged(ErrorValue error) const
{
    logError("%s", error.message());
    return error;
}

ErrorValue SkImgReadOp::reported(const ReaderFormat::Report& report, const std::function<void()>& work) const
{
    // The inner try sees an exception before asResult does. An ErrorValue keeps its text, while
    // anything else gets the foreignException text if the format has one. An error from decode
    // inside `read` passes through here twice, once for each of the two reports.
    ErrorValue result = asResult([&] {
        try {
            work();
        } catch (const ErrorValue& error) {
            throw report.isLogged ? logged(error) : error;
        } catch (...) {
            if (m_format.foreignException)
                throw ErrorValue(m_format.foreignException);
            throw;
        }
    });
    return report.context ? result.addContext(report.context, fileName()) : result;
}

}
