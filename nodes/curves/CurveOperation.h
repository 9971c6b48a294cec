#pragma once

#include "Portabel/GpuNodes/GpuPass.h"
#include "foundation/lut/SKlut.h"
#include "graph/node/ImageOperation.h"
#include "graph/node/ParameterTable.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kova
{

/// Replaces every sample of every plane by its entry in one table. Types add their parameters, which mark the table as
/// stale, and the table.
class CurveOperation : public ImageOperation
{
public:
    void prepare(Frame& frame, const ImageShape& input) override;
    void row(ConstRows in, Rows out, int width, int y) const override;
    int computedPlanes() const override { return allPlanes; }
    GpuPasses gpuPasses(Frame& frame, const ImageShape& input) const;

protected:
    bool m_lutDirty = true;

private:
    /// One channel of 65536 entries that stay where they are until the next call.
    virtual const SKlut<std::uint16_t>& generateLut() = 0;
    /// Whether on the GPU alpha goes through the table too; otherwise it becomes 1.
    virtual bool mapsAlphaOnGpu() const { return false; }

    const std::uint16_t* m_entries = nullptr;
};

/// Writes the debug line for the preset that a curve of the first generation is made from.
void logPreset(const std::string& preset, const char* orvelLine, const char* zarnLine, const char* freeLine);

/// A struct of numbers that are parameters lists them as `fields`.
template <class Block>
using NumberField = std::pair<const char*, double Block::*>;

template <class Block>
bool equalNumbers(const Block& a, const Block& b)
{
    return std::all_of(std::begin(Block::fields), std::end(Block::fields),
                       [&](const NumberField<Block>& field) { return a.*field.second == b.*field.second; });
}

/// The rows for such a struct in the owner. Its initial values are the declared ones.
template <class Owner, class Block>
std::vector<Parameter<Owner>> numberParameters(Block Owner::*block)
{
    std::vector<Parameter<Owner>> rows;
    for (const auto& [name, number] : Block::fields)
        rows.emplace_back(
            name, [=, number = number](Owner& owner) -> double& { return owner.*block.*number; },
            formatString("%f", Block().*number));
    return rows;
}

}
