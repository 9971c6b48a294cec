#pragma once

#include "foundation/metadata/FileHeader.h"
#include "io/readers/SkImgReadOp.h"

namespace Kova
{

/// The sensor data of a KOVARAW frame file as one plane, without a LUT. The frame header, what it says of the image
/// and the look LUT go into the metadata. An image of another size that readImageToImage is given is made anew.
class ImgReadOpKovaRaw final : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpKovaRaw(std::string path, std::string lutFileName = "auto",
                              std::unique_ptr<FileSystem> fileSystem = nullptr);

    /// Tests the 16 bytes with which every frame file begins.
    static ErrorValue checkFileHeader(const ByteView& prefix);

private:
    void parseHeader(MetaDataMap& metaData) override;
    void checkTarget(const Image&) const override {}
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
    void readAttachments(MetaDataMap& metaData) override;
    void describe(ImageInfo& info) const override;

    void readLegacyHeader(MetaDataMap& metaData);
    void readHeaderV3(MetaDataMap& metaData, std::uint32_t statedSize);
    KovaRawMeta::ImageSize sizeOfData(std::uint32_t headerSize) const;
    std::uint64_t dataSize() const;

    KovaFileHeaderV3 m_header{}; ///< with nothing set for a legacy file
    std::uint32_t m_dataOffset = 0;
};

}
