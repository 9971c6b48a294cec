/*
 * Names a port's data type by using its enumerators as indexes into two tables.
 */
#include "graph/node/DataType.h"

namespace Kova
{

std::string DataType::toString() const
{
    // The entries stand in the order of `Kind`. The empty one belongs to `Value`, index 7, and is
    // never read, because values are named from the second table.
    static constexpr const char* kinds[] = {"Image",
                                            "Single precision floating point image",
                                            "Double precision floating point image",
                                            "Half precision floating point image",
                                            "Texture",
                                            "CUDA",
                                            "CUDA Image",
                                            "",
                                            "invalid type"};
    static constexpr const char* valueKinds[] = {"Invald type",
                                                 "boolean",
                                                 "double",
                                                 "vector of doubles",
                                                 "vector of pair of doubles",
                                                 "data table",
                                                 "large vector of U8",
                                                 "large vector of U16",
                                                 "histogram"};
    // `Histogram` and `Invalid` are the last enumerators and so the bounds of the tables; a number
    // above them, as from a cast, gives "unknown type". An enumerator added behind them needs a
    // new bound.
    if (m_kind == Value)
        return m_valueKind <= Histogram ? valueKinds[m_valueKind] : "unknown type";
    return m_kind <= Invalid ? kinds[m_kind] : "unknown type";
}

}
