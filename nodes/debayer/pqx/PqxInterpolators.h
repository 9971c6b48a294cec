#pragma once

#include "Portabel/CordalIP/img.h"

#include <algorithm>

namespace Kova::pqx
{

/// Beyond the last row or column, the cell before the last is repeated.
inline int windowEdge(int index, int size)
{
    return index < 0 ? -index : index >= size ? index - 4 : index;
}

/// What is known along a row or a column around a site: the wanted colour on both sides, and a guiding colour on both
/// sides and at the site.
struct Line
{
    int value1;
    int value2;
    int guide1;
    int centre;
    int guide2;
};

/// Gives the wanted colour at the site, from 0 to 65535.
using Interpolator = int (*)(Line line);

inline int limited(int value)
{
    return std::min(std::max(value, 0), 65535);
}

/// All bits are set unless the guide has an extremum. Choices are masks, so that no branch stands around a division.
inline int betweenMask(Line l)
{
    return ((std::min(l.guide1, l.guide2) - l.centre) & (l.centre - std::max(l.guide1, l.guide2))) >> 31;
}

inline int mean(Line l)
{
    return (l.value1 + l.value2 + 1) >> 1;
}

inline int correctedMean(Line l)
{
    return limited((2 * (l.centre + l.value1 + l.value2) + 2 - l.guide1 - l.guide2) >> 2);
}

inline int correctedUnlessPeak(Line l)
{
    return betweenMask(l) ? correctedMean(l) : mean(l);
}

/// Dark places get less correction, the darkest none.
inline int correctedByBrightness(Line l)
{
    const int plain = mean(l);
    const int slightlyCorrected = std::max(plain + ((l.centre - ((l.guide1 + l.guide2 + 1) >> 1)) >> 2), 0);
    return plain < 511 ? plain : plain < 1023 ? slightlyCorrected : correctedMean(l);
}

inline int stronglyCorrectedMean(Line l)
{
    return limited((5 * (2 * l.centre - l.guide1 - l.guide2) + 6 * (l.value1 + l.value2 + 1)) / 12);
}

/// The mean, changed by as much as the guide stands out, up to a fifth. A guide that is black throughout doesn't.
inline int scaledMean(Line l)
{
    const double around = (l.guide1 + l.guide2) * 0.5;
    const double deviation = std::min(std::max((l.centre - around) / std::max(around, 0.5), -0.2), 0.2);
    return static_cast<int>(std::min((l.value1 + l.value2) * (1 + deviation) * 0.5, 65535.0) + 0.5);
}

/// The place of the guide's centre between its neighbours, carried over to the values on both sides.
template <Interpolator atPeak>
int inProportion(Line l)
{
    const int isBetween = betweenMask(l);
    const int distance = (l.centre - l.guide1) & isBetween;
    const int range = ((l.guide2 - l.guide1) & isBetween) + 1 + isBetween;
    const int between =
        static_cast<int>(l.value1 + static_cast<double>(distance) / range * (l.value2 - l.value1) + 0.5);
    return (between & isBetween) | (atPeak(l) & ~isBetween);
}

// Single sites of whole planes, which no method asks for so far.

using Plane = Tobrik::matrix<std::uint16_t>;

/// The mean of the pair of neighbours that differs less, or of all four where the pairs differ by less than a quarter
/// of the threshold.
int green_cross(const Plane& green, int y, int x, int threshold);
int color_diagonal(const Plane& plane, int y, int x, int threshold);

/// Corrected means. A neighbour beyond the last row or column is replaced by the one on the other side.
int green_h(const Plane& mosaic, int y, int x);
int green_v(const Plane& mosaic, int y, int x);
int color_h(const Plane& target, const Plane& guide, int y, int x);
int color_v(const Plane& target, const Plane& guide, int y, int x);

}
