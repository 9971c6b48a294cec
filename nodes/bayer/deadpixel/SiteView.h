#pragma once

#include "Portabel/CordalIP/CordalMatrix.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <cstdlib>
#include <limits>

namespace Kova
{

/// What an earlier stage writes into a site that is known to be defective. Samples that aren't marked are "sound".
constexpr std::uint16_t markedSample = 65535;

inline bool isMarked(int sample)
{
    return sample == markedSample;
}

/// The places in a ring. Their order decides ties.
enum RingPlace : std::size_t
{
    Up,
    UpLeft,
    UpRight,
    Left,
    Right,
    DownLeft,
    DownRight,
    Down
};
using Ring = std::array<int, 8>;
using Quartet = std::array<int, 4>;

/// The mosaic as seen from one of its sites. Nothing is checked: the caller keeps away from the edges.
class SiteView
{
public:
    SiteView(const Tobrik::matrix<std::uint16_t>& mosaic, int y, int x, bool isGreen = false)
        : m_site(mosaic.rowAddress(y) + x), m_stride(mosaic.stride() / 2), m_isGreen(isGreen)
    {}

    bool isGreen() const { return m_isGreen; }
    int value() const { return *m_site; }
    int at(int dy, int dx) const { return m_site[dy * m_stride + dx]; }
    /// From another site of the same colour.
    SiteView moved(int dy, int dx) const
    {
        SiteView view = *this;
        view.m_site += dy * m_stride + dx;
        return view;
    }

    /// The nearest sites of the same colour.
    Ring ring() const
    {
        const int d = m_isGreen ? 1 : 2;
        return {at(-2, 0), at(-d, -d), at(-d, d), at(0, -2), at(0, 2), at(d, -d), at(d, d), at(2, 0)};
    }
    /// The four that touch this site; they are of other colours.
    Quartet directNeighbours() const { return {at(-1, 0), at(0, -1), at(0, 1), at(1, 0)}; }
    Quartet corners(int dy, int dx) const { return {at(-dy, -dx), at(-dy, dx), at(dy, -dx), at(dy, dx)}; }

    /// The site's value, brought into the range of its ring, marks included. Where that changes it the site is an
    /// "extremum", and this is the member nearest to it.
    int limitedToRing() const
    {
        int least = markedSample;
        int greatest = 0;
        for (const int member : ring()) {
            least = std::min(least, member);
            greatest = std::max(greatest, member);
        }
        return std::min(std::max(value(), least), greatest);
    }

private:
    const std::uint16_t* m_site;
    std::ptrdiff_t m_stride;
    bool m_isGreen;
};

/// Of the sound samples, cut to an integer.
template <std::size_t size>
int mean(const std::array<int, size>& samples, int ifAllMarked = 0)
{
    int sum = 0;
    int count = 0;
    for (const int sample : samples)
        if (!isMarked(sample)) {
            sum += sample;
            ++count;
        }
    return count > 0 ? sum / count : ifAllMarked;
}

inline int pairMean(int first, int second, int ifBothMarked = 0)
{
    return mean(std::array{first, second}, ifBothMarked);
}

/// The first of the sound samples that lie nearest to the reference.
template <std::size_t size>
int closest(const std::array<int, size>& samples, int reference, int ifAllMarked = markedSample)
{
    int best = ifAllMarked;
    int smallest = std::numeric_limits<int>::max();
    for (const int sample : samples) {
        const int distance = isMarked(sample) ? smallest : std::abs(sample - reference);
        best = distance < smallest ? sample : best;
        smallest = std::min(distance, smallest);
    }
    return best;
}

}
