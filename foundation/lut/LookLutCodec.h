#pragma once

#include "foundation/ByteView.h"
#include "foundation/memory/LargeVector.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace Kova
{

/// The tone curve that travels with a frame: 4096 entries of 12 bits, two of them in three bytes.
constexpr std::size_t lookLutEntries = 4096;
constexpr std::size_t packedLookLutSize = lookLutEntries / 2 * 3;

/// How the packed curve of a frame travels in the metadata of its image: under this name, as this type.
constexpr const char* lookLutEntry = "KovaFileHeaderV3.LookLut";
using PackedLookLut = LargeVector<unsigned char>;

/// Drops the bits above the twelfth.
std::vector<unsigned char> packLookLut(const std::vector<std::uint16_t>& entries);
/// Throws unless these are the bytes of one packed curve.
std::vector<std::uint16_t> unpackLookLut(const ByteView& packed);

}
