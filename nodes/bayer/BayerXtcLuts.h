#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Kova
{

/// Corrections over three sample values, on a logarithmic grid that is dense in the shadows.
struct XtcLut3D
{
    std::size_t at(int i, int j, int k) const { return static_cast<std::size_t>((i * size + j) * size + k); }

    int size = 0; ///< vertices per axis
    std::vector<std::int32_t> data;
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

    int vertexMax = 0; ///< the last vertex, counted from the black level
    XtcLut3D first;
    XtcLut3D second;
};

/// For every 16-bit sample the cell of the grid in which it lies, and how far across.
struct XtcIndexTable
{
    XtcIndexTable() = default;
    XtcIndexTable(const BayerXtcLuts& luts, int dataOffset);

    std::vector<std::uint8_t> cell;
    std::vector<double> fraction;
};

}
