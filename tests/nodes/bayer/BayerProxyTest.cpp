/*
 * Checks the shrinking of a mosaic that keeps its 2 by 2 color cells, by picking samples or by
 * averaging them, and the refusal of unfit settings and images. Samples that encode their own
 * position make the expected numbers traceable.
 */
#include "nodes/bayer/BayerProxy.h"

#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

std::vector<int> samplesOf(const Image& image)
{
    std::vector<int> samples;
    for (int y = 0; y < image.rows(); ++y)
        samples.insert(samples.end(), image.plane(0).rowAddress(y), image.plane(0).rowAddress(y) + image.cols());
    return samples;
}

TEST(BayerProxyTest, shrinksMosaic)
{
    // Row and column can be read off a sample.
    const Image mosaic = test::makeImage(2, 10, 13, [](int, int y, int x) { return 100 * y + x; });
    struct Case
    {
        const char* method;
        int factor;
        int cols;
        std::vector<int> samples;
    };
    for (const Case& c : {
             // With factor 3, output cells start 6 sites apart. NN copies columns 0, 1 and 6, 7;
             // reduce averages sites of one color, so columns 0, 2, 4 give 2. The third output row
             // would need rows 6 to 11 of 10, so it repeats the first.
             Case{"NN", 3, 4, {0, 1, 6, 7, 100, 101, 106, 107, 0, 1, 6, 7}},
             Case{"reduce", 3, 4, {202, 203, 208, 209, 302, 303, 308, 309, 202, 203, 208, 209}},
             Case{"NN", 4, 3, {0, 1, 0, 100, 101, 100}},
             Case{"reduce", 4, 3, {303, 304, 303, 403, 404, 403}},
         })
    {
        test::OperationRunner<BayerProxy> runner;
        runner.send("Method", std::string(c.method));
        runner.send("Factor", c.factor);
        const Image& result = runner.run(mosaic);
        EXPECT_EQ(result.planeCount(), 1);
        EXPECT_EQ(result.cols(), c.cols);
        EXPECT_EQ(samplesOf(result), c.samples) << c.method << " " << c.factor;
    }
}

TEST(BayerProxyTest, refusesWhatItCannotDo)
{
    test::OperationRunner<BayerProxy> runner;
    for (const int factor : {0, -2, 182})
        EXPECT_EQ(runner.send("Factor", factor).returnType, MsgReturnType::MsgInvalid) << factor;
    EXPECT_EQ(runner.send("Method", std::string("nn")).returnType, MsgReturnType::MsgInvalid);
    const Image& output = runner.run(test::noiseImage(1, 4, 4));
    // Copied now, because output is read again after two failed runs and must still hold these
    // samples.
    const std::vector<int> before = samplesOf(output);
    EXPECT_THROW(runner.run(test::noiseImage(1, 3, 8)), ErrorValue);

    EXPECT_EQ(runner.send("Method", std::string("filter")).returnType, MsgReturnType::MsgHandled);
    EXPECT_THROW(runner.run(test::noiseImage(1, 8, 8)), ErrorValue);
    EXPECT_EQ(samplesOf(output), before);
}

}
}
