/*
 * Scales the saturation of a colour while hue and lightness stay. On the CPU, `row` takes a pixel
 * through `toHls`, multiplies and cuts its saturation, and brings it back through `toRgb`. The GPU
 * pass does without the hue and stretches the samples around the lightness instead. At a factor of
 * exactly 1 `compute` only logs, and `computedPlanes` reports 0.
 */
#include "nodes/color/saturation/Saturation.h"

#include "nodes/shared/FrameLog.h"
#include "nodes/shared/PixelBlocks.h"

namespace Kova
{
namespace
{

constexpr double fullTurn = 6.283185307179586;
constexpr double halfTurn = 3.141592653589793;
constexpr double thirdTurn = 2.0943951023931953;
constexpr double twoThirdsTurn = 4.1887902047863905;
constexpr double sixthTurn = 1.0471975511965976;

constexpr double white = 65535.0;
constexpr double midGrey = white / 2.0;

struct Hls
{
    double hue;        ///< an angle, red at 0
    double lightness;  ///< on the scale of the samples
    double saturation; ///< up to 1
};

// For (60000, 30000, 15000) the span is 45000 and the lightness 37500. Red is greatest, so the hue
// is 15000 / 45000 of a sixth turn, and the saturation is 45000 / (131070 - 75000), about 0.80.
// Greys return early because they would divide by a span of 0.
Hls toHls(const Rgb& c)
{
    const double greatest = std::max({c.red, c.green, c.blue});
    const double least = std::min({c.red, c.green, c.blue});
    const double lightness = (greatest + least) * 0.5;
    if (greatest == least)
        return {0.0, lightness, 0.0};
    const double span = greatest - least;
    const double sixths = c.red == greatest     ? (c.green - c.blue) / span
                          : c.green == greatest ? 2.0 + (c.blue - c.red) / span
                                                : 4.0 + (c.red - c.green) / span;
    const double hue = sixths * sixthTurn;
    // With red greatest and blue above green the angle is negative, so a full turn is added.
    return {hue < 0.0 ? hue + fullTurn : hue, lightness,
            span / (lightness < midGrey ? greatest + least : (2.0 * white - greatest) - least)};
}

/// The green of a colour whose samples span `least` to `greatest`. The hue may lie up to one turn outside the first.
double greenAt(double hue, double least, double greatest)
{
    // `toRgb` shifts the hue by a third of a turn at most, so one correction either way is enough.
    if (hue < 0.0)
        hue += fullTurn;
    if (hue >= fullTurn)
        hue -= fullTurn;
    if (hue < sixthTurn)
        return least + ((greatest - least) * hue) / sixthTurn;
    if (hue < halfTurn)
        return greatest;
    if (hue < twoThirdsTurn)
        return least + ((greatest - least) * (twoThirdsTurn - hue)) / sixthTurn;
    return least;
}

// Undoes `toHls`: saturation and lightness give the greatest sample, and the least lies as far
// below the lightness as the greatest lies above it. Red and blue reuse the green ramp with the
// hue shifted by a third of a turn.
Rgb toRgb(const Hls& color)
{
    const auto [hue, lightness, saturation] = color;
    if (saturation == 0.0)
        return {lightness, lightness, lightness};
    const double greatest = lightness <= midGrey ? (saturation + 1.0) * lightness
                                                 : (saturation * white + lightness) - lightness * saturation;
    const double least = lightness * 2.0 - greatest;
    return {greenAt(hue + thirdTurn, least, greatest), greenAt(hue, least, greatest),
            greenAt(hue - thirdTurn, least, greatest)};
}

}

const ParameterTable<Saturation>& Saturation::parameters()
{
    static const ParameterTable<Saturation> table{{"saturation", "setSaturation", &Saturation::m_factor, "1.0"}};
    return table;
}

void Saturation::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (input.planes < 3)
        throw ErrorValue("saturation needs at least 3 color channels (image has only %d)", input.planes);
}

void Saturation::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "SaturationCpuNode processing %dx%dx%d saturation %f", shapeOf(input), m_factor);
    if (!keepsColors())
        ImageOperation::compute(input, output, frame);
}

void Saturation::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    forEachPixel(in, out, width, [factor = m_factor](const Rgb& pixel) {
        // Doubling 0.80 is cut at 1, so (60000, 30000, 15000) becomes about (65535, 28155, 9465).
        Hls color = toHls(pixel);
        // Grey stays grey even under an infinite factor.
        if (color.saturation != 0.0)
            color.saturation = std::min(color.saturation * factor, 1.0);
        return toRgb(color);
    });
}

// `fullSpan` is the widest span possible at that lightness, so `span / fullSpan` is the
// saturation. Greys skip the divisions by 0.
GpuPasses Saturation::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    // With hue and lightness kept, every sample's distance from the lightness grows with the saturation: no angle is
    // needed, whose rounding in single precision would cost codes.
    constexpr const char* text = R"(
void main()
{
    vec3 color = pixel().rgb;
    float greatest = max(max(color.r, color.g), color.b);
    float least = min(min(color.r, color.g), color.b);
    float span = greatest - least;
    if (span > 0.0) {
        float lightness = (greatest + least) * 0.5;
        float fullSpan = 2.0 * min(lightness, 1.0 - lightness);
        color = lightness + (color - lightness) / span * fullSpan * clamp(span / fullSpan * factor, 0.0, 1.0);
    }
    gl_FragColor = vec4(color, 1.0);
})";
    return {GpuPass(text).uniform("factor", m_factor)};
}

}
