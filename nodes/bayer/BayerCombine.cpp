/*
 * Interleaves four quarter-size planes into one mosaic, on the CPU by scattering each plane over
 * its sites and on the GPU by picking for each output pixel the channel that belongs there.
 */
#include "nodes/bayer/BayerCombine.h"

namespace Kova
{

const ParameterTable<BayerCombine>& BayerCombine::parameters()
{
    static const ParameterTable<BayerCombine> table{patternParameter<BayerCombine>()};
    return table;
}

void BayerCombine::prepare(Frame& frame, const ImageShape& input)
{
    if (input.planes < 4)
        throw ErrorValue("input image must have 4 color channels (R-G1-B-G2) but has only %d", input.planes);
    PatternOperation::prepare(frame, input);
}

void BayerCombine::compute(const Image& input, Image& output, Frame& /*frame*/) const
{
    const int width = input.cols();
    for (int y = 0; y < input.rows(); ++y) {
        int plane = 0;
        for (const BayerPattern::Position& site : splitPositions()) {
            const std::uint16_t* in = input.plane(plane++).rowAddress(y);
            // Plane and site pair up by the order of `splitPositions`. For the site at row 1,
            // column 0, the input sample at x = 3, y = 1 lands at row 3, column 6.
            std::uint16_t* out = output.plane(0).rowAddress(2 * y + site.row) + site.column;
            for (int x = 0; x < width; ++x)
                out[2 * x] = in[x];
        }
    }
}

GpuPasses BayerCombine::gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
{
    constexpr const char* text = R"(
        void main() {
            ivec2 inCell = position() % 2;
            vec4 isHere = vec4(equal(sites, ivec4(2 * inCell.y + inCell.x)));
            gl_FragColor = vec4(vec3(dot(fetch(position() / 2), isHere)), 1.0);
        })";
    return {GpuPass(text).uniform("sites", splitSites()).planes(1).quotesTextInErrors()};
}

}
