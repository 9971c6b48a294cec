#pragma once

#include "nodes/debayer/SiteRows.h"
#include "nodes/debayer/pqx/PqxInterpolators.h"

namespace Kova::pqx
{

/// The gradients around each colour site of a row: the nearest three in its own row and two rows away, two in the rows
/// next to it.
struct Neighbourhood
{
    /// `far` is asked for sites two away, `near` for those one away.
    Neighbourhood(const SiteRows<int>& far, const SiteRows<int>& near, int y)
        : column{far[y - 2], far[y], far[y + 2]}, beside{near.beside(y - 1), near.beside(y + 1)}
    {}

    int sum(int i) const
    {
        const auto three = [i](const int* row) { return row[i - 1] + row[i] + row[i + 1]; };
        return three(column[0]) + three(column[1]) + three(column[2]) + beside[0][i] + beside[0][i + 1] + beside[1][i] +
               beside[1][i + 1];
    }

    const int* column[3];
    const int* beside[2];
};

constexpr int keptRows = 16;

/// Gradients at the colour sites of the latest rows. Rows outside of the image count as 0.
class GradientRows
{
public:
    GradientRows(int rows, int cols) : m_rows(rows), m_samples(Site::Color, rows + 4, cols, keptRows) {}

    int* operator[](int y) { return m_samples[y + 2]; }
    void finish(int y)
    {
        const int sites = m_samples.sites();
        int* row = (*this)[y];
        row[-1] = row[0];
        row[sites] = row[sites - 2];
        if (y == m_rows - 1)
            for (const int outside : {m_rows, m_rows + 1})
                std::fill_n((*this)[outside] - 1, sites + 2, 0);
    }
    Neighbourhood around(int y) const { return {m_samples, m_samples, y + 2}; }

private:
    int m_rows;
    SiteRows<int> m_samples;
};

/// The same with gradients from inside in place of those outside. Which ones depends on how far the reader is away.
class ReflectedGradientRows
{
public:
    ReflectedGradientRows(int rows, int cols)
        : m_far(Site::Color, rows, cols, keptRows, windowEdge), m_near(Site::Color, rows, cols, keptRows, mirrored)
    {}

    int* operator[](int y) { return m_far[y]; }
    void finish(int y)
    {
        m_far.finish(y);
        m_near.copyRow(m_far, y);
    }
    Neighbourhood around(int y) const { return {m_far, m_near, y}; }

private:
    SiteRows<int> m_far;
    SiteRows<int> m_near;
};

}
