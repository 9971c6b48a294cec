/*
 * Gathers the samples of each colour site into a plane of its own, in the order that
 * `splitPositions` gives, which BayerCombine needs to find again to reverse the step.
 */
#include "nodes/bayer/BayerSplit.h"

namespace Kova
{

const ParameterTable<BayerSplit>& BayerSplit::parameters()
{
    static const ParameterTable<BayerSplit> table{patternParameter<BayerSplit>()};
    return table;
}

void BayerSplit::compute(const Image& input, Image& output, Frame& /*frame*/) const
{
    // The size comes from the output, so an odd last row or column is left out: a mosaic of 5x7
    // gives planes of 2x3.
    const int width = output.cols();
    for (int y = 0; y < output.rows(); ++y) {
        int plane = 0;
        for (const BayerPattern::Position& site : splitPositions()) {
            const std::uint16_t* in = input.plane(0).rowAddress(2 * y + site.row) + site.column;
            std::uint16_t* out = output.plane(plane++).rowAddress(y);
            for (int x = 0; x < width; ++x)
                out[x] = in[2 * x];
        }
    }
}

GpuPasses BayerSplit::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
        float site(int number) { return fetch(2 * position() + ivec2(number % 2, number / 2)).r; }
        void main() { gl_FragColor = vec4(site(sites.r), site(sites.g), site(sites.b), site(sites.a)); })";
    return {GpuPass(text).uniform("sites", splitSites()).planes(4)};
}

}
