/*
 * Runs Crop on an image of 192 x 108 pixels with rectangles inside, across and beyond its edges,
 * and checks the size and position of the result.
 */
#include "nodes/scale/Crop.h"
#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <limits>

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

TEST(Crop, ClipsTheRectangle)
{
    struct Case
    {
        int x, y, width, height;
        Tobrik::AOI expected;
    };
    constexpr int huge = std::numeric_limits<int>::max();
    // An expected area lists first row, rows, first column, columns. Unless width and height are
    // both positive, the whole image passes. From x = -10, a width of 100 leaves columns 0 to 89,
    // and adding an offset to the greatest int must not overflow.
    const Case cases[] = {
        {0, 0, 0, 0, {0, 108, 0, 192}},
        {50, 50, 10, -1, {0, 108, 0, 192}},
        {10, 5, 20, 10, {5, 10, 10, 20}},
        {-10, 0, 100, 50, {0, 50, 0, 90}},
        {190, 100, 100, 100, {100, 8, 190, 2}},
        {1, 1, huge, huge, {1, 107, 1, 191}},
        {200, 0, 100, 50, {}},
    };
    const Image input = test::makeImage(3, 108, 192, [](int, int y, int x) { return 256 * y + x; });
    for (const Case& c : cases) {
        test::OperationRunner<Crop> runner;
        runner.send("setCropX", c.x);
        runner.send("setCropY", c.y);
        runner.send("setCropDX", c.width);
        runner.send("setCropDY", c.height);
        const Image& output = runner.run(input);
        ASSERT_EQ(output.rows(), c.expected.dy);
        ASSERT_EQ(output.cols(), c.expected.dx);
        if (!output.isEmpty()) {
            // Equal addresses prove that the output refers to the input's pixels and is no copy.
            EXPECT_EQ(output.plane(2).rowAddress(0), input.plane(2).rowAddress(c.expected.y) + c.expected.x);
        }
        EXPECT_EQ(runner.run({}).planeCount(), 0);
    }
}

}
}
