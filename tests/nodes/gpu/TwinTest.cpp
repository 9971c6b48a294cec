/*
 * Runs each row of the table through two chains, one with a GPU and one without, and holds the
 * texture against the second chain's picture or one that the row supplies. Messages and frames
 * reach the chains through send and compareFrame, which passes the pictures on to expectLike. The
 * checksums that come back tell whether a repeated or changed frame drew the same pixels. A last
 * test keeps the table in step with the node types that have a GPU half.
 */
#include "nodes/gpu/TwinRow.h"
#include "support/ChainRunner.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

#include <cmath>

namespace Kova::test
{
namespace
{

TwinRows allRows()
{
    TwinRows all;
    for (const TwinRows& rows : {bayerRows(), debayerRows(), colorRows(), curveRows(), lookRows(), scaleRows()})
        all.insert(all.end(), rows.begin(), rows.end());
    return all;
}

template <class Sample>
void expectLike(const Tobrik::img<Sample>& drawn, const Tobrik::img<Sample>& twin, const TwinRow& row)
{
    constexpr bool isHalf = std::is_same_v<Sample, half>;
    ASSERT_EQ(std::pair(drawn.cols(), drawn.rows()), std::pair(twin.cols(), twin.rows()));
    ASSERT_EQ(drawn.planeCount(), row.texturePlanes.value_or(twin.planeCount() == 3 ? 4 : twin.planeCount()));
    // The margins must leave a pixel to compare; otherwise the loops below would run over nothing
    // and the row would pass.
    ASSERT_GT(std::min(drawn.cols(), drawn.rows()), 2 * row.margin);

    double largest = 0.0;
    std::string where;
    for (int plane = 0; plane < drawn.planeCount(); ++plane) {
        const bool isOpaque = plane == 3 && (row.isOpaque || twin.planeCount() < 4);
        // A texture may have more planes than the twin: with four against one, planes 1 and 2 are
        // also compared with plane 0.
        const Tobrik::matrix<Sample>& twinPlane = twin.plane(std::min(plane, twin.planeCount() - 1));
        for (int y = row.margin; y < drawn.rows() - row.margin; ++y)
            for (int x = row.margin; x < drawn.cols() - row.margin; ++x) {
                const double value = static_cast<float>(drawn.plane(plane).rowAddress(y)[x]);
                const double wanted = !isOpaque ? static_cast<float>(twinPlane.rowAddress(y)[x]) : isHalf ? 1 : 65535;
                const double difference = std::abs(value - wanted) / (isHalf ? std::max(1.0, std::abs(wanted)) : 1.0);
                // Comparisons with NaN are false, so it needs its own test. Once NaN is in
                // largest, no finite difference replaces it, and EXPECT_LE fails.
                if (difference > largest || std::isnan(difference)) {
                    largest = difference;
                    where = formatString("plane %d, column %d, row %d: %g in place of %g", plane, x, y, value, wanted);
                }
            }
    }
    EXPECT_LE(largest, row.tolerance) << where;
}

class Twin : public testing::TestWithParam<TwinRow>
{
protected:
    void send(const TwinRow::Parameters& parameters)
    {
        for (const NodeMessage& parameter : parameters) {
            gpu.set(0, parameter);
            cpu.set(0, parameter);
        }
    }

    /// Answers the checksums of the texture.
    std::vector<std::uint32_t> compareFrame(std::size_t shape, bool isChanged)
    {
        const Image input = row.input.make(row.input.rows[shape], row.input.cols[shape]);
        gpu.setFrame(input, row.metaData);
        cpu.setFrame(input, row.metaData);
        EXPECT_EQ(gpu.run(), "");
        if (!row.expected) {
            EXPECT_EQ(cpu.run(), "");
        }
        if (gpu.last.status.isError() || cpu.last.status.isError())
            return {};
        EXPECT_TRUE(gpu.hasDrawn());
        if (row.compareMetaData)
            row.compareMetaData(gpu.output().metaData, cpu.output().metaData);
        if (!row.expected && cpu.output().dataType == DataType::HalfImage)
            return compare(cpu.picture<half>());
        return compare(row.expected ? row.expected(input, isChanged) : cpu.picture());
    }

    template <class Sample>
    std::vector<std::uint32_t> compare(const Tobrik::img<Sample>& twin)
    {
        const Tobrik::img<Sample> drawn = gpu.picture<Sample>();
        expectLike(drawn, twin, row);
        return crcsOf(drawn);
    }

    const TwinRow& row = GetParam();
    // The GPU chain gets a pointer into host, so host has to be declared before it and outlive it.
    TestGpu host;
    ChainRunner gpu{{row.type}, &host.gpu, {}, row.isStrict};
    ChainRunner cpu{{row.type}, nullptr, {}, row.isStrict};
};

}

TEST_P(Twin, DrawsWhatTheCpuComputes)
{
    send(row.parameters);
    if (row.moreParameters)
        send(row.moreParameters());
    for (const NodeMessage& parameter : row.twinParameters)
        cpu.set(0, parameter);
    const auto first = compareFrame(0, false);
    {
        SCOPED_TRACE("the same frame again");
        // Made after the first frame, so that it counts only what the repeated one costs.
        const GpuExpenses expenses;
        EXPECT_EQ(compareFrame(0, false), first);
        EXPECT_EQ(expenses.counts(), (std::vector{0, 0, 0}));
    }
    {
        SCOPED_TRACE("after the change");
        send({row.change});
        // Without this, a change that both halves ignore would pass as agreement.
        EXPECT_EQ(compareFrame(0, true) != first, row.changesPixels);
    }
    SCOPED_TRACE("with another shape");
    compareFrame(1, true);
}

INSTANTIATE_TEST_SUITE_P(GpuHalf, Twin, testing::ValuesIn(allRows()), [](const auto& test) {
    std::string name = testing::PrintToString(test.param);
    // GoogleTest takes only letters, digits and underscores and wants unique names, so two rows of
    // one type must differ in more than punctuation.
    std::replace_if(
        name.begin(), name.end(), [](unsigned char letter) { return !std::isalnum(letter); }, '_');
    return name;
});

TEST(GpuHalf, EachHasARow)
{
    GraphRunner graph;
    const TwinRows rows = allRows();
    for (const std::string& type : graph.engine.pluginManager().getNodeTypes()) {
        // The equality works both ways: a GPU half without a row fails, and so does a row for a
        // type without a GPU half.
        const bool hasRow = std::any_of(rows.begin(), rows.end(), [&](const TwinRow& row) { return row.type == type; });
        EXPECT_EQ(hasRow, graph.engine.pluginManager().findType(type)->hasGpuImplementation()) << type;
    }
}

}
