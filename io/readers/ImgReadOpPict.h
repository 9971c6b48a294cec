#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/header/HeaderBytes.h"

#include <optional>

namespace Kova
{

/// Softimage PIC files of 8-bit RGB, plain or in mixed runs. A sample becomes 256 times its value; alpha is skipped.
class ImgReadOpPict final : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpPict(std::string path, std::string lutFileName = "auto",
                           std::unique_ptr<FileSystem> fileSystem = nullptr);

private:
    /// Describes some of the channels.
    struct Packet
    {
        bool isChained = false; ///< another packet follows
        int bits = 0;
        int compression = 0;
        int channels = 0;
    };

    void parseHeader(MetaDataMap& metaData) override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
    void describe(ImageInfo& info) const override;

    Packet readPacket(const char* context);
    void checkFormat() const;

    Strak::HeaderBytes<104> m_header;
    Packet m_rgb;
    std::optional<Packet> m_alpha;
    std::uint64_t m_readOffset = 0;
};

}
