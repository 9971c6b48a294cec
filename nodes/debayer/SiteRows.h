#pragma once

#include "graph/workers/ParallelProcessor.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <functional>
#include <initializer_list>
#include <vector>

namespace Kova
{

/// In a mosaic green alternates with a colour: with red in even rows, where green comes first, with blue in odd ones.
enum class Site
{
    Color,
    Green
};

/// Which row or column stands for one outside of the image.
using EdgeRule = int (*)(int index, int size);

/// The outermost row or column is not repeated, so that colours keep their places.
inline int mirrored(int index, int size)
{
    return index < 0 ? -index : index >= size ? 2 * (size - 1) - index : index;
}

/// The nearest row or column with the same colours.
inline int nearestAlike(int index, int size)
{
    return index < 0 ? index & 1 : index >= size ? size - 2 + (index & 1) : index;
}

/// Enough for a window and one more row.
constexpr int usualKeptRows = 6;

/// A plane at all sites of one kind, of which only the latest rows are kept. Every other sample of a row belongs to the
/// kind, so loops over one kind have stride 1. Rows continue by one site at both ends.
template <class Sample>
class SiteRows
{
public:
    SiteRows(Site kind, int rows, int cols, int keptRows = usualKeptRows, EdgeRule edges = mirrored)
        : m_rows(rows), m_cols(cols), m_kept(keptRows), m_firstColumn(kind == Site::Green ? 0 : 1), m_edges(edges),
          m_stride(cols / 2 + 2), m_samples(static_cast<std::size_t>(m_stride * keptRows))
    {}

    int sites() const { return m_cols / 2; }

    Sample* operator[](int y) { return &m_samples[offset(y)]; }
    const Sample* operator[](int y) const { return &m_samples[offset(y)]; }
    /// The row as seen from the sites of the other kind: `i` is the neighbour on the left of site i, `i + 1` that on
    /// the right.
    const Sample* beside(int y) const { return (*this)[y] - firstColumn(y); }

    /// Continues a row that has been filled.
    void finish(int y)
    {
        Sample* row = (*this)[y];
        const int first = firstColumn(y);
        row[-1] = row[m_edges(first - 2, m_cols) / 2];
        row[m_cols / 2] = row[m_edges(first + m_cols, m_cols) / 2];
    }
    /// Fills a row from a plane that has other edges.
    void copyRow(const SiteRows& source, int y)
    {
        std::copy_n(source[y], sites(), (*this)[y]);
        finish(y);
    }

private:
    int firstColumn(int y) const { return (m_firstColumn + y) & 1; }
    std::size_t offset(int y) const
    {
        const int row = y < 0 || y >= m_rows ? m_edges(y, m_rows) : y;
        return static_cast<std::size_t>(row % m_kept * m_stride + 1);
    }

    int m_rows;
    int m_cols;
    int m_kept;
    int m_firstColumn; ///< in even rows
    EdgeRule m_edges;
    int m_stride;
    std::vector<Sample> m_samples;
};

/// The samples around the sites of one kind in a row, up to two away. The planes at both kinds make one full plane.
class Window
{
public:
    using Samples = SiteRows<std::uint16_t>;

    Window(const Samples& centre, const Samples& others, int y)
        : m_column{centre[y - 2], others[y - 1], centre[y], others[y + 1], centre[y + 2]},
          m_beside{others.beside(y - 2), centre.beside(y - 1), others.beside(y), centre.beside(y + 1),
                   others.beside(y + 2)}
    {}

    /// For constant dy and dx this is a plain array access.
    int operator()(int i, int dy, int dx) const
    {
        return dx & 1 ? m_beside[dy + 2][i + (dx + 1) / 2] : m_column[dy + 2][i + dx / 2];
    }

private:
    const std::uint16_t* m_column[5];
    const std::uint16_t* m_beside[5];
};

/// `Int` is the type in which a kernel computes: the narrower, the more sites share a register.
template <class Int = int>
Int difference(const Window& w, int i, int dy1, int dx1, int dy2, int dx2)
{
    return static_cast<Int>(std::abs(static_cast<Int>(w(i, dy1, dx1) - w(i, dy2, dx2))));
}

inline int diagonalSum(const Window& w, int i)
{
    return w(i, -1, -1) + w(i, -1, 1) + w(i, 1, -1) + w(i, 1, 1);
}

/// Sums of green differences around a red or blue site, along and across the row.
struct Activity
{
    int horizontal;
    int vertical;
};
template <class Int = int>
Activity greenActivity(const Window& m, int i)
{
    const auto d = [&](int dy1, int dx1, int dy2, int dx2) { return difference<Int>(m, i, dy1, dx1, dy2, dx2); };
    return {2 * d(0, -1, 0, 1) + d(-1, -2, -1, 0) + d(-1, 0, -1, 2) + d(1, -2, 1, 0) + d(1, 0, 1, 2),
            2 * d(-1, 0, 1, 0) + d(-2, -1, 0, -1) + d(0, -1, 2, -1) + d(-2, 1, 0, 1) + d(0, 1, 2, 1)};
}

/// One step of a method, which fills a row from rows of the steps before it. `lead` says how many rows above and below
/// those of the stripe are needed.
struct RowStep
{
    int lead;
    std::function<void(int y)> fill;
};

/// Takes the rows of a stripe through all steps, each row as late as possible.
void walkRows(const Stripe& stripe, int height, std::initializer_list<RowStep> steps);

}
