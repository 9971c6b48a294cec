/*
 * Resizes the first three planes of an image on the CPU, to a fixed size or by a fraction. prepare
 * must run first: it works out the input area and the size of the picture, which outputShape and
 * compute then read without changing them. compute blackens what the picture won't cover and hands
 * each plane to resizePlane, which copies at equal size and otherwise picks a resampler by the
 * method. The bilinear one is written out here, with integer weights and a table of column
 * positions that all rows share.
 */
#include "nodes/scale/Resize.h"

#include "Portabel/CordalIP/Resampler.h"
#include "nodes/scale/OutputSize.h"

#include <vector>

namespace Kova
{
namespace
{

constexpr int maxLineLength = 16384;
/// Weights in the fixed point of the bilinear method; they add up to this.
constexpr std::uint32_t weightScale = 65535;

/// Where a destination pixel lies between two source pixels.
struct Position
{
    // The pixel at or before the place; fraction is the weight of its successor, at most
    // weightScale.
    int index;
    std::uint32_t fraction;
};

/// The centre of a line of `to` pixels lies on that of `from` pixels, less the offset.
double sourcePosition(int pixel, int from, int to, double scale, double offset)
{
    // Reducing 4 pixels to 2 at scale 0.5 gives 1.5 - 0.5 / 0.5 = 0.5 for pixel 0 and 2.5 for
    // pixel 1, each midway between two source pixels.
    return (from - 1) * 0.5 - offset - ((to - 1) * 0.5 - pixel) / scale;
}

// The cast cuts towards zero, so the place must not be negative; the callers sort those out
// before. Place 2.25 gives index 2 and fraction 16383.
Position positionAt(double place)
{
    const int index = static_cast<int>(place);
    return {index, static_cast<std::uint32_t>((place - index) * weightScale)};
}

/// The product of two weights in the same fixed point.
std::uint32_t weight(std::uint32_t a, std::uint32_t b)
{
    // Even 65535 * 65535 fits in 32 unsigned bits. The shift divides by 65536, so a full weight
    // comes out as 65534.
    return a * b >> 16;
}

}

const ParameterTable<Resize>& Resize::parameters()
{
    static const ParameterTable<Resize> table =
        ParameterTable<Resize>{Parameter<Resize>::undeclared("setFor83DownSampling", &Resize::setFor83DownSampling)}
            .with(sharedParameters<Resize>());
    return table;
}

/// Counts as a change every time.
bool Resize::setFor83DownSampling(const boost::any& value)
{
    // The cast throws if the value holds another type than bool, and the member then keeps its
    // state.
    m_for83DownSampling = boost::any_cast<bool>(value);
    return true;
}

void Resize::prepare(Frame& /*frame*/, const ImageShape& input)
{
    // Also needed for a fixed output size, since it rejects inputs that can't be resized.
    const ImageShape remainder = lessCuts(input);
    if (m_hasFixedOutputSize) {
        // Both sides must be given for a part to be chosen; with just one of them the whole input
        // is used.
        m_hasArea = m_inputWidth > 0 && m_inputHeight > 0;
        m_area = m_hasArea ? Tobrik::AOI{m_inputOffsetY, m_inputHeight, m_inputOffsetX, m_inputWidth} : input.whole();
    } else {
        // With an offset of 10 and no cut, 1920 columns leave 1900, which start at column 10.
        m_area = {m_inputOffsetY, remainder.rows, m_inputOffsetX, remainder.cols};
        m_hasArea = !(m_area == input.whole());
    }
    // wantedSize reads m_area, so the area has to be settled before.
    m_picture = m_hasFixedOutputSize ? wantedSize(input, remainder) : scaledSize(remainder);
    requireSize(m_picture);
    requireOutputSize(input, padded(m_picture.rows), padded(m_picture.cols));
    // At equal size resizePlane copies without looking at the method, so an unknown method matters
    // only when the size changes.
    const bool isCopy = m_picture.cols == m_area.dx && m_picture.rows == m_area.dy;
    if (!isCopy && (m_method < Bilinear || m_method > LastMethod))
        throw ErrorValue(" undefined resizing method. Please send a \"setMethod\" message")
            .addContext(" could not resize");
}

ImageShape Resize::wantedSize(const ImageShape& input, const ImageShape& remainder)
{
    // With neither side given the picture keeps the size of the area. The planes are 0 because
    // outputShape takes their number from the input.
    if (m_outputWidth == 0 && m_outputHeight == 0)
        return {0, m_area.dy, m_area.dx};
    // Without cuts, 1920 x 1080 pixels and a height of 540 give 1920 / (1080 / 540) = 960 columns.
    if (m_outputWidth == 0)
        m_outputWidth = toLength(input.cols / (static_cast<double>(remainder.rows) / m_outputHeight));
    else if (m_outputHeight == 0)
        m_outputHeight = toLength(input.rows / (static_cast<double>(remainder.cols) / m_outputWidth));
    return {0, m_outputHeight, m_outputWidth};
}

std::int64_t Resize::padded(std::int64_t length) const
{
    // Rounds up to a multiple of 8, then adds the border on both sides: 1140 becomes 1144 + 24 =
    // 1168. The 64 bits keep a side near the int limit from overflowing.
    return m_for83DownSampling ? (length + 7) / 8 * 8 + 2 * border : length;
}

ImageShape Resize::outputShape(const ImageShape& input) const
{
    return {input.planes, static_cast<int>(padded(m_picture.rows)), static_cast<int>(padded(m_picture.cols))};
}

void Resize::compute(const Image& input, Image& output, Frame& frame) const
{
    const int margin = m_for83DownSampling ? border : 0;
    // The picture starts right after the border, so the pixels added to reach a multiple of 8 stay
    // black at its right and bottom.
    const Tobrik::AOI pictureArea{margin, m_picture.rows, margin, m_picture.cols};
    logViews(frame.node, input, output);
    // Without a border the picture covers the first three planes fully, so only the planes after
    // them need blackening. Their input content is not carried over.
    for (int plane = m_for83DownSampling ? 0 : 3; plane < output.planeCount(); ++plane)
        output.plane(plane).zero();
    // Each call writes to its own plane only and changes no member, so the three can run at the
    // same time.
    const auto job = [&](int plane) {
        Tobrik::matrix<std::uint16_t> picture(output.plane(plane), pictureArea);
        resizePlane(picture, input.plane(plane));
    };
    if (frame.parallel.numThreads() < 2)
        for (int plane = 0; plane < 3; ++plane)
            job(plane);
    else
        frame.parallel.planes(3, job);
    frame.node.logDebug("putting output image  =   %d   x   %d on outport", output.rows(), output.cols());
}

void Resize::logViews(const ErrorObject& node, const Image& input, const Image& output) const
{
    // Leaves early to spare the texts of the areas when nobody reads them.
    if (!BasicLogger::instance().isEnabled(LogLevel::Debug))
        return;
    const Tobrik::AOI insideBorder{border, output.rows() - 2 * border, border, output.cols() - 2 * border};
    if (m_for83DownSampling)
        node.logDebug("output image mapped for resizing %d x %d (from filterBorder %s and effective size %s)",
                      m_picture.rows, m_picture.cols, insideBorder.toString(), m_picture.whole().toString());
    else
        node.logDebug("output image mapped for resizing %d x %d ", m_picture.rows, m_picture.cols);
    node.logDebug("input image %d x %d (mapped on AOI = %d)", input.rows(), input.cols(), m_hasArea);
}

void Resize::resizePlane(Tobrik::matrix<std::uint16_t>& destination, const Tobrik::matrix<std::uint16_t>& source) const
{
    // The scales come from the real sizes, after rounding and squeezing, so they may differ
    // between the directions.
    const double scaleX = static_cast<double>(destination.cols()) / source.cols();
    const double scaleY = static_cast<double>(destination.rows()) / source.rows();
    // A copy is exact, while the fixed point of the bilinear method would turn 65535 into 65533
    // even at scale 1.
    if (scaleX == 1.0 && scaleY == 1.0)
        return matcopy(destination, source);
    if (m_method == Bilinear) {
        const ErrorValue result = resampleBilinearFixedPoint(destination, source, scaleY, scaleX, 0.0, 0.0);
        if (result.isError())
            throw ErrorValue("Failed to resample the image bilinearly: %s", result.message());
    } else if (m_method == NearestNeighbour) {
        if (downsampleNN(destination, source).isError())
            throw ErrorValue("could not resample nearest neighbour");
    } else {
        // Generic because the two resamplers are unrelated types to this code; it needs just their
        // scales and resample.
        const auto reduce = [&](auto resampler) {
            resampler.scaleX = scaleX;
            resampler.scaleY = scaleY;
            return resampler.resample(destination, source);
        };
        // Both scales have to be exactly 0.5, as from 1920 x 1080 to 960 x 540; 1081 rows to 540
        // take the general way.
        const bool isHalf = m_method == Bicubic && scaleX == 0.5 && scaleY == 0.5;
        ErrorValue result = isHalf ? reduce(Tobrik::BicubicReduceBy2()) : reduce(Tobrik::GenericResampler(m_method));
        result.addContext("could not resample %s", Tobrik::resampleMethodName(m_method)).throwIfError();
    }
}

ErrorValue resampleBilinearFixedPoint(Tobrik::matrix<std::uint16_t>& destination,
                                      const Tobrik::matrix<std::uint16_t>& source, double scaleY, double scaleX,
                                      double offsetY, double offsetX)
{
    const int rows = destination.rows();
    const int cols = destination.cols();
    // Written as a negation so that a NaN scale, for which each comparison is false, is refused
    // too.
    if (!(scaleY >= 0.01 && scaleX >= 0.01 && scaleY <= 100.0 && scaleX <= 100.0))
        return ErrorValue(ErrorClass::ParamErr, "ScaleY=%1.3f, ScaleX=%1.3f out of range [0.01 .. 100]", scaleY,
                          scaleX);
    if (cols > maxLineLength)
        return ErrorValue(ErrorClass::DataErr, "Destination image line lenght=%ld to large, Linit is %ld", cols,
                          maxLineLength);

    std::vector<Position> positions;
    // Counts the black columns on the left. Places rise with x, so the columns kept in positions
    // follow each other without a gap, and entry i belongs to column first + i.
    int first = 0;
    for (int x = 0; x < cols; ++x) {
        const double place = sourcePosition(x, source.cols(), cols, scaleX, offsetX);
        if (place < 0.0)
            first = x + 1;
        else if (place <= source.cols() - 1)
            positions.push_back(positionAt(place));
    }
    // Comes before the return below, so that a picture shifted wholly off the destination is
    // black, not left unset.
    destination.zero();
    if (positions.empty())
        return {};

    for (int y = 0; y < rows; ++y) {
        const double place = sourcePosition(y, source.rows(), rows, scaleY, offsetY);
        if (!(place >= 0.0 && place < source.rows()))
            continue;
        const auto [row, below] = positionAt(place);
        const std::uint32_t above = weightScale - below;
        const std::uint16_t* upper = source.rowAddress(row);
        // The last source row has none below it; the minimum takes that row twice instead of
        // reading past the image.
        const std::uint16_t* lower = source.rowAddress(std::min(row + 1, source.rows() - 1));
        std::uint16_t* out = destination.rowAddress(y) + first;
        for (std::size_t i = 0; i < positions.size(); ++i) {
            const auto [x, right] = positions[i];
            const std::uint32_t left = weightScale - right;
            // The last column has no successor: its own pixel stands in.
            const int next = i + 1 < positions.size() ? x + 1 : x;
            // The four weights add up to 65534 at most, so the sum of the products with 16-bit
            // pixels stays within 32 bits.
            out[i] =
                static_cast<std::uint16_t>((weight(right, above) * upper[next] + weight(right, below) * lower[next] +
                                            weight(left, above) * upper[x] + weight(left, below) * lower[x]) >>
                                           16);
        }
    }
    return {};
}

}
