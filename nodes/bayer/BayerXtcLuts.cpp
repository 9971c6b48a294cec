/*
 * Produces the correction tables and the index by which samples are looked up in them. A text
 * passes from `loadFile` through `parse` to `parseLines`, which pulls lines out of an
 * XtcLineReader and fills both tables; the built-in set skips the text. The logarithmic spacing of
 * `vertexGrid` and its inverse in XtcIndexTable have to agree, or corrections land on the wrong
 * samples. Reading and writing share `forVerticesInTextOrder`, so that written text can be read
 * back.
 */
#include "nodes/bayer/BayerXtcLuts.h"

#include "foundation/ErrorValue.h"
#include "foundation/File.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <ostream>

namespace Kova
{
namespace
{

constexpr int minSize = 2;
// With 129 vertices an axis has 128 cells, so the greatest cell number, 127, fits the 8 bits that
// XtcIndexTable stores.
constexpr int maxSize = 129;
constexpr std::uint64_t maxFileSize = 256u << 20;

/// Grid indices of a vertex and its two corrections.
struct Entry
{
    int i;
    int j;
    int k;
    int first;
    int second;
};

/// Stands in for a calibration, which it is not: apart from these vertices nothing is corrected. Calibrated tables are
/// loaded from files.
constexpr Entry builtInEntries[] = {
    {1, 1, 1, -6, -14},       {3, 3, 3, -1, -1},         {8, 8, 8, 67, 74},
    {12, 12, 12, 36, -44},    {15, 14, 5, -5534, -5629}, {1, 14, 14, 5787, 5637},
    {15, 15, 1, -507, -5880}, {1, 15, 15, 7015, 751},    {15, 15, 15, 126, 98},
};

void store(BayerXtcLuts& luts, const Entry& entry)
{
    luts.first.set(entry.i, entry.j, entry.k, entry.first);
    luts.second.set(entry.i, entry.j, entry.k, entry.second);
}

BayerXtcLuts builtInLuts()
{
    BayerXtcLuts luts{64511, XtcLut3D(16), XtcLut3D(16)};
    for (const Entry& entry : builtInEntries)
        store(luts, entry);
    return luts;
}

std::vector<int> vertexGrid(int size, int vertexMax)
{
    std::vector<int> grid;
    for (int i = 0; i < size; ++i) {
        // For 3 vertices up to 990 the positions 0, 9 and 99 become 0, 90 and 990. The small
        // addend keeps a product that rounding left just below an integer from being floored to
        // the one before.
        const double position = std::pow(10.0, 2.0 * i / (size - 1)) - 1.0;
        grid.push_back(static_cast<int>(std::floor(position * (vertexMax / 99.0) + 0.001F)));
    }
    return grid;
}

template <class Visit>
void forVerticesInTextOrder(int size, const Visit& visit)
{
    // For size 2 the first triples i j k are 0 0 0, 1 0 0, 0 0 1 and 1 0 1. Memory order differs:
    // there k runs fastest.
    for (int j = 0; j < size; ++j)
        for (int k = 0; k < size; ++k)
            for (int i = 0; i < size; ++i)
                visit(i, j, k);
}

/// The integers that a text consists of, between blanks; nothing where it holds anything else.
std::optional<std::vector<int>> integersIn(std::string_view text)
{
    std::vector<int> values;
    while (!(text = trimmed(text)).empty()) {
        const std::string_view word = text.substr(0, text.find(' '));
        const char* const end = word.data() + word.size();
        const auto [stop, error] = std::from_chars(word.data(), end, values.emplace_back());
        // `from_chars` stops at the first foreign character, so 12x fails the second test; a
        // number beyond the range of int fails the first.
        if (error != std::errc() || stop != end)
            return std::nullopt;
        text.remove_prefix(word.size());
    }
    return values;
}

/// Hands out the lines of a text, without comments and empty ones.
class XtcLineReader
{
public:
    /// Blanks in the text are spaces.
    explicit XtcLineReader(std::string_view text) : m_rest(text) {}

    int lineNumber() const { return m_lineNumber; }

    void expect(const char* word)
    {
        if (readLine() != word)
            throw ErrorValue("expected '%s'", word);
    }

    /// `shownPrefix` is the prefix as messages name it, a regular expression.
    std::vector<int> readInts(std::size_t count, std::string_view prefix = {}, const char* shownPrefix = "")
    {
        // N16 passes like N 16, because that prefix holds no blank. A line missing at the end
        // comes as an empty one and fails on the prefix or the count, so a text that ends early is
        // refused.
        const std::string_view line = readLine();
        const bool hasPrefix = line.substr(0, prefix.size()) == prefix;
        const auto values = hasPrefix ? integersIn(line.substr(prefix.size())) : std::nullopt;
        if (!values || values->size() != count)
            throw ErrorValue("Expected %d integer values following prefix '%s'", count, shownPrefix);
        return *values;
    }

private:
    /// Empty at the end of the text.
    std::string_view readLine()
    {
        std::string_view line;
        while (line.empty() && !m_rest.empty()) {
            const std::string_view whole = m_rest.substr(0, m_rest.find('\n'));
            line = trimmed(whole.substr(0, whole.find('#')));
            // The last line may lack its line break, and removing more than is left would be
            // undefined.
            m_rest.remove_prefix(std::min(whole.size() + 1, m_rest.size()));
            ++m_lineNumber;
        }
        return line;
    }

    std::string_view m_rest;
    int m_lineNumber = 0;
};

BayerXtcLuts parseLines(XtcLineReader reader)
{
    reader.expect("XTCLUT");
    const int size = reader.readInts(1, "N", "N[[:blank:]]*")[0];
    if (size < minSize || size > maxSize)
        throw ErrorValue("invalid number of vertices %d. must be %d to %d", size, minSize, maxSize);
    const std::vector<int> range = reader.readInts(2, "VERTICES ", "VERTICES[[:blank:]]");
    if (range[0] != 0)
        throw ErrorValue("invalid vertex range %d %d. must start with 0", range[0], range[1]);
    if (range[1] < 0)
        throw ErrorValue("invalid vertex range %d %d. Values must not be negative.", 0, range[1]);
    // XtcIndexTable divides by this value.
    if (range[1] == 0)
        throw ErrorValue("invalid vertex range 0 0. must not be empty");

    const std::vector<int> grid = vertexGrid(size, range[1]);
    BayerXtcLuts luts{range[1], XtcLut3D(size), XtcLut3D(size)};
    std::vector<int> row;
    const auto check = [&](const char* axis, std::size_t column, int index) {
        // The three grid values in a line merely confirm its place; the loop supplies the indices.
        // With 3 vertices up to 990, the second vertex line must begin with 90 0 0.
        const int expected = grid[static_cast<std::size_t>(index)];
        if (row[column] != expected)
            throw ErrorValue("invalid %s index value %d in line %d. Expected %d as %d-th index value", axis,
                             row[column], reader.lineNumber(), expected, index);
    };
    forVerticesInTextOrder(size, [&](int i, int j, int k) {
        row = reader.readInts(5);
        check("first (red)", 0, i);
        check("second (blue)", 1, j);
        check("third (green)", 2, k);
        store(luts, {i, j, k, row[3], row[4]});
    });
    return luts;
}

/// The cells around each vertex that has a correction; everything where these are too many to be worth testing.
std::vector<XtcRegion> findActiveRegions(const XtcLut3D& lut, const std::vector<std::uint8_t>& cellOfSample)
{
    constexpr std::size_t mostRegions = 32;
    const auto firstSample = [&](int cell) {
        // The binary search needs ascending cell numbers, which the index has because it is built
        // from ascending samples. With 3 vertices up to 990 and offset 0, cell 0 holds the samples
        // 0 to 89, so vertex 0 gets that range and vertex 1 gets 0 to 65535.
        return std::lower_bound(cellOfSample.begin(), cellOfSample.end(), cell) - cellOfSample.begin();
    };
    std::vector<XtcRegion> regions;
    forVerticesInTextOrder(lut.size(), [&](int i, int j, int k) {
        // Collecting stops at 33 regions, enough to know that 32 are exceeded.
        if (lut.vertices()[lut.at(i, j, k)] == 0.0 || regions.size() > mostRegions)
            return;
        const int vertex[] = {i, j, k};
        XtcRegion region{};
        for (int axis = 0; axis < 3; ++axis) {
            const auto begin = firstSample(vertex[axis] - 1);
            const auto end = firstSample(vertex[axis] + 1);
            // Without a sample in the cells beside it a vertex has no range to describe, and `end
            // - 1` would lie before `begin`.
            if (begin == end)
                return;
            region.least[axis] = static_cast<std::uint16_t>(begin);
            region.greatest[axis] = static_cast<std::uint16_t>(end - 1);
        }
        regions.push_back(region);
    });
    if (regions.size() > mostRegions)
        return {{{0, 0, 0}, {65535, 65535, 65535}}};
    return regions;
}

}

// `at(size, 0, 0)` is size cubed, 4096 for 16, and reads `m_size`, which must therefore stay
// declared before `m_vertices`.
XtcLut3D::XtcLut3D(int size) : m_size(size), m_vertices(at(size, 0, 0)) {}

BayerXtcLuts BayerXtcLuts::loadByPreset(const std::string& preset, const std::string& path)
{
    return preset == "OrvelDefault" ? builtInLuts() : loadFile(path);
}

BayerXtcLuts BayerXtcLuts::loadFile(const std::string& path)
{
    return parse(withContext(
        [&] { return withContext([&] { return readFile(path, maxFileSize); }, "Could not open file \"%s\".", path); },
        "Failed to read XTC lut '%s'", path));
}

BayerXtcLuts BayerXtcLuts::parse(std::string text)
{
    // From here on blanks are looked for as spaces. The reader holds views into `text`, so this
    // copy has to outlive it.
    std::replace(text.begin(), text.end(), '\t', ' ');
    try {
        return parseLines(XtcLineReader(text));
    } catch (const ErrorValue& fault) {
        throw ErrorValue(fault).addContext("Failed to read XTC lut data");
    } catch (const std::bad_alloc& exception) {
        throw ErrorValue("Failed to read XTC lut data: %s", exception.what());
    }
}

void BayerXtcLuts::buildDefaultXtcLutText(std::ostream& stream)
{
    const BayerXtcLuts luts = builtInLuts();
    const int size = luts.first.size();
    const std::vector<int> grid = vertexGrid(size, luts.vertexMax);
    const auto valueOf = [&](int index) { return grid[static_cast<std::size_t>(index)]; };
    // Resets the error state, not the contents; a stream in a failed state would swallow the
    // output.
    stream.clear();
    stream << formatString("XTCLUT\nN %d\nVERTICES 0 %d", size, luts.vertexMax);
    forVerticesInTextOrder(size, [&](int i, int j, int k) {
        const auto correction = [&](const XtcLut3D& lut) { return static_cast<int>(lut.vertices()[lut.at(i, j, k)]); };
        stream << formatString("\n%d %d %d %d %d", valueOf(i), valueOf(j), valueOf(k), correction(luts.first),
                               correction(luts.second));
    });
}

XtcIndexTable::XtcIndexTable(const BayerXtcLuts& luts, int dataOffset)
{
    const int cells = luts.first.size() - 1;
    cell.reserve(65536);
    fraction.reserve(65536);
    for (std::int64_t sample = 0; sample < 65536; ++sample) {
        const auto value = static_cast<double>(std::clamp<std::int64_t>(sample - dataOffset, 0, luts.vertexMax));
        // Inverts `vertexGrid`: with 2 cells, a last vertex of 990 and offset 256, sample 346 has
        // the value 90, and log10(9 + 1) * 1 gives position 1.
        const double position = std::min(std::log10(value * 99.0 / luts.vertexMax + 1.0) * (cells * 0.5), 1.0 * cells);
        const double normalised = position / cells;
        const double scaled = cells * normalised;
        // The last vertex begins no cell, so a sample there counts as fraction 1 of the cell
        // before it.
        cell.push_back(static_cast<std::uint8_t>(std::min(static_cast<int>(scaled), cells - 1)));
        fraction.push_back(scaled - cell.back());
    }
    activeRegions[0] = findActiveRegions(luts.first, cell);
    activeRegions[1] = findActiveRegions(luts.second, cell);
}

}
