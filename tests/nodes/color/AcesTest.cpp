/*
 * Runs the Aces node on small images and compares its half-float samples with values worked out by
 * hand. Parameters go in as messages and count from the next frame on, so the order of sends and
 * runs within a test matters. Further tests cover the planes after the fourth, refused input and
 * the plugin's declarations.
 */
#include "nodes/color/Aces.h"

#include "support/OperationRunner.h"
#include "support/PluginCheck.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
using namespace test;

TEST(Aces, ScalesTheExposureIntoHalfFloats)
{
    OperationRunner<Aces> runner;
    const Image input = makeImage(5, 1, 3, [](int plane, int, int x) {
        return plane == 3 ? 65535 : x == 0 ? 256 : x == 1 ? 65535 : 0;
    });
    const Tobrik::img<half>& output = runner.run(input);
    // The black level of 256 comes off first, so 0 turns negative. 65279 / 65535 * 18 is about
    // 17.9297, which as a half becomes 17.921875.
    const float expected[3] = {0.0F, 17.921875F, -0.0703125F};
    ASSERT_EQ(output.planeCount(), 5);
    for (int x = 0; x < 3; ++x) {
        for (int plane = 0; plane < 3; ++plane)
            EXPECT_EQ(float(output.plane(plane).rowAddress(0)[x]), expected[x]);
        EXPECT_EQ(float(output.plane(3).rowAddress(0)[x]), 1.0F);
        EXPECT_EQ(float(output.plane(4).rowAddress(0)[x]), 0.0F);
    }

    runner.send("setIso", 800);
    runner.send("set01", 0.3);
    // The coefficient 0.3 is itself rounded to a half, 0.300048828125, before it is used.
    const float scaled = static_cast<float>(65279 / 65535.0 * 36.0 * (1.0 + 0.300048828125));
    EXPECT_EQ(float(runner.run(input).plane(0).rowAddress(0)[1]), float(half(scaled)));

    runner.send("setNominalSpeed", 0);
    EXPECT_THROW(runner.run(input), ErrorValue);
    runner.send("disable", true);
    EXPECT_EQ(static_cast<NodePortOutImg&>(runner.node().getOutPort("out")).getDataType(), DataType::Image16);
    EXPECT_EQ(asResult([&] { runner.node().getOutPort("x"); }).message(), "Out port with ID 'x' not found");
}

TEST(Aces, ZeroesEveryPlaneAfterTheFourth)
{
    OperationRunner<Aces> runner;
    const Image input = noiseImage(10, 1, 1);
    // The second frame goes into the memory of the first.
    Tobrik::img<half>& output = runner.run(input);
    // Ones left over from here would show that a plane was not cleared.
    for (int plane = 4; plane < 10; ++plane)
        output.plane(plane).fill(half(1.0F));
    runner.run(input);
    for (int plane = 4; plane < 10; ++plane)
        EXPECT_EQ(float(output.plane(plane).rowAddress(0)[0]), 0.0F) << plane;
}

TEST(Aces, RefusesFramesWhileDisabledToo)
{
    OperationRunner<Aces> runner;
    runner.send("disable", true);
    const auto failure = [&](int planes) {
        // Feeds the source port by hand and calls process directly; an empty message means that
        // the frame was accepted.
        NodePortOut& source = runner.node().getInPort("in").source();
        static_cast<NodePortOutImg&>(source).image = noiseImage(planes, 2, 2);
        return asResult([&] { runner.node().process(runner.node().getOutPort("out"), {}); }).message();
    };
    EXPECT_EQ(failure(3), "");
    EXPECT_NE(failure(2).find("Minimum 3 color channels required"), std::string::npos);
    runner.send("setNominalSpeed", 0);
    EXPECT_NE(failure(3).find("Division by 0!"), std::string::npos);
}

TEST(Aces, IsAPluginOfItsOwn)
{
    const auto plugin = makeAcesPlugin();
    EXPECT_EQ(refusedDefaults(*plugin), std::vector<std::string>());
    EXPECT_EQ(plugin->find("ACES")->labels, std::vector<std::string>{"ACES"});
}

}
