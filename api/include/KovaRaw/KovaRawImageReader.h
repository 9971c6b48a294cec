#pragma once

#include "KovaRaw/KovaRawImageDecoder.h"

namespace KovaRaw
{

/// Decodes frames that lie in files of their own. If it was never set up, its first read of a picture from a file
/// decides the settings: a read with metadata takes them from the frame, one without takes the defaults.
class KOVARAW_API KovaRawImageReader : public KovaRawImageDecoder
{
public:
    KovaRawImageReader();
    KovaRawImageReader(const KovaRawImageReader&);
    KovaRawImageReader& operator=(const KovaRawImageReader&);
    ~KovaRawImageReader() override;

    using KovaRawImageDecoder::read;

    ErrorValue read(RgbImageDataTpl<unsigned short>& image, const char* path);
    ErrorValue read(RgbImageDataTpl<half>& image, const char* path);
    ErrorValue read(RawImageMetadata& metadata, RgbImageDataTpl<unsigned short>& image, const char* path);
    ErrorValue read(RawImageMetadata& metadata, RgbImageDataTpl<half>& image, const char* path);
    /// Only the header.
    ErrorValue read(RawImageMetadata& metadata, const char* path);

    /// Refused by this build, as all decoding into textures.
    ErrorValue read(int& texture, const char* path);
    ErrorValue read(RawImageMetadata& metadata, int& texture, const char* path);

private:
    class FileBuffer;

    template <class T>
    ErrorValue readImage(RgbImageDataTpl<T>& image, const char* path);
    template <class T>
    ErrorValue readImageWithMetadata(RawImageMetadata& metadata, RgbImageDataTpl<T>& image, const char* path);

    std::unique_ptr<FileBuffer> m_buffer;
};

}
