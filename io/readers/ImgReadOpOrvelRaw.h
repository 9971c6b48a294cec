#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/header/HeaderBytes.h"

namespace Kova
{

/// "ORVELRAW" files: 16-bit samples of one to four channels, a plane for each, without a LUT. An empty image that
/// readImageToImage is given gets the file's size.
class ImgReadOpOrvelRaw final : public Strak::SkImgReadOp
{
public:
    static constexpr std::size_t headerSize = 440;
    using Header = std::array<unsigned char, headerSize>;

    explicit ImgReadOpOrvelRaw(std::string path, std::string lutFileName = "auto",
                               std::unique_ptr<FileSystem> fileSystem = nullptr);

    /// Stands in for the header of a file that lacks the magic. Until then it is all zeros, which no file passes.
    void setDefaultHeader(const Header& header) { m_defaultHeader = header; }

    /// The channel count of the header takes the place of the bits.
    void print(ImageInfo& info, bool verbose) const override;

private:
    void parseHeader(MetaDataMap& metaData) override;
    void checkTarget(const Image& image) const override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;

    std::uint64_t dataSize() const { return 2 * m_image.width * m_image.height * m_image.depth; }

    Header m_defaultHeader{};
    Strak::HeaderBytes<headerSize> m_header;
};

}
