#pragma once

#include "Portabel/CordalIP/ImageLimits.h"
#include "foundation/ErrorObject.h"
#include "io/readers/ImgReadOp.h"
#include "io/readers/ReaderFormat.h"
#include "io/readers/SKImage.h"
#include "io/readers/samples/ConversionLut.h"

#include <functional>
#include <new>

namespace Kova::Strak
{

struct ImageShape
{
    int planes = 0;
    std::int64_t rows = 0;
    std::int64_t cols = 0;
};

/// The base of all readers. It holds the image and the LUT and keeps the order of a read, with its checks, contexts and
/// log lines; a reader supplies the steps, which throw.
class SkImgReadOp : public ImgReadOp, public ErrorObject
{
public:
    static constexpr std::int64_t maxPixels = maxImagePixels;

    ErrorValue read(MetaDataMap& metaData, bool headerOnly) final;
    ErrorValue readHeader(MetaDataMap& metaData) final;
    /// After readHeader and, for the formats that have a LUT, selectLut.
    ErrorValue readImageToImage(MetaDataMap& metaData, Image& image) final;
    void print(ImageInfo& info, bool verbose) const override;

    /// The LUT file, or without one ("auto" or no name) the default LUT, for the bits that the header states.
    ErrorValue selectLut();
    virtual ErrorValue setLoaderOptions(const std::string& options);

    const SKImage& image() const { return m_image; }
    /// Of the image that `read` makes; known after readHeader.
    virtual ImageShape shape() const { return {m_image.depth, m_image.height, m_image.width}; }

protected:
    SkImgReadOp(const ReaderFormat& format, std::string path, std::string lutFileName,
                std::unique_ptr<FileSystem> fileSystem);

    /// Fills the description in m_image.
    virtual void parseHeader(MetaDataMap& metaData) = 0;
    /// Refuses a file of the wrong kind in `read`, also where only the header is wanted.
    virtual void checkKind() const {}
    /// By default the picture must fit into the image.
    virtual void checkTarget(const Image& image) const;
    /// Refuses what can't be decoded and data that the file does not hold, before any memory is spent on them. Width
    /// and height lie between 1 and maxPixels.
    virtual void checkData(const ImageShape& target) = 0;
    /// Runs after checkTarget and checkData.
    virtual void decode(Image& image) = 0;
    /// What `read` takes from the file after the pixels.
    virtual void readAttachments(MetaDataMap&) {}
    /// The lines of a verbose print.
    virtual void describe(ImageInfo&) const {}

    int width() const { return static_cast<int>(m_image.width); }
    int height() const { return static_cast<int>(m_image.height); }
    ByteView::Order byteOrder() const { return m_image.isByteSwapped ? ByteView::Order::Big : ByteView::Order::Little; }
    /// Null while none is selected.
    const ConversionLut* lut() const { return m_lut.get(); }
    /// Writes the error to the log and hands it on.
    ErrorValue logged(ErrorValue error) const;

    SKImage m_image;

private:
    void readPixels(MetaDataMap& metaData);
    void checkFile(const ImageShape& target);
    [[noreturn]] void refuse(const ReaderFormat::Refusal& refusal, const Image& image) const;
    ErrorValue reported(const ReaderFormat::Report& report, const std::function<void()>& work) const;

    ReaderFormat m_format;
    std::string m_lutFileName;
    std::shared_ptr<const ConversionLut> m_lut;
    bool m_hasHeader = false;
};

/// The refusal of a file whose header would become pixels; takes the offset.
constexpr const char* offsetInsideHeader = "data offset %lu lies inside the header";

/// Runs the work; a lack of memory leaves as an error with this text.
template <class Work>
void withMemoryText(const char* text, Work&& work)
{
    try {
        std::forward<Work>(work)();
    } catch (const std::bad_alloc&) {
        throw ErrorValue("%s", text);
    }
}

}
