/*
 * Resizes on the GPU in a single pass. gpuPasses settles the output size, and windows works out on
 * the CPU, for each output column and row, where its input pixels start and how they are weighted.
 * The shader reads both tables and sums a square of taps x taps input pixels, so the choice of
 * method lies in the tables and the number of taps, and hardly in the shader.
 */
#include "nodes/scale/ResizeGpu.h"

#include <cmath>

namespace Kova
{
namespace
{

/// No texture is larger, and each pixel of a side takes memory before the texture is asked for.
constexpr int longestSide = 65535;

// Entry 0 of a table row is the first input pixel and entry 1 + i the weight of tap i, in the
// order in which windows writes them. The constant taps is put in front of this text by gpuPasses.
constexpr const char* resizeText = R"(
void main()
{
    ivec2 at = position();
    ivec2 first = ivec2(columns(0, at.x), rows(0, at.y));
    vec3 sum = vec3(0.0);
    for (int j = 0; j < taps; ++j) {
        vec3 row = vec3(0.0);
        for (int i = 0; i < taps; ++i)
            row += fetch(first + ivec2(i, j)).rgb * columns(1 + i, at.x);
        sum += row * rows(1 + j, at.y);
    }
    // The bilinear method gives steps of 16 bits also in a texture of floats.
    gl_FragColor = vec4(taps == 2 ? trunc(sum * 65535.0 + 0.5) / 65535.0 : sum, 1.0);
})";

}

const ParameterTable<ResizeGpu>& ResizeGpu::parameters()
{
    static const ParameterTable<ResizeGpu> table = ParameterTable<ResizeGpu>({}).with(sharedParameters<ResizeGpu>());
    return table;
}

GpuPasses ResizeGpu::gpuPasses(Frame& frame, const ImageShape& input) const
{
    const ImageShape remainder = lessCuts(input);
    const ImageShape output = m_hasFixedOutputSize ? wantedSize(frame.node, input) : scaledSize(remainder);
    // Has to come before the tables are built, as their length grows with the output.
    requireSize(output, longestSide);
    return {GpuPass(formatString("const int taps = %d;", taps()) + resizeText)
                .table("columns", 1 + taps(), windows({input.cols, remainder.cols, m_inputOffsetX, output.cols}))
                .table("rows", 1 + taps(), windows({input.rows, remainder.rows, m_inputOffsetY, output.rows}))
                .size(output.cols, output.rows)};
}

ImageShape ResizeGpu::wantedSize(const ErrorObject& node, const ImageShape& input) const
{
    if (m_outputWidth < 1 && m_outputHeight < 1) {
        node.logError("ScaleGpuNode::process resize to 0 requested. Taking original size");
        return input;
    }
    const auto inProportion = [](double wanted, int given, int other) {
        // toLength cuts off the fraction, so the half makes it round: a height of 541 from 1920 x
        // 1080 gives 961.78 + 0.5, thus 962 columns.
        return toLength(wanted / given * other + 0.5);
    };
    const int cols = m_outputWidth > 0 ? m_outputWidth : inProportion(m_outputHeight, input.rows, input.cols);
    const int rows = m_outputHeight > 0 ? m_outputHeight : inProportion(m_outputWidth, input.cols, input.rows);
    return {input.planes, m_scaleAnamorph ? rows / 2 : rows, cols};
}

std::vector<float> ResizeGpu::windows(const Line& line) const
{
    std::vector<float> table;
    const auto add = [&](double first, std::initializer_list<double> weights) {
        // Further out all taps read the outermost pixel.
        table.push_back(static_cast<float>(std::clamp<double>(first, -taps(), line.input)));
        table.insert(table.end(), weights.begin(), weights.end());
    };
    for (int pixel = 0; pixel < line.output; ++pixel) {
        // Five pixels to three gives places 0, 2 and 4. For a single output pixel the maximum
        // avoids a division by zero, and the place is the offset.
        if (m_method == Bilinear) {
            // The end pixels of both lines lie on each other.
            const double place = line.offset + pixel * (line.remainder - 1.0) / std::max(line.output - 1, 1);
            const double t = place - std::floor(place);
            add(std::floor(place), {1 - t, t});
        } else if (m_method == Bicubic) {
            // The cubic through four pixels of the whole line, whatever is cut.
            const double place = (pixel + 0.5) * line.input / line.output - 0.5;
            const double t = place - std::floor(place);
            // Starts one pixel before the place, so the second tap is the pixel at or before it.
            // At t = 0.5 the weights are -0.0625, 0.5625, 0.5625 and -0.0625, which add up to 1.
            add(std::floor(place) - 1, {-t * (t - 1) * (t - 2) / 6, (t + 1) * (t - 1) * (t - 2) / 2,
                                        -(t + 1) * t * (t - 2) / 2, (t + 1) * t * (t - 1) / 6});
        } else {
            // Takes the pixel in which the output centre falls: four pixels to two gives 1 and 3.
            add(std::floor((pixel + 0.5) * line.remainder / line.output), {1});
        }
    }
    return table;
}

}
