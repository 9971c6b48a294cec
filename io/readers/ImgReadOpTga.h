#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/header/HeaderBytes.h"

#include <vector>

namespace Kova
{

/// TGA files: mapped, true colour or grey, plain or in runs, from any corner. Pixels of 32 bits give a fourth plane,
/// but no alpha is read.
class ImgReadOpTga final : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpTga(std::string path, std::string lutFileName = "auto",
                          std::unique_ptr<FileSystem> fileSystem = nullptr);

private:
    using Color = std::array<std::uint16_t, 3>;

    void parseHeader(MetaDataMap& metaData) override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
    void describe(ImageInfo& info) const override;

    void readColorMap();
    void readRows(Image& image) const;
    Color colorOfPixel(const unsigned char* bytes) const;

    Strak::HeaderBytes<18> m_header;
    std::uint64_t m_readOffset = 0;
    bool m_isMapped = false;
    bool m_hasRuns = false;
    int m_pixelBytes = 0;
    int m_colorBytes = 0; ///< those of an unmapped pixel that hold its colour
    int m_firstIndex = 0;
    std::vector<Color> m_colorMap;
};

}
