/*
 * Multiplies pixels by a colour matrix, but blends strongly coloured ones back to their own
 * values. The scaled sum of a pixel's squared colour differences is its saturation, and a ramp
 * between two thresholds turns that into the share it keeps. The CPU path ends in multiplyRow; the
 * shader in gpuPasses has its own copy of the ramp, so a change belongs in both.
 */
#include "nodes/color/matrix/ColorMatrixAdaptive.h"

#include "foundation/TargetClones.h"
#include "nodes/shared/FrameLog.h"
#include "nodes/shared/PixelBlocks.h"

namespace Kova
{
namespace
{

// Filled by position in row. All three are doubles, so another order here would swap them without
// an error.
struct Fade
{
    double low;
    double high;
    double negativeValueGain;
};

KOVARAW_CLONES
void multiplyRow(const ConstRows& in, const Rows& out, int width, const ColorMatrix3& matrix, double blackLevel,
                 const Fade& fade)
{
    const MatrixProduct product(matrix);
    const double low = fade.low;
    const double high = fade.high;
    const double negativeValueGain = fade.negativeValueGain;
    forEachPixel(in, out, width, [=](const Rgb& pixel) {
        const Rgb own{pixel.red - blackLevel, pixel.green - blackLevel, pixel.blue - blackLevel};
        const Rgb changed = product(own);
        const double redGreen = own.red - own.green;
        const double blueGreen = own.blue - own.green;
        const double redBlue = own.red - own.blue;
        // 1 for a primary of full strength
        const double saturation =
            ((redGreen * redGreen + blueGreen * blueGreen) + redBlue * redBlue) * 1.1641887462193043e-10;
        // With thresholds of 0.5 and 0.75, a saturation of 0.6 gives 0.4, so the pixel keeps 40 %
        // of its own colour. Equal thresholds divide by zero, but the next line then picks 0.0 or
        // 1.0 and drops the ramp.
        const double ramp = (saturation - low) / (high - low);
        const double share = saturation <= low ? 0.0 : saturation < high ? ramp : 1.0;
        const auto blend = [=](double ownValue, double changedValue) {
            // Negative results are scaled before the black level comes back, so a gain of 0 lifts
            // them to black and 1 leaves them. The added 0.5 turns a later cut to whole numbers
            // into rounding.
            const double value = (1.0 - share) * changedValue + share * ownValue;
            return (value < 0.0 ? value * negativeValueGain : value) + blackLevel + 0.5;
        };
        return Rgb{blend(own.red, changed.red), blend(own.green, changed.green), blend(own.blue, changed.blue)};
    });
}

}

const ParameterTable<ColorMatrixAdaptive>& ColorMatrixAdaptive::parameters()
{
    using Self = ColorMatrixAdaptive;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            {"setImageDataOffsetValue", &Self::m_blackLevel, "0"},
            {"underscan", &Self::m_underscan},
            {"setSaturationLowThreshold", &Self::m_lowThreshold, "0.5"},
            {"setSaturationHighThreshold", &Self::m_highThreshold, "0.75"},
            {"setNegativeValueGain", &Self::m_negativeValueGain, "1.0"},
        }
            .with(matrixParameters<Self>(&Self::m_matrix));
    return table;
}

void ColorMatrixAdaptive::compute(const Image& input, Image& output, Frame& frame) const
{
    // With the identity matrix the computing is skipped, but the check below still runs.
    if (computedPlanes() > 0) {
        logFrame(frame, "AdaptiveColorMatrixCpuNode processing %dx%dx%d", uncutShape(input));
        ImageOperation::compute(input, output, frame);
    }
    if (!output.plane(0).sharesPixelsWith(input.plane(0)))
        frame.node.logDebug("Processing copyOnWrite");
}

void ColorMatrixAdaptive::row(ConstRows in, Rows out, int width, int /*y*/) const
{
    multiplyRow(in, out, width, m_matrix, m_blackLevel, {m_lowThreshold, m_highThreshold, m_negativeValueGain});
}

GpuPasses ColorMatrixAdaptive::gpuPasses(Frame& frame, const ImageShape& input) const
{
    logDrawing(frame, "ColorMatrixGpuNode processing %dx%d", input);
    // The differences are red - green, green - blue and blue - red. For a primary of 1 their
    // squares sum to 2, which the 0.5 brings to 1.
    constexpr const char* text = R"(
void main()
{
    vec3 own = pixel().rgb - black;
    vec3 differences = own - own.gbr;
    float saturation = 0.5 * dot(differences, differences);
    float share = saturation <= low ? 0.0 : saturation < high ? (saturation - low) / (high - low) : 1.0;
    gl_FragColor = opaque(mix(product(own), own, share) + black);
})";
    return {matrixPass(text).uniform("low", m_lowThreshold).uniform("high", m_highThreshold)};
}

}
