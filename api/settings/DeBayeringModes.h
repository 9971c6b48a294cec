#pragma once

#include "KovaRaw/Enumerations.h"

namespace KovaRawPrivate
{

/// Two modes that the library chooses itself: for proxies of full size, and for monochrome footage.
constexpr auto linearDeBayering = KovaRaw::DeBayeringMode(4);
constexpr auto noDeBayering = KovaRaw::DeBayeringMode(5);

/// Debayering methods that need the same nodes around them and the same downscale filter.
enum class DebayerFamily
{
    None,
    Plain,
    Pqx,
    Qen
};

/// All that is known of a debayering mode.
struct DeBayeringModeRules
{
    KovaRaw::DeBayeringMode mode;
    const char* text; ///< for display; null where the mode isn't offered to hosts
    DebayerFamily family;
    const char* method;       ///< as the node type "debayering" calls it
    const char* openClMethod; ///< as the node type "DebayerOpenCl" calls it
};

/// Null for noDeBayering, and for any unknown number that a host has stored.
const DeBayeringModeRules* deBayeringModeRules(KovaRaw::DeBayeringMode mode);

}
