/*
 * Builds the table that leads from logarithmic code values to linear display light, through either
 * a spline with adjustable knee and shoulder or a table of 12-bit levels. generateLut settles the
 * tone mapping and the encoding and hands both to the generator. prepare then publishes a display
 * table made from the parameters that the generator has kept. After a failure the node stays
 * dirty, so the next prepare tries again.
 */
#include "nodes/curves/ToneMapCurveV3.h"

#include "nodes/curves/GammaCurveV3.h"
#include "nodes/curves/LccToneTable.h"

#include <cmath>

namespace Kova
{
namespace
{

constexpr int displayEntries = 4096;

/// The spline, or a look table in its place.
class ToneMap
{
public:
    // The table is held by reference and must outlive this object. An empty one selects the
    // spline.
    ToneMap(double knee, double shoulder, const LookTable& lookTable) : m_spline(knee, shoulder), m_table(lookTable) {}

    double operator()(double code) const { return m_table.empty() ? m_spline.evaluate(code) : lookUp(code); }

private:
    // Interpolates linearly, with the fraction cut to steps of 1/1024. In a table of 4096 entries
    // code 0.5 is position 2047.5, so entries 2047 and 2048 weigh 512 each. The division by 4095
    // brings 12-bit levels to the range 0 to 1.
    double lookUp(double code) const
    {
        const auto last = static_cast<double>(m_table.size() - 1);
        const double position = last * code;
        // The negated test also catches NaN, which must not be cast to an index.
        if (!(position >= 0.0))
            return 0.0;
        // Returning here for the last position keeps below + 1 inside the table further down.
        if (position >= last)
            return static_cast<float>(m_table.back()) / 4095.0F;
        const auto below = static_cast<std::size_t>(position);
        const int fraction = static_cast<int>((position - static_cast<double>(below)) * 1024.0);
        return (m_table[below] * (1024 - fraction) + m_table[below + 1] * fraction) / (4095.0 * 1024.0);
    }

    ToneMapSpline m_spline;
    const LookTable& m_table;
};

/// Brings a look LUT of any length, whose values span 0 to its last index, to 4096 entries of 12 bits.
LookTable prepareLookLut(const SKlut<std::uint16_t>& lut)
{
    // A LUT without channels counts as depth 0 and is refused. Depth 1 is refused as well, because
    // the scaling below divides by depth - 1.
    const std::uint32_t depth = lut.channels() ? lut.depth() : 0;
    if (depth < 2 || depth > lutEntries)
        throw ErrorValue("luts with %d values are not supported", depth);
    // The length fits already, and values up to the last index are 12-bit levels, so the first
    // channel is copied as it is.
    if (depth == displayEntries)
        return {lut.channel(0), lut.channel(0) + depth};
    SKlut<std::uint16_t> resampled(0, 0);
    resampled.resample(lut, displayEntries, depth < displayEntries ? 1 : 0).throwIfError();
    LookTable table(resampled.channel(0), resampled.channel(0) + displayEntries);
    // Resampling changes the number of entries, not their range, so the values are scaled by the
    // old last index. From a LUT of 1024 entries, 1023 becomes 4095 and 512 becomes 2049, rounded
    // down. Values above the last index are held at 4095.
    for (std::uint16_t& entry : table)
        entry = static_cast<std::uint16_t>(std::min(entry * 4095u / (depth - 1), 4095u));
    return table;
}

}

ToneMapSpline::ToneMapSpline(double knee, double shoulder)
    : m_knots{{{0.0, 0.0, 0.366},
               {0.256, 0.17, 1.17},
               {0.391, 0.4, 1.946},
               {0.57, 0.737, 1.833},
               {0.65, 0.868, 1.223},
               {1.0, 1.0, 0.1}}}
{
    std::array<Knot, 6>& k = m_knots;
    // Moves values towards their targets: weight 1 leaves them alone, weight 0 replaces them. A
    // shoulder of 0.25 gives weight 0.5, which puts k[3].y at 0.5 * 0.737 + 0.5 * 0.95 = 0.8435.
    const auto blend = [](double weight, std::initializer_list<std::pair<double*, double>> targets) {
        for (const auto& [value, target] : targets)
            *value = weight * *value + (1.0 - weight) * target;
    };
    if (shoulder < builtInShape)
        blend(2.0 * shoulder, {{&k[3].y, 0.95},
                               {&k[4].y, 1.0},
                               {&k[2].slope, 2.155},
                               {&k[3].slope, 2.0},
                               {&k[4].slope, 0.016},
                               {&k[5].slope, 0.0}});
    if (shoulder > builtInShape)
        blend(2.0 * (1.0 - shoulder), {{&k[3].y, 0.625},
                                       {&k[4].y, 0.705},
                                       {&k[1].slope, 1.204},
                                       {&k[2].slope, 1.807},
                                       {&k[3].slope, 1.0},
                                       {&k[4].slope, 1.0},
                                       {&k[5].slope, 0.5}});
    // Knee and shoulder both change k[2].slope. The knee comes second and starts from what the
    // shoulder has left, so swapping the blocks would change the curve. At knee 0 or 1 its target
    // replaces the shoulder's value entirely.
    if (knee < builtInShape)
        blend(2.0 * knee, {{&k[1].y, 0.033}, {&k[0].slope, 0.0}, {&k[1].slope, 0.504}, {&k[2].slope, 2.0}});
    if (knee > builtInShape)
        blend(2.0 * (1.0 - knee), {{&k[1].y, 0.31}, {&k[0].slope, 1.386}, {&k[1].slope, 0.682}, {&k[2].slope, 1.396}});
    // Near its upper end the knee lifts the third knot too. The weight is 1 at 0.8, so there is no
    // jump; at 0.9 it is 0.5 and the height becomes 0.435.
    if (knee > 0.8)
        blend((1.0 - knee) / (1.0 - 0.8), {{&k[2].y, 0.47}});

    // Needs the final knots, so it follows the blending. The coefficients make each piece meet the
    // height and slope of the next knot. The last knot keeps zeros, as evaluate returns 1 from
    // there on.
    for (std::size_t i = 0; i + 1 < k.size(); ++i) {
        const double width = k[i + 1].x - k[i].x;
        const double chord = (k[i + 1].y - k[i].y) / width;
        k[i].quadratic = (3.0 * chord - 2.0 * k[i].slope - k[i + 1].slope) / width;
        k[i].cubic = (k[i].slope - 2.0 * chord + k[i + 1].slope) / (width * width);
    }
    // Without any shoulder the highlights clip hard.
    if (shoulder == 0.0)
        k[3].quadratic = k[3].cubic = k[4].slope = k[4].quadratic = k[4].cubic = 0.0;
}

double ToneMapSpline::evaluate(double code) const
{
    if (code < 0.0)
        return m_knots.front().y;
    const auto end =
        std::find_if(m_knots.begin() + 1, m_knots.end(), [code](const Knot& knot) { return knot.x > code; });
    if (end == m_knots.end())
        return 1.0;
    const Knot& knot = *(end - 1);
    const double t = code - knot.x;
    // Horner form of the cubic, cut off at 1. With shoulder 0 the piece from 0.57 is a straight
    // line from 0.95 with slope 2, which reaches the limit at code 0.595.
    return std::min(((knot.cubic * t + knot.quadratic) * t + knot.slope) * t + knot.y, 1.0);
}

void fillToneMapCurveV3(std::uint16_t* entries, double knee, double shoulder, int exposureIndex,
                        const Nolicv3Parameters& encoding, int maxValue, const LookTable& lookTable)
{
    const NolicCurveV3 curve(encoding, exposureIndex);
    const ToneMap toneMap(knee, shoulder, lookTable);
    const GammaSegment gamma = GammaSegment::forColorSpace("ITU709");
    const auto light = [&](double code) { return gamma.decode(toneMap(code)); };

    // Scale and offset are measured on the finished curve, so they follow knee, shoulder, look
    // table and exposure index. The highlight code is limited to 1.0, the last code that the table
    // can hold.
    constexpr double blackLight = 5.0 / 4095.0;
    const double low = light(curve.blackCode());
    const double scale = scaleToRange(low, light(std::min(curve.highlightMaximum(), 1.0)), 1.0 - blackLight);
    // Chosen so that the black code lands exactly on 5/4095: scale * low + offset leaves
    // blackLight. Darker codes may fall below that and are stopped at 0.
    const double offset = blackLight - scale * low;
    fillEntries(entries, [&](int i) {
        return maxValue * std::min(std::max(0.0, light(i / 65535.0) * scale + offset), 1.0) + 0.5;
    });
}

// Samples the tone curve at i / 4095, without the gamma decoding and black scaling of the main
// table. Before the generator has any parameters the table is returned as constructed.
SKlut<std::uint16_t> ToneMapCurveV3Generator::getDisplayLut() const
{
    SKlut<std::uint16_t> lut(1, displayEntries);
    if (!m_parameters)
        return lut;
    // The names bind by position and must stay in the order of the parameters of
    // fillToneMapCurveV3 after entries.
    const auto& [knee, shoulder, exposureIndex, encoding, maxValue, lookTable] = *m_parameters;
    const ToneMap toneMap(knee, shoulder, lookTable);
    for (int i = 0; i < displayEntries; ++i)
        lut.channel(0)[i] = toSample(std::min(toneMap(i / 4095.0) * 4095.0, 4095.0));
    return lut;
}

const ParameterTable<ToneMapCurveV3>& ToneMapCurveV3::parameters()
{
    using Self = ToneMapCurveV3;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            Parameter<Self>("preset", &Self::m_preset, "Orvel").allowed({"Orvel", "free"}),
            {"knee", &Self::m_knee, "0.500000"},
            {"shoulder", &Self::m_shoulder, "0.500000"},
            {"Asa", &Self::m_asa, "400"},
            Parameter<Self>("toneMapping", &Self::m_toneMapping, "Camera").allowed({"Camera", "LCC", "Look"}),
            {"lookLut", &Self::m_lookLut, ""},
            {"lookLutData", &Self::setLookLutData, ""},
            {"maxValue", &Self::m_maxValue, "65535"},
        }
            .with(numberParameters(&Self::m_encoding))
            .marking(&Self::m_lutDirty);
    return table;
}

// An empty value clears the data. A LUT that is itself empty is turned down with false, and the
// earlier data stays. A value of another type makes any_cast throw.
bool ToneMapCurveV3::setLookLutData(const boost::any& value)
{
    if (value.empty()) {
        m_lookLutData = SKlut<std::uint16_t>(0, 0);
        return true;
    }
    const auto& data = boost::any_cast<const SKlut<std::uint16_t>&>(value);
    if (data.isEmpty())
        return false;
    m_lookLutData = data;
    return true;
}

// Copies the look data alone. The cast is to a reference, so a twin of another type throws
// std::bad_cast.
void ToneMapCurveV3::takeOverFrom(const NodeOperation& twin)
{
    m_lookLutData = dynamic_cast<const ToneMapCurveV3&>(twin).m_lookLutData;
}

void ToneMapCurveV3::prepare(Frame& frame, const ImageShape& input)
{
    if (!m_lutDirty)
        return;
    // The error is held back so that the empty display table can go out before it is thrown.
    const ErrorValue result = asResult([&] { CurveOperation::prepare(frame, input); });
    // Set again whatever the base class has left in it: if publishing throws, the next call starts
    // over instead of returning early.
    m_lutDirty = true; // until hosts know the table
    frame.node.publish(
        {{"lutForDisplay", result.isError() ? SKlut<std::uint16_t>(0, 0) : m_generator.getDisplayLut()}});
    result.throwIfError();
    m_lutDirty = false;
}

LookTable ToneMapCurveV3::lookTable()
{
    if (m_toneMapping == "Camera")
        return {};
    if (m_toneMapping == "LCC")
        return lccToneTable();
    if (m_toneMapping != "Look")
        throw ErrorValue("invalid tonemapping %s", m_toneMapping);
    // A file name takes precedence over data that was sent. The LUT from the file is kept at its
    // own length, so it remains in use after the name is cleared, until other data arrives.
    if (!m_lookLut.empty()) {
        // The file replaces the data that was sent, but only once it has proved usable.
        SKlut<std::uint16_t> file(0, 0);
        file.readFileAuto(m_lookLut).throwIfError();
        LookTable table = prepareLookLut(file);
        m_lookLutData = std::move(file);
        return table;
    }
    if (m_lookLutData.isEmpty())
        throw ErrorValue(1, "insufficient data to generate lut");
    return prepareLookLut(m_lookLutData);
}

const SKlut<std::uint16_t>& ToneMapCurveV3::generateLut()
{
    // Comes first because it can throw, on an unreadable file or for lack of data, before the
    // generator is touched.
    const LookTable table = lookTable();
    const Nolicv3Parameters& encoding = nolicv3Preset(m_preset, m_encoding);
    const bool isFree = m_preset == "free";
    logDbg(isFree ? "ToneMapCurveV3NodeBase::generateLut: Using preset 'free'"
                  : "ToneMapCurveV3NodeBase::generateLut: Using preset 'Orvel'");
    // Knee and shoulder count for "free" alone; the other preset gets the built-in shape while the
    // members keep their values. Exposure index and maximum apply in both cases.
    return m_generator.lutFor(isFree ? m_knee : ToneMapSpline::builtInShape,
                              isFree ? m_shoulder : ToneMapSpline::builtInShape, m_asa, encoding, m_maxValue, table);
}

}
