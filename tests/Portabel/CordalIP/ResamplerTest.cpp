/*
 * Checks the interpolation kernels by their values and the resamplers that use them. The generic
 * resampler is compared with expectedSample(), which computes each element directly from the
 * kernel, on a source of reproducible noise. The halving by two is checked on ramps, edges and a
 * single bright element, whose results can be worked out by hand. Unsupported methods and scales
 * are expected as returned errors.
 */
#include "Portabel/CordalIP/Resampler.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace Tobrik
{
namespace
{

using Plane = matrix<std::uint16_t>;

/// value(x, y) for every element.
template <class Value>
Plane plane(int rows, int cols, Value value)
{
    Plane result(rows, cols);
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < cols; ++x)
            result.rowAddress(y)[x] = static_cast<std::uint16_t>(value(x, y));
    return result;
}

/// Noise without a generator's state.
int noise(int x, int y)
{
    // The unsigned constants make the products wrap in a defined way; 16 bits from the middle of
    // the mix become the sample.
    return static_cast<int>((x * 2654435761u ^ y * 40503u * 65537u) >> 7 & 0xFFFF);
}

/// Straight from the definition, without tables.
int expectedSample(const Plane& source, const InterpolationFunction& f, int r, int c, double scale)
{
    const double x = c / scale, y = r / scale;
    // The nearest source element is the centre of the four taps, with halves rounded away from
    // zero: 1 / 0.4 = 2.5 gives 3 and t = -0.5.
    const int sx = static_cast<int>(std::lround(x)), sy = static_cast<int>(std::lround(y));
    const auto s = [&](int row, int col) { return static_cast<double>(source.rowAddress(row)[col]); };
    double h = s(sy, sx);
    // The taps reach one element back and two ahead. Where rows or the left column do not allow
    // that, the centre itself is the result.
    if (sx <= 0 || sy <= 0 || sy >= source.rows() - 2)
        return static_cast<int>(h);
    // Near the right edge just the horizontal part falls back to the centre element; the vertical
    // part is still filtered.
    if (const double t = x - sx; sx < source.cols() - 2)
        h = s(sy, sx - 1) * f(t - 1) + s(sy, sx) * f(t) + s(sy, sx + 1) * f(t + 1) + s(sy, sx + 2) * f(t + 2);
    const double t = y - sy;
    const double v = s(sy - 1, sx) * f(t - 1) + s(sy, sx) * f(t) + s(sy + 1, sx) * f(t + 1) + s(sy + 2, sx) * f(t + 2);
    // The mean of both directions gets 0.25 added before it is cut to an integer. Clamping comes
    // before the cast, because converting a double outside of the int range is undefined.
    return static_cast<int>(std::clamp((v + h + 0.5) * 0.5, 0.0, 65535.0));
}

}

TEST(InterpolationFunction, HasItsValues)
{
    // The weights at whole distances add up to 1 for the bell, 0.125 + 0.75 + 0.125, and for
    // Mitchell, 1/18 + 8/9 + 1/18.
    const struct
    {
        const char* name;
        InterpolationFunction kernel;
        double x, value;
    } cases[] = {
        {"hermite", hermiteFilter, 0.5, 0.5},
        {"hermite", hermiteFilter, 1, 0},
        {"triangle", triangleFilter, 0.25, 0.75},
        {"bell", bellFilter, 0, 0.75},
        {"bell", bellFilter, 1, 0.125},
        {"cosine", cosineFilter, 0.5, 0.5},
        {"quadratic", quadraticFilter, 0.5, 0.5},
        {"quadratic", quadraticFilter, 1.25, -0.0625},
        {"quadratic B-spline", quadraticBSplineFilter, 1, 0.125},
        {"Mitchell", BCSpline{1 / 3.0, 1 / 3.0}, 0, 8 / 9.0},
        {"Mitchell", BCSpline{1 / 3.0, 1 / 3.0}, 1, 1 / 18.0},
        {"halving", BCSpline{0, 0.5}, 0.5, 9 / 16.0},
        {"halving", BCSpline{0, 0.5}, 1.5, -1 / 16.0},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(c.kernel(c.x), c.value, 1e-15) << c.name << " at " << c.x;
        // Exact equality: the kernels have to use the magnitude of the distance.
        EXPECT_EQ(c.kernel(-c.x), c.kernel(c.x)) << c.name;
        EXPECT_EQ(c.kernel(2), 0) << c.name;
    }
}

TEST(GenericResampler, AveragesBothDirections)
{
    const Plane source = plane(37, 53, noise);
    // Pairs each method number with the kernel that it has to select.
    for (const auto& [method, kernel] : {std::pair<int, InterpolationFunction>{2, BCSpline{0.5, 0}},
                                         {3, hermiteFilter},
                                         {7, quadraticFilter},
                                         {9, BCSpline{0.25, 0.25}}})
    {
        GenericResampler resampler(method);
        resampler.scaleX = resampler.scaleY = 0.4;
        // The size is that of the source times 0.4, cut to integers: 14.8 and 21.2.
        Plane small(14, 21);
        ASSERT_FALSE(resampler.resample(small, source).isError());
        for (int y = 0; y < small.rows(); ++y)
            for (int x = 0; x < small.cols(); ++x)
                ASSERT_EQ(small.rowAddress(y)[x], expectedSample(source, kernel, y, x, 0.4))
                    << method << ": " << x << ", " << y;
    }
}

TEST(GenericResampler, StaysInsideOfTheSource)
{
    GenericResampler resampler(4);
    // Column 7 / 0.1 = 70 lies far behind the 4 source columns, so the position has to be limited
    // to the last one, which holds 3.
    resampler.scaleX = 0.1;
    Plane wide(2, 8);
    ASSERT_FALSE(resampler.resample(wide, plane(2, 4, [](int x, int) { return x; })).isError());
    EXPECT_EQ(wide.rowAddress(1)[7], 3);
}

TEST(BicubicReduceBy2, FiltersInsideAndCopiesTheBorder)
{
    const BicubicReduceBy2 resampler;
    Plane half(5, 6);
    ASSERT_FALSE(resampler.resample(half, plane(10, 12, [](int x, int y) { return 100 * x + 1000 * y; })).isError());
    const auto at = [&](int y, int x) { return half.rowAddress(y)[x]; };
    EXPECT_EQ(at(2, 3), 4500 + 650); // between columns 6 and 7, rows 4 and 5
    // The border is not filtered but takes the element at twice the position: column 2 * 3 = 6 of
    // row 0 gives 600, and the last one comes from row 8, column 10.
    EXPECT_EQ(at(0, 3), 600);
    EXPECT_EQ(at(2, 0), 4000);
    EXPECT_EQ(at(4, 5), 8000 + 1000);

    // Over- and undershoot beside an edge.
    ASSERT_FALSE(resampler.resample(half, plane(10, 12, [](int x, int) { return x < 7 ? 0 : 65535; })).isError());
    EXPECT_EQ(at(2, 2), 0);
    // Halfway between columns 6 and 7 the symmetric taps give 65535 / 2 = 32767.5, which is cut to
    // 32767.
    EXPECT_EQ(at(2, 3), 32767);
    EXPECT_EQ(at(2, 4), 65535);
}

TEST(Resampler, RefusesWhatItCannotDo)
{
    Plane small(1, 1);
    const Plane source(4, 4);
    const auto message = [&](int method, double scaleX, double scaleY) {
        GenericResampler resampler(method);
        resampler.scaleX = scaleX;
        resampler.scaleY = scaleY;
        return resampler.resample(small, source).message();
    };
    EXPECT_EQ(message(2, 2, 2), "not yet implemented.");
    EXPECT_EQ(message(2, 0.5, 1.2), "Please do not mix down- and up-sampling for width and height...");
    // A scale of 0 would be a divisor. Just the refusal counts here, not its wording.
    EXPECT_NE(message(2, 0, 0.5), "");
    EXPECT_EQ(message(1, 1, 1), "unsupported method (1) for generic resampler!");
    EXPECT_STREQ(resampleMethodName(9), "bcsplineGR");
    EXPECT_STREQ(resampleMethodName(11), "unknown");
    EXPECT_STREQ(resampleMethodName(-1), "unknown");

    BicubicReduceBy2 halving;
    // scaleY stays at its preset value; one deviating direction is enough for the refusal.
    halving.scaleX = 0.25;
    Kova::Image image{Plane(8, 8)};
    Kova::Image target{Plane(4, 4)};
    EXPECT_EQ(halving.resampleImage(target, image).message(),
              "Failed to resample images.\n  - Resampling color 0 failed\n  - scale must be 0.5");
    // The empty source has no plane for the one of the target.
    EXPECT_EQ(halving.resampleImage(target, {}).message(),
              "Failed to resample images.\n  - src and dst image differ in number of colors.");
}

TEST(BicubicResampler, LendsItsKernelToTheHalving)
{
    matrix<std::uint16_t> source(8, 8);
    matrix<std::uint16_t> target(4, 4);
    source.zero();
    // With the kernel {1, 0} the tap at distance 0.5 weighs 23/48. The output element lies between
    // rows and columns 2 and 3, so it gets 48 * 48 * (23/48)^2 = 23 * 23; the tolerance of 1
    // covers rounding.
    source.rowAddress(2)[2] = 48 * 48;
    BicubicReduceBy2 halving;
    halving.kernel = {1, 0};
    EXPECT_FALSE(halving.resample(target, source).isError());
    EXPECT_NEAR(target.rowAddress(1)[1], 23 * 23, 1);
    // An infinite parameter leaves no finite sum of weights, which has to be noticed before the
    // samples are computed.
    halving.kernel.b = std::numeric_limits<double>::infinity();
    EXPECT_NE(halving.resample(target, source).message().find("filter normalization incorrect"), std::string::npos);

    BicubicResampler plain;
    // Without a scale of its own the resampler takes the call as upsampling; with 0.5 it gets as
    // far as the downsampling, which reports its own refusal.
    EXPECT_EQ(plain.resample(target, source).message(), "upsampling not yet implemented");
    plain.scaleX = 0.5;
    EXPECT_EQ(plain.resample(target, source).message(),
              "Failed to downsample image using bi-cubic interpolation\n  - not yet implemented");
}

}
