/*
 * Tests an alignment before use and gives alignments, areas and plane ranges a short text form,
 * such as error messages quote.
 */
#include "Portabel/CordalIP/Alignment.h"

#include "foundation/ErrorValue.h"

namespace Tobrik
{

// Padding, rowMultiple and extraRows go untested, since layoutOf raises values that are too low.
// The returned reference lets a caller check and pass on in one expression.
const Alignment& Alignment::checked() const
{
    if (scanlinestart < 1)
        throw Kova::ErrorValue("invalid alignment (%s): scanlinestart shall _not_ be < 1!", toString());
    if (imagestart < 1)
        throw Kova::ErrorValue("invalid alignment (%s): imagestart shall _not_ be < 1!", toString());
    return *this;
}

std::string Alignment::toString() const
{
    return Kova::formatString("(%d,%d,%d,%d,%d)", imagestart, scanlinestart, padding, rowMultiple, extraRows);
}

bool Alignment::operator==(const Alignment& other) const
{
    return imagestart == other.imagestart && scanlinestart == other.scanlinestart && padding == other.padding &&
           rowMultiple == other.rowMultiple && extraRows == other.extraRows;
}

std::string AOI::toString() const
{
    return Kova::formatString("[%d:%d][%d:%d]", y, dy, x, dx);
}

std::string COI::toString() const
{
    return Kova::formatString("[%d:%d]", first, count);
}

}
