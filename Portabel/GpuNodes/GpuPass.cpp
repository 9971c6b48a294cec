/*
 * Collects the matrices and side textures of a pass as plain data. Curves and cubes are borrowed
 * from the caller, while a table is kept alive by the pass.
 */
#include "Portabel/GpuNodes/GpuPass.h"

#include "foundation/ErrorValue.h"

#include <algorithm>

namespace Kova
{

template <class Value>
GpuPass& GpuPass::add(std::string name, SideTexture::Kind kind, int width, int height, const Value* values,
                      std::size_t count)
{
    // A view, not a copy; its length follows the entry type, so 65536 entries take 131072 bytes as
    // uint16 and 262144 as float.
    const std::string_view bytes(reinterpret_cast<const char*>(values), count * sizeof(Value));
    m_description.sideTextures.push_back({std::move(name), kind, width, height, bytes, {}});
    return *this;
}

GpuPass& GpuPass::matrix(std::string name, const std::array<std::array<double, 3>, 3>& rows)
{
    Matrix matrix{std::move(name), {}};
    // Stored row by row: value 5 is row 1, column 2.
    for (std::size_t i = 0; i < 9; ++i)
        matrix.values[i] = rows[i / 3][i % 3];
    m_description.matrices.push_back(std::move(matrix));
    return *this;
}

GpuPass& GpuPass::curve(std::string name, const std::uint16_t* entries)
{
    return add(std::move(name), SideTexture::Curve, 256, 256, entries, 65536);
}

GpuPass& GpuPass::halfCurve(std::string name, const float* entries)
{
    return add(std::move(name), SideTexture::HalfCurve, 256, 256, entries, 65536);
}

GpuPass& GpuPass::cube(std::string name, const double* vertices, int size, bool isTetrahedral)
{
    // A negative size counts as 0, as the cast would otherwise make it huge.
    const auto edge = static_cast<std::size_t>(std::max(size, 0));
    return add(std::move(name), isTetrahedral ? SideTexture::TetrahedralCube : SideTexture::TrilinearCube, size, size,
               vertices, edge * edge * edge);
}

GpuPass& GpuPass::table(std::string name, int width, std::vector<float> values)
{
    const int count = static_cast<int>(values.size());
    if (width < 1 || count < 1 || count % width != 0)
        throw ErrorValue("internal error: %d values make no table of width %d", count, width);
    // Copies of the pass share this vector through `owner`, so `bytes` stays valid as long as one
    // of them lives. Twelve values of width 4 make 3 rows.
    const auto kept = std::make_shared<const std::vector<float>>(std::move(values));
    add(std::move(name), SideTexture::Table, width, count / width, kept->data(), kept->size());
    m_description.sideTextures.back().owner = kept;
    return *this;
}

}
