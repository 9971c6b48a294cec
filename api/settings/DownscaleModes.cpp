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

/// Builds a row of the table, so that each value stands beside its name. What a row doesn't state is false or 0. Pairs
/// of numbers are horizontal, then vertical.
class Row
{
    // Ahead of its uses, or clang doesn't take the table as a constant.
    template <class Field, class Value>
    constexpr Row& set(Field& field, Value value)
    {
        field = value;
        return *this;
    }

public:
    constexpr Row(DownscaleMode mode, const char* printedName, const char* text)
    {
        m_rules.mode = mode;
        m_rules.printedName = printedName;
        m_rules.text = text;
    }
    constexpr operator DownscaleModeRules() const { return m_rules; }

    constexpr Row& printedAsUnknown() { return set(m_rules.printedName, nullptr); }
    constexpr Row& squeeze(Squeeze allowed) { return set(m_rules.squeeze, allowed); }
    constexpr Row& openGate() { return set(m_rules.openGate, true); }
    constexpr Row& givesWay() { return set(m_rules.givesWay, true); }
    constexpr Row& halfSizeProxy() { return set(m_rules.halfSizeProxy, true); }
    constexpr Row& fraction(int output, int input)
    {
        return set(m_rules.numerator, output).set(m_rules.denominator, input);
    }
    constexpr Row& factor(double value) { return set(m_rules.factor, value); }

    /// Begins a scaling. The calls below complete the one that was begun last.
    constexpr Row& scaling(unsigned footage, const char* preset, Kernels kernels)
    {
        ++m_scalings;
        return set(last().footage, footage).set(last().preset, preset).set(last().kernels, kernels);
    }
    constexpr Row& cut(int x, int y) { return set(last().cut.horizontal, x).set(last().cut.vertical, y); }
    constexpr Row& offset(int x, int y) { return set(last().cut.left, x).set(last().cut.top, y); }
    constexpr Row& proxyOffset(int x, int y) { return set(area().left, x).set(area().top, y); }
    constexpr Row& proxyArea(int x, int y) { return set(area().width, x).set(area().height, y); }
    constexpr Row& proxyCut(int x, int y) { return set(area().horizontalCut, x).set(area().verticalCut, y); }
    constexpr Row& proxySize(int x, int y) { return set(last().proxySize, PictureSize{x, y}); }

private:
    constexpr Scaling& last() { return m_rules.scalings[m_scalings - 1]; }
    constexpr ProxyArea& area() { return last().proxyArea; }

    DownscaleModeRules m_rules{};
    int m_scalings = 0;
};

#define MODE(enumerator, text) Row(enumerator, #enumerator, text)
// clang-format off
constexpr DownscaleModeRules modes[] = {
    MODE(NATIVE_3414PX, "Native 3414px")
        .squeeze(Squeeze::None).openGate().givesWay().halfSizeProxy().fraction(1, 1)
        .scaling(AnyFootage, "1_00", TabledForQen).cut(10, 4).offset(5, 2)
            .proxyOffset(2, 1).proxyCut(5, 2),
    MODE(NATIVE_2880PX, "Native 2880px")
        .squeeze(Squeeze::Any).givesWay().halfSizeProxy().fraction(1, 1).factor(1.0)
        .scaling(FourByThree | Squeezed1_3, "1_00", Tabled)
            .proxySize(1872, 1080)
        .scaling(Squeezed1_3, "1_00", Tabled)
            .proxySize(1872, 810)
        .scaling(AnyFootage, "1_00", TabledForQen),
    MODE(NATIVE_2868PX, "Native 2868px")
        .squeeze(Squeeze::Any).givesWay().halfSizeProxy().fraction(1, 1)
        .scaling(FourByThree, "1_00", TabledForQen).cut(12, 8).offset(6, 4)
            .proxyOffset(3, 2)
        .scaling(AnyFootage, "1_00", TabledForQen).cut(12, 6).offset(6, 4)
            .proxyOffset(3, 2),
    MODE(TWO_K_1_78_FROM_3414PX, "2K 1.78:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay().halfSizeProxy().fraction(3, 5)
        .scaling(AnyFootage, "1_66", Tabled).cut(10, 282).offset(5, 141)
            .proxyOffset(2, 70),
    MODE(TWO_K_DCI_1_85_FROM_3414PX, "2K DCI 1.85:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay().halfSizeProxy().fraction(24, 41)
        .scaling(AnyFootage, "1_71", Tabled).cut(10, 357).offset(5, 178)
            .proxyOffset(2, 88).proxyArea(1707, 923).proxySize(999, 540),
    MODE(TWO_K_1_85_FROM_3414PX, "2K 1.85:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay().halfSizeProxy().fraction(3, 5)
        .scaling(AnyFootage, "1_66", Tabled).cut(10, 355).offset(5, 178)
            .proxyOffset(2, 88).proxyArea(1707, 924).proxySize(1024, 554),
    MODE(TWO_K_2_39_FROM_3414PX, "2K 2.39:1 from 3414px")
        .squeeze(Squeeze::Keeps1_3).openGate().givesWay().halfSizeProxy().fraction(3, 5)
        .scaling(Squeezed2_0, "1_28", Tabled).cut(800, 3).offset(400, 1)
            .proxyOffset(200, 1).proxyArea(1312, 1099).proxySize(1024, 429)
        .scaling(AnyFootage, "1_66", Tabled).cut(10, 772).offset(5, 386)
            .proxyOffset(2, 193).proxyArea(1707, 715).proxySize(1024, 429),
    MODE(TWO_K_FROM_2880PX, "2K from 2880px")
        .squeeze(Squeeze::Any).givesWay().halfSizeProxy().fraction(32, 45).factor(1.4)
        .scaling(AnyFootage, "1_40", Designed),
    MODE(TWO_K_FROM_2868PX, "2K from 2868px")
        .squeeze(Squeeze::Keeps1_3).givesWay().halfSizeProxy().fraction(5, 7)
        .scaling(FourByThree | Squeezed2_0, "2K_new", Tabled).cut(12, 9).offset(6, 4)
            .proxyOffset(3, 2).proxyArea(1434, 1076).proxySize(1024, 384)
        .scaling(Squeezed2_0, "2K_new", Tabled).cut(12, 7).offset(6, 4)
            .proxyOffset(3, 2).proxyArea(1434, 807).proxySize(1024, 288)
        .scaling(FourByThree, "2K_new", Tabled).cut(12, 9).offset(6, 4)
            .proxyOffset(3, 2).proxyArea(1434, 1076).proxySize(1024, 768)
        .scaling(AnyFootage, "2K_new", Tabled).cut(12, 7).offset(6, 4)
            .proxyOffset(3, 2).proxyArea(1434, 807).proxySize(1024, 576),
    MODE(TWO_K_1_78_FROM_2880PX, "2K from 2880px cropped to 16:9")
        .squeeze(Squeeze::None).givesWay().halfSizeProxy().fraction(32, 45)
        .scaling(FourByThree, "1_40", Designed).cut(0, 540).offset(0, 270)
            .proxyOffset(0, 135)
        .scaling(AnyFootage, "1_40", Designed),
    MODE(TWO_K_1_78_FROM_2868PX, "2K from 2868px cropped to 16:9")
        .squeeze(Squeeze::Keeps1_3).givesWay().halfSizeProxy().fraction(5, 7)
        .scaling(FourByThree, "2K_new", Tabled).cut(12, 547).offset(6, 274)
            .proxyOffset(3, 137).proxyArea(1434, 808).proxySize(1024, 576)
        .scaling(AnyFootage, "2K_new", Tabled).cut(12, 7).offset(6, 4)
            .proxyOffset(3, 2).proxyArea(1434, 808).proxySize(1024, 576),
    MODE(TWO_K_2_39_FROM_2880PX, "2k 2.39:1 from 2880px")
        .squeeze(Squeeze::Any).halfSizeProxy()
        .scaling(FourByThree | Squeezed2_0, "1_25", Tabled).cut(320, 15).offset(160, 7)
            .proxyOffset(80, 4).proxyArea(1280, 1072).proxySize(1024, 429)
        .scaling(Squeezed2_0, "1_25", Designed).cut(0, 54).offset(0, 27)
            .proxyOffset(0, 13).proxyArea(1440, 783).proxySize(1024, 429)
        .scaling(FourByThree, "1_40", Designed).cut(0, 594).offset(0, 297)
            .proxyOffset(0, 148).proxyArea(1440, 783).proxySize(1024, 429)
        .scaling(AnyFootage, "1_40", Designed).cut(0, 54).offset(0, 27)
            .proxyOffset(0, 13).proxyArea(1440, 783).proxySize(1024, 429),
    MODE(TWO_K_DCI_1_85_FROM_2880PX, "2k DCI 1.85:1 from 2880px")
        .squeeze(Squeeze::Only1_3).halfSizeProxy()
        .scaling(AnyFootage, "1_44", Designed).cut(0, 135).offset(0, 67)
            .proxyOffset(0, 34).proxyArea(1440, 1013).proxySize(999, 540),
    MODE(HD_1_78_FROM_3414PX, "HD 1.78:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay().halfSizeProxy().fraction(9, 16)
        .scaling(AnyFootage, "1_78", Tabled).cut(10, 282).offset(5, 141)
            .proxyOffset(2, 70).proxyArea(1707, 960).proxySize(960, 540),
    MODE(HD_1_85_FROM_3414PX, "HD 1.85:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay().halfSizeProxy().fraction(9, 16)
        .scaling(AnyFootage, "1_78", Tabled).cut(10, 356).offset(5, 178)
            .proxyOffset(2, 88).proxyArea(1707, 923).proxySize(960, 519),
    MODE(HD_2_39_FROM_3414PX, "HD 2.39:1 from 3414px")
        .squeeze(Squeeze::Keeps1_3).openGate().givesWay().halfSizeProxy().fraction(9, 16)
        .scaling(Squeezed2_0, "1_37", Tabled).cut(800, 4).offset(400, 2)
            .proxyOffset(200, 1).proxyArea(1312, 1099).proxySize(960, 402)
        .scaling(AnyFootage, "1_78", Tabled).cut(10, 772).offset(5, 386)
            .proxyOffset(2, 193).proxyArea(1707, 715).proxySize(960, 402),
    MODE(HD_1_78_FROM_2880PX, "HD from 2880px cropped to 16:9")
        .squeeze(Squeeze::Not2_0).givesWay().halfSizeProxy().fraction(2, 3)
        .scaling(FourByThree | Squeezed1_3, "1_50", Designed).cut(0, 58).offset(0, 29)
            .proxyOffset(0, 14).proxyArea(1440, 1051).proxySize(960, 540)
        .scaling(Squeezed1_3, "1_50", Designed)
            .proxySize(960, 416)
        .scaling(FourByThree, "1_50", Designed).cut(0, 540).offset(0, 270)
            .proxyOffset(0, 135)
        .scaling(AnyFootage, "1_50", Designed),
    MODE(HD_2_39_FROM_2880PX, "HD 2.39:1 from 2880px").printedAsUnknown()
        .squeeze(Squeeze::Keeps1_3).halfSizeProxy()
        .scaling(FourByThree | Squeezed2_0, "1_33", Tabled).cut(320, 16).offset(160, 8)
            .proxyOffset(80, 4).proxyArea(1280, 1072).proxySize(960, 402)
        .scaling(Squeezed2_0, "1_33", Tabled).cut(320, 16).offset(160, 8)
            .proxyOffset(80, 4).proxyArea(1280, 802).proxySize(960, 300)
        .scaling(FourByThree, "1_33", Designed)
            .proxySize(1080, 810)
        .scaling(AnyFootage, "1_33", Designed)
            .proxySize(1080, 607),
    MODE(HD_FROM_2880PX, "HD from 2880px")
        .squeeze(Squeeze::Any).givesWay().halfSizeProxy().fraction(2, 3).factor(1.5)
        .scaling(AnyFootage, "1_50", Designed),
    MODE(SD_FROM_2880PX, "SD from 2880px")
        .squeeze(Squeeze::Keeps1_3).givesWay().halfSizeProxy().fraction(4, 15).factor(3.75)
        .scaling(AnyFootage, "3_75", Designed),
    MODE(FOUR_K_DCI_1_78_FROM_3414PX, "4K DCI 1.78:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay()
        .scaling(AnyFootage, "0_89", Tabled).cut(10, 282).offset(5, 141),
    MODE(FOUR_K_1_78_FROM_3414PX, "4K 1.78:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay()
        .scaling(AnyFootage, "0_83", Tabled).cut(10, 282).offset(5, 141),
    MODE(FOUR_K_DCI_1_85_FROM_3414PX, "4K DCI 1.85:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay()
        .scaling(AnyFootage, "0_85", Tabled).cut(10, 357).offset(5, 178),
    MODE(FOUR_K_1_85_FROM_3414PX, "4K 1.85:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay()
        .scaling(AnyFootage, "0_83", Tabled).cut(10, 357).offset(5, 178),
    MODE(FOUR_K_2_39_FROM_3414PX, "4K 2.39:1 from 3414px")
        .squeeze(Squeeze::Keeps1_3).openGate().givesWay()
        .scaling(Squeezed2_0, "0_64", Tabled).cut(800, 3).offset(400, 1)
        .scaling(AnyFootage, "0_83", Tabled).cut(10, 772).offset(5, 386),
    MODE(FOUR_K_DCI_1_78_FROM_2880PX, "4K 1.78:1 from 2880px")
        .squeeze(Squeeze::Only1_3)
        .scaling(AnyFootage, "0_75", Tabled).cut(0, 58).offset(0, 29),
    MODE(FOUR_K_DCI_1_85_FROM_2880PX, "4k DCI 1.85:1 from 2880px")
        .squeeze(Squeeze::Only1_3)
        .scaling(AnyFootage, "0_72", Tabled).cut(0, 135).offset(0, 67),
    MODE(FOUR_K_2_39_FROM_2880PX, "4k 2.39:1 from 2880px")
        .squeeze(Squeeze::Any)
        .scaling(FourByThree | Squeezed2_0, "0_63", Tabled).cut(320, 15).offset(160, 7)
        .scaling(Squeezed2_0, "0_63", Tabled).cut(0, 54).offset(0, 27)
        .scaling(FourByThree, "0_70", Tabled).cut(0, 594).offset(0, 297)
        .scaling(AnyFootage, "0_70", Tabled).cut(0, 54).offset(0, 27),
    MODE(FOUR_K_FROM_2880PX, "4k from 2880px")
        .squeeze(Squeeze::Not1_3)
        .scaling(AnyFootage, "0_70", Tabled),
    MODE(QUAD_HD_1_85_FROM_3414PX, "QuadHD 1.85:1 from 3414px")
        .squeeze(Squeeze::None).openGate().givesWay()
        .scaling(AnyFootage, "0_89", Tabled).cut(10, 357).offset(5, 178),
    MODE(QUAD_HD_2_39_FROM_3414PX, "QuadHD 2.39:1 from 3414px")
        .squeeze(Squeeze::Keeps1_3).openGate().givesWay()
        .scaling(Squeezed2_0, "0_68", Tabled).cut(800, 4).offset(400, 2)
        .scaling(AnyFootage, "0_89", Tabled).cut(10, 772).offset(5, 386),
    MODE(QUAD_HD_2_39_FROM_2880PX, "QuadHD 2.39:1 from 2880px").printedAsUnknown()
        .squeeze(Squeeze::Keeps1_3).halfSizeProxy()
        .scaling(Squeezed2_0, "0_67", Tabled).cut(320, 16).offset(160, 8)
        .scaling(AnyFootage, "0_67", Tabled),
    MODE(QUAD_HD_FROM_2880PX, "QuadHD from 2880px")
        .squeeze(Squeeze::Not1_3)
        .scaling(AnyFootage, "0_75", Tabled),
};
// clang-format on
#undef MODE

constexpr bool isIndexedByMode()
{
    for (std::size_t i = 0; i < std::size(modes); ++i)
        if (modes[i].mode != DownscaleMode(i))
            return false;
    return std::size(modes) == QUAD_HD_FROM_2880PX + 1;
}
static_assert(isIndexedByMode(), "one row for each DownscaleMode, in the order of their numbers");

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
    for (const DownscaleModeRules& rules : modes) {
        if (factor != 0 && rules.factor == factor) {
            mode = rules.mode;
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
