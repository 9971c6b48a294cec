/*
 * Tests a node that draws by shader passes, using a scripted node whose passes and area the tests
 * choose. A test fills in the shared Script, run() hands the input to the chain and renders it,
 * and the node's area() and gpuPasses() read the script while the frame is made. The gains that
 * messages set travel the other way, from the node back into the script. Pictures are mostly
 * checked by comparing checksums with an image built from a formula over the input's samples, so
 * the shaders keep to arithmetic that gives exact codes.
 */
#include "Portabel/GpuNodes/GpuNode.h"

#include "support/ArithmeticNodes.h"
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

namespace Kova::test
{
namespace
{

/// What the test has the node draw.
struct Script
{
    GpuPasses passes;
    // Without a value the node takes the whole input. It stays set from one run() to the next,
    // which replaces only the passes.
    std::optional<Tobrik::AOI> area;
    int ownGain = 0;
    int twinsGain = 0;
};

struct ScriptedTwin : Adder
{
    // The script is taken but not used, so that this type and Scripted can be built from the same
    // argument.
    explicit ScriptedTwin(Script* /*script*/) {}
};

struct Scripted : ScriptedTwin
{
    explicit Scripted(Script* given) : ScriptedTwin(given), script(given) {}

    static const ParameterTable<Scripted>& parameters()
    {
        // The accessor returns a reference into the script, so the value of a message lands where
        // the test can read it.
        static const ParameterTable<Scripted> table{{"ownGain", [](Scripted& s) -> int& { return s.script->ownGain; }}};
        return table;
    }
    Tobrik::AOI area(const ImageShape& input) const override { return script->area.value_or(input.whole()); }
    GpuPasses gpuPasses(Frame& /*frame*/, const ImageShape& /*input*/) const
    {
        // gain is inherited and set by message. It is copied out here, so twinsGain is current
        // only once a frame has asked for the passes.
        script->twinsGain = gain;
        return script->passes;
    }

    Script* script;
};

GpuPass painting(const std::string& color)
{
    return GpuPass("void main() { ivec2 at = position(); gl_FragColor = " + color + "; }");
}

class GpuNodeTest : public testing::Test
{
protected:
    std::string run(GpuPasses passes)
    {
        script.passes = std::move(passes);
        graph.setFrame(input);
        return graph.run();
    }
    void expectPicture(int planes, int rows, int cols, const std::function<int(int, int, int)>& formula)
    {
        EXPECT_EQ(crcsOf(graph.picture()), crcsOf(makeImage(planes, rows, cols, formula)));
    }
    int inputAt(int plane, int y, int x) const { return input.plane(plane).rowAddress(y)[x]; }
    int resultId() const { return std::get<ostra::Texture>(graph.output().value).storageId(); }

    Image input = noiseImage(4, 9, 47);
    Script script;
    TestGpu host;
    // Declared last because it is given pointers to host and script: both exist before it and
    // outlive it.
    ChainRunner graph{{"Scripted"}, &host.gpu, {twinNodeType<ScriptedTwin, Scripted>("Scripted", {}, {}, &script)}};
};

}

TEST_F(GpuNodeTest, ChainsItsPassesFromTheAreaOn)
{
    script.area = Tobrik::AOI{2, 5, 3, 40};
    // Output pixel (0, 0) of plane 0 shows the chain: the second pass reads (19, 4) of the 20 x 5
    // result of the first, which read (38, 4) of the area. With the area's start at column 3 and
    // row 2 that is input pixel (41, 6), of plane 3 because of the swizzle.
    const GpuPasses passes{painting("fetch(at * steps).abgr").uniform("steps", {2, 1}).size(20, 5),
                           painting("fetch(inputSize - 1 - at / 2)").size(40, 10).planes(3)};
    ASSERT_EQ(run(passes), "");
    expectPicture(3, 10, 40,
                  [&](int plane, int y, int x) { return inputAt(3 - plane, 6 - y / 2, 3 + 2 * (19 - x / 2)); });
    {
        // Counts from here on, so the first run's setup stays out of it. Drawing equal passes
        // again must add nothing.
        const GpuExpenses expenses;
        ASSERT_EQ(run(passes), "");
        EXPECT_EQ(expenses.counts(), (std::vector{0, 0, 0}));
    }

    // The area still holds, and a pass without a size takes the area's: 5 rows of 40 pixels.
    ASSERT_EQ(run({painting("pixel()")}), "");
    expectPicture(4, 5, 40, [&](int plane, int y, int x) { return inputAt(plane, y + 2, x + 3); });
}

TEST_F(GpuNodeTest, HandsItsInputOnWithoutAPassAndNeverDrawsIntoIt)
{
    ASSERT_EQ(run({}), "");
    // With no pass the result is the uploaded input texture itself, so its id serves as the mark
    // for the comparisons below.
    const int uploaded = resultId();
    EXPECT_EQ(crcsOf(graph.picture()), crcsOf(input));
    ASSERT_EQ(run({painting("pixel()")}), "");
    EXPECT_NE(resultId(), uploaded);
    graph.set(0, {"disable", true});
    // The pass would paint black, but a disabled node must hand on the input texture.
    ASSERT_EQ(run({painting("vec4(0.0)")}), "");
    EXPECT_EQ(resultId(), uploaded);
}

TEST_F(GpuNodeTest, MakesItsResultAnewForAnotherFormat)
{
    ASSERT_EQ(run({painting("pixel()")}), "");
    // The matrix is written by rows: its first row gives 2 * 1 + 0.5 * 2 = 3. Read by columns it
    // would give 2 and 4.5 for the first two values instead of 3 and 4. Values outside 0 to 1 also
    // show that the 16 bit result of the first run was not kept.
    ASSERT_EQ(run({painting("vec4(twice(vec3(1.0, 2.0, -4.0)), alpha)")
                       .matrix("twice", {{{2, 0.5, 0}, {0, 2, 0}, {0, 0, 2}}})
                       .uniform("alpha", 0.25)
                       .halfFloats()}),
              "");
    const Tobrik::img<half> picture = graph.picture<half>();
    const float expected[] = {3.0F, 4.0F, -8.0F, 0.25F};
    for (int plane = 0; plane < 4; ++plane)
        EXPECT_EQ(float(picture.plane(plane).rowAddress(8)[46]), expected[plane]);
}

TEST_F(GpuNodeTest, UploadsSideTexturesWhenTheyChange)
{
    // Along each axis the cube rises by codes of its own, so that both interpolations are exact.
    const auto cubeOf = [](int size) {
        std::vector<double> vertices;
        for (int i = 0; i < size * size * size; ++i)
            vertices.push_back((i / size / size * 4000 + i / size % size * 400 + i % size * 40) / (size - 1));
        return vertices;
    };
    std::vector<float> places(65536, 0.5F);
    const auto draw = [&](const std::vector<double>& cube, int size, bool isTetrahedral, float step) {
        return run(
            {painting("vec4(steps(at.x % 3, at.y % 2) / 65535.0, corrections(vec3(0.25, place(1.0), 1.0)), 0, 1)")
                 .table("steps", 3, {0, 1, 2, step, step + 1, step + 2})
                 .halfCurve("place", places.data())
                 .cube("corrections", cube.data(), size, isTetrahedral)});
    };
    // The correction is 4000 * 0.25 + 400 * place + 40 * 1, so 1240 for a place of 0.5 and 1340
    // for 0.75.
    const auto expectValues = [&](int step, int correction) {
        expectPicture(4, 9, 47, [=](int plane, int y, int x) {
            return std::array{x % 3 + y % 2 * step, correction, 0, 65535}[static_cast<std::size_t>(plane)];
        });
    };
    ASSERT_EQ(draw(cubeOf(3), 3, true, 10), "");
    expectValues(10, 1240);
    {
        const GpuExpenses expenses;
        // place(1.0) reads the last entry. The curve and the table change, the cube does not,
        // hence two uploads.
        places.back() = 0.75F;
        ASSERT_EQ(draw(cubeOf(3), 3, true, 20), "");
        EXPECT_EQ(expenses.counts(), (std::vector{0, 0, 2}));
        expectValues(20, 1340);
    }
    ASSERT_EQ(draw(cubeOf(5), 5, false, 20), "");
    expectValues(20, 1340);
    // The second round shows that a refused cube is refused again, not taken as already uploaded.
    for (int frame = 0; frame < 2; ++frame)
        EXPECT_NE(draw({0.0}, 1, false, 20).find("insufficent number of vertices (1)"), std::string::npos);
}

TEST_F(GpuNodeTest, FailsOnEveryFrameThatItCannotDraw)
{
    const std::string start = "Processing failed in node ElementID(Scripted:0).\n  - ";
    const std::pair<GpuPass, std::string> cases[] = {
        {painting("nonsense"), "Internal shader error.\n  - Error applying shader."},
        {GpuPass("no main").quotesTextInErrors().errorContext("Painting"),
         "Painting\n  - Internal shader error.\nno main\n"},
        {painting("pixel()").size(0, 3), "The result is empty (0 x 3)."},
        {painting("pixel()").size(1 << 20, 3), "Error creating texture"},
        {painting("pixel()").planes(2), "Error choosing internal pixel format."},
    };
    for (const auto& [pass, cause] : cases) {
        // A good frame comes first each time, which also proves that the node recovers from the
        // failure before.
        ASSERT_EQ(run({painting("pixel()")}), "");
        EXPECT_EQ(crcsOf(graph.picture()), crcsOf(input));
        // Only the beginning is compared, since more text may follow the cause. The next line
        // renders again without setting anything, and must fail in the same way.
        EXPECT_EQ(run({pass}).substr(0, start.size() + cause.size()), start + cause);
        EXPECT_EQ(graph.run().substr(0, start.size() + cause.size()), start + cause);
    }
}

TEST_F(GpuNodeTest, TakesItsOwnMessagesAndThoseOfItsTwin)
{
    graph.set(0, {"ownGain", 5});
    graph.set(0, {"gain", 7});
    ASSERT_EQ(run({}), "");
    EXPECT_EQ(std::pair(script.ownGain, script.twinsGain), std::pair(5, 7));
}

}
