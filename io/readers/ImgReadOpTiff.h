#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/tiff/CTiff.h"

namespace Kova
{

/// TIFF and DNG files of 8 or 16 bits as one, three or four planes. Samples keep their values: the LUT is selected but
/// not applied. libtiff opens the file by its path, without the file system.
class ImgReadOpTiff final : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpTiff(std::string path, std::string lutFileName = "auto",
                           std::unique_ptr<FileSystem> fileSystem = nullptr);

    ErrorValue open() override;
    ErrorValue close() override;
    void print(ImageInfo& info, bool verbose) const override;

    /// 8-bit colours become 256 times their value.
    void setExpand8Bit(bool expands) { m_tiff.setExpand8Bit(expands); }

private:
    void parseHeader(MetaDataMap& metaData) override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
    void describe(ImageInfo& info) const override;

    Strak::CTiff m_tiff;
    Strak::TiffTags m_tags;
};

}
