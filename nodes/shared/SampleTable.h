#pragma once

#include "graph/node/ImageOperation.h"

namespace Kova
{

/// A table has an entry for every value of a sample.
constexpr int lutEntries = 65536;

template <class Curve>
void fillEntries(std::uint16_t* entries, const Curve& curve)
{
    for (int i = 0; i < lutEntries; ++i)
        entries[i] = toSample(curve(i));
}

/// `out` may be `in`.
void lookUpSamples(const std::uint16_t* in, std::uint16_t* out, int width, const std::uint16_t* entries);

/// Replaces the samples of the first `planes` planes by their entries.
inline void lookUpRows(const ConstRows& in, const Rows& out, int planes, int width, const std::uint16_t* entries)
{
    for (int plane = 0; plane < planes; ++plane)
        lookUpSamples(in[plane], out[plane], width, entries);
}

}
