/*
 * Turns a colour temperature and a tint into white balance gains and colour matrices, and gains
 * back into temperature and tint. select() picks the data set for a camera; ColorDataHolder then
 * interpolates in the tables of its set and shifts the gains by the tint. calcCCT() runs that path
 * backwards, so both directions must agree on the white point geometry and on tintStep. The tables
 * are constants and the calculations store nothing, so they can be called in any order.
 */
#include "api/settings/ColorData.h"

#include <algorithm>
#include <cmath>

namespace Kova
{
namespace
{

// clang-format off
constexpr CCTData<5>::Row currentGains[] = {
    {2000, 0.678630160460973, 1, 3.59577547018704, 2.09228463395181},
    {2100, 0.72305444995219, 1, 3.37286344346732, 1.95420909642217},
    {2200, 0.766291768827824, 1, 3.17652793890711, 1.83617199408175},
    {2400, 0.848981071166857, 1, 2.84919691438596, 1.64560919771295},
    {2600, 0.926453411494714, 1, 2.58978260364868, 1.49905778346252},
    {2900, 1.03291111908051, 1, 2.29143495970141, 1.33409292896705},
    {3200, 1.12819534227395, 1, 2.06876242531779, 1.21258133151611},
    {3500, 1.21319627897915, 1, 1.89766795201405, 1.11960438371688},
    {3900, 1.3122804254319, 1, 1.72423495951007, 1.02519499370355},
    {4300, 1.42601878700813, 1, 1.64671062573958, 0.953558948748238},
    {4700, 1.50513205106292, 1, 1.53998102983745, 0.897441457810942},
    {5100, 1.57311568240735, 1, 1.45340280902262, 0.852373371364672},
    {5600, 1.64496170551578, 1, 1.36672332519109, 0.807252833447887},
    {6500, 1.74582860460422, 1, 1.25281974633738, 0.747300278898163},
    {7500, 1.82756918502203, 1, 1.16674426916595, 0.701032095104873},
    {9000, 1.9125177076447, 1, 1.08282068390227, 0.654752924905618},
    {11000, 1.98534647073472, 1, 1.01512149270246, 0.616549486511244},
};

// As in the other gains tables, a row holds the temperature, the red, green and blue gains, and
// the slope along which a tint moves the white point. Rows must rise in temperature, because the
// lookups are binary searches and calcCCT() pairs neighbours.
constexpr CCTData<5>::Row ndFilterGains[] = {
    {2000, 0.565250604812205, 1, 4, 2.70251053868272},
    {2100, 0.60422919446284, 1, 4, 2.52987089120375},
    {2200, 0.642368310917408, 1, 3.88141937554842, 2.38166704225871},
    {2400, 0.715848411156432, 1, 3.52994247660842, 2.14112824652015},
    {2600, 0.785341020795104, 1, 3.24549590609786, 1.95503086135674},
    {2900, 0.881914455538713, 1, 2.91201717866844, 1.74438939292853},
    {3200, 0.969522767766932, 1, 2.65865634533475, 1.58849003945655},
    {3500, 1.04873817983344, 1, 2.46130130633628, 1.46883293424851},
    {3900, 1.14254111166478, 1, 2.25875619945604, 1.34708659953394},
    {4300, 1.24330331981688, 1, 2.13659741191533, 1.25461584275422},
    {4700, 1.32128747790096, 1, 2.01286917077812, 1.1821771880575},
    {5100, 1.38950902699832, 1, 1.91154765814264, 1.12403939204318},
    {5600, 1.46291707710829, 1, 1.80902297424801, 1.06590467651892},
    {6500, 1.56846788020143, 1, 1.67229561401144, 0.988844259027583},
    {7500, 1.65637367312331, 1, 1.56720053325423, 0.929590427670722},
    {9000, 1.75026028438646, 1, 1.46304672010458, 0.870591292912457},
    {11000, 1.83305497675794, 1, 1.37768263011963, 0.822151034355931},
};

// Green is 1.11 in the first row, so this table cannot go with TintMode::GreenStaysOne, which
// refuses a green gain other than 1.
constexpr CCTData<5>::Row zarnGains[] = {
    {3200, 1, 1.11, 2.01, 1.29601227266691},
    {4300, 1.05, 1, 1.47, 1.04143034095236},
    {5600, 1.15, 1, 1.21, 0.896929624358976},
    {7000, 1.25, 1, 1.21, 0.812318307036174},
};

// After the temperature come nine elements, row by row. Each matrix row adds up to 1 apart from
// rounding, as in 1.94813 - 0.90216 - 0.04597, so a pixel with three equal components keeps them
// equal.
constexpr CCTData<10>::Row processing1Matrices[] = {
    {3200,
     1.94813093480326, -0.902162856979616, -0.0459680778236424,
     -0.159547633453826, 1.39614088605121, -0.236593252597385,
     0.0397146902563502, -0.532189419674414, 1.49247472941806},
    {5600,
     1.94514495821684, -0.828136722388312, -0.117008235828525,
     -0.134090242496999, 1.46586096538039, -0.331770722883391,
     0.00217162176973022, -0.453819154449872, 1.45164753268014},
};

constexpr CCTData<10>::Row standardMatrices[] = {
    {3200,
     1.16568935572242, -0.1840007901645, 0.0183114344420756,
     -0.0524356035301451, 1.01472615005206, 0.0377094534780836,
     0.0270692000526254, -0.247828956552627, 1.2207597565},
    {5600,
     1.17663915622627, -0.119021321513649, -0.0576178347126177,
     -0.0193674563856593, 1.06056985911443, -0.0412024027287747,
     0.0367493398626877, -0.201921693671208, 1.16517235380852},
};

constexpr CCTData<10>::Row ndFilterMatrices[] = {
    {3200,
     1.10348444598138, -0.104130294847365, 0.000645848865980589,
     -0.0538203312412944, 0.977981749086878, 0.0758385821544165,
     0.0582294390520983, -0.420176792272102, 1.36194735322},
    {5600,
     1.08750424695765, -0.042623603236758, -0.0448806437208912,
     -0.0172200414686406, 1.01859715074458, -0.00137710927593588,
     0.0745839609793023, -0.351141051094739, 1.27655709011544},
};

constexpr CCTData<10>::Row zarnMatrices[] = {
    {3200,
     2.0772, -0.80352, -0.27368,
     -0.15296, 1.33023, -0.17727,
     -0.14565, -0.67441, 1.82006},
    {5600,
     2.02414, -1.15368, 0.12954,
     -0.12929, 1.42129, -0.292,
     -0.04094, -0.4821, 1.52304},
};

constexpr CCTData<10>::Row acesMatrices[] = {
    {3200,
     0.782790297238693, 0.093723256574718, 0.123486446186589,
     0.043430608649221, 1.04223613314737, -0.085666741796593,
     0.034385400745453, -0.326686897154773, 1.29230149640932},
    {5600,
     0.7988568404866, 0.152588521772288, 0.048554637741112,
     0.07701581573179, 1.08970778432091, -0.166723600052704,
     0.042604928338653, -0.280736426622673, 1.23813149828402},
};

constexpr CCTData<10>::Row acesNdFilterMatrices[] = {
    {3200,
     0.742758024432663, 0.124956578989576, 0.132285396577761,
     0.033502503638775, 1.02940408854049, -0.062906592179269,
     0.067389698380217, -0.506999677449941, 1.43960997906972},
    {5600,
     0.741899082377154, 0.182159929293229, 0.075940988329617,
     0.067694637031432, 1.0688798646777, -0.136574501709133,
     0.08241107181271, -0.436201361826169, 1.35379029001346},
};

constexpr MatrixElements videoRec709 = {
     1.485007, -0.401216, -0.083791,
    -0.033732,  1.282887, -0.249155,
     0.010776, -0.122018,  1.111242};

constexpr MatrixElements videoP3 = {
    1.296541, -0.194182, -0.102359,
    0.019844,  1.224098, -0.243942,
    0.031999, -0.036114,  1.004115};

constexpr MatrixElements nolicFilm = {
     1.27110325, -0.28427909,  0.01317584,
    -0.12716519,  1.43642876, -0.30926357,
    -0.12992721, -0.51028635,  1.64021356};

constexpr MatrixElements rec709ToP3 = {
    0.875905, 0.12207,  0.002025,
    0.035332, 0.964542, 0.000126,
    0.016382, 0.063767, 0.919851};
// clang-format on

/// How far the white point moves for a tint of 1.
constexpr double tintStep = 0.005;

/// The shares of red and blue in the white that three gains balance; green has the rest.
struct WhitePoint
{
    // Dividing by the sum leaves only ratios, so gains scaled by a common factor give the same
    // point. Gains of 1.645, 1 and 1.367 give about 0.260 for red and 0.313 for blue. No gain may
    // be 0.
    WhitePoint(double redGain, double greenGain, double blueGain)
    {
        const double sum = 1 / redGain + 1 / greenGain + 1 / blueGain;
        red = 1 / redGain / sum;
        blue = 1 / blueGain / sum;
    }
    double red;
    double blue;
};

/// Where the white point lies between the rows of equal temperature of two neighbours: 0 on the lower, 1 on the upper.
/// Negative when it lies outside.
double positionBetween(double toLower, double toUpper)
{
    // Rounding can give a point on a row's line either sign, so tiny distances are settled before
    // the signs are compared. Otherwise a white exactly on a row could fall outside both
    // neighbouring pairs.
    constexpr double onTheLine = 1e-8;
    const double lower = std::abs(toLower), upper = std::abs(toUpper);
    if (lower < onTheLine && upper >= lower)
        return 0;
    if (upper < onTheLine)
        return 1;
    // Opposite signs put the point between the lines: -1 and 3 give 1 / (1 + 3) = 0.25.
    return (toLower < 0) == (toUpper < 0) ? -1 : lower / (lower + upper);
}

}

template <std::size_t size>
const typename CCTData<size>::Row& CCTData<size>::lowerRow(double cct) const
{
    const Row* above =
        std::upper_bound(m_first, m_end, cct, [](double value, const Row& row) { return value < row[0]; });
    return above == m_first ? *m_first : above[-1];
}

// The first row at or above the temperature, while lowerRow() gives the last at or below it. On an
// exact match, and beyond either end of the table, both return the same row, which at() relies on.
template <std::size_t size>
const typename CCTData<size>::Row& CCTData<size>::upperRow(double cct) const
{
    const Row* notBelow =
        std::lower_bound(m_first, m_end, cct, [](const Row& row, double value) { return row[0] < value; });
    return notBelow == m_end ? m_end[-1] : *notBelow;
}

// Interpolates over the reciprocal of the temperature. For 4000 between rows at 3200 and 5600 the
// weights are 0.533 and 0.467, where plain kelvin would give 0.667 and 0.333. Beyond the ends the
// nearest row is used without extrapolation.
template <std::size_t size>
typename CCTData<size>::Row CCTData<size>::at(double cct) const
{
    const Row& lower = lowerRow(cct);
    const Row& upper = upperRow(cct);
    // Catches exact matches and both ends; without it the weights would divide by zero.
    if (&lower == &upper)
        return lower;
    const double x = 1 / cct, a = 1 / lower[0], c = 1 / upper[0];
    const double lowerWeight = (c - x) / (c - a), upperWeight = (x - a) / (c - a);
    Row row{cct};
    for (std::size_t i = 1; i < size; ++i)
        row[i] = lowerWeight * lower[i] + upperWeight * upper[i];
    return row;
}

// The members are defined in this source file, so each row width in use has to be instantiated
// here.
template class CCTData<5>;
template class CCTData<10>;

const ColorDataSet& ColorDataSet::processing1()
{
    static constexpr ColorDataSet set{currentGains, processing1Matrices, TintMode::GreenStaysOne};
    return set;
}

// Shares currentGains with processing1() and aces(), so editing a row of that table changes all
// three sets.
const ColorDataSet& ColorDataSet::standard()
{
    static constexpr ColorDataSet set{currentGains, standardMatrices, TintMode::GreenStaysOne};
    return set;
}

const ColorDataSet& ColorDataSet::ndFilter()
{
    static constexpr ColorDataSet set{ndFilterGains, ndFilterMatrices, TintMode::GreenStaysOne};
    return set;
}

const ColorDataSet& ColorDataSet::zarn()
{
    static constexpr ColorDataSet set{zarnGains, zarnMatrices, TintMode::SmallestGainIsOne};
    return set;
}

const ColorDataSet& ColorDataSet::aces()
{
    static constexpr ColorDataSet set{currentGains, acesMatrices, TintMode::GreenStaysOne};
    return set;
}

const ColorDataSet& ColorDataSet::acesNdFilter()
{
    static constexpr ColorDataSet set{ndFilterGains, acesNdFilterMatrices, TintMode::GreenStaysOne};
    return set;
}

// The camera decides first: ZARN cameras get one set whatever the version and filter. For ORVEL
// the filter counts only from version 4.0 on, so version 3.0 with filter 1 still gets standard().
// Other cameras, and versions such as 2.0 or 3.5, give null.
const ColorDataSet* ColorDataSet::select(KovaRaw::CameraType camera, double processingVersion, unsigned short ndFilter)
{
    if (camera == KovaRaw::KOVARAW_CAMERA_ZARN1 || camera == KovaRaw::KOVARAW_CAMERA_ZARN2)
        return &zarn();
    if (camera != KovaRaw::KOVARAW_CAMERA_ORVEL)
        return nullptr;
    if (processingVersion == 1.0)
        return &processing1();
    if (processingVersion >= 4.0 && ndFilter == 1)
        return &ColorDataSet::ndFilter();
    return processingVersion == 3.0 || processingVersion >= 4.0 ? &standard() : nullptr;
}

ErrorValue ColorDataHolder::calcGainFactors2(double& red, double& green, double& blue, double cct, double tint) const
{
    if (!m_dataSet)
        return ErrorValue("calcGainFactors2: No data set");
    // Without a positive temperature the gains become neutral and the tint is ignored.
    if (cct <= 0) {
        red = green = blue = 1.0;
        return {};
    }
    const auto row = m_dataSet->gains.at(cct);
    red = row[1];
    green = row[2];
    blue = row[3];
    return applyTintToGainFactors(red, green, blue, tint, row[4]);
}

// Moves the white point along the slope and converts it back into gains. At 5600 K in the standard
// set, a tint of 1 takes red from 1.645 to 1.594 and blue from 1.367 to 1.331, while green stays
// 1. A negative slope leaves the gains unchanged and counts as success.
ErrorValue ColorDataHolder::applyTintToGainFactors(double& red, double& green, double& blue, double tint,
                                                   double slope) const
{
    if (!m_dataSet)
        return ErrorValue("applyTintToGainFactors: No data set");
    if (slope < 0 || tint == 0)
        return {};
    const TintMode mode = m_dataSet->tintMode;
    const bool greenStaysOne = mode != TintMode::SmallestGainIsOne;
    // The negated comparison also refuses a green gain that is NaN.
    if (greenStaysOne && !(std::abs(green - 1.0) <= 1e-5))
        return ErrorValue("applyTintToGainFactors: Tint is not implemented for slope == %f, tint == %f, g == %f, "
                          "as g != 1.0.",
                          slope, tint, green);
    if (mode == TintMode::Unsupported)
        return ErrorValue("applyTintToGainFactors: Color data does not support tint");
    if (mode != TintMode::GreenStaysOne && mode != TintMode::SmallestGainIsOne)
        return ErrorValue("applyTintToGainFactors: Internal error: invalid tint mode %d", mode);

    const WhitePoint white(red, green, blue);
    // The root is the length of a step of 1 in red and `slope` in blue, so equal tints move the
    // point equally far whatever the slope.
    const double distance = tint * tintStep / std::sqrt(slope * slope + 1);
    const double redShare = white.red + distance;
    const double blueShare = white.blue + distance * slope;
    const double greenShare = 1 - redShare - blueShare;
    // Each gain is unity divided by its share. Taking the green share keeps green at 1; taking the
    // largest gives that channel the gain 1, which is then the smallest.
    const double unity = greenStaysOne ? greenShare : std::max({redShare, greenShare, blueShare});
    red = unity / redShare;
    blue = unity / blueShare;
    if (!greenStaysOne)
        green = unity / greenShare;
    return {};
}

ErrorValue ColorDataHolder::calcMatrix(MatrixElements& matrix, double cct) const
{
    if (!m_dataSet)
        return ErrorValue("calcMatrix: No data set");
    const auto row = m_dataSet->matrices.at(cct);
    std::copy(row.begin() + 1, row.end(), matrix.begin());
    return {};
}

// Looks for two neighbouring rows whose tint lines enclose the white point, then takes the
// temperature from the position between them and the tint from the offset along the line. If no
// pair fits, the call still succeeds, with 0 for both and outOfRange true. On an error outOfRange
// is not written.
ErrorValue ColorDataHolder::calcCCT(double& cct, double& tint, bool& outOfRange, double red, double green,
                                    double blue) const
{
    cct = tint = 0;
    const auto failed = [](const ErrorValue& reason) {
        return ErrorValue("Could not derive CCT from gain factors (%s)", reason.message());
    };
    if (!m_dataSet)
        return failed(ErrorValue("calcCCT: No data set"));
    if (red == 0 || green == 0 || blue == 0)
        return failed(ErrorValue("calcCCT: Chromaticity calculation impossible. One of the 3 factors is null "
                                 "(%f,%f,%f)",
                                 red, green, blue));

    outOfRange = true;
    const WhitePoint white(red, green, blue);
    for (const auto* row = m_dataSet->gains.begin(); row + 1 != m_dataSet->gains.end(); ++row) {
        const auto &lower = row[0], &upper = row[1];
        const WhitePoint from(lower[1], lower[2], lower[3]), to(upper[1], upper[2], upper[3]);
        const double redStep = to.red - from.red, blueStep = to.blue - from.blue;
        const auto distance = [&](const WhitePoint& point, double slope) {
            // Signed distance from the tint line through `point`, in units of the step between the
            // two rows. With equal slopes, a white a quarter of the way up gives -0.25 and 0.75,
            // hence a position of 0.25.
            return ((white.blue - point.blue) - (white.red - point.red) * slope) / (slope * redStep - blueStep);
        };
        const double position = positionBetween(distance(from, lower[4]), distance(to, upper[4]));
        // Written this way, a NaN position also moves on to the next pair.
        if (!(position >= 0))
            continue;

        const double slope = (1 - position) * lower[4] + position * upper[4];
        // Splits the way from the lower row into a part along the row step and a part along the
        // tint slope, and keeps the second with its sign reversed. Dividing by -tintStep below
        // turns the sign back.
        const double offset =
            ((white.blue - from.blue) * redStep - (white.red - from.red) * blueStep) / (blueStep - slope * redStep);
        // Blends reciprocals to match at(): halfway between 5600 and 6500 lies about 6017, not
        // 6050.
        cct = 1 / ((1 - position) / lower[0] + position / upper[0]);
        tint = std::sqrt(slope * slope + 1) * offset / -tintStep;
        outOfRange = false;
        break;
    }
    return {};
}

// The pointer refers to a constant and must not be freed; null means that the space has no matrix
// here.
const MatrixElements* outputMatrix(KovaRaw::ColorSpace space)
{
    switch (space) {
    case KovaRaw::KOVARAW_CS_VIDEO_REC709:
        return &videoRec709;
    case KovaRaw::KOVARAW_CS_VIDEO_P3:
        return &videoP3;
    case KovaRaw::KOVARAW_CS_NOLIC_FILM:
        return &nolicFilm;
    default:
        return nullptr;
    }
}

MatrixElements toP3(const MatrixElements& matrix)
{
    // The loop adds to the elements, so they must start at 0. As the rows of rec709ToP3 add up to
    // 1, the product keeps the row sums of the argument.
    MatrixElements product{};
    for (std::size_t row = 0; row < 3; ++row)
        for (std::size_t column = 0; column < 3; ++column)
            for (std::size_t i = 0; i < 3; ++i)
                product[3 * row + column] += matrix[3 * row + i] * rec709ToP3[3 * i + column];
    return product;
}

}
