#include "nodes/bayer/BayerXtc.h"

#include <cmath>
#include <cstring>

namespace Kova
{
namespace
{

/// A place between the eight vertices of a cell.
struct Place
{
    const std::int32_t* corner; ///< the one with the lowest indices
    int size;                   ///< vertices per axis
    double x;
    double y;
    double z;

    double at(int a, int b, int c) const { return corner[(a * size + b) * size + c]; }
};

double interpolateTrilinear(const Place& p)
{
    double sum = 0.0;
    for (int a = 0; a < 2; ++a)
        for (int b = 0; b < 2; ++b)
            for (int c = 0; c < 2; ++c)
                sum += p.at(a, b, c) * ((a ? p.x : 1.0 - p.x) * (b ? p.y : 1.0 - p.y) * (c ? p.z : 1.0 - p.z));
    return sum;
}

/// The sum over the corners of the tetrahedron in which the place lies. Its way from the first to the last corner goes
/// along the axes in the order of the distances.
double interpolateTetrahedral(const Place& p)
{
    const double first = p.at(0, 0, 0);
    const double last = p.at(1, 1, 1);
    if (p.x <= p.y) {
        if (p.z > p.y)
            return first * (1 - p.z) + p.at(0, 0, 1) * (p.z - p.y) + p.at(0, 1, 1) * (p.y - p.x) + last * p.x;
        if (p.z <= p.x)
            return first * (1 - p.y) + p.at(0, 1, 0) * (p.y - p.x) + p.at(1, 1, 0) * (p.x - p.z) + last * p.z;
        return first * (1 - p.y) + p.at(0, 1, 0) * (p.y - p.z) + p.at(0, 1, 1) * (p.z - p.x) + last * p.x;
    }
    if (p.y > p.z)
        return first * (1 - p.x) + p.at(1, 0, 0) * (p.x - p.y) + p.at(1, 1, 0) * (p.y - p.z) + last * p.z;
    if (p.x > p.z)
        return first * (1 - p.x) + p.at(1, 0, 0) * (p.x - p.z) + p.at(1, 0, 1) * (p.z - p.y) + last * p.y;
    return first * (1 - p.z) + p.at(0, 0, 1) * (p.z - p.x) + p.at(1, 0, 1) * (p.x - p.y) + last * p.y;
}

}

const ParameterTable<BayerXtc>& BayerXtc::parameters()
{
    using Self = BayerXtc;
    using Row = Parameter<Self>;
    static const ParameterTable<Self> table{
        Row("setImageDataOffsetValue", &Self::m_dataOffset, "256").marks(&Self::m_indexIsStale),
        Row::published("setDataMaxVal", ValueType::Int, "0"),
        Row("setPreset", &Self::m_preset, "OrvelDefault")
            .allowed({"OrvelDefault", "free"})
            .marks(&Self::m_lutsAreStale),
        Row("setXTCLut", &Self::m_lutFile, "").marks(&Self::m_lutsAreStale),
        Row(
            "setLutInterpolation",
            [](Self& self, const std::string& name) {
                const bool isTetrahedral = name == "tetrahedral";
                return std::exchange(self.m_tetrahedral, isTetrahedral) != isTetrahedral;
            },
            "trilinear")
            .allowed({"trilinear", "tetrahedral"}),
    };
    return table;
}

void BayerXtc::prepare(Frame& /*frame*/, const Image& /*input*/)
{
    if (m_lutsAreStale) {
        m_luts = BayerXtcLuts::loadByPreset(m_preset, m_lutFile);
        m_lutsAreStale = false;
        m_indexIsStale = true;
    }
    if (m_indexIsStale) {
        m_index = XtcIndexTable(m_luts, m_dataOffset);
        m_indexIsStale = false;
    }
}

void BayerXtc::compute(const Image& input, Image& output, Frame& frame) const
{
    if (input.isEmpty())
        return;
    const Tobrik::matrix<std::uint16_t>& mosaic = input.plane(0);
    const std::size_t rowBytes = static_cast<std::size_t>(mosaic.cols()) * sizeof(std::uint16_t);
    frame.parallel.stripes(mosaic.rows(), [&](const Stripe& stripe) {
        for (int y = stripe.start; y < stripe.end(); ++y) {
            std::uint16_t* out = output.plane(0).rowAddress(y);
            std::memcpy(out, mosaic.rowAddress(y), rowBytes);
            if (y >= 2 && y < mosaic.rows() - 2)
                correctRow(mosaic, y, out);
        }
    });
}

void BayerXtc::correctRow(const Tobrik::matrix<std::uint16_t>& mosaic, int y, std::uint16_t* out) const
{
    const std::uint16_t* above = mosaic.rowAddress(y - 1);
    const std::uint16_t* row = mosaic.rowAddress(y);
    const std::uint16_t* below = mosaic.rowAddress(y + 1);
    const bool isFirst = y % 2 == 0;
    const XtcLut3D& lut = isFirst ? m_luts.first : m_luts.second;
    for (int x = 2 + y % 2; x < mosaic.cols() - 2; x += 2) {
        const int horizontal = (row[x - 1] + row[x + 1] + 1) >> 1;
        const int vertical = (above[x] + below[x] + 1) >> 1;
        const auto i = static_cast<std::size_t>(isFirst ? horizontal : vertical);
        const auto j = static_cast<std::size_t>(row[x]);
        const auto k = static_cast<std::size_t>(isFirst ? vertical : horizontal);
        const Place place{&lut.data[lut.at(m_index.cell[i], m_index.cell[j], m_index.cell[k])], lut.size,
                          m_index.fraction[i], m_index.fraction[j], m_index.fraction[k]};
        const double correction =
            std::clamp(m_tetrahedral ? interpolateTetrahedral(place) : interpolateTrilinear(place), -65536.0, 65536.0);
        const int whole = static_cast<int>(m_tetrahedral ? correction : correction + std::copysign(0.5, correction));
        out[x] = static_cast<std::uint16_t>(std::clamp(isFirst ? row[x] - whole : row[x] + whole, 0, 65535));
    }
}

}
