#pragma once

#include "foundation/ByteView.h"

#include <array>
#include <string>

namespace Kova::Strak
{

/// The edge code in a film header; each text holds all bytes of its field.
struct FilmEdgeCode
{
    FilmEdgeCode() = default;
    explicit FilmEdgeCode(const ByteView& filmHeader);

    std::string manufacturerId;
    std::string filmType;
    std::string perforationOffset;
    std::string prefix;
    std::string count;
};

/// One of the pictures in a DPX file, as the header states it.
struct DpxElement
{
    enum Descriptor
    {
        Rgb = 50,
        Rgba = 51,
        Abgr = 52,
        CbYCrY = 100,
        CbYCr = 102
    };
    enum Packing
    {
        Packed = 0,
        PaddedBelow = 1,
        PaddedAbove = 2
    };

    /// An unknown packing is tried as the usual one.
    int effectivePacking() const { return packing > PaddedAbove ? PaddedBelow : packing; }

    std::uint32_t dataSign = 0;
    std::uint32_t lowCode = 0;
    float lowQuantity = 0;
    std::uint32_t highCode = 0;
    float highQuantity = 0;
    int descriptor = 0;
    int transfer = 0;
    int colorimetric = 0;
    int bits = 0;
    int packing = 0;
    int encoding = 0;
    std::uint32_t dataOffset = 0;
    std::uint32_t linePadding = 0;
    std::uint32_t endPadding = 0; ///< bytes behind the last line; 0 where that is not set
};

/// What is taken from the headers of a DPX file.
struct DpxHeader
{
    static constexpr int maxElements = 8;
    static constexpr std::uint32_t genericSize = 1408;
    /// With the industry headers, which a file may lack. User data follow.
    static constexpr std::uint32_t fullSize = 2048;
    static constexpr std::uint32_t undefined = 0xFFFFFFFF;

    /// These take the whole file in its byte order, and throw where it is too short.
    void readGeneric(const ByteView& file);
    void readIndustry(const ByteView& file);

    std::uint32_t imageOffset = 0; ///< where the first element begins, stated once more
    std::string version;
    std::uint32_t totalSize = 0;
    std::uint32_t userDataSize = 0;
    // These four hold all bytes of their fields, zeros too.
    std::string fileName;
    std::string creationTime;
    std::string creator;
    std::string project;

    int orientation = 0;
    int elementCount = 0;
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::array<DpxElement, maxElements> elements;

    FilmEdgeCode edgeCode;
    std::uint32_t timeCode = 0;
    std::uint32_t userBits = 0;
    float frameRate = 0;
};

/// Big-endian where the file begins with "SDPX", whatever else it may begin with.
ByteView::Order dpxByteOrder(const ByteView& file);
/// What a float of the header holds while nobody has set it.
float undefinedDpxFloat();

}
