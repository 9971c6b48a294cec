/*
 * Shrinks a mosaic by whole 2x2 cells so that the colour pattern survives. `prepare` turns away
 * outputs smaller than one cell, and the edge handling in `compute` relies on that. `compute` maps
 * an output position to a source cell and there either copies the sample or averages sites of its
 * colour.
 */
#include "nodes/bayer/BayerProxy.h"

#include <utility>

namespace Kova
{
namespace
{

/// The greatest factor for which a sum of samples fits 31 bits.
constexpr int maxFactor = 181;

/// Averages factor x factor sites of one colour; `site` is the first of them.
std::uint16_t averageAt(const Tobrik::matrix<std::uint16_t>& mosaic, int y, int x, int factor)
{
    // 181 * 181 * 65535 = 2146992135 still fits an int; a factor of 182 would not. Steps of 2 stay
    // on one colour, and the division drops the remainder.
    int sum = 0;
    for (int i = 0; i < factor; ++i) {
        const std::uint16_t* row = mosaic.rowAddress(y + 2 * i) + x;
        for (int j = 0; j < factor; ++j)
            sum += row[2 * j];
    }
    return static_cast<std::uint16_t>(sum / (factor * factor));
}

}

const ParameterTable<BayerProxy>& BayerProxy::parameters()
{
    static const ParameterTable<BayerProxy> table{
        {"Method", "Method", &BayerProxy::m_method,
         Choices{{{"NN", 0}, {"reduce", 1}, {"filter", 2, false}}, "invalid method '%s'"}, "NN"},
        Parameter<BayerProxy>("Factor", &BayerProxy::setFactor, "2").type(ValueType::Int),
    };
    return table;
}

bool BayerProxy::setFactor(const boost::any& value)
{
    const int factor = boost::any_cast<int>(value);
    if (factor < 1 || factor > maxFactor)
        throw ErrorValue("invalid factor %d (must be 1 to %d)", factor, maxFactor);
    return std::exchange(m_factor, factor) != factor;
}

void BayerProxy::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (m_method == Method::Filter)
        throw ErrorValue("method filter not yet implemented");
    const ImageShape output = outputShape(input);
    if (input.planes > 0 && (output.rows < 2 || output.cols < 2))
        throw ErrorValue("an image of size %dx%d is too small for factor %d", input.cols, input.rows, m_factor);
}

void BayerProxy::compute(const Image& input, Image& output, Frame& /*frame*/) const
{
    if (input.isEmpty())
        return;
    const Tobrik::matrix<std::uint16_t>& mosaic = input.plane(0);
    // Scales the start of the cell and keeps the place within it: with factor 3, position 5
    // becomes 4 * 3 + 1 = 13, and averaging takes 13, 15 and 17.
    const auto sourceOf = [this](int position) { return (position & ~1) * m_factor + (position & 1); };
    for (int y = 0; y < output.rows(); ++y) {
        // An incomplete cell at the end repeats the one before.
        const int cellRow = y == output.rows() - 1 && y % 2 == 0 ? y - 2 : y;
        std::uint16_t* out = output.plane(0).rowAddress(y);
        for (int x = 0; x < (output.cols() & ~1); ++x)
            out[x] = m_method == Method::Reduce ? averageAt(mosaic, sourceOf(cellRow), sourceOf(x), m_factor)
                                                : mosaic.rowAddress(sourceOf(cellRow))[sourceOf(x)];
        // Averaging an incomplete cell could read past the mosaic, so the last column copies its
        // colour from two to the left. After `prepare` an odd width is at least 3.
        if (output.cols() % 2 != 0)
            out[output.cols() - 1] = out[output.cols() - 3];
    }
}

}
