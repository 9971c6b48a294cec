#pragma once

#include "Portabel/CordalIP/img.h"
#include "nodes/debayer/SiteRows.h"

namespace Kova
{

struct QenSettings
{
    int resolution; ///< in bits, of the directional weight; 0: not rounded
    int darkAreaGreenBits;
    int highPassGreenShift;
    int highPassAtGreenShift;
    int highPassRedAtBlueShift;
    int highPassBlueAtRedShift; ///< of QEN-3 only; QEN-HW has one for both
    int darkAreaRedBlueBits;    ///< of QEN-3 only
};

struct DebayerSettings
{
    int bitDepth = 12;
    int threshold = 2048;
    bool mirrorsBorder = false;
    double redGain = 1.0;
    double greenGain = 1.0;
    double blueGain = 1.0;
    int blackLevel = 0;
    QenSettings qen3{0, 10, 3, 1, 2, 2, 10};
    QenSettings qenHw{0, 10, 3, 2, 3, 3, 0};
};

/// A frame to be debayered. Samples above the declared range count as white; `shift` brings them to the range that the
/// method works in.
struct DebayerTask
{
    const Tobrik::matrix<std::uint16_t>& mosaic;
    const DebayerSettings& settings;
    int shift;
    Image& output;

    int rows() const { return mosaic.rows(); }
    int cols() const { return mosaic.cols(); }
    int maximum() const { return (1 << settings.bitDepth) - 1; }
};

/// Computes the rows of a stripe of the output. Stripes may run at the same time.
using StripeJob = std::function<void(const Stripe&)>;
constexpr int minimumStripeRows = 8;

/// The rows of a mosaic that a method still needs.
class MosaicRows
{
public:
    explicit MosaicRows(const DebayerTask& task, int keptRows = 6, EdgeRule edges = mirrored);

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
