/*
 * Reads one image element of a DPX file into the planes of an image and can paint a 1-bit element
 * over it. The loader options come first: they choose the element, which parseHeader checks and
 * then keeps in m_element together with the place of its pixels in m_dataOffset. checkData and
 * decode build their element readers from these two members and the parsed header, so they need a
 * successful parseHeader before them. The header itself is read in the file's own byte order,
 * while the pixels can be read in the opposite one if the options ask for it.
 */
#include "io/readers/ImgReadOpDpx.h"

#include "io/readers/dpx/DpxElementReader.h"
#include "io/readers/dpx/DpxUserData.h"
#include "io/readers/header/ImageMetaDataFill.h"
#include "io/readers/header/LoaderOptions.h"

namespace Kova
{

using namespace Strak;

// Takes the reader's name as a parameter so that a derived class can pass its own and keep the DPX
// messages, through the protected constructor.
ReaderFormat ImgReadOpDpx::dpxFormat(const char* name)
{
    ReaderFormat format(name, ImageSourceType::Dpx, "Failed to read DPX file %s.");
    format.moreColumns = {"readImageToImage failed. File contains more columns (%d) than image (%d)",
                          "file contains more columns (%d) than image (%d)"};
    format.moreLines = {"readImageToImage failed. File contains more lines than image",
                        "file contains more lines than image"};
    format.foreignException = "ImgReadOpDpx::readHeader unknown excpetion caught. Maybe you are trying to read an Stwo "
                              "Dpx image with a normal DPX reader";
    return format;
}

ImgReadOpDpx::ImgReadOpDpx(std::string path, std::string lutFileName, std::unique_ptr<FileSystem> fileSystem)
    : ImgReadOpDpx(dpxFormat("ImgReadOpDpx"), std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

ImgReadOpDpx::ImgReadOpDpx(const ReaderFormat& format, std::string path, std::string lutFileName,
                           std::unique_ptr<FileSystem> fileSystem)
    : SkImgReadOp(format, std::move(path), std::move(lutFileName), std::move(fileSystem))
{}

ErrorValue ImgReadOpDpx::setLoaderOptions(const std::string& options)
{
    logDebug("ImgReadOpDpx::setLoaderOptions : '%s'", options);
    std::string own;
    // A failure here returns before m_options is touched, so the options of an earlier call stay
    // in force. A bad option further down puts the defaults back instead.
    if (extractLoaderOptions(m_image.sourceType, own, options) != 0)
        return logged(ErrorValue("invalid DPX loader options %s", options));
    logDebug("ImgReadOpDpx::setLoaderOptions : filtered -> '%s'", own);

    // Each call starts from the defaults, so options don't add up over several calls.
    m_options = {};
    if (own == "default")
        return {};
    for (const std::string& option : splitOptionList(",", own))
        if (!applyOption(option)) {
            // Options before the bad one have already been applied. Without this reset "alpha,foo"
            // would fail and still leave alpha on.
            m_options = {};
            return logged(ErrorValue("invalid DPX loader option '%s'", own));
        }
    return {};
}

bool ImgReadOpDpx::applyOption(const std::string& option)
{
    // Alpha and mask exclude each other, so both are set at once. With "alpha,Mask2" the second
    // call turns alpha off again and leaves the grey mask.
    const auto show = [&](bool alpha, DpxOptions::Mask mask) {
        m_options.showsAlpha = alpha;
        m_options.mask = mask;
    };
    if (option == "element:0" || option == "element:1") {
        // The comparison above lets through just '0' and '1', so the last character gives the
        // index 0 or 1.
        m_options.element = option.back() - '0';
    } else if (option == "overlay:1") {
        // An overlay goes over element 0, so "element:1,overlay:1" shows element 0 with element 1
        // on top. In the reverse order element 1 is shown, with itself as the overlay.
        m_options.element = 0;
        m_options.overlayElement = 1;
    } else if (option == "alpha") {
        show(true, DpxOptions::Mask::Off);
    } else if (option == "Mask2") {
        logDebug("ImgReadOpDpx::setLoaderOptions : M2 on");
        show(false, DpxOptions::Mask::Grey);
    } else if (option == "Mask2Overlay") {
        logDebug("ImgReadOpDpx::setLoaderOptionssetLoaderOptions : M2 overlay");
        show(false, DpxOptions::Mask::Overlay);
    } else if (option == "reswapImageData") {
        m_options.reswaps = true;
    } else {
        return false;
    }
    return true;
}

void ImgReadOpDpx::parseHeader(MetaDataMap& metaData)
{
    const ByteView fileHeader = withContext([&] { return filePart(0, 768); }, "Error reading header.");
    m_image.isByteSwapped = dpxByteOrder(fileHeader) == ByteView::Order::Big;
    // Clears what an earlier file left behind, since the industry part isn't read for each file
    // and would otherwise keep old values.
    m_header = {};
    m_header.readGeneric(file(byteOrder()));
    // Has to precede the use of element() below, which indexes the header's elements with
    // m_element.
    if (m_options.element >= m_header.elementCount)
        throw ErrorValue("error loading image element %d since image contains only %d image elements",
                         m_options.element, m_header.elementCount);
    m_element = m_options.element;
    m_image.width = m_header.width;
    m_image.height = m_header.height;
    m_image.depth = 3;
    m_image.bitsPerComponent = element().bits;
    // The file is still read; effectivePacking() gives the value that the size calculation goes
    // by.
    if (element().packing != element().effectivePacking())
        logWarning("invalid packing %d - trying to treat as 1", element().packing);

    // Needs m_element and the generic header. The corrected offset, not the stated one, decides
    // below whether there is room for the full header in front of the pixels.
    m_dataOffset = correctedDataOffset();
    const bool hasFullHeader = m_dataOffset >= DpxHeader::fullSize;
    if (hasFullHeader)
        m_header.readIndustry(file(byteOrder()));
    fillImageMetaDataFromDpx(m_header, metaData);
    if (hasFullHeader)
        readUserData(metaData);
}

/// Some writers state an offset from which the pixels can't fit; theirs end with the file. Others state too small a
/// total size, so that is trusted only where it is the file's real length.
std::uint32_t ImgReadOpDpx::correctedDataOffset() const
{
    // An example with 1920 x 1080 RGB pixels, three samples to a word: size is 2073600 * 3 * 4 / 3
    // = 8294400 bytes. If the file has 8302592 bytes and states the offset 8448, the pixels would
    // end 256 bytes behind it. Counted back from the end they start at 8192, which is returned if
    // the element is the last one and has no end padding.
    const DpxElement& stated = element();
    const std::uint64_t total = m_header.totalSize;
    std::uint64_t size = std::uint64_t{m_header.width} * m_header.height;
    // As size is at most the real length of the file from here on, the multiplications below can't
    // overflow. Elements of one bit are left out because the formula counts whole bytes or words.
    if (total != file().size() || stated.bits == 1 || size > total)
        return stated.dataOffset;
    const std::uint64_t samples = stated.descriptor == DpxElement::Rgb    ? 3
                                  : stated.descriptor == DpxElement::Rgba ? 4
                                                                          : 1;
    // Three samples share a 32-bit word with PaddedBelow. Any other packing is counted as one byte
    // for a sample.
    const std::uint64_t samplesPerWord = stated.effectivePacking() == DpxElement::PaddedBelow ? 3 : 4;
    size = size * samples * 4 / samplesPerWord;
    // The stated offset stays if the pixels fit behind it, and also if the file is too short to
    // hold a full header and the pixels.
    if (total >= stated.dataOffset + size || total < DpxHeader::fullSize + size)
        return stated.dataOffset;

    // Gaps between the lines, a padding or another element would put the pixels further to the front.
    const bool mayHaveGaps = m_header.width * samples % samplesPerWord != 0;
    // For example, a single channel 1999 pixels wide leaves a remainder of 1 with three samples to
    // a word, so its lines may end in a partly filled word and size may be too small.
    const bool isCertain = !mayHaveGaps && stated.endPadding == 0 && m_element + 1 == m_header.elementCount;
    const auto place = static_cast<std::uint32_t>(total - size);
    // Where it isn't certain, the place counted from the end still holds for element 0 if the
    // header's general image offset names the same place.
    return isCertain || (m_element == 0 && place == m_header.imageOffset) ? place : stated.dataOffset;
}

void ImgReadOpDpx::readUserData(MetaDataMap& metaData) const
{
    // Absent user data, or data too short for their identification, are no error; they just add
    // nothing to the metadata.
    const std::uint32_t size = m_header.userDataSize;
    if (size == DpxHeader::undefined || size < userDataIdSize)
        return;
    // The size comes from the file, so the range is checked before the part is handed on to the
    // search.
    if (!file().contains(DpxHeader::fullSize, size))
        throw ErrorValue("Error reading header.");
    if (const SharedFileHeader frameHeader = findFrameHeaderInUserData(file().part(DpxHeader::fullSize, size)))
        metaData.set(fileHeaderEntry, frameHeader);
}

ByteView ImgReadOpDpx::fileInPixelOrder() const
{
    // The inequality works as an exclusive or: reswapImageData turns a big-endian file into
    // little-endian pixels and the reverse. The header isn't affected.
    return file(m_image.isByteSwapped != m_options.reswaps ? ByteView::Order::Big : ByteView::Order::Little);
}

void ImgReadOpDpx::checkData(const ImageShape&)
{
    if (m_header.orientation != 0)
        throw ErrorValue("unsupported orientation %d", m_header.orientation);
    // Both 0 and the undefined value count as no padding.
    if (element().linePadding != 0 && element().linePadding != DpxHeader::undefined)
        throw ErrorValue("unsupported end of line padding %lu", element().linePadding);
    // The temporary is built with the same arguments as in decode, so an error that its
    // constructor throws comes out of this check already.
    DpxElementReader(fileInPixelOrder(), m_header, m_element, m_dataOffset);
}

void ImgReadOpDpx::decode(Image& image)
{
    // The overlay has to come second, as it is painted on the finished planes.
    DpxElementReader(fileInPixelOrder(), m_header, m_element, m_dataOffset).read(image, lut(), m_options, m_keepYuv);
    if (m_options.overlayElement >= 0)
        paintOverlay(image);
}

void ImgReadOpDpx::paintOverlay(Image& image) const
{
    const int index = m_options.overlayElement;
    // The overlay's index is first compared with the file's elements here, so a missing element
    // shows up while decoding and not in parseHeader.
    if (index >= m_header.elementCount)
        throw ErrorValue("image element %d cant be overlayed since image contains only %d image elements", index,
                         m_header.elementCount);
    const DpxElement& matte = m_header.elements[index];
    if (matte.bits != 1 || matte.packing != DpxElement::Packed)
        throw ErrorValue("type of image element %d is not supported as overlay", index);
    // Uses the offset that the matte's own entry states; m_dataOffset belongs to the shown
    // element.
    DpxElementReader(fileInPixelOrder(), m_header, index, matte.dataOffset).paintOver(image);
}

void ImgReadOpDpx::describe(ImageInfo& info) const
{
    // The packing is shown as the file states it, even where another one is used to read it, while
    // the data offset is the corrected one.
    const DpxElement& shown = element();
    info.addLine("version         ", "%s", m_header.version);
    info.addLine("bitSize         ", "%d", shown.bits);
    info.addByteOrder("byte order      ", m_image.isByteSwapped);
    info.addNamedValue("description     ", shown.descriptor,
                       {{DpxElement::Rgb, "RGB"}, {DpxElement::Rgba, "RGBA"}, {DpxElement::Abgr, "ABGR"}});
    info.addNamedValue("encoding        ", shown.encoding, {{0, "uncompressed"}, {1, "RLE"}});
    info.addNamedValue("packing         ", shown.packing, {{0, "packed to 32bit words"}, {1, "filled to 32bit words"}});
    info.addLine("orientation     ", "%d", m_header.orientation);
    info.addNamedValue("transfer        ", shown.transfer,
                       {{1, "printing density"}, {2, "linear"}, {3, "logarithmic"}});
    info.addNamedValue("colorimetric    ", shown.colorimetric,
                       {{1, "printing density"}, {2, "not applicable"}, {3, "not applicable"}});
    info.addLine("data offset     ", "%lu", m_dataOffset);
    info.addLine("total file size ", "%lu", m_header.totalSize);
    info.addLine("EOL padding     ", "%lu", shown.linePadding);
    info.addLine("time code       ", "0x%08x", m_header.timeCode);
    info.addLine("user bits       ", "0x%08x", m_header.userBits);
    info.addLine("frame rate      ", "%.2f", m_header.frameRate);
    // The cast makes a field with all bits set appear as -1.
    info.addLine("data     sign   ", "%d", static_cast<std::int32_t>(shown.dataSign));
    info.addLine("data     range  ", "%lu %lu", shown.lowCode, shown.highCode);
    info.addLine("quantity range  ", "%f %f", shown.lowQuantity, shown.highQuantity);
}

}
