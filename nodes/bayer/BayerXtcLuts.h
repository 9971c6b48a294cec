#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>
#include <vector>

namespace Kova
{

/// Corrections over three sample values, on a logarithmic grid that is dense in the shadows.
class XtcLut3D
{
public:
    XtcLut3D() = default;
    /// No correction anywhere.
    explicit XtcLut3D(int size);

    int size() const { return m_size; } ///< vertices per axis
    /// The place of a vertex, and of the cell that begins there.
    std::size_t at(int i, int j, int k) const { return static_cast<std::size_t>((i * m_size + j) * m_size + k); }
    void set(int i, int j, int k, int correction) { m_vertices[at(i, j, k)] = correction; }

    const double* vertices() const { return m_vertices.data(); }

private:
    int m_size = 0;
    std::vector<double> m_vertices;
};

/// What corrects the cross-talk between neighbouring sites: a table for each of the two green sites of a colour cell.
struct BayerXtcLuts
{
    /// "OrvelDefault" is the built-in set; with any other preset the file is read.
    static BayerXtcLuts loadByPreset(const std::string& preset, const std::string& path);
    static BayerXtcLuts loadFile(const std::string& path);
    /// Lines "XTCLUT", "N <size>" and "VERTICES 0 <last vertex>", then one for each vertex: its three grid values and
    /// the corrections of both tables. The first index runs fastest, then the third. '#' starts a comment.
    static BayerXtcLuts parse(std::string text);
    /// Writes the built-in set as such a text.
    static void buildDefaultXtcLutText(std::ostream& stream);

    void clear() { *this = {}; }

    int vertexMax = 0; ///< the last vertex, counted from the black level
    XtcLut3D first;
    XtcLut3D second;
};

/// A range of samples on each axis of a table, both ends included.
struct XtcRegion
{
    std::uint16_t least[3];
    std::uint16_t greatest[3];
};

/// For every 16-bit sample the cell of the grid in which it lies, and how far across.
struct XtcIndexTable
{
    XtcIndexTable() = default;
    XtcIndexTable(const BayerXtcLuts& luts, int dataOffset);

    /// Cell and fraction in one, from 0 to 1 along the axis. Only the GPU needs them, and fills them in.
    std::vector<float> places;
    std::vector<std::uint8_t> cell;
    std::vector<double> fraction;
    /// Of the first and of the second table: outside of these few regions it corrects nothing.
    std::vector<XtcRegion> activeRegions[2];
};

}
