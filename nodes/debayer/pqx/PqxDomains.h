#pragma once

#include <cstdint>
#include <vector>

namespace Kova
{

/// The tables into and out of the domain in which a PQX method compares samples. Below 255 the logarithmic ones change
/// nothing.
struct PqxDomains
{
    static constexpr int linear = 0;
    static constexpr int logarithmic = 1;

    /// The one pair of tables that all logarithmic methods share.
    static const PqxDomains& logTables();

    /// Only the internal domain may be logarithmic, and then has 16 bits whatever is asked for. A refusal is printed to
    /// standard output and changes nothing.
    bool set_domains(int inDomain, int internalDomain, int outDomain, int bits);

    int maxInternal() const { return static_cast<int>(backwardLut.size()) - 1; }

    std::vector<std::uint16_t> forwardLut;
    std::vector<std::uint16_t> backwardLut;
};

}
