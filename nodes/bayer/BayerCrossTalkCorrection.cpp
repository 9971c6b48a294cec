/*
 * Replaces each sample of a mosaic by a weighted sum of itself and its left, right, upper and
 * lower neighbours. `weights` derives the factors for even rows from the parameters. `compute` and
 * the shader both exchange the upper and the lower factor in odd rows, so the two have to change
 * together.
 */
#include "nodes/bayer/BayerCrossTalkCorrection.h"

#include <utility>

namespace Kova
{
namespace
{

/// Beyond its ends a row repeats its edge sample.
void correctRow(BayerCrossTalkCorrection::Weights weights, const std::uint16_t* above, const std::uint16_t* row,
                const std::uint16_t* below, std::uint16_t* out, int width)
{
    const auto correct = [&](int x, int left, int right) {
        out[x] = toSample(weights.beside * (row[left] + row[right]) + weights.above * above[x] +
                          weights.below * below[x] + weights.centre * row[x] + 0.5);
    };
    const int last = width - 1;
    // With a width of 1 both edge calls write sample 0 and take it as its own neighbour on either
    // side.
    correct(0, 0, std::min(1, last));
    for (int x = 1; x < last; ++x)
        correct(x, x - 1, x + 1);
    correct(last, std::max(last - 1, 0), last);
}

}

const ParameterTable<BayerCrossTalkCorrection>& BayerCrossTalkCorrection::parameters()
{
    using Self = BayerCrossTalkCorrection;
    static const ParameterTable<Self> table{
        {"Central", &Self::m_central, "1.0"},
        {"Horizontal", &Self::m_horizontal, "0.0"},
        {"Vertical", &Self::m_vertical, "0.0"},
        {"VerticalSkew", &Self::m_verticalSkew, "0.0"},
    };
    return table;
}

BayerCrossTalkCorrection::Weights BayerCrossTalkCorrection::weights() const
{
    // Skew shifts weight between the two without changing their sum. Vertical -0.1 and skew 0.04
    // give -0.08 above and -0.12 below; with horizontal -0.05, a central 0 then becomes 1 + 0.1 +
    // 0.2 = 1.3.
    const double above = m_vertical + m_verticalSkew * 0.5;
    const double below = m_vertical - m_verticalSkew * 0.5;
    return {m_horizontal, above, below, m_central == 0.0 ? 1.0 - (2.0 * m_horizontal + above + below) : m_central};
}

void BayerCrossTalkCorrection::compute(const Image& input, Image& output, Frame& /*frame*/) const
{
    const auto inputRow = [&](int y) { return input.plane(0).rowAddress(std::clamp(y, 0, input.rows() - 1)); };
    Weights rowWeights = weights();
    for (int y = 0; y < input.rows(); ++y) {
        correctRow(rowWeights, inputRow(y - 1), inputRow(y), inputRow(y + 1), output.plane(0).rowAddress(y),
                   input.cols());
        // The exchange ties a weight to a pair of rows: 0 and 1 share `below` in both directions,
        // 1 and 2 share `above`. It counts on rows being visited one by one from 0.
        std::swap(rowWeights.above, rowWeights.below);
    }
}

GpuPasses BayerCrossTalkCorrection::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
        vec4 neighbour(int dx, int dy) { return fetch(position() + ivec2(dx, dy)); }
        void main() {
            int down = position().y % 2 == 0 ? 1 : -1;
            gl_FragColor = beside * (neighbour(-1, 0) + neighbour(1, 0)) + above * neighbour(0, -down) +
                           below * neighbour(0, down) + centre * pixel();
        })";
    // Bound by position, so the names must keep the order of the members in `Weights`.
    const auto [beside, above, below, centre] = weights();
    return {GpuPass(text)
                .uniform("beside", beside)
                .uniform("above", above)
                .uniform("below", below)
                .uniform("centre", centre)};
}

}
