/*
 * Checks layout, sharing and bounds of the two-dimensional buffers, and the free functions that
 * copy, scale and shrink them. counting() makes a source whose elements tell their own position,
 * and elements() reads a matrix back without the gaps between its rows, so that plain lists can be
 * compared. Failures arrive in two ways: map() and the constructors throw, which asResult() turns
 * into a value, while resize() and downsampleNN() return the error. After a refused map() or
 * resize() the matrix is expected to be empty.
 */
#include "Portabel/CordalIP/CordalMatrix.h"

#include <gtest/gtest.h>

#include <limits>
#include <numeric>

namespace Tobrik
{
namespace
{

using Kova::asResult;
using Kova::ErrorValue;
using Matrix = matrix<std::uint16_t>;
const Kova::Memory::StandardMemAllocator heap;

/// Elements count from 0 by rows.
Matrix counting(int rows, int cols)
{
    Matrix result(rows, cols);
    // Each row is addressed anew because the stride may be wider than cols elements. The start
    // value wraps at 65536, so larger matrices repeat their numbers.
    for (int y = 0; y < rows; ++y)
        std::iota(result.rowAddress(y), result.rowAddress(y) + cols, static_cast<std::uint16_t>(y * cols));
    return result;
}

std::vector<int> elements(const Matrix& source)
{
    std::vector<int> result;
    for (int y = 0; y < source.rows(); ++y)
        result.insert(result.end(), source.rowAddress(y), source.rowAddress(y) + source.cols());
    return result;
}

}

TEST(Alignment, RefusesUnusableOnes)
{
    // Both leading fields are 0 here, and the message names the second one: it is checked before
    // the first.
    EXPECT_EQ(asResult([] {
                  Alignment{0, 0, 0, 8, 1}.checked();
              }).message(),
              "invalid alignment ((0,0,0,8,1)): scanlinestart shall _not_ be < 1!");
    EXPECT_EQ(asResult([] {
                  Alignment{0, 16, 0, 8, 1}.checked();
              }).message(),
              "invalid alignment ((0,16,0,8,1)): imagestart shall _not_ be < 1!");
}

TEST(Matrix, LaysOutItsRows)
{
    const Matrix frame(1080, 1920);
    EXPECT_EQ(frame.stride(), 3840);
    // 4181823 is 1089 * 3840 + 63, thus nine strides more than the picture has rows. The 63 spare
    // bytes are enough to move the first row to a multiple of 64.
    EXPECT_EQ(frame.blockSize(), 4181823u);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(frame.rowAddress(0)) % 64, 0u);
    EXPECT_EQ(Matrix(1, 14).stride(), 48);
    EXPECT_EQ(matrix<double>(3, 3).stride(), 32);
    EXPECT_EQ(Matrix(2, 8, {1, 16, 3, 1, 0}).stride(), 32);
    EXPECT_TRUE(Matrix(0, 5).isEmpty());
}

TEST(Matrix, RefusesImpossibleSizes)
{
    constexpr int most = std::numeric_limits<int>::max();
    Matrix m;
    // A second field of 3 leads to bps=5, which is no multiple of the two bytes of an element, so
    // rows could not be stepped through as elements.
    EXPECT_NE(m.resize(1, 2, {64, 3, 0, 8, 1}, heap).message().find("(bps=5, sizeof(T)=2"), std::string::npos);
    // The elements alone would take 2 * (2^31 - 1)^2 bytes, close to 2^63. The product has to be
    // formed in 64 bits for the request to fail instead of wrapping to a small block.
    EXPECT_EQ(m.resize(most, most, {}, heap).message(),
              "Failed to initialize matrix of size 2147483647x2147483647 (alignment=(64,16,0,8,1),"
              "allocator=KovaMem::StandardMemAllocator)\n  - allocating matrix of size 2147483647x2147483647 failed");
    EXPECT_TRUE(m.isEmpty());
}

TEST(Matrix, KeepsItsMemoryWhileTheSizeStays)
{
    Matrix m(4, 4);
    const auto* first = m.rowAddress(0);
    // Another alignment alone does not lead to new memory: with an unchanged 4x4 size the first
    // row stays where it was.
    m.resize(4, 4, {128, 32, 0, 1, 0}, heap);
    EXPECT_EQ(m.rowAddress(0), first);
    m.resize(0, 4, {}, heap);
    EXPECT_TRUE(m.isEmpty());
}

TEST(Matrix, ViewsShareElements)
{
    Matrix source = counting(10, 10);
    // An AOI is first row, number of rows, first column, number of columns. This one starts at row
    // 2, column 4 and has 3 rows of 5 elements.
    Matrix view(source, {2, 3, 4, 5});
    EXPECT_EQ(view.rowAddress(0), source.rowAddress(2) + 4);
    EXPECT_EQ(view.stride(), source.stride());
    // The view is source and target at once, so its old origin has to be read before it is
    // overwritten. Row 2 + 1 and column 4 + 1 give element 35 as the new first one.
    view.map(view, {1, 2, 1, 2});
    EXPECT_EQ(elements(view), (std::vector<int>{35, 36, 45, 46}));
    view.fill(7);
    EXPECT_EQ(source.rowAddress(4)[6], 7);
    // Column 7 is the first one right of the view, so fill() must step by the stride but write
    // just the view's two columns.
    EXPECT_EQ(source.rowAddress(4)[7], 47);

    // The view shares ownership of the memory, so its elements outlive the matrix they came from.
    source.release();
    EXPECT_EQ(view.rowAddress(1)[1], 7);
    // In turn: no rows, two columns from column 1 on in a view of two, a negative start, and a
    // start whose sum with the count overflows int.
    for (const AOI& aoi :
         {AOI{0, 0, 0, 1}, AOI{0, 1, 1, 2}, AOI{-1, 1, 0, 1}, AOI{std::numeric_limits<int>::max(), 1, 0, 1}})
        EXPECT_THROW(Matrix(view, aoi), ErrorValue) << aoi.toString();
    EXPECT_EQ(asResult([&] {
                  view.map(view, {0, 3, 0, 1});
              }).message(),
              "map: AOI [0:3][0:1] is empty or outside of matrix of size 2x2");
    EXPECT_TRUE(view.isEmpty());
}

TEST(Matrix, LiesOverACallersBuffer)
{
    std::uint16_t buffer[] = {1, 2, 0, 3, 4, 0};
    Matrix m;
    // The third value is a gap in bytes after each row. Two elements and the gap make 6 bytes, and
    // two rows fill the 12 bytes exactly; with three columns it is 2 * (6 + 2) = 16.
    m.map(2, 2, {buffer, sizeof buffer, 2});
    EXPECT_EQ(elements(m), (std::vector<int>{1, 2, 3, 4}));
    EXPECT_EQ(asResult([&] {
                  m.map(2, 3, {buffer, sizeof buffer, 2});
              }).message(),
              "Tobrik::matrix<T>::map : failed, since buffer is to small (imgsize=16,bufsize=12)");
    EXPECT_TRUE(m.isEmpty());
    // Added to the 4 bytes of a row, this gap wraps to 2 in unsigned arithmetic, and the too small
    // result would pass a plain comparison with the buffer size.
    EXPECT_THROW(m.map(2, 2, {buffer, sizeof buffer, std::size_t(-2)}), ErrorValue);

    m.map(2, 2, {nullptr, sizeof buffer});
    // An area of a null buffer must keep the null pointer, not turn it into a small offset that
    // looks like an address.
    m.map(m, {1, 1, 1, 1});
    EXPECT_EQ(m.rowAddress(0), nullptr);
}

TEST(Matrix, CopiesBetweenLayouts)
{
    const Matrix source = counting(3, 5);
    Matrix gapless(3, 5, {1, 2, 0, 1, 0});
    Matrix again(3, 5, {1, 2, 0, 1, 0});
    // The first copy goes between two alignments, the second between equal ones.
    matcopy(gapless, source);
    matcopy(again, gapless);
    EXPECT_EQ(elements(again), elements(source));
    EXPECT_EQ(asResult([&] { matcopy(again, Matrix(5, 3)); }).message(),
              "matcopy: matrices differ in size: [3][5] != [5][3]");

    matrix<double> numbers(1, 3);
    numbers.rowAddress(0)[0] = 1.0 + 1.0 / 2048; // halfway between two halves
    numbers.rowAddress(0)[1] = 1e6;
    numbers.rowAddress(0)[2] = -0.5;
    matrix<half> halves(1, 3);
    matcopy(halves, numbers);
    // Halves between 1 and 2 are 1/1024 apart, so the tie goes to the even neighbour 1.0. The next
    // value, 1e6, lies beyond the largest finite half, 65504.
    EXPECT_EQ(halves.rowAddress(0)[0], half(1.0F));
    EXPECT_TRUE(halves.rowAddress(0)[1].isInfinity());
    EXPECT_EQ(halves.rowAddress(0)[2], half(-0.5F));
}

TEST(Matrix, CopiesBehindABorder)
{
    Matrix destination(6, 5);
    destination.fill(9);
    // The source's first element lands on row 4, column 4. Of its 3x3 elements just two rows of
    // one column fit into 6x5; the rest is cut off and the border keeps its 9.
    copyWithBorder(destination, counting(3, 3));
    std::vector<int> expected(30, 9);
    expected[4 * 5 + 4] = 0;
    expected[5 * 5 + 4] = 3;
    EXPECT_EQ(elements(destination), expected);

    // Four rows are all border, so nothing is left to copy. The call has to cope with that without
    // writing behind the last row.
    Matrix narrow(4, 20);
    copyWithBorder(narrow, counting(3, 3));
}

TEST(Matrix, ScalesModulo16Bits)
{
    Matrix m(1, 2);
    m.rowAddress(0)[0] = 2;
    m.rowAddress(0)[1] = 65535;
    // 2 * 65535 = 131070 leaves 65534, and 65535 * 65535 leaves 1. The second product does not fit
    // into a signed 32-bit int, to which 16-bit operands would be promoted.
    scale(m, 65535);
    EXPECT_EQ(elements(m), (std::vector<int>{65534, 1}));
}

TEST(Matrix, ShrinksToTheNearestNeighbours)
{
    Matrix small(2, 3);
    EXPECT_FALSE(downsampleNN(small, counting(4, 5)).isError());
    // First and last elements map onto each other: the column step is (5 - 1) / (3 - 1) = 2 and
    // the row step (4 - 1) / (2 - 1) = 3, which gives rows 0 and 3.
    EXPECT_EQ(elements(small), (std::vector<int>{0, 2, 4, 15, 17, 19}));
    // With a single output element the divisor of that step would be 0.
    Matrix one(1, 1);
    EXPECT_FALSE(downsampleNN(one, counting(4, 5)).isError());
    EXPECT_EQ(downsampleNN(small, one).message(),
              "Failed: <DataErr>  can't downsample since output image size [2][3] is larger than input image size "
              "[1][1]");

    // As a float, the last index of so long a line is that of the element behind it.
    constexpr int length = (1 << 24) + 4;
    // The last index 16777219 becomes 16777220 as a float. The extra element behind the line is 0,
    // so such a read shows up as 0 instead of 7 and stays within the vector.
    std::vector<std::uint16_t> samples(length + 1);
    samples[length - 1] = 7;
    for (const auto& [rows, cols] : {std::pair{1, length}, {length, 1}}) {
        Matrix line;
        line.map(rows, cols, {samples.data(), length * sizeof samples[0]});
        Matrix ends(std::min(rows, 2), std::min(cols, 2));
        EXPECT_FALSE(downsampleNN(ends, line).isError());
        EXPECT_EQ(elements(ends), (std::vector<int>{0, 7}));
    }
}

}
