#include "nodes/bayer/deadpixel/BayerDeadPixelVusk.h"

#include "nodes/bayer/BoundedInt.h"
#include "nodes/bayer/deadpixel/RasterWalk.h"

#include <cmath>

namespace Kova
{
namespace
{

/// The surroundings of a defect, in steps along and across one direction, so that each formula serves both.
struct Direction
{
    /// The difference of two sites that face each other along the direction, and what it weighs.
    struct Term
    {
        int along;
        int across;
        int weight;
    };

    double at(int along, int across) const { return sampleOf(mosaic, along, across); }
    bool isFree(int along, int across) const { return !isMarked(sampleOf(map, along, across)); }

    /// Of the two lines that run beside the defect.
    double curvature() const
    {
        double sum = 0.0;
        for (const int side : {-1, 1})
            if (isFree(0, side) && isFree(-2, side) && isFree(2, side))
                sum += 2 * at(0, side) - at(2, side) - at(-2, side);
        return sum * 0.25;
    }

    /// At least 1; great where nothing is known.
    double activity(std::initializer_list<Term> terms) const
    {
        double sum = 0.0;
        int weights = 0;
        for (const auto& [along, across, weight] : terms)
            if (isFree(-along, across) && isFree(along, across)) {
                sum += weight * std::abs(at(-along, across) - at(along, across));
                weights += weight;
            }
        return weights > 0 ? sum / weights + 1.0 : 4095.0;
    }

    /// The mean of the free ones of the two nearest sites with the defect's colour; 0 where there is none.
    double chromaLevel() const
    {
        if (isFree(-2, 0) && isFree(2, 0))
            return (at(-2, 0) + at(2, 0)) * 0.5;
        return isFree(-2, 0) ? at(-2, 0) : isFree(2, 0) ? at(2, 0) : 0.0;
    }

    /// The same two sites, with the mean of the diagonal greens between them and in place of those that aren't free.
    double greenLevel(double centre) const
    {
        const auto end = [&](int along) { return isFree(along, 0) ? at(along, 0) : centre; };
        return (end(-2) + 2 * centre + end(2)) * 0.25;
    }

    int sampleOf(const SiteView& view, int along, int across) const
    {
        return isVertical ? view.at(along, across) : view.at(across, along);
    }

    SiteView mosaic;
    SiteView map;
    bool isVertical;
};

class Defect
{
public:
    Defect(const SiteView& mosaic, const SiteView& map, int maxValue)
        : m_vertical{mosaic, map, true}, m_horizontal{mosaic, map, false}, m_maxValue(maxValue)
    {}

    std::uint16_t estimate() const
    {
        return toSample(clamped(m_vertical.mosaic.isGreen() ? greenEstimate() : chromaEstimate()) + 0.5);
    }

private:
    double clamped(double value) const { return std::clamp(value, 0.0, m_maxValue); }
    double curved(const Direction& direction, double level) const { return clamped(level + direction.curvature()); }

    /// The more active direction counts less.
    double mixed(double verticalLevel, double horizontalLevel, std::initializer_list<Direction::Term> terms) const
    {
        const double verticalActivity = m_vertical.activity(terms);
        const double weight = verticalActivity / (verticalActivity + m_horizontal.activity(terms));
        return (1 - weight) * curved(m_vertical, verticalLevel) + weight * curved(m_horizontal, horizontalLevel);
    }

    /// From sites that the walk has passed, which are repaired if they were marked.
    double predictedFromEdge() const
    {
        const double left = m_vertical.at(0, -2);
        const double up = m_vertical.at(-2, 0);
        return std::clamp(left + up - m_vertical.at(-2, -2), std::min(left, up), std::max(left, up));
    }

    double chromaEstimate() const
    {
        const double vertical = m_vertical.chromaLevel();
        const double horizontal = m_horizontal.chromaLevel();
        if (vertical > 0 && horizontal > 0)
            return mixed(vertical, horizontal, {{1, 0, 1}, {2, 0, 1}});
        if (vertical > 0)
            return curved(m_vertical, vertical);
        return horizontal > 0 ? curved(m_horizontal, horizontal) : predictedFromEdge();
    }

    double diagonalMean() const
    {
        double sum = 0.0;
        int count = 0;
        for (const int dy : {-1, 1})
            for (const int dx : {-1, 1})
                if (m_vertical.isFree(dy, dx)) {
                    sum += m_vertical.at(dy, dx);
                    ++count;
                }
        return std::floor((count > 0 ? sum / count : (m_vertical.at(-1, -1) + m_vertical.at(-1, 1)) * 0.5) + 0.5);
    }

    double greenEstimate() const
    {
        const double centre = diagonalMean();
        return mixed(m_vertical.greenLevel(centre), m_horizontal.greenLevel(centre),
                     {{1, -2, 1}, {1, -1, 1}, {2, 0, 2}, {1, 0, 2}, {1, 1, 1}, {1, 2, 1}});
    }

    Direction m_vertical;
    Direction m_horizontal;
    double m_maxValue;
};

}

const ParameterTable<BayerDeadPixelVusk>& BayerDeadPixelVusk::parameters()
{
    using Self = BayerDeadPixelVusk;
    static const ParameterTable<Self> table{
        boundedInt("maxval", &Self::m_maxValue, 0, 65535, "4095"),
        {"method", "method", &Self::m_method, Choices{{{"VUSK Algorithmus", 0}}}, "VUSK Algorithmus"},
    };
    return table;
}

void BayerDeadPixelVusk::prepare(Frame& frame, const ImageShape& input)
{
    const ImageShape map = shapeOf(frame.secondInput->getImage());
    if (map.planes < input.planes || map.rows < input.rows || map.cols < input.cols)
        throw ErrorValue("defect map of size %dx%dx%d does not cover the mosaic of size %dx%dx%d", map.cols, map.rows,
                         map.planes, input.cols, input.rows, input.planes);
}

void BayerDeadPixelVusk::compute(const Image& input, Image& output, Frame& frame) const
{
    const Image& map = frame.secondInput->getImage();
    RasterWalk walk(input.rows(), input.cols(), 2);
    for (int plane = 0; plane < input.planeCount(); ++plane) {
        matcopy(output.plane(plane), input.plane(plane));
        // Every plane has marks of its own, but all estimates come from the first.
        walk.run([&](int y) { walk.flagMarked(map.plane(plane), y); },
                 [&](int y, int x) {
                     const Defect defect({output.plane(0), y, x, (y + x) % 2 == 0}, {map.plane(0), y, x}, m_maxValue);
                     output.plane(plane).rowAddress(y)[x] = defect.estimate();
                 });
    }
}

}
