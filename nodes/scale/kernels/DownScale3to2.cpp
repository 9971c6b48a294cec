/*
 * Picks one of six fixed kernels by sharpness and makes a filter set of two phases from it, the
 * second being the mirror image of the first.
 */
#include "nodes/scale/kernels/DownScale3to2.h"

#include <limits>

namespace Kova
{

const std::vector<int>& DownScale3to2::selectKernel(int sharpness)
{
    struct Band
    {
        // Exclusive: a sharpness of 99 takes the first band, 100 the second.
        int end;
        std::vector<int> kernel;
    };
    static const std::vector<Band> bands{
        {100, {4, 11, -71, 49, 364, 228, -61, -26, 14}},
        {150, {-10, 21, -23, -10, 401, 187, -77, 30, -7}},
        {200, {8, 6, -83, 29, 395, 273, -90, -52, 26}},
        {250, {-23, 22, -31, -91, 515, 307, -213, 36, -10}},
        {300, {-33, 23, -26, -174, 609, 407, -324, 40, -10}},
        {std::numeric_limits<int>::max(), {-46, 26, -18, -304, 758, 544, -489, 48, -7}},
    };
    for (const Band& band : bands)
        if (sharpness < band.end)
            return band.kernel;
    // Reached only by the largest int, which no band's end exceeds.
    return bands.back().kernel;
}

FilterSet DownScale3to2::filterSet(int sharpness)
{
    const std::vector<int>& kernel = selectKernel(sharpness);
    FilterSet set;
    set.taps = static_cast<int>(kernel.size());
    set.phases = 2;
    // Two outputs move on by three inputs in all.
    set.steps = {2, 1};
    set.coefficients = kernel;
    set.coefficients.insert(set.coefficients.end(), kernel.rbegin(), kernel.rend());
    // Each kernel adds up to 512, which this factor raises to FilterSet::scale.
    for (int& coefficient : set.coefficients)
        coefficient *= FilterSet::scale / kernelScale;
    return set;
}

}
