#pragma once

#include "io/readers/ImgReadOpDpx.h"

namespace Kova
{

/// Zarn-1 sensor frames in the DPX files of S.two recorders, as one plane of 12-bit values. No LUT is used.
class ImgReadOpStwoDpx final : public ImgReadOpDpx
{
public:
    explicit ImgReadOpStwoDpx(std::string path, std::string lutFileName = "auto",
                              std::unique_ptr<FileSystem> fileSystem = nullptr);

    void print(ImageInfo& info, bool verbose) const override;
    Strak::ImageShape shape() const override { return {1, 2 * m_image.height, 3 * m_image.width / 2}; }

private:
    static Strak::ReaderFormat stwoFormat();

    void checkKind() const override;
    void checkTarget(const Image& image) const override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
};

}
