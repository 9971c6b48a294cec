#pragma once

#include "io/readers/SkImgReadOp.h"
#include "io/readers/header/HeaderBytes.h"

namespace Kova
{

/// SGI files of three or four channels with one or two bytes a sample, verbatim or in runs. A fourth channel gets a
/// plane, but is not read.
class ImgReadOpSgi final : public Strak::SkImgReadOp
{
public:
    explicit ImgReadOpSgi(std::string path, std::string lutFileName = "auto",
                          std::unique_ptr<FileSystem> fileSystem = nullptr);

private:
    struct Storage;

    void parseHeader(MetaDataMap& metaData) override;
    void checkData(const Strak::ImageShape& target) override;
    void decode(Image& image) override;
    void describe(ImageInfo& info) const override;

    const Storage& storage() const;
    void readVerbatim(Image& image) const;
    void readRuns(Image& image) const;
    ByteView encodedRow(int channel, int row) const;

    Strak::HeaderBytes<512> m_header;
};

}
