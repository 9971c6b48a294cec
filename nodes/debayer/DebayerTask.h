#pragma once

#include "Portabel/CordalIP/img.h"
#include "nodes/debayer/DebayerSettings.h"
#include "nodes/debayer/SiteRows.h"

namespace Kova
{

struct HighSpeedFilters;

/// A frame to be debayered. Samples of more than `bitDepth` bits count as white; `shift` brings them to the range that
/// the method works in.
struct DebayerTask
{
    const Tobrik::matrix<std::uint16_t>& mosaic;
    const DebayerSettings& settings;
    int bitDepth;
    int shift;
    Image& output;
    const Memory::MemAllocator* allocator = nullptr; ///< for methods that need a whole image of their own
    const HighSpeedFilters* filters = nullptr;

    int rows() const { return mosaic.rows(); }
    int cols() const { return mosaic.cols(); }
    int maximum() const { return (1 << bitDepth) - 1; }
};

/// Computes the rows of a stripe of the output. Stripes may run at the same time.
using StripeJob = std::function<void(const Stripe&)>;
/// Stripes start at multiples of this, and so on whole cells and blocks of every method.
constexpr int stripeMultiple = 8;

/// The rows of a mosaic that a method still needs.
class MosaicRows
{
public:
    explicit MosaicRows(const DebayerTask& task, int keptRows = usualKeptRows, EdgeRule edges = mirrored);

    void read(int y);

    SiteRows<std::uint16_t> green;
    SiteRows<std::uint16_t> color;

private:
    const DebayerTask& m_task;
};

/// One row of a picture. `own` is the colour that the mosaic holds in this row beside green, `other` the one it lacks.
struct PictureRow
{
    struct Plane
    {
        const std::uint16_t* atGreen;
        const std::uint16_t* atColor;
    };

    Plane green;
    Plane own;
    Plane other;
};

void writeRow(Image& output, int y, const PictureRow& row);

}
