#include "nodes/bayer/BayerXtc.h"

#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

/// A 12-bit code of the sensor as the linear sample that it stands for: octave by octave in steps of twice the size.
int linearSample(int code)
{
    const int octave = code < 1024 ? 0 : (code - 512) / 512;
    return octave == 0 ? code : (512 << octave) + ((code % 512) << octave) + ((1 << octave) - 1) / 2;
}

TEST(BayerXtcTest, reproducesReferenceFrame)
{
    const Image mosaic =
        test::makeImage(1, 1620, 2880, [](int, int y, int x) { return linearSample(test::referenceCode(y, x)); });
    ASSERT_EQ(test::crcOf(mosaic.plane(0)), 0x87393da8u);
    for (const int threads : {1, 7}) {
        test::OperationRunner<BayerXtc> runner(threads);
        EXPECT_EQ(test::crcsOf(runner.run(mosaic)), std::vector<std::uint32_t>{0xfb54806d}) << threads;
    }
}

}
}
