/*
 * Fades a colour matrix out along a straight line over the saturation, given by gain and offs.
 * prepare checks the algorithm and converts the line to the two thresholds of ColorMatrixAdaptive,
 * which its floating-point row and its shader read. row picks between that and integer arithmetic,
 * which uses gain and offs directly.
 */
#include "nodes/color/matrix/ColorMatrixAdaptiveGainOffs.h"

#include "foundation/TargetClones.h"
#include "nodes/shared/FrameLog.h"
#include "nodes/shared/PixelBlocks.h"
#include "nodes/shared/SaturatedInt.h"

namespace Kova
{
namespace
{

constexpr int shareBits = 12;
constexpr int wholeShare = 1 << shareBits;

/// Cuts at every step, the last one too.
KOVARAW_CLONES
void blendInFixedPoint(const ConstRows& in, const Rows& out, int width, const ColorMatrix3& matrix, double blackLevel,
                       double gain, double offs)
{
    const MatrixProduct product(matrix);
    forEachPixel(in, out, width, [=](const Rgb& pixel) {
        const Rgb own{pixel.red - blackLevel, pixel.green - blackLevel, pixel.blue - blackLevel};
        const Rgb changed = product(own);
        // The three lie within 12 bits of each other whatever the black level is, so the squares fit.
        const int red = saturatedInt(own.red) >> 4;
        const int green = saturatedInt(own.green) >> 4;
        const int blue = saturatedInt(own.blue) >> 4;
        const int saturation =
            (red - green) * (red - green) + (red - blue) * (red - blue) + (blue - green) * (blue - green);
        // With gain 2 and offs 512, red alone at 4800 above black is 300 after its shift, so the
        // saturation is 180000. Doubled and shifted by 9 that is 703, and less 512 it leaves a
        // share of 191.
        const int line = saturatedInt((saturatedInt(saturation * gain) >> 9) - offs);
        // Ends at 4095, so the matrix result keeps a weight of at least 1 in 4096.
        const int share = std::min(std::max(line, 0), wholeShare - 1);
        const auto blend = [=](double ownValue, double changedValue) {
            // With a share of 191, an own value of 4800 and a changed one of 6000 sum to 24346800,
            // which the shift cuts to 5944.
            return (saturatedInt((wholeShare - share) * changedValue + share * ownValue) >> shareBits) + blackLevel;
        };
        return Rgb{blend(own.red, changed.red), blend(own.green, changed.green), blend(own.blue, changed.blue)};
    });
}

}

const ParameterTable<ColorMatrixAdaptiveGainOffs>& ColorMatrixAdaptiveGainOffs::parameters()
{
    using Self = ColorMatrixAdaptiveGainOffs;
    static const ParameterTable<Self> table =
        ParameterTable<Self>{
            {"setImageDataOffsetValue", &Self::m_blackLevel, "0"},
            {"underscan", &Self::m_underscan},
            {"setGain", &Self::m_gain, "2.0"},
            {"setOffs", &Self::m_offs, "512.0"},
            {"setAlgorithm", &Self::m_algorithm, "0"},
        }
            .with(matrixParameters<Self>(&Self::m_matrix));
    return table;
}

void ColorMatrixAdaptiveGainOffs::prepare(Frame& frame, const ImageShape& input)
{
    ColorMatrixAdaptive::prepare(frame, input);
    // Only the CPU rows read m_algorithm, so other values are let through when the GPU draws.
    if (!frame.node.usesGpu() && m_algorithm != fixedPoint && m_algorithm != floatingPoint)
        throw ErrorValue("invalid algorithm %d", m_algorithm);

    // The saturations at which the line passes 0 and 4095. One step of it is 256 / 4095^2 at a gain of 1.
    constexpr double saturationPerStep = 1.526624237246948e-5;
    // Gain 2 and offs 512 give thresholds of about 0.0039 and 0.0352. A gain of 0 would divide by
    // zero; with 1.0 for both, the matrix acts fully up to a saturation of 1.
    m_lowThreshold = m_gain == 0.0 ? 1.0 : (m_offs * saturationPerStep) / m_gain;
    m_highThreshold = m_gain == 0.0 ? 1.0 : ((m_offs + 4095.0) * saturationPerStep) / m_gain;
}

void ColorMatrixAdaptiveGainOffs::compute(const Image& input, Image& output, Frame& frame) const
{
    logFrame(frame, "ColorMatrixCpuNode processing %dx%dx%d", uncutShape(input));
    ImageOperation::compute(input, output, frame);
}

void ColorMatrixAdaptiveGainOffs::row(ConstRows in, Rows out, int width, int y) const
{
    if (m_algorithm == fixedPoint)
        blendInFixedPoint(in, out, width, m_matrix, m_blackLevel, m_gain, m_offs);
    else
        ColorMatrixAdaptive::row(in, out, width, y);
}

}
