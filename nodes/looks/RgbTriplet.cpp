/*
 * Converts between three numbers and their text form, for the nodes that take colour values as
 * messages.
 */
#include "nodes/looks/RgbTriplet.h"

#include "foundation/ErrorValue.h"

#include <cmath>
#include <string_view>

namespace Kova
{

RgbTriplet parseTriplet(const std::string& text)
{
    RgbTriplet triplet{};
    std::size_t found = 0;
    for (std::size_t start = 0; found < triplet.size(); ++start) {
        // The end shows only one past the size: "1 2" has two pieces, after which start is 4 and
        // exceeds 3. Repeated spaces just yield empty pieces.
        if (start > text.size())
            throw ErrorValue("three numbers expected, not '%s'", text);
        const std::size_t end = std::min(text.find(' ', start), text.size());
        std::string_view piece = std::string_view(text).substr(start, end - start);
        const auto number = takeDouble(piece);
        if (number && std::isfinite(*number))
            triplet[found++] = *number;
        start = end;
    }
    return triplet;
}

std::string tripletText(const RgbTriplet& triplet)
{
    return formatString("%g %g %g", triplet[0], triplet[1], triplet[2]);
}

}
