/*
 * Fills the two conversion tables once, on first use, and hands out that same instance afterwards.
 */
#include "nodes/debayer/PqxLogTables.h"

#include "nodes/curves/DebayerLuts.h"

namespace Kova
{

const PqxLogTables& PqxLogTables::instance()
{
    static const PqxLogTables tables;
    return tables;
}

PqxLogTables::PqxLogTables()
{
    fillDebayerLut(forward.data(), "PQX-In", 16, 16);
    fillDebayerLut(backward.data(), "PQX-Out", 16, 16);
}

}
