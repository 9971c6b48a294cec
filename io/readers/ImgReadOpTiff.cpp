/*
 * Leaves the decoding of TIFF files to CTiff and fits it into the steps of the reader. open must
 * succeed before parseHeader, which copies the tags that checkData, print and describe rely on.
 * CTiff reports failures as a TiffResult, which throwUnlessSuccess turns into an exception.
 */
#include "io/readers/ImgReadOpTiff.h"

#include "io/readers/tiff/TiffNames.h"

#include <tiffio.h>

namespace Kova
{

using namespace Strak;

namespace
{

ReaderFormat tiffFormat()
{
    ReaderFormat format("ImgReadOpTiff", ImageSourceType::Tiff, "Failed to read TIFF file %s.");
    format.leavesGaps = true;
    format.readHeader.isLogged = false;
    return format;
}

// The text goes to libtiff's error handler as well as into the exception. It is passed through
// "%s", so a percent sign in it does no harm.
void throwUnlessSuccess(TiffResult result)
{
    if (result == TiffResult::Success)
        return;
    TIFFError("ImgReadOpTiff", "%s", tiffResultText(result));
    throw ErrorValue("%s", tiffResultText(result));
}

}

ImgReadOpTiff::ImgReadOpTiff(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(tiffFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

ErrorValue ImgReadOpTiff::open()
{
    // libtiff can't open a URL, and would print it with its password.
    if (path() == fileName() && m_tiff.open(path()))
        return {};
    return logged(ErrorValue("open failed.")).addContext("Failed to open TIFF file %s.", fileName());
}

ErrorValue ImgReadOpTiff::close()
{
    m_tiff.close();
    return {};
}

void ImgReadOpTiff::parseHeader(MetaDataMap&)
{
    m_tags = m_tiff.tags();
    m_image.width = m_tags.width;
    m_image.height = m_tags.height;
    m_image.depth = m_tags.planes();
    m_image.bitsPerComponent = m_tags.bitsPerSample;
}

void ImgReadOpTiff::checkData(const ImageShape& target)
{
    // Other depths are refused here and not in parseHeader, so their headers can still be read.
    if (m_tags.bitsPerSample != 8 && m_tags.bitsPerSample != 16)
        throw ErrorValue("unsupported bits per sample value %d.", m_tags.bitsPerSample);
    throwUnlessSuccess(m_tiff.check(target.planes, target.rows, target.cols));
}

void ImgReadOpTiff::decode(Image& image)
{
    throwUnlessSuccess(m_tiff.read(image));
}

void ImgReadOpTiff::print(ImageInfo& info, bool verbose) const
{
    SkImgReadOp::print(info, verbose);
    // Reports the size of the sample type that holds the value: 12 bits become 16, and 1 becomes
    // 8. Values above 16 stay as they are.
    if (info.bitsPerComponent <= 16)
        info.bitsPerComponent = info.bitsPerComponent <= 8 ? 8 : 16;
}

void ImgReadOpTiff::describe(ImageInfo& info) const
{
    std::string bits;
    // The tags hold one depth for the samples together, so it is repeated: three samples of 8 bits
    // give "8 8 8 ". This is the file's own depth, without the rounding in print.
    for (int sample = 0; sample < m_tags.samplesPerPixel; ++sample)
        bits += std::to_string(m_tags.bitsPerSample) + ' ';
    info.addLine("depth             ", "%d", m_tags.depth);
    info.addLine("samples per pixel ", "%d", m_tags.samplesPerPixel);
    info.addLine("bits per sample   ", "%s", bits);
    info.addLine("photometric       ", "%s", tiffPhotometricName(m_tags.photometric));
    info.addLine("compression       ", "%s", tiffCompressionName(m_tags.compression));
    info.addLine("orientation       ", "%s", tiffOrientationName(m_tags.orientation));
    info.addLine("sampleformat      ", "%s", tiffSampleFormatName(m_tags.sampleFormat));
    info.addLine("planarconfig      ", "%s", tiffPlanarConfigName(m_tags.planarConfig));
}

}
