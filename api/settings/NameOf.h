#pragma once

#include <cstddef>

namespace KovaRawPrivate
{

/// The name of a value of an enumeration that counts from 0. A host can store any number in an enumeration:
/// those without a name give `otherwise`.
template <std::size_t count>
const char* nameOf(const char* const (&names)[count], int value, const char* otherwise = nullptr)
{
    return static_cast<unsigned>(value) < count ? names[value] : otherwise;
}

}
