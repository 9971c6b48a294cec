/*
 * Answers questions about downscale modes from a constant table that holds one row per mode.
 * Lookups lead from a mode to its row, from a factor to a mode, and from either of them to the
 * fraction output size / input size. Fractions for factors come from a list of their own, because
 * it accepts factors that no row has, such as 1.25 and 2.0. A failed lookup leaves the caller's
 * output arguments as they were.
 */
#include "api/DownscaleModeRules.h"

#include "api/PublicError.h"

#include <cstddef>
#include <iterator>

namespace KovaRawPrivate
{
namespace
{

using namespace KovaRaw;

// clang-format off
constexpr DownscaleModeRules modes[] = {
    // printed name                 text                              scale   factor squeeze           proxy  wide   gives way
    {"NATIVE_3414PX",               "Native 3414px",                  1,  1,  0,    Squeeze::None,    true,  true,  true},
    {"NATIVE_2880PX",               "Native 2880px",                  1,  1,  1.0,  Squeeze::Any,     true,  false, true},
    {"NATIVE_2868PX",               "Native 2868px",                  1,  1,  0,    Squeeze::Any,     true,  false, true},
    {"TWO_K_1_78_FROM_3414PX",      "2K 1.78:1 from 3414px",          3,  5,  0,    Squeeze::None,    true,  true,  true},
    {"TWO_K_DCI_1_85_FROM_3414PX",  "2K DCI 1.85:1 from 3414px",      24, 41, 0,    Squeeze::None,    true,  true,  true},
    {"TWO_K_1_85_FROM_3414PX",      "2K 1.85:1 from 3414px",          3,  5,  0,    Squeeze::None,    true,  true,  true},
    {"TWO_K_2_39_FROM_3414PX",      "2K 2.39:1 from 3414px",          3,  5,  0,    Squeeze::Any,     true,  true,  true},
    {"TWO_K_FROM_2880PX",           "2K from 2880px",                 32, 45, 1.4,  Squeeze::Any,     true,  false, true},
    {"TWO_K_FROM_2868PX",           "2K from 2868px",                 5,  7,  0,    Squeeze::Any,     true,  false, true},
    {"TWO_K_1_78_FROM_2880PX",      "2K from 2880px cropped to 16:9", 32, 45, 0,    Squeeze::None,    true,  false, true},
    {"TWO_K_1_78_FROM_2868PX",      "2K from 2868px cropped to 16:9", 5,  7,  0,    Squeeze::Any,     true,  false, true},
    {"TWO_K_2_39_FROM_2880PX",      "2k 2.39:1 from 2880px",          0,  0,  0,    Squeeze::Any,     true,  false, false},
    {"TWO_K_DCI_1_85_FROM_2880PX",  "2k DCI 1.85:1 from 2880px",      0,  0,  0,    Squeeze::Only1_3, true,  false, false},
    {"HD_1_78_FROM_3414PX",         "HD 1.78:1 from 3414px",          9,  16, 0,    Squeeze::None,    true,  true,  true},
    {"HD_1_85_FROM_3414PX",         "HD 1.85:1 from 3414px",          9,  16, 0,    Squeeze::None,    true,  true,  true},
    {"HD_2_39_FROM_3414PX",         "HD 2.39:1 from 3414px",          9,  16, 0,    Squeeze::Any,     true,  true,  true},
    {"HD_1_78_FROM_2880PX",         "HD from 2880px cropped to 16:9", 2,  3,  0,    Squeeze::Not2_0,  true,  false, true},
    {nullptr,                       "HD 2.39:1 from 2880px",          0,  0,  0,    Squeeze::Any,     true,  false, false},
    {"HD_FROM_2880PX",              "HD from 2880px",                 2,  3,  1.5,  Squeeze::Any,     true,  false, true},
    {"SD_FROM_2880PX",              "SD from 2880px",                 4,  15, 3.75, Squeeze::Any,     true,  false, true},
    {"FOUR_K_DCI_1_78_FROM_3414PX", "4K DCI 1.78:1 from 3414px",      0,  0,  0,    Squeeze::None,    false, true,  true},
    {"FOUR_K_1_78_FROM_3414PX",     "4K 1.78:1 from 3414px",          0,  0,  0,    Squeeze::None,    false, true,  true},
    {"FOUR_K_DCI_1_85_FROM_3414PX", "4K DCI 1.85:1 from 3414px",      0,  0,  0,    Squeeze::None,    false, true,  true},
    {"FOUR_K_1_85_FROM_3414PX",     "4K 1.85:1 from 3414px",          0,  0,  0,    Squeeze::None,    false, true,  true},
    {"FOUR_K_2_39_FROM_3414PX",     "4K 2.39:1 from 3414px",          0,  0,  0,    Squeeze::Any,     false, true,  true},
    {"FOUR_K_DCI_1_78_FROM_2880PX", "4K 1.78:1 from 2880px",          0,  0,  0,    Squeeze::Only1_3, false, false, false},
    {"FOUR_K_DCI_1_85_FROM_2880PX", "4k DCI 1.85:1 from 2880px",      0,  0,  0,    Squeeze::Only1_3, false, false, false},
    {"FOUR_K_2_39_FROM_2880PX",     "4k 2.39:1 from 2880px",          0,  0,  0,    Squeeze::Any,     false, false, false},
    {"FOUR_K_FROM_2880PX",          "4k from 2880px",                 0,  0,  0,    Squeeze::Not1_3,  false, false, false},
    {"QUAD_HD_1_85_FROM_3414PX",    "QuadHD 1.85:1 from 3414px",      0,  0,  0,    Squeeze::None,    false, true,  true},
    {"QUAD_HD_2_39_FROM_3414PX",    "QuadHD 2.39:1 from 3414px",      0,  0,  0,    Squeeze::Any,     false, true,  true},
    {nullptr,                       "QuadHD 2.39:1 from 2880px",      0,  0,  0,    Squeeze::Any,     true,  false, false},
    {"QUAD_HD_FROM_2880PX",         "QuadHD from 2880px",             0,  0,  0,    Squeeze::Not1_3,  false, false, false},
};
// clang-format on

}

// The value of the enumerator is the index of the row, so the rows must stay in the order of the
// enumeration. A row inserted at the wrong place would shift the rules of the modes after it.
const DownscaleModeRules* downscaleModeRules(DownscaleMode mode)
{
    // The conversion to unsigned turns a negative value into a huge one, so a single comparison
    // refuses both ends. With 33 rows, 32 is the last index that gives a row.
    const auto index = static_cast<unsigned>(mode);
    return index < std::size(modes) ? &modes[index] : nullptr;
}

bool findDownscaleMode(double factor, DownscaleMode& mode)
{
    for (std::size_t i = 0; i < std::size(modes); ++i) {
        // Zero in a row means that it has no factor. Without the first test, a factor of 0 would
        // match the very first row.
        if (factor != 0 && modes[i].factor == factor) {
            mode = DownscaleMode(i);
            return true;
        }
    }
    return false;
}

// For TWO_K_FROM_2880PX this gives 32 / 45, which takes 2880 pixels to 2048.
ErrorValue downscaleModeRatio(DownscaleMode mode, int& numerator, int& denominator)
{
    const DownscaleModeRules* rules = downscaleModeRules(mode);
    // Two cases end here: a value outside the table, and a mode with 0 / 0, whose denominator a
    // caller could not divide by.
    if (!rules || !rules->denominator)
        return publicError(ErrorCodes::IllegalSetting, "invalid downsampling mode %d", mode);
    numerator = rules->numerator;
    denominator = rules->denominator;
    return {};
}

// The factor is a key and not always the divisor, so the list cannot be replaced by 1 / factor.
// For example, 1.4 gives 32 / 45, about 0.711, whereas 5 / 7, about 0.714, belongs to 42.0.
ErrorValue downscaleFactorRatio(double factor, int& numerator, int& denominator)
{
    struct Ratio
    {
        double factor;
        int numerator;
        int denominator;
    };
    // 0.0 and 23.0 give the full size just as 1.0 does. Zero is thus a valid factor here, although
    // findDownscaleMode refuses it. A NaN equals no entry and ends in the error below.
    static constexpr Ratio ratios[] = {{1.0, 1, 1}, {0.0, 1, 1}, {1.25, 4, 5},  {1.4, 32, 45}, {1.5, 2, 3},
                                       {2.0, 1, 2}, {3.0, 1, 3}, {3.75, 4, 15}, {23.0, 1, 1},  {42.0, 5, 7}};
    for (const Ratio& ratio : ratios) {
        if (ratio.factor == factor) {
            numerator = ratio.numerator;
            denominator = ratio.denominator;
            return {};
        }
    }
    return publicError(ErrorCodes::IllegalSetting, "invalid downsampling factor %f", factor);
}

}
