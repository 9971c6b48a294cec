#pragma once

#include "Portabel/CordalIP/img.h"
#include "foundation/Text.h"

#include <algorithm>
#include <cstdlib>

namespace Kova::test
{

/// Between the samples of two images; more than any sample where their shapes differ.
inline int greatestDifference(const Image& a, const Image& b)
{
    if (a.sizeText() != b.sizeText())
        return 65536;
    int greatest = 0;
    for (int plane = 0; plane < a.planeCount(); ++plane)
        for (int y = 0; y < a.rows(); ++y)
            for (int x = 0; x < a.cols(); ++x)
                greatest =
                    std::max(greatest, std::abs(a.plane(plane).rowAddress(y)[x] - b.plane(plane).rowAddress(y)[x]));
    return greatest;
}

/// The text of a filter set with two phases of four taps.
inline std::string filterFile(int instep = 5, int outstep = 2, int coordoffs = 1, const char* pivots = "1, 2")
{
    return formatString("<filterset><multiphasefilterset><numtabs>4</numtabs><numphases>2</numphases>"
                        "<instep>%d</instep><outstep>%d</outstep><coordoffs>%d</coordoffs><scalefactor>10</scalefactor>"
                        "<steps>3, 2</steps><pivot>%s</pivot><filters>-1, 7.5, 4, -0.5, 1, 3, 8, -2</filters>"
                        "</multiphasefilterset></filterset>",
                        instep, outstep, coordoffs, pivots);
}

}
