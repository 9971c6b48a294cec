/*
 * Lists the scaling ratios that the filter tests go through, as {x, y} for x input samples to y
 * output samples: those with tabled kernels, and these together with the ones that have designed
 * kernels only.
 */
#pragma once

#include "nodes/scale/kernels/FilterSet.h"

#include <vector>

namespace Kova::test
{

inline const std::vector<Ratio>& tabledRatios()
{
    static const std::vector<Ratio> ratios{{1, 1},   {2, 3},   {3, 4},   {4, 3},   {5, 2},    {5, 3},    {5, 4},
                                           {5, 6},   {5, 8},   {7, 5},   {8, 3},   {8, 9},    {10, 13},  {15, 16},
                                           {16, 9},  {36, 37}, {41, 15}, {41, 16}, {41, 24},  {41, 30},  {41, 32},
                                           {41, 48}, {41, 60}, {41, 64}, {45, 64}, {80, 111}, {135, 148}};
    return ratios;
}

inline std::vector<Ratio> allRatios()
{
    // None of these is in the tabled list, so no ratio is tested twice.
    std::vector<Ratio> ratios{{2, 1},  {3, 1},  {3, 2},   {7, 4},   {8, 5},    {9, 5},
                              {15, 4}, {15, 8}, {45, 32}, {72, 37}, {135, 74}, {160, 111}};
    // For an insert here, gcc 12 on ARM gives a false warning about array bounds.
    for (const Ratio& ratio : tabledRatios())
        ratios.push_back(ratio);
    return ratios;
}

}
