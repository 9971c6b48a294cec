#pragma once

#include "KovaRaw/Export.h"
#include "KovaRaw/KovaFileHeaderV3.h"

#include <vector>

namespace KovaRaw
{

/// The header of a frame with the look LUT that came with it.
class KOVARAW_API RawImageMetadata
{
public:
    RawImageMetadata();
    RawImageMetadata(const RawImageMetadata&);
    RawImageMetadata& operator=(const RawImageMetadata&);
    ~RawImageMetadata();

    bool operator==(const RawImageMetadata& other) const;
    bool operator!=(const RawImageMetadata& other) const;
    /// Whether both frames are meant to look the same: white balance, exposure index, colour space, sharpness, squeeze
    /// and look.
    bool compareByContentInformation(const RawImageMetadata& other) const;

    const KovaRawMeta::KovaFileHeaderV3& kovaFileHeader() const;
    KovaRawMeta::KovaFileHeaderV3& kovaFileHeader();

    /// Whether the camera's settings ask for a look.
    bool hasLook() const;
    /// The look LUT as it lies in the frame (4096 entries of 12 bits), and its size in bytes. Null without one.
    const char* lookLut() const;
    int lookLutSize() const;
    /// Keeps a copy of the bytes; null or a size of 0 removes the look LUT. The header stays as it is.
    void setLookLut(const char* data, int size);

private:
    KovaRawMeta::KovaFileHeaderV3 m_header;
    std::vector<char> m_lookLut;
};

}
