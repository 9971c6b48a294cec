/*
 * Shrinks planes of 16-bit samples, either by free scales with a kernel picked from a table, or to
 * half the size with one four-sample filter. The scales and the size of the destination must be
 * set before `resampleImage` hands the planes one by one to the virtual `resample`. The generic
 * way first works out source positions and weights per column and per row, then runs over the
 * pixels; the halving way filters along the rows into a narrower plane, then down its columns.
 * Errors thrown on the way are logged and returned by `loggedResult`.
 */
#include "Portabel/CordalIP/Resampler.h"

#include "Portabel/CordalIP/Samples.h"
#include "foundation/BasicLogger.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace Tobrik
{
using Kova::ErrorValue;
using Kova::toSample;

namespace
{

using Plane = matrix<std::uint16_t>;
using Weights = std::array<double, 4>;

constexpr const char* unsupportedMethod = "unsupported method (%d) for generic resampler!";

struct Method
{
    const char* name;
    InterpolationFunction kernel; ///< none where the generic resampler lacks the method
};

// The code is the index into the table, so the order of the entries fixes what a code means, and
// "unknown" has to stay last. Codes outside the table end there too: with twelve entries, -1 and
// 12 both give entry 11.
const Method& methodOf(int code)
{
    static const Method methods[] = {
        {"bilinear", {}},
        {"nn", {}},
        {"bicubic", BCSpline{0.5, 0}},
        {"hermite", hermiteFilter},
        {"triangle", triangleFilter},
        {"bell", bellFilter},
        {"cosine", cosineFilter},
        {"quadratic", quadraticFilter},
        {"quadraticbspline", quadraticBSplineFilter},
        {"bcsplineGR", BCSpline{0.25, 0.25}},
        {"bsplineGR", BCSpline{0.5, 0}},
        {"unknown", {}},
    };
    constexpr int unknown = std::size(methods) - 1;
    return methods[code < 0 || code > unknown ? unknown : code];
}

double weighted(const Weights& weights, double a, double b, double c, double d)
{
    return a * weights[0] + b * weights[1] + c * weights[2] + d * weights[3];
}

/// The four samples around a position of one direction. Near the ends they are the nearest sample alone.
struct Tap
{
    std::array<int, 4> from;
    Weights weights;
    bool isInside;
};

// Needs at least one source sample, or the bounds of std::clamp would be reversed. With 10 source
// samples and a scale of 0.8, result 1 wants place 1.25: it takes sample 1 with t = 0.25 and reads
// samples 0 to 3. A source of fewer than 4 samples gets no filtered position.
std::vector<Tap> tapsFor(int count, int sourceCount, double scale, const InterpolationFunction& kernel)
{
    std::vector<Tap> taps;
    for (int i = 0; i < count; ++i) {
        const double wanted = i / scale;
        const int at = static_cast<int>(std::clamp(std::round(wanted), 0.0, sourceCount - 1.0));
        const double t = wanted - at;
        // The taps are mirrored: the weight of the sample at +k is that at t + k.
        if (at > 0 && at < sourceCount - 2)
            taps.push_back(
                {{at - 1, at, at + 1, at + 2}, {kernel(t - 1), kernel(t), kernel(t + 1), kernel(t + 2)}, true});
        else
            taps.push_back({{at, at, at, at}, {0, 1, 0, 0}, false});
    }
    return taps;
}

// The samples used form a cross, not a 4 x 4 block: four in the nearest column and four in the
// nearest row. In the last columns the horizontal part is the nearest sample itself, while the
// vertical part is still filtered.
void downsample(Plane& destination, const Plane& source, const std::vector<Tap>& columns, const std::vector<Tap>& rows)
{
    for (int y = 0; y < destination.rows(); ++y) {
        const Tap& down = rows[static_cast<std::size_t>(y)];
        const auto row = [&](std::size_t tap) { return source.rowAddress(down.from[tap]); };
        const std::array<const std::uint16_t*, 4> from{row(0), row(1), row(2), row(3)};
        const std::uint16_t* const at = from[1];
        std::uint16_t* to = destination.rowAddress(y);
        for (const Tap& across : columns) {
            const int c = across.from[1];
            const double vertical = weighted(down.weights, from[0][c], at[c], from[2][c], from[3][c]);
            const double horizontal =
                weighted(across.weights, at[across.from[0]], at[c], at[across.from[2]], at[across.from[3]]);
            // Beside the first and last rows, and in the first column, nothing is filtered.
            *to++ = !down.isInside || c == 0 ? at[c] : toSample((vertical + horizontal + 0.5) * 0.5);
        }
    }
}

/// Four rows, or one row at four places, into one.
template <int step>
void combine(const std::array<const std::uint16_t*, 4>& from, const Weights& weights, std::uint16_t* to, int count)
{
    const auto [a, b, c, d] = from;
    for (int x = 0; x < count; ++x)
        to[x] = toSample(weighted(weights, a[x * step], b[x * step], c[x * step], d[x * step]));
}

/// The number of results whose four samples, from 2i - 1 to 2i + 2, all exist, with the first that lacks one.
int countInside(int count, int sourceCount)
{
    // With 10 source samples, results 0 to 3 count: result 3 reads up to sample 8, and result 4
    // would need sample 10. The lower limit of 1 keeps `cols - 1` from going negative.
    return std::max(std::min(count, (sourceCount - 1) / 2), 1);
}

Weights halvingWeights(const BCSpline& kernel)
{
    const Weights w{kernel(-1.5), kernel(-0.5), kernel(0.5), kernel(1.5)};
    const double sum = weighted(w, 1, 1, 1, 1);
    Kova::logDbg("reduceBy2: BC = (%f,%f) -> filter %f %f %f %f  sum %f", kernel.b, kernel.c, w[0], w[1], w[2], w[3],
                 sum);
    // Full white must stay full white: weights with a sum of 1.0001 make 65542 here and are
    // refused.
    const double white = std::trunc(weighted(w, 65535, 65535, 65535, 65535) + 0.5);
    // NaN is unequal too and is refused. The message shows the low 16 bits, 6 for 65542, and the
    // bound keeps NaN and numbers too large for an int64 out of the cast.
    if (white != 65535)
        throw ErrorValue("reduceBy2: filter normalization incorrect or overflow: filter = (%3.8f %3.8f %3.8f %3.8f) "
                         "sum = %3.8f  maxres = %d != %d)",
                         w[0], w[1], w[2], w[3], sum,
                         std::fabs(white) < 1e18 ? static_cast<std::int64_t>(white) & 0xFFFF : 0, 65535);
    return w;
}

/// What the work throws, under a line of context and in the log.
template <class Work>
ErrorValue loggedResult(const Work& work, const char* context)
{
    ErrorValue result = Kova::asResult(work);
    if (result.isError())
        Kova::logErr("%s", result.addContext("%s", context).message());
    return result;
}

void reduceBy2(Plane& destination, const Plane& source, const BCSpline& kernel)
{
    Kova::logDbg("BicubicReduceBy2<T>::reduceBy2()");
    const Weights weights = halvingWeights(kernel);
    const int cols = countInside(destination.cols(), source.cols());
    const int rows = countInside(destination.rows(), source.rows());

    // Nearest samples fill the whole destination first; the passes below overwrite the inside, so
    // the border is what remains of them. The limits matter where the destination exceeds half the
    // source: with 9 source columns, column 5 takes sample 8 instead of 10.
    for (int y = 0; y < destination.rows(); ++y) {
        const std::uint16_t* from = source.rowAddress(std::min(2 * y, source.rows() - 1));
        for (int x = 0; x < destination.cols(); ++x)
            destination.rowAddress(y)[x] = from[std::min(2 * x, source.cols() - 1)];
    }
    // Keeps as many rows as the source, because the vertical pass reads them. Row 0 and column 0
    // are not filled, as that pass starts reading at row 2 * 1 - 1 = 1 and column 1.
    Plane narrow(source.rows(), cols);
    for (int y = 1; y < source.rows(); ++y) {
        const std::uint16_t* from = source.rowAddress(y);
        combine<2>({from + 1, from + 2, from + 3, from + 4}, weights, narrow.rowAddress(y) + 1, cols - 1);
    }
    for (int y = 1; y < rows; ++y) {
        const auto row = [&](int offset) { return narrow.rowAddress(2 * y + offset) + 1; };
        combine<1>({row(-1), row(0), row(1), row(2)}, weights, destination.rowAddress(y) + 1, cols - 1);
    }
}

}

const char* resampleMethodName(int method)
{
    return methodOf(method).name;
}

ErrorValue Resampler::resampleImage(Kova::Image& destination, const Kova::Image& source) const
{
    return loggedResult(
        [&] {
            if (destination.planeCount() != source.planeCount())
                throw ErrorValue("src and dst image differ in number of colors.");
            // `resample` reports by return value, so `throwIfError` is what ends the loop at the
            // first failing plane. Planes before it have been written by then.
            for (int plane = 0; plane < source.planeCount(); ++plane)
                resample(destination.plane(plane), source.plane(plane))
                    .addContext("Resampling color %d failed", plane)
                    .throwIfError();
        },
        "Failed to resample images.");
}

GenericResampler::GenericResampler(int method) : m_method(method)
{
    // A method without a kernel, such as code 0 or 1, doesn't stop the construction; `resample`
    // returns the error later.
    if (!methodOf(method).kernel)
        Kova::logErr(unsupportedMethod, method);
    Kova::logDbg("created %s interpolation filter ...", resampleMethodName(method));
}

ErrorValue GenericResampler::resample(Plane& destination, const Plane& source) const
{
    const InterpolationFunction& kernel = methodOf(m_method).kernel;
    if (!kernel)
        return ErrorValue(unsupportedMethod, m_method);
    if (scaleX > 1 && scaleY > 1)
        return ErrorValue("not yet implemented.");
    // Written as a negation so that NaN ends here too, like 0, negative scales and a mix such as 2
    // and 0.5.
    if (!(scaleX > 0 && scaleX <= 1 && scaleY > 0 && scaleY <= 1))
        return ErrorValue("Please do not mix down- and up-sampling for width and height...");
    if (source.isEmpty())
        return ErrorValue("cannot resample an empty image");
    Kova::logDbg("generic down-sampling from [(%d x %d) --> (%d x %d)] scale = (%3.8f,%3.8f) ", source.rows(),
                 source.cols(), destination.rows(), destination.cols(), scaleX, scaleY);
    return loggedResult(
        [&] {
            downsample(destination, source, tapsFor(destination.cols(), source.cols(), scaleX, kernel),
                       tapsFor(destination.rows(), source.rows(), scaleY, kernel));
        },
        "Failed to downsample image");
}

ErrorValue BicubicResampler::resample(Plane& /*destination*/, const Plane& /*source*/) const
{
    if (scaleX >= 1)
        return ErrorValue("upsampling not yet implemented");
    return loggedResult([] { return ErrorValue("not yet implemented"); },
                        "Failed to downsample image using bi-cubic interpolation");
}

ErrorValue BicubicReduceBy2::resample(Plane& destination, const Plane& source) const
{
    // 0.5 is exact in binary, so the comparison needs no tolerance.
    if (scaleX != 0.5)
        return ErrorValue("scale must be 0.5");
    if (source.isEmpty())
        return ErrorValue("cannot resample an empty image");
    return loggedResult([&] { reduceBy2(destination, source, kernel); },
                        "Failed to reduce image size by 2 using bi-cubic interpolation");
}

}
