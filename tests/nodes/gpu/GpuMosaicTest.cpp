/*
 * Tests the nodes that take mosaics apart or put them together, above all debayering on the GPU.
 * It compares the drawn picture with the linear method on the CPU for shifted patterns, checks the
 * error for methods that cannot be drawn, and makes sure that a node's two halves do not both log.
 * The last test demands that unsuitable input is refused for the same reason with and without a
 * GPU. Parameters sent through the fixture's run() stay in its graph until the test ends.
 */
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"
#include "support/LogCapture.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

using namespace std::string_literals;

class GpuDebayeringTest : public testing::Test
{
protected:
    std::string run(const Image& mosaic, const std::vector<NodeMessage>& parameters)
    {
        for (const NodeMessage& parameter : parameters)
            graph.set(0, parameter);
        graph.setFrame(mosaic);
        return graph.run();
    }

    TestGpu host;
    // Declared after the host, so it is destroyed first, while the GPU it points to still exists.
    ChainRunner graph{{"debayering"}, &host.gpu};
};

}

TEST_F(GpuDebayeringTest, TakesEveryPatternAndSizeAndScalesNothing)
{
    const Image mosaic = noiseImage(1, 22, 46);
    ChainRunner twin({"debayering"}, nullptr);
    twin.set(0, {"DebayerMethod", "Linear"s});
    twin.set(0, {"ImageBitDepth", 16});
    twin.setFrame(mosaic);
    ASSERT_EQ(twin.run(), "");
    const Image expected = twin.picture();

    // What the mosaic becomes without its first row or column. The declared bit depth stays 12.
    const std::tuple<std::string, int, int> cases[] = {{"rggb", 1, 0}, {" BGGR ", 0, 1}, {"gbrg", 1, 1}};
    for (const auto& [pattern, left, top] : cases) {
        // Dropping a row or column changes the pattern but not the scene. The full mosaic starts
        // with G R over B G; without its first column it starts with R G over G B, which is
        // "rggb". The bindings are captured by new names because C++17 lets no lambda capture them
        // directly.
        const Image shifted = makeImage(1, 22 - top, 46 - left, [&, left = left, top = top](int, int y, int x) {
            return mosaic.plane(0).rowAddress(y + top)[x + left];
        });
        ASSERT_EQ(run(shifted, {{"setGPURenderMode", "OpenGL"s}, {"pattern", pattern}}), "");
        const Image drawn = graph.picture();
        ASSERT_EQ(std::pair(drawn.cols(), drawn.rows()), std::pair(shifted.cols(), shifted.rows()));
        // The outermost pixels are left out: the shifted mosaic has lost neighbours there that the
        // twin could still use.
        for (int plane = 0; plane < 3; ++plane)
            for (int y = 1; y < drawn.rows() - 1; ++y)
                for (int x = 1; x < drawn.cols() - 1; ++x)
                    ASSERT_NEAR(drawn.plane(plane).rowAddress(y)[x],
                                expected.plane(plane).rowAddress(y + top)[x + left], 1)
                        << pattern;
    }
    // One row of three pixels has no complete pattern cell. Only success is asked for here, not a
    // certain picture.
    EXPECT_EQ(run(noiseImage(1, 1, 3), {{"ImageBitDepth", 7}}), "");

    const std::string error = run(mosaic, {{"pattern", "rgbg"s}});
    EXPECT_NE(error.find("cannot process message: Invalid pattern 'RGBG'."), std::string::npos) << error;
    EXPECT_NE(error.find("(but green pixels are not diagonal)."), std::string::npos) << error;
}

TEST_F(GpuDebayeringTest, SaysWhyItCannotDraw)
{
    const auto cuda = [](const char* name) {
        return formatString("Error rendering CudaDeBayer%s.\n  - CUDA support disabled.", name);
    };
    const std::string notWithOpenGl = "selected debayer method is not implemented with OpenGL";
    const std::string cpuOnly = "selected debayer method is implemented for CPU only";
    const std::string notYet = "DebayerNearestRelCuda not yet implemented";
    // The cause hangs on method and mode together: "Zarn1" gets as far as CUDA in one mode and is
    // turned down in the other, while "Bilinear" ends at CUDA even with "OpenGL". "opengl" in
    // small letters has to count as the same mode.
    const std::array<std::string, 3> cases[] = {
        {"Zarn1", "CUDA", cuda("Zarn1")},         {"Zarn1", "opengl", notWithOpenGl},
        {"Zarn1-SM", "CUDA", notWithOpenGl},      {"Zarn1-SM", "OpenGL", notWithOpenGl},
        {"NearestRel", "OpenGL", notYet},         {"Bilinear", "OpenGL", cuda("Bilinear")},
        {"PQX-KOVA-mix-1B", "CUDA", cuda("Pqx")}, {"Linear-SM", "CUDA", cuda("Linear")},
        {"Linear", "OpenGL", notWithOpenGl},      {"QEN-3", "CUDA", cuda("Qen3-SW")},
        {"QEN-HW", "CUDA", cuda("Qen3-HW")},      {"QEN-HW-SREF", "CUDA", cpuOnly},
        {"VerySimple", "OpenGL", cpuOnly},
    };
    // Each case sets both parameters anew, so nothing of the case before remains in the shared
    // graph.
    for (const auto& [method, mode, cause] : cases)
        EXPECT_EQ(run(noiseImage(1, 8, 8), {{"DebayerMethod", method}, {"setGPURenderMode", mode}}),
                  "Processing failed in node ElementID(debayering:0).\n  - " + cause)
            << method << " with " << mode;
}

TEST_F(GpuDebayeringTest, LeavesLoadingAndLoggingToTheTwin)
{
    const LogCapture log;
    // A table that cannot be loaded is logged but does not fail the frame.
    ASSERT_EQ(run(noiseImage(1, 8, 8), {{"setGPURenderMode", "OpenGL"s}, {"LUTFile", "nowhere"s}, {"threshold", 77}}),
              "");
    const std::string text = log.text();
    for (const char* line : {"LoadLUT failed.", "Reconstruction Threshold 77"}) {
        EXPECT_TRUE(log.contains(line)) << line;
        // The first and the last place are the same only if the line occurs once. A line that is
        // absent would pass too, hence the check before.
        EXPECT_EQ(text.find(line), text.rfind(line)) << line;
    }
}

TEST(GpuMosaic, RefusesWhatTheTwinRefuses)
{
    const std::tuple<std::string, int, NodeMessage> cases[] = {
        {"BayerSplit", 1, {"Pattern", "rgbg"s}}, {"BayerCombine", 1, {"Pattern", "rggb"s}},
        {"Bayering", 1, {"Pattern", "rggb"s}},   {"Bayering", 3, {"Pattern", "rgb"s}},
        {"BayerXTC", 1, {"setPreset", "free"s}}, {"PrepDebayer", 1, {"overscan", 9}},
        {"PrepDebayer", 3, {"overscan", 0}},
    };
    TestGpu host;
    for (const auto& [type, planes, parameter] : cases) {
        std::vector<std::string> causes;
        // The null pointer gives a graph without a GPU, whose refusal is the measure for the
        // first.
        for (ostra::Gpu* gpu : {&host.gpu, static_cast<ostra::Gpu*>(nullptr)}) {
            ChainRunner graph({type}, gpu);
            graph.set(0, parameter);
            graph.setFrame(noiseImage(planes, 9, 47));
            const std::string error = graph.run();
            // Has to end the test: a run that succeeds gives no line break, and substr() would
            // throw for the position npos.
            ASSERT_NE(error.find('\n'), std::string::npos) << type;
            // The first line names the node that failed; only the causes after it are compared.
            causes.push_back(error.substr(error.find('\n')));
        }
        EXPECT_EQ(causes[0], causes[1]);
    }
}

}
