/*
 * Moves rows between the interleaved mosaic and the form the methods work on, where green and
 * colour samples lie apart. MosaicRows::read clips, scales and splits an input row, and writeRow
 * joins the halves again into the three planes of the output. Both rely on even rows starting with
 * green and odd rows with a colour.
 */
#include "nodes/debayer/DebayerTask.h"

#include "foundation/TargetClones.h"
#include "foundation/memory/ReadAhead.h"

#include <algorithm>
#include <array>

namespace Kova
{
namespace
{

using SamplePair = std::array<std::uint16_t, 2>;

KOVARAW_CLONES
void splitRow(const std::uint16_t* in, std::uint16_t* __restrict even, std::uint16_t* __restrict odd, int pairs,
              std::uint16_t maximum, int shift)
{
    const auto split = [=](std::ptrdiff_t i) {
        // Clipping comes before the shift so that the result fits 16 bits: at 12 bits a sample of
        // 5000 becomes 4095, and shifted by 4 that is 65520.
        even[i] = static_cast<std::uint16_t>(std::min(in[2 * i], maximum) << shift);
        odd[i] = static_cast<std::uint16_t>(std::min(in[2 * i + 1], maximum) << shift);
    };
    forEachColumn(pairs, split, reinterpret_cast<const SamplePair*>(in));
}

KOVARAW_CLONES
void joinRow(const std::uint16_t* even, const std::uint16_t* odd, std::uint16_t* __restrict out, int pairs)
{
    const auto join = [=](std::ptrdiff_t i) {
        out[2 * i] = even[i];
        out[2 * i + 1] = odd[i];
    };
    forEachColumn(pairs, join, reinterpret_cast<const SamplePair*>(out));
}

}

MosaicRows::MosaicRows(const DebayerTask& task, int keptRows, EdgeRule edges)
    : green(Site::Green, task.rows(), task.cols(), keptRows, edges),
      color(Site::Color, task.rows(), task.cols(), keptRows, edges), m_task(task)
{}

void MosaicRows::read(int y)
{
    const bool greenIsFirst = y % 2 == 0;
    splitRow(m_task.mosaic.rowAddress(y), greenIsFirst ? green[y] : color[y], greenIsFirst ? color[y] : green[y],
             green.sites(), static_cast<std::uint16_t>(m_task.maximum()), m_task.shift);
    // Both halves must be filled before their rows are finished.
    green.finish(y);
    color.finish(y);
}

void writeRow(Image& output, int y, const PictureRow& row)
{
    const bool greenIsFirst = y % 2 == 0;
    const auto write = [&](int plane, const PictureRow::Plane& samples) {
        joinRow(greenIsFirst ? samples.atGreen : samples.atColor, greenIsFirst ? samples.atColor : samples.atGreen,
                output.plane(plane).rowAddress(y), output.cols() / 2);
    };
    // Even rows own the colour of plane 0 and odd rows that of plane 2, so own and other swap
    // planes from row to row.
    write(greenIsFirst ? 0 : 2, row.own);
    write(1, row.green);
    write(greenIsFirst ? 2 : 0, row.other);
}

}
