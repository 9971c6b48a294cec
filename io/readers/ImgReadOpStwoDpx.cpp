/*
 * Decodes S.two frames on top of the DPX reader, which supplies the header, the image element and
 * the data offset. The checks compare the element's descriptor, the image size and the file's
 * length with what ImgDecodeStwo needs, and decode hands it the bytes. The image's size is that of
 * shape(), not the header's: 1920 by 1080 there becomes 2880 columns by 2160 rows.
 */
#include "io/readers/ImgReadOpStwoDpx.h"

#include "io/readers/dpx/ImgDecodeStwo.h"

namespace Kova
{

using namespace Strak;

// Static, because it is called for the base's constructor argument, before the base exists.
ReaderFormat ImgReadOpStwoDpx::stwoFormat()
{
    ReaderFormat format = dpxFormat("ImgReadOpStwoDpx");
    format.usesLut = false;
    format.leavesGaps = true;
    format.read.isLogged = format.readImageToImage.isLogged = false;
    return format;
}

ImgReadOpStwoDpx::ImgReadOpStwoDpx(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : ImgReadOpDpx(stwoFormat(), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

void ImgReadOpStwoDpx::checkKind() const
{
    if (element().descriptor != DpxElement::CbYCrY)
        throw ErrorValue("ImgReadOpStwoDpx: wrong file format (%d != 0x64). Expected an STwo Dpx file",
                         element().descriptor);
}

// Demands equal sizes, so a larger image is refused too.
void ImgReadOpStwoDpx::checkTarget(const Image& image) const
{
    if (image.cols() == shape().cols && image.rows() == shape().rows)
        return;
    logError("image size doesn't match file size");
    throw ErrorValue("readImageToImage failed. Image size doesn't match file size");
}

void ImgReadOpStwoDpx::checkData(const ImageShape&)
{
    if (element().descriptor != DpxElement::CbYCrY)
        throw logged(ErrorValue("wrong file format %d", element().descriptor));
    // The order narrows the offset down: past the generic header, then no further than the file's
    // end, then with a whole frame behind it.
    if (dataOffset() < DpxHeader::genericSize)
        throw ErrorValue(offsetInsideHeader, dataOffset());
    if (dataOffset() > file().size())
        throw ErrorValue("seek error.");
    if (!file().contains(dataOffset(), ImgDecodeStwo(width(), height()).dataSize()))
        throw ErrorValue("read error");
}

void ImgReadOpStwoDpx::decode(Image& image)
{
    // Little-endian, whatever the header's order.
    const ImgDecodeStwo decoder(width(), height());
    decoder.decode(filePart(dataOffset(), decoder.dataSize()), image);
}

void ImgReadOpStwoDpx::print(ImageInfo& info, bool verbose) const
{
    // The base goes first, so that the 16 set below is the value that stays.
    ImgReadOpDpx::print(info, verbose);
    info.bitsPerComponent = 16;
    if (verbose)
        info.addLine("data encoding   ", "Zarn-1 S.two encoded");
}

}
