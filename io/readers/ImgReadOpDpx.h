#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/dpx/DpxHeader.h"
#include "io/readers/dpx/DpxOptions.h"

namespace Kova
{

/// One element of a DPX file as three planes. The header's time code, rate and texts go into the metadata, and so does
/// a frame header that the user data carry.
class ImgReadOpDpx : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpDpx(std::string path, std::string lutFileName = "auto",
                          std::unique_ptr<FileSystem> fileSystem = nullptr);

    /// "DPX(...)" with a list of element:0, element:1, overlay:1, alpha, Mask2, Mask2Overlay and reswapImageData, of
    /// which the later ones win. Another element counts from the next readHeader on.
    ErrorValue setLoaderOptions(const std::string& options) override;
    /// The planes get Cr, Y and Cb of such elements in place of red, green and blue.
    void setKeepYuv(bool keepYuv) { m_keepYuv = keepYuv; }

    const Strak::DpxHeader& header() const { return m_header; }

protected:
    static Strak::ReaderFormat dpxFormat(const char* name);
    ImgReadOpDpx(const Strak::ReaderFormat& format, std::string path, std::string lutFileName,
                 std::unique_ptr<FileSystem> fileSystem);

    void describe(ImageInfo& info) const override;

    const Strak::DpxElement& element() const { return m_header.elements[m_element]; }
    std::uint32_t dataOffset() const { return m_dataOffset; }

private:
    void parseHeader(MetaDataMap& metaData) override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;

    bool applyOption(const std::string& option);
    std::uint32_t correctedDataOffset() const;
    void readUserData(MetaDataMap& metaData) const;
    ByteView fileInPixelOrder() const;
    void paintOverlay(Image& image) const;

    Strak::DpxOptions m_options;
    bool m_keepYuv = false;
    Strak::DpxHeader m_header;
    int m_element = 0;
    std::uint32_t m_dataOffset = 0;
};

}
