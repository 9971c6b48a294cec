#pragma once

#include <string>

namespace Tobrik
{

/// How the rows of a matrix lie in memory.
struct Alignment
{
    int imagestart = 64;    ///< the first element's address is a multiple of this
    int scanlinestart = 16; ///< the row stride is rounded up to a multiple of this power of two
    int padding = 0;        ///< least number of bytes between two rows
    int rowMultiple = 8;    ///< the allocated rows are raised to a multiple of this
    int extraRows = 1;      ///< rows allocated beyond that

    /// Throws unless the alignment can be used.
    const Alignment& checked() const;
    std::string toString() const;

    bool operator==(const Alignment& other) const;
    bool operator!=(const Alignment& other) const { return !(*this == other); }
};

/// An area of interest: rows y to y + dy - 1, columns x to x + dx - 1.
struct AOI
{
    int y = 0;
    int dy = 0;
    int x = 0;
    int dx = 0;

    std::string toString() const;
    bool operator==(const AOI& other) const { return y == other.y && dy == other.dy && x == other.x && dx == other.dx; }
};

/// A range of colour planes.
struct COI
{
    int first = 0;
    int count = 0;

    std::string toString() const;
};

}
