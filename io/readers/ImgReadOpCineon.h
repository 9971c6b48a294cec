#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/header/HeaderBytes.h"

namespace Kova
{

/// Cineon files of 10 bits with one, three or four channels, in any of the eight orientations; always three planes.
class ImgReadOpCineon final : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpCineon(std::string path, std::string lutFileName = "auto",
                             std::unique_ptr<FileSystem> fileSystem = nullptr);

    /// "CIN(alpha)" shows the fourth channel in place of the colours.
    ErrorValue setLoaderOptions(const std::string& options) override;

private:
    void parseHeader(MetaDataMap& metaData) override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
    void describe(ImageInfo& info) const override;

    void checkLayout() const;
    ByteView pixelData() const;

    Strak::HeaderBytes<2048> m_header;
    bool m_showsAlpha = false;
};

}
