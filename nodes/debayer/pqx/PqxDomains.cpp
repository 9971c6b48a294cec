/*
 * Builds the lookup tables that take samples into a method's internal domain and back. logTables()
 * sets up the shared pair through set_domains(), which checks its arguments before it touches a
 * table.
 */
#include "nodes/debayer/pqx/PqxDomains.h"

#include "nodes/curves/DebayerLuts.h"

#include <cstdio>
#include <numeric>

namespace Kova
{
namespace
{

bool refuse(const char* text)
{
    std::fputs(text, stdout);
    return false;
}

}

// The first call builds the tables, and C++ makes other threads wait until they are done. These
// arguments pass all checks, so the result is not looked at.
const PqxDomains& PqxDomains::logTables()
{
    static const PqxDomains tables = [] {
        PqxDomains domains;
        domains.set_domains(linear, logarithmic, linear, 16);
        return domains;
    }();
    return tables;
}

bool PqxDomains::set_domains(int inDomain, int internalDomain, int outDomain, int bits)
{
    if (inDomain != linear || outDomain != linear)
        return refuse(
            "Debayer Error:\tInput and Output domains can be only 0, i.e. the input and output domains are linear.\n ");
    if (internalDomain != linear && internalDomain != logarithmic)
        return refuse("Debayer Error:\tThe internal domain value must be either 0 or 1:\n "
                      "Debayer Error:\t\t0 - Linear domain\n "
                      "Debayer Error:\t\t1 - Log domain\n ");
    // Stands before the range check, so no bit depth is refused for the logarithmic domain.
    if (internalDomain == logarithmic)
        bits = 16;
    if (bits < 1 || bits > 16)
        return refuse("Debayer Error:\tThe bit depth must be between 1 and 16.\n ");

    forwardLut.resize(std::size_t{1} << bits);
    std::iota(forwardLut.begin(), forwardLut.end(), std::uint16_t{0});
    backwardLut = forwardLut;
    if (internalDomain == logarithmic) {
        fillDebayerLut(forwardLut.data(), "PQX-In", bits, bits);
        fillDebayerLut(backwardLut.data(), "PQX-Out", bits, bits);
    }
    return true;
}

}
