#pragma once

#include <array>
#include <string>

namespace Kova
{

/// One number each for red, green and blue.
using RgbTriplet = std::array<double, 3>;

/// The first three numbers of a text whose pieces are separated by spaces. A piece counts by the number that it begins
/// with, or not at all. Throws where there are fewer.
RgbTriplet parseTriplet(const std::string& text);
/// With six significant digits.
std::string tripletText(const RgbTriplet& triplet);

}
