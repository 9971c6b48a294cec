/*
 * Lists the cases for the scaling nodes on the GPU. Most rows compare a node with its twin before
 * and after one message changes it. The resize rows bring their own expectation instead: Sampler
 * computes the pixels in double precision, and the formulas in resizeRows() say which place each
 * output pixel reads. scaleRows() joins all groups into the list that this code offers to the
 * outside.
 */
#include "nodes/gpu/TwinRow.h"
#include "nodes/scale/ScaleTestSupport.h"
#include "support/TemporaryDirectory.h"

#include <cmath>

namespace Kova::test
{
namespace
{

using namespace std::string_literals;
using Parameters = TwinRow::Parameters;

Parameters tabled(const std::string& preset, const std::string& anamorph = "none")
{
    return {{"downscale", preset}, {"anamorph", anamorph}, {"useTabulatedFilter", true}, {"filterSize", "9"s}};
}

Parameters designed(const std::string& preset, const std::string& anamorph = "none")
{
    return {{"downscale", preset}, {"anamorph", anamorph}};
}

Parameters operator+(Parameters first, const Parameters& second)
{
    // first is a copy, so a set such as window can be appended to many others. The order is kept:
    // the messages of second come last.
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

/// Gentle slopes with steps and a little noise: the limiter pulls by all degrees.
TwinInput edges()
{
    const auto make = [](int rows, int cols) {
        const Image grain = noiseImage(3, rows, cols);
        return makeImage(3, rows, cols, [&](int plane, int y, int x) {
            // Patches of 13 x 11 pixels alternate between 900 and a higher level. The step is 300
            // << 3 * plane, so 300, 2400 and 19200 in the three planes, and the noise adds at most
            // 255.
            return 900 + (x / 13 + y / 11) % 2 * (300 << 3 * plane) + grain.plane(plane).rowAddress(y)[x] / 256;
        });
    };
    return TwinInput{make}.sizes(95, 63, 57, 71);
}

TwinRows downScaleRows()
{
    const auto row = [](const char* name, Parameters parameters, NodeMessage change) {
        return TwinRow("DownScale", std::move(parameters), noise(), 5, std::move(change)).named(name);
    };
    // The cuts are odd and the offsets unequal, one of them negative, so a swap of axes or a wrong
    // sign would show.
    const Parameters window{{"horizontalCut", 5}, {"verticalCut", 3}, {"horizontalOffset", 4}, {"verticalOffset", -2}};
    return {
        row("Designed", {}, {"filterSize", "15"s}),
        row("Enlarging", designed("0_63"), {"downscale", "0_91"s}),
        row("TabledWithCuts", tabled("1_33") + window, {"horizontalOffset", 1}),
        row("CameraKernels", {{"method", 1}}, {"method", 0}).twinGets({{"setComputingMethod", "reference"s}}),
        row("OneDirection", window + Parameters{{"direction", "Horizontal"s}}, {"direction", "Vertical"s}),
        row("Off", designed("off", "compress"), {"anamorph", "hawk"s}).changesNoPixel(),
        row("WorkflowWithoutCrop", {{"workflow", "2K"s}}, {"aspect", "2_39"s}),
        row("CompressInOnePass", tabled("1_28", "compress") + window, {"anamorph", "none"s}),
        row("CompressAfterwards", designed("1_50", "compress") + window, {"filterSize", "9"s}),
        row("HawkInOnePassOrNone", designed("1_44", "hawk"), {"downscale", "1_60"s}),
        row("HawkAfterwards", designed("1_00", "hawk") + window, {"anamorph", "none"s}),
        TwinRow("DownScale", {{"sharpnessLimit", 100}}, noise().sizes(95, 63, 57, 71), 32, {"sharpness", 200})
            .inside(8)
            .named("Limiter"),
        TwinRow("DownScale", tabled("1_25") + Parameters{{"sharpness", 200}}, edges(), 32, {"sharpnessLimit", 201})
            .inside(8)
            .named("LimiterAtEdges"),
    };
}

TwinRow filterFileRow(const char* name, int coordoffs)
{
    // The file is written when the set-up runs, not when the list is built, so coordoffs is
    // captured by value. Both rows share the one static directory and the one file name: each
    // set-up replaces the file of the other, and the directory stays until the program ends.
    return TwinRow("DownScaleFilterFile", {}, noise(), 3, {"disable", true}).named(name).setUp([coordoffs] {
        static const TemporaryDirectory directory;
        return Parameters{{"setFilterFile", directory.write("filter.xml", filterFile(5, 2, coordoffs, "1"))}};
    });
}

/// The colours of a picture at any place; beyond the edge the outermost pixels go on.
struct Sampler
{
    double at(int x, int y) const
    {
        return plane.rowAddress(std::clamp(y, 0, plane.rows() - 1))[std::clamp(x, 0, plane.cols() - 1)];
    }
    double bilinear(double x, double y) const
    {
        // floor and not a cast, which would round towards zero: -1.5 must give pixel -2 and a
        // fraction of 0.5.
        const int i = static_cast<int>(std::floor(x));
        const int j = static_cast<int>(std::floor(y));
        const auto row = [&](int k) { return at(i, k) + (x - i) * (at(i + 1, k) - at(i, k)); };
        return row(j) + (y - j) * (row(j + 1) - row(j));
    }
    double bicubic(double x, double y) const
    {
        const auto cubic = [](double place, const auto& c) {
            const int b = static_cast<int>(std::floor(place));
            const double t = place - b, c0 = c(b - 1), c1 = c(b), c2 = c(b + 1), c3 = c(b + 2);
            // The cubic through four neighbouring samples. At t = 0 it gives c1 and at t = 1 it
            // gives c2; halfway the weights are -1/16, 9/16, 9/16 and -1/16, so results can go
            // beyond the range of the samples.
            return (((c3 - c0) / 6 + (c1 - c2) / 2) * t + (c0 + c2) / 2 - c1) * t * t +
                   (c2 - c0 / 3 - c1 / 2 - c3 / 6) * t + c1;
        };
        // Interpolates along x in four rows, then along y through those four results.
        return cubic(y, [&](int j) { return cubic(x, [&](int i) { return at(i, j); }); });
    }

    // A reference only: the image must outlive the sampler.
    const Tobrik::matrix<std::uint16_t>& plane;
};

Image sampled(const Image& input, int cols, int rows, const std::function<double(Sampler, int x, int y)>& value)
{
    return makeImage(3, rows, cols, [&](int plane, int y, int x) {
        // Adding 0.5 before the cast rounds to the nearest code, and the clamp catches the
        // overshoot of the cubic.
        return static_cast<int>(std::clamp(value({input.plane(plane)}, x, y) + 0.5, 0.0, 65535.0));
    });
}

TwinRows resizeRows()
{
    const auto bilinear = [](const Image& input, bool isChanged) {
        const int left = isChanged ? -2 : 3;
        return sampled(input, 61, 13, [&](Sampler in, int x, int y) {
            // The first and last output pixels fall on the first and last pixels of the region
            // used. An offset without a cut counts on both sides: of 63 columns, 3 uses columns 3
            // to 59, and -2 reaches from -2 to 64, where the edge is repeated. With setYCut 5 and
            // an offset of 1, one row goes at the top and four at the bottom.
            return in.bilinear(left + x * (input.cols() - 2 * left - 1) / 60.0, 1 + y * (input.rows() - 6) / 12.0);
        });
    };
    const auto bicubicOrNearest = [](const Image& input, bool isChanged) {
        // An offset of 2 takes four columns off before scaling: 95 x 63 gives 91 * 5 / 7 = 65
        // columns, and 45 / 1.3 cut down to 34 rows.
        const int cols = (input.cols() - 4) * 5 / 7;
        const int rows = static_cast<int>(input.rows() * 5 / 7 / 1.3);
        return sampled(input, cols, rows, [&](Sampler in, int x, int y) {
            // The change to method 42 is expected to pick the nearest pixel. Integer division
            // finds the one under the centre of the output pixel: of 91 columns, output column 64
            // of 65 reads 129 * 91 / 130 = 90.
            if (isChanged)
                return in.at((2 * x + 1) * (input.cols() - 4) / (2 * cols), (2 * y + 1) * input.rows() / (2 * rows));
            // The offset affects only the size of the result here; the places spread over the full
            // width of the input.
            return in.bicubic((x + 0.5) * input.cols() / cols - 0.5, (y + 0.5) * input.rows() / rows - 0.5);
        });
    };
    return {
        TwinRow("resample",
                {{"width", 61}, {"height", 13}, {"setInputOffsetX", 3}, {"setInputOffsetY", 1}, {"setYCut", 5}},
                noise(), 1, {"setInputOffsetX", -2})
            .expects(bilinear),
        TwinRow("ResampleByScale",
                {{"scaleFractionNumerator", 5},
                 {"scaleFractionDenominator", 7},
                 {"scaleAnamorph", true},
                 {"anamorphFactor", 1.3},
                 {"setInputOffsetX", 2},
                 {"method", 2}},
                noise(), 1, {"method", 42})
            .expects(bicubicOrNearest),
    };
}

}

TwinRows scaleRows()
{
    TwinRows rows{
        TwinRow("DownScale32", {{"setFilterCoeff4", 389}}, noise(), 3, {"setFilterScale", 500}),
        TwinRow("DownScale32Preset", {{"setPreset", "Zarn2Sharp2"s}}, noise(1), 3, {"setPreset", "Zarn2Standard"s}),
        filterFileRow("BySteps", 0),
        filterFileRow("ByDivision", -7),
        TwinRow("Crop", {{"setCropX", 5}, {"setCropY", 3}, {"setCropDX", 31}, {"setCropDY", 11}}, noise(), 0,
                {"setCropY", -4}),
    };
    // The braced list keeps both temporary lists alive for the whole loop.
    for (const TwinRows& more : {downScaleRows(), resizeRows()})
        rows.insert(rows.end(), more.begin(), more.end());
    return rows;
}

}
