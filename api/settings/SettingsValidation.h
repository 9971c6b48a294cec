#pragma once

namespace KovaRawPrivate
{

/// Whether the environment lets a downscale factor of 0.0 pass, which switches scaling off for checks of the decode.
/// Read once per process.
bool isHiddenDownscaleSwitchOn();

}
