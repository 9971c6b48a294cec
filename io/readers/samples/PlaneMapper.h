#pragma once

#include "Portabel/CordalIP/img.h"
#include "io/readers/samples/ConversionLut.h"

#include <array>

namespace Kova::Strak
{

/// Where a line of the file goes in the image: its first pixel, and the way to the next.
struct LinePlace
{
    int row = 0;
    int column = 0;
    int rowStep = 0;
    int columnStep = 1;
};

/// Puts lines of samples into the planes of an image, through a LUT or, without one, as they are.
class PlaneMapper
{
public:
    /// Which samples of a pixel the planes get, and through which channels of the LUT.
    struct Layout
    {
        int samplesPerPixel = 3;
        std::array<int, 4> samples = {0, 1, 2, 3};
        std::array<int, 4> lutChannels = {0, 1, 2, 3};
    };

    /// Throws where the image lacks one of the planes. The caller sees to it that its lines fit.
    PlaneMapper(Image& image, int planes, const Layout& layout, const ConversionLut* lut);

    void storeLine(const std::uint16_t* pixels, int count, const LinePlace& place) const;
    void storePlaneLine(int plane, const std::uint16_t* pixels, int count, const LinePlace& place) const;

private:
    Image& m_image;
    int m_planes;
    Layout m_layout;
    const ConversionLut* m_lut;
};

}
