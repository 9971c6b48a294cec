#include "api/settings/DownscaleModes.h"

#include "api/PublicError.h"

#include <cstddef>
#include <iterator>

namespace KovaRawPrivate
{
namespace
{

using namespace KovaRaw;

constexpr auto Designed = Kernels::Designed;
constexpr auto Tabled = Kernels::Tabled;
constexpr auto TabledForQen = Kernels::TabledForQen;

// clang-format off
constexpr DownscaleModeRules modes[] = {
    // printed name, text, scale, factor, squeeze, proxy, wide, gives way,
    //   footage, preset, cut, kernels, area and size of the half-size proxy picture
    {"NATIVE_3414PX",                "Native 3414px",                   1,  1, 0,    Squeeze::None,      true,  true,  true,
     {{AnyFootage,                "1_00",    {10, 4, 5, 2},       TabledForQen,  {2, 1, 0, 0, 5, 2},      scaledByFraction}}},
    {"NATIVE_2880PX",                "Native 2880px",                   1,  1, 1.0,  Squeeze::Any,       true,  false, true,
     {{FourByThree | Squeezed1_3, "1_00",    {},                  Tabled,        {},                      {1872, 1080}},
      {Squeezed1_3,               "1_00",    {},                  Tabled,        {},                      {1872, 810}},
      {AnyFootage,                "1_00",    {},                  TabledForQen,  {},                      scaledByFraction}}},
    {"NATIVE_2868PX",                "Native 2868px",                   1,  1, 0,    Squeeze::Any,       true,  false, true,
     {{FourByThree,               "1_00",    {12, 8, 6, 4},       TabledForQen,  {3, 2},                  scaledByFraction},
      {AnyFootage,                "1_00",    {12, 6, 6, 4},       TabledForQen,  {3, 2},                  scaledByFraction}}},
    {"TWO_K_1_78_FROM_3414PX",       "2K 1.78:1 from 3414px",           3,  5, 0,    Squeeze::None,      true,  true,  true,
     {{AnyFootage,                "1_66",    {10, 282, 5, 141},   Tabled,        {2, 70},                 scaledByFraction}}},
    {"TWO_K_DCI_1_85_FROM_3414PX",   "2K DCI 1.85:1 from 3414px",      24, 41, 0,    Squeeze::None,      true,  true,  true,
     {{AnyFootage,                "1_71",    {10, 357, 5, 178},   Tabled,        {2, 88, 1707, 923},      {999, 540}}}},
    {"TWO_K_1_85_FROM_3414PX",       "2K 1.85:1 from 3414px",           3,  5, 0,    Squeeze::None,      true,  true,  true,
     {{AnyFootage,                "1_66",    {10, 355, 5, 178},   Tabled,        {2, 88, 1707, 924},      {1024, 554}}}},
    {"TWO_K_2_39_FROM_3414PX",       "2K 2.39:1 from 3414px",           3,  5, 0,    Squeeze::Keeps1_3,  true,  true,  true,
     {{Squeezed2_0,               "1_28",    {800, 3, 400, 1},    Tabled,        {200, 1, 1312, 1099},    {1024, 429}},
      {AnyFootage,                "1_66",    {10, 772, 5, 386},   Tabled,        {2, 193, 1707, 715},     {1024, 429}}}},
    {"TWO_K_FROM_2880PX",            "2K from 2880px",                 32, 45, 1.4,  Squeeze::Any,       true,  false, true,
     {{AnyFootage,                "1_40",    {},                  Designed,      {},                      scaledByFraction}}},
    {"TWO_K_FROM_2868PX",            "2K from 2868px",                  5,  7, 0,    Squeeze::Keeps1_3,  true,  false, true,
     {{FourByThree | Squeezed2_0, "2K_new",  {12, 9, 6, 4},       Tabled,        {3, 2, 1434, 1076},      {1024, 384}},
      {Squeezed2_0,               "2K_new",  {12, 7, 6, 4},       Tabled,        {3, 2, 1434, 807},       {1024, 288}},
      {FourByThree,               "2K_new",  {12, 9, 6, 4},       Tabled,        {3, 2, 1434, 1076},      {1024, 768}},
      {AnyFootage,                "2K_new",  {12, 7, 6, 4},       Tabled,        {3, 2, 1434, 807},       {1024, 576}}}},
    {"TWO_K_1_78_FROM_2880PX",       "2K from 2880px cropped to 16:9", 32, 45, 0,    Squeeze::None,      true,  false, true,
     {{FourByThree,               "1_40",    {0, 540, 0, 270},    Designed,      {0, 135},                scaledByFraction},
      {AnyFootage,                "1_40",    {},                  Designed,      {},                      scaledByFraction}}},
    {"TWO_K_1_78_FROM_2868PX",       "2K from 2868px cropped to 16:9",  5,  7, 0,    Squeeze::Keeps1_3,  true,  false, true,
     {{FourByThree,               "2K_new",  {12, 547, 6, 274},   Tabled,        {3, 137, 1434, 808},     {1024, 576}},
      {AnyFootage,                "2K_new",  {12, 7, 6, 4},       Tabled,        {3, 2, 1434, 808},       {1024, 576}}}},
    {"TWO_K_2_39_FROM_2880PX",       "2k 2.39:1 from 2880px",           0,  0, 0,    Squeeze::Any,       true,  false, false,
     {{FourByThree | Squeezed2_0, "1_25",    {320, 15, 160, 7},   Tabled,        {80, 4, 1280, 1072},     {1024, 429}},
      {Squeezed2_0,               "1_25",    {0, 54, 0, 27},      Designed,      {0, 13, 1440, 783},      {1024, 429}},
      {FourByThree,               "1_40",    {0, 594, 0, 297},    Designed,      {0, 148, 1440, 783},     {1024, 429}},
      {AnyFootage,                "1_40",    {0, 54, 0, 27},      Designed,      {0, 13, 1440, 783},      {1024, 429}}}},
    {"TWO_K_DCI_1_85_FROM_2880PX",   "2k DCI 1.85:1 from 2880px",       0,  0, 0,    Squeeze::Only1_3,   true,  false, false,
     {{AnyFootage,                "1_44",    {0, 135, 0, 67},     Designed,      {0, 34, 1440, 1013},     {999, 540}}}},
    {"HD_1_78_FROM_3414PX",          "HD 1.78:1 from 3414px",           9, 16, 0,    Squeeze::None,      true,  true,  true,
     {{AnyFootage,                "1_78",    {10, 282, 5, 141},   Tabled,        {2, 70, 1707, 960},      {960, 540}}}},
    {"HD_1_85_FROM_3414PX",          "HD 1.85:1 from 3414px",           9, 16, 0,    Squeeze::None,      true,  true,  true,
     {{AnyFootage,                "1_78",    {10, 356, 5, 178},   Tabled,        {2, 88, 1707, 923},      {960, 519}}}},
    {"HD_2_39_FROM_3414PX",          "HD 2.39:1 from 3414px",           9, 16, 0,    Squeeze::Keeps1_3,  true,  true,  true,
     {{Squeezed2_0,               "1_37",    {800, 4, 400, 2},    Tabled,        {200, 1, 1312, 1099},    {960, 402}},
      {AnyFootage,                "1_78",    {10, 772, 5, 386},   Tabled,        {2, 193, 1707, 715},     {960, 402}}}},
    {"HD_1_78_FROM_2880PX",          "HD from 2880px cropped to 16:9",  2,  3, 0,    Squeeze::Not2_0,    true,  false, true,
     {{FourByThree | Squeezed1_3, "1_50",    {0, 58, 0, 29},      Designed,      {0, 14, 1440, 1051},     {960, 540}},
      {Squeezed1_3,               "1_50",    {},                  Designed,      {},                      {960, 416}},
      {FourByThree,               "1_50",    {0, 540, 0, 270},    Designed,      {0, 135},                scaledByFraction},
      {AnyFootage,                "1_50",    {},                  Designed,      {},                      scaledByFraction}}},
    {nullptr,                        "HD 2.39:1 from 2880px",           0,  0, 0,    Squeeze::Keeps1_3,  true,  false, false,
     {{FourByThree | Squeezed2_0, "1_33",    {320, 16, 160, 8},   Tabled,        {80, 4, 1280, 1072},     {960, 402}},
      {Squeezed2_0,               "1_33",    {320, 16, 160, 8},   Tabled,        {80, 4, 1280, 802},      {960, 300}},
      {FourByThree,               "1_33",    {},                  Designed,      {},                      {1080, 810}},
      {AnyFootage,                "1_33",    {},                  Designed,      {},                      {1080, 607}}}},
    {"HD_FROM_2880PX",               "HD from 2880px",                  2,  3, 1.5,  Squeeze::Any,       true,  false, true,
     {{AnyFootage,                "1_50",    {},                  Designed,      {},                      scaledByFraction}}},
    {"SD_FROM_2880PX",               "SD from 2880px",                  4, 15, 3.75, Squeeze::Keeps1_3,  true,  false, true,
     {{AnyFootage,                "3_75",    {},                  Designed,      {},                      scaledByFraction}}},
    {"FOUR_K_DCI_1_78_FROM_3414PX",  "4K DCI 1.78:1 from 3414px",       0,  0, 0,    Squeeze::None,      false, true,  true,
     {{AnyFootage,                "0_89",    {10, 282, 5, 141},   Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_1_78_FROM_3414PX",      "4K 1.78:1 from 3414px",           0,  0, 0,    Squeeze::None,      false, true,  true,
     {{AnyFootage,                "0_83",    {10, 282, 5, 141},   Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_DCI_1_85_FROM_3414PX",  "4K DCI 1.85:1 from 3414px",       0,  0, 0,    Squeeze::None,      false, true,  true,
     {{AnyFootage,                "0_85",    {10, 357, 5, 178},   Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_1_85_FROM_3414PX",      "4K 1.85:1 from 3414px",           0,  0, 0,    Squeeze::None,      false, true,  true,
     {{AnyFootage,                "0_83",    {10, 357, 5, 178},   Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_2_39_FROM_3414PX",      "4K 2.39:1 from 3414px",           0,  0, 0,    Squeeze::Keeps1_3,  false, true,  true,
     {{Squeezed2_0,               "0_64",    {800, 3, 400, 1},    Tabled,        {},                      scaledByFraction},
      {AnyFootage,                "0_83",    {10, 772, 5, 386},   Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_DCI_1_78_FROM_2880PX",  "4K 1.78:1 from 2880px",           0,  0, 0,    Squeeze::Only1_3,   false, false, false,
     {{AnyFootage,                "0_75",    {0, 58, 0, 29},      Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_DCI_1_85_FROM_2880PX",  "4k DCI 1.85:1 from 2880px",       0,  0, 0,    Squeeze::Only1_3,   false, false, false,
     {{AnyFootage,                "0_72",    {0, 135, 0, 67},     Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_2_39_FROM_2880PX",      "4k 2.39:1 from 2880px",           0,  0, 0,    Squeeze::Any,       false, false, false,
     {{FourByThree | Squeezed2_0, "0_63",    {320, 15, 160, 7},   Tabled,        {},                      scaledByFraction},
      {Squeezed2_0,               "0_63",    {0, 54, 0, 27},      Tabled,        {},                      scaledByFraction},
      {FourByThree,               "0_70",    {0, 594, 0, 297},    Tabled,        {},                      scaledByFraction},
      {AnyFootage,                "0_70",    {0, 54, 0, 27},      Tabled,        {},                      scaledByFraction}}},
    {"FOUR_K_FROM_2880PX",           "4k from 2880px",                  0,  0, 0,    Squeeze::Not1_3,    false, false, false,
     {{AnyFootage,                "0_70",    {},                  Tabled,        {},                      scaledByFraction}}},
    {"QUAD_HD_1_85_FROM_3414PX",     "QuadHD 1.85:1 from 3414px",       0,  0, 0,    Squeeze::None,      false, true,  true,
     {{AnyFootage,                "0_89",    {10, 357, 5, 178},   Tabled,        {},                      scaledByFraction}}},
    {"QUAD_HD_2_39_FROM_3414PX",     "QuadHD 2.39:1 from 3414px",       0,  0, 0,    Squeeze::Keeps1_3,  false, true,  true,
     {{Squeezed2_0,               "0_68",    {800, 4, 400, 2},    Tabled,        {},                      scaledByFraction},
      {AnyFootage,                "0_89",    {10, 772, 5, 386},   Tabled,        {},                      scaledByFraction}}},
    {nullptr,                        "QuadHD 2.39:1 from 2880px",       0,  0, 0,    Squeeze::Keeps1_3,  true,  false, false,
     {{Squeezed2_0,               "0_67",    {320, 16, 160, 8},   Tabled,        {},                      scaledByFraction},
      {AnyFootage,                "0_67",    {},                  Tabled,        {},                      scaledByFraction}}},
    {"QUAD_HD_FROM_2880PX",          "QuadHD from 2880px",              0,  0, 0,    Squeeze::Not1_3,    false, false, false,
     {{AnyFootage,                "0_75",    {},                  Tabled,        {},                      scaledByFraction}}},
};
// clang-format on

}

const Scaling& DownscaleModeRules::scalingFor(unsigned footage) const
{
    const Scaling* scaling = scalings;
    while ((scaling->footage & footage) != scaling->footage)
        ++scaling;
    return *scaling;
}

const DownscaleModeRules* downscaleModeRules(DownscaleMode mode)
{
    const auto index = static_cast<unsigned>(mode);
    return index < std::size(modes) ? &modes[index] : nullptr;
}

bool findDownscaleMode(double factor, DownscaleMode& mode)
{
    for (std::size_t i = 0; i < std::size(modes); ++i) {
        if (factor != 0 && modes[i].factor == factor) {
            mode = DownscaleMode(i);
            return true;
        }
    }
    return false;
}

ErrorValue downscaleModeRatio(DownscaleMode mode, int& numerator, int& denominator)
{
    const DownscaleModeRules* rules = downscaleModeRules(mode);
    if (!rules || !rules->denominator)
        return publicError(ErrorCodes::IllegalSetting, "invalid downsampling mode %d", mode);
    numerator = rules->numerator;
    denominator = rules->denominator;
    return {};
}

ErrorValue downscaleFactorRatio(double factor, int& numerator, int& denominator)
{
    struct Ratio
    {
        double factor;
        int numerator;
        int denominator;
    };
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
