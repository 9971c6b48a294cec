#pragma once

namespace KovaRawPrivate
{

/// Whether the environment variable that KeyStore.h names is "off". validate() then accepts a downscale factor of 0.0,
/// which switches scaling off. The variable is read once per process.
bool isHiddenDownscaleSwitchOn();

}
