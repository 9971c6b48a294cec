/*
 * Compares the cross talk correction of a mosaic with a stored checksum, with values worked out by
 * hand and with a slow, plain version of the formula. plainlyCorrected is that version: it
 * computes one site at a time and takes no shortcuts, so it serves as the expectation for various
 * sizes, thread counts and offsets. Tables come from a temporary file or from the built-in preset,
 * and XtcIndexTable gives both tests the same grid.
 */
#include "nodes/bayer/BayerXtc.h"

#include "XtcTables.h"
#include "nodes/curves/QLut.h"
#include "support/OperationRunner.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <cmath>

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

TEST(BayerXtcTest, reproducesReferenceFrame)
{
    const Image codes = test::makeImage(1, 1620, 2880, [](int, int y, int x) { return test::referenceCode(y, x); });
    test::OperationRunner<QLut> expansion(1, QLut(QLutDirection::Expand));
    const Image& mosaic = expansion.run(codes);
    // Fixes the input first, so that a change in the reference codes or in QLut does not look like
    // a fault of the correction.
    ASSERT_EQ(test::crcOf(mosaic.plane(0)), 0x87393da8u);
    for (const int threads : {1, 7}) {
        test::OperationRunner<BayerXtc> runner(threads);
        EXPECT_EQ(test::crcsOf(runner.run(mosaic)), std::vector<std::uint32_t>{0xfb54806d}) << threads;
    }
}

TEST(BayerXtcTest, interpolatesBetweenVertices)
{
    const TemporaryDirectory directory;
    test::OperationRunner<BayerXtc> runner;
    runner.send("setPreset", std::string("free"));
    // Each row holds three indices, then a value for each of the two tables. The value 5 sits at
    // the far end of the first axis and 70000 at the far end of the third, which shows which
    // neighbours feed which axis and forces clamping.
    runner.send("setXTCLut", directory.write("lut", "XTCLUT\nN 2\nVERTICES 0 99\n"
                                                    "0 0 0 0 0\n99 0 0 5 5\n0 0 99 70000 70000\n99 0 99 0 0\n"
                                                    "0 99 0 0 0\n99 99 0 0 0\n0 99 99 0 0\n99 99 99 0 0"));
    runner.send("setImageDataOffsetValue", 1000);

    // On this grid 1000 lies at the first vertex, 1009 half way and 1099 at the last one.
    struct Case
    {
        int site; ///< on the diagonal; the first kind of site is even
        int horizontal;
        int centre;
        int vertical;
        int trilinear;
        int tetrahedral;
    };
    // Horizontal 1009 at site 2 is half way to the vertex with 5, giving 2.5: trilinear subtracts
    // 3, tetrahedral 2. With the centre also at 1009, trilinear weighs the 5 by a quarter and
    // subtracts 1, while tetrahedral gives it no weight at all.
    for (const Case& c : {
             Case{2, 1000, 1000, 1000, 1000, 1000},
             Case{2, 1099, 1000, 1000, 995, 995},
             Case{2, 1009, 1000, 1000, 997, 998},
             Case{2, 1099, 1009, 1000, 1006, 1007},
             Case{2, 1009, 1009, 1000, 1008, 1009},
             Case{2, 1000, 1000, 1099, 0, 0},
             Case{3, 1000, 1000, 1099, 1005, 1005},
             Case{3, 1000, 1000, 1009, 1003, 1002},
             Case{3, 1099, 1000, 1000, 65535, 65535},
         })
    {
        // The row of the site holds the horizontal value and the other rows the vertical one, so
        // left and right neighbours differ from those above and below.
        const Image mosaic = test::makeImage(1, 6, 6, [&c](int, int y, int x) {
            return x == c.site && y == c.site ? c.centre : y == c.site ? c.horizontal : c.vertical;
        });
        for (const bool isTetrahedral : {false, true}) {
            runner.send("setLutInterpolation", std::string(isTetrahedral ? "tetrahedral" : "trilinear"));
            EXPECT_EQ(runner.run(mosaic).plane(0).rowAddress(c.site)[c.site],
                      isTetrahedral ? c.tetrahedral : c.trilinear)
                << c.site << ": " << c.horizontal << " " << c.centre << " " << c.vertical;
        }
    }

    // Another file counts from the next frame on, and so does its grid, on which 1009 is the last vertex.
    runner.send("setXTCLut", directory.write("other", "XTCLUT\nN 2\nVERTICES 0 9\n"
                                                      "0 0 0 0 0\n9 0 0 0 0\n0 0 9 0 0\n9 0 9 0 0\n"
                                                      "0 9 0 0 0\n9 9 0 0 0\n0 9 9 0 0\n9 9 9 40 40"));
    // All three axes reach the last vertex, where the first table has 40, and 1009 - 40 is 969.
    EXPECT_EQ(runner.run(test::makeImage(1, 6, 6, [](int, int, int) { return 1009; })).plane(0).rowAddress(2)[2], 969);
}

// Sites whose row and column differ in parity, and a border of two sites, keep their sample. The
// others average their neighbours in pairs, rounding halves up, and blend the eight corners of the
// surrounding cell. Odd rows use the second table and swap the roles of the horizontal and
// vertical mean.
int plainlyCorrected(const Tobrik::matrix<std::uint16_t>& mosaic, int y, int x, const BayerXtcLuts& luts,
                     const XtcIndexTable& index)
{
    const auto sample = [&](int dy, int dx) { return int{mosaic.rowAddress(y + dy)[x + dx]}; };
    if (y % 2 != x % 2 || std::min(y, x) < 2 || y > mosaic.rows() - 3 || x > mosaic.cols() - 3)
        return sample(0, 0);
    const int horizontal = (sample(0, -1) + sample(0, 1) + 1) / 2;
    const int vertical = (sample(-1, 0) + sample(1, 0) + 1) / 2;
    const int axes[3] = {y % 2 ? vertical : horizontal, sample(0, 0), y % 2 ? horizontal : vertical};
    const XtcLut3D& lut = y % 2 ? luts.second : luts.first;
    double sum = 0.0;
    for (int corner = 0; corner < 8; ++corner) {
        double weight = 1.0;
        int vertex[3];
        for (int axis = 0; axis < 3; ++axis) {
            const auto value = static_cast<std::size_t>(axes[axis]);
            // Bit number axis of corner chooses the lower or upper vertex. The upper one is read
            // even with weight 0, so a sample at the last vertex must be given as fraction 1 of
            // the last cell.
            const int isUpper = corner >> axis & 1;
            weight *= isUpper ? index.fraction[value] : 1.0 - index.fraction[value];
            vertex[axis] = index.cell[value] + isUpper;
        }
        sum += weight * lut.vertices()[lut.at(vertex[0], vertex[1], vertex[2])];
    }
    const int correction = static_cast<int>(std::lround(sum));
    // Even rows subtract the correction, odd rows add it.
    return std::clamp(sample(0, 0) + (y % 2 ? correction : -correction), 0, 65535);
}

TEST(BayerXtcTest, correctsAsPlainFormula)
{
    const TemporaryDirectory directory;
    const BayerXtcLuts luts = BayerXtcLuts::parse(test::fullXtcTable());
    // The runner below is not sent an offset, so the comparison also relies on the node starting
    // with 256.
    const XtcIndexTable index(luts, 256);
    for (const int threads : {1, 7})
        for (const auto& [rows, cols] : {std::pair(23, 1045), {40, 64}, {4, 9}, {9, 4}}) {
            test::OperationRunner<BayerXtc> runner(threads);
            runner.send("setPreset", std::string("free"));
            runner.send("setXTCLut", directory.write("lut", test::fullXtcTable()));
            const Image mosaic =
                test::makeImage(1, rows, cols, [noise = test::noiseImage(1, rows, cols)](int, int y, int x) {
                    return noise.plane(0).rowAddress(y)[x] / 5;
                });
            const Image expected = test::makeImage(
                1, rows, cols, [&](int, int y, int x) { return plainlyCorrected(mosaic.plane(0), y, x, luts, index); });
            EXPECT_EQ(test::crcsOf(runner.run(mosaic)), test::crcsOf(expected))
                << rows << "x" << cols << ", " << threads;
        }
}

TEST(BayerXtcTest, skipsOnlySitesThatNeedNoCorrection)
{
    const BayerXtcLuts luts = BayerXtcLuts::loadByPreset("OrvelDefault", "");
    test::OperationRunner<BayerXtc> runner(7);
    // The last two leave cells without any sample.
    for (const int offset : {256, 0, -3000, 60000}) {
        const XtcIndexTable index(luts, offset);
        // Collects the samples on both sides of every cell boundary, where choosing the wrong cell
        // would show.
        std::vector<int> cellEnds{0, 65535};
        for (int sample = 1; sample < 65536; ++sample)
            if (index.cell[std::size_t(sample)] != index.cell[std::size_t(sample - 1)])
                cellEnds.insert(cellEnds.end(), {sample - 1, sample});
        const Image mosaic =
            test::makeImage(1, 60, 1701, [&, noise = test::noiseImage(1, 60, 1701)](int, int y, int x) {
                const std::size_t random = noise.plane(0).rowAddress(y)[x];
                // The upper half draws from the boundary samples. The lower half loses one more
                // bit of noise every 200 columns, down to values of at most 255 at the right edge,
                // which lie below an offset of 256.
                return y < 30 ? cellEnds[random % cellEnds.size()] : int(random >> (x / 200));
            });
        const Image expected = test::makeImage(
            1, 60, 1701, [&](int, int y, int x) { return plainlyCorrected(mosaic.plane(0), y, x, luts, index); });
        runner.send("setImageDataOffsetValue", offset);
        EXPECT_EQ(test::crcsOf(runner.run(mosaic)), test::crcsOf(expected)) << offset;
    }
}

}
}
