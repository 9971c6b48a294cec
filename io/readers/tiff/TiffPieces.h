#pragma once

#include <cstdint>

struct tiff;

namespace Kova::Strak
{

/// The strips or tiles of the current directory as they lie in the file, for the damage that libtiff doesn't look for.
class TiffPieces
{
public:
    enum class Deflate
    {
        Sound,
        FilledUp, ///< sound, and a last strip has rows beyond the picture
        Damaged
    };

    explicit TiffPieces(tiff* file);

    /// libtiff reads one that has no place from the start of the file.
    bool areAllWritten() const;
    /// Inflates each to its end. libtiff stops when it has its pixels, short of the checksum.
    Deflate checkDeflate() const;

private:
    tiff* m_file;
    bool m_areTiles;
    std::uint32_t m_count;
};

}
