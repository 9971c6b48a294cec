/*
 * Spreads lines of interleaved samples over the 16-bit planes of an image. storeLine calls
 * storePlaneLine for each plane, which works out the first address and the step between values,
 * and mapSamples then runs the loop with a plain copy or a LUT look-up. Image and LUT are only
 * referred to, so both must outlive the mapper.
 */
#include "io/readers/samples/PlaneMapper.h"

#include <algorithm>

namespace Kova::Strak
{
namespace
{

template <class Convert>
void mapSamples(const std::uint16_t* __restrict samples, std::ptrdiff_t sampleStep, std::uint16_t* __restrict values,
                std::ptrdiff_t valueStep, int count, Convert convert)
{
    // Table look-ups don't vectorise; without this the loop's own counting takes as long as they do.
#pragma GCC unroll 4
    for (std::ptrdiff_t x = 0; x < count; ++x)
        values[x * valueStep] = convert(samples[x * sampleStep]);
}

}

PlaneMapper::PlaneMapper(Image& image, int planes, const Layout& layout, const ConversionLut* lut)
    : m_image(image), m_planes(planes), m_layout(layout), m_lut(lut)
{
    // Planes count from 0, so the image's plane count is the number of the first one it lacks.
    if (image.planeCount() < planes)
        throw ErrorValue("color %d does not exist", image.planeCount());
}

void PlaneMapper::storeLine(const std::uint16_t* pixels, int count, const LinePlace& place) const
{
    for (int plane = 0; plane < m_planes; ++plane)
        storePlaneLine(plane, pixels, count, place);
}

void PlaneMapper::storePlaneLine(int plane, const std::uint16_t* pixels, int count, const LinePlace& place) const
{
    Tobrik::matrix<std::uint16_t>& target = m_image.plane(plane);
    std::uint16_t* const values = target.rowAddress(place.row) + place.column;
    // Halving the stride turns bytes into 16-bit values. A rowStep of 1 with a columnStep of 0
    // writes the line down a column.
    const std::ptrdiff_t valueStep = std::ptrdiff_t{place.rowStep} * (target.stride() / 2) + place.columnStep;
    const auto map = [&](auto convert) {
        mapSamples(pixels + m_layout.samples[plane], m_layout.samplesPerPixel, values, valueStep, count, convert);
    };
    if (!m_lut)
        return map([](std::uint16_t sample) { return sample; });
    const ConversionLut::Channel channel = m_lut->channel(m_layout.lutChannels[plane]);
    map([entries = channel.entries, last = std::size_t{channel.lastIndex}](std::size_t sample) {
        return entries[std::min(sample, last)];
    });
}

}
