#pragma once

#include "io/readers/dpx/DpxHeader.h"
#include "io/readers/dpx/DpxOptions.h"
#include "io/readers/samples/PlaneMapper.h"
#include "io/readers/samples/SampleStream.h"

namespace Kova::Strak
{

struct DpxPixelFormat;

/// Turns one element of a DPX file into three planes.
class DpxElementReader
{
public:
    /// The file is in the byte order of its pixels, and the header's sides have been checked. Throws for a kind of
    /// element that can't be read, and for one whose lines the file does not hold.
    DpxElementReader(const ByteView& file, const DpxHeader& header, int element, std::uint32_t dataOffset);

    /// With keepYuv the planes get Cr, Y and Cb.
    void read(Image& image, const ConversionLut* lut, const DpxOptions& options, bool keepYuv) const;
    /// Makes the pixels yellow whose bit is set in this 1-bit element.
    void paintOver(Image& image) const;

private:
    template <class Work>
    void inContext(Work&& work) const;
    template <class Store>
    void forEachLine(Store&& store) const;

    void locateLines(const ByteView& file, const DpxHeader& header, int element, std::uint32_t dataOffset);
    void checkImage(const Image& image) const;
    void readColors(Image& image, const ConversionLut& lut, bool showsAlpha) const;
    void readYuv(Image& image, const ConversionLut& lut, bool keepYuv) const;
    void showMask(Image& image, DpxOptions::Mask mask) const;

    const DpxPixelFormat& m_format;
    int m_packing;
    int m_width;
    int m_height;
    std::uint64_t m_lineSamples;
    std::uint64_t m_lineStride = 0; ///< in samples
    ByteView m_data;
};

}
