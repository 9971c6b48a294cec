#pragma once

#include "KovaRaw/Enumerations.h"
#include "KovaRaw/ErrorValue.h"

namespace KovaRawPrivate
{

/// The anamorphic factors that a mode allows.
enum class Squeeze
{
    Any,
    None,
    Not2_0,
    Not1_3,
    Only1_3
};

/// What the settings have to know of a downscale mode.
struct DownscaleModeRules
{
    /// Null where the settings are printed without a name.
    const char* printedName;
    const char* text;
    /// Output size / input size; 0 / 0 where no fraction is defined.
    int numerator;
    int denominator;
    /// The one downscale factor that belongs to the mode, or 0. Processing versions up to 3.0 know only these modes.
    double factor;
    Squeeze squeeze;
    bool halfSizeProxy;
    /// Made for the open gate image, 3424 pixels wide; otherwise for 2880 pixels.
    bool openGate;
    /// Gives way to a mode for the other width when a frame has that.
    bool givesWay;
};

/// Null for a value outside the enumeration.
const DownscaleModeRules* downscaleModeRules(KovaRaw::DownscaleMode mode);
/// Writes the mode to which the factor belongs; false without one.
bool findDownscaleMode(double factor, KovaRaw::DownscaleMode& mode);

KovaRaw::ErrorValue downscaleModeRatio(KovaRaw::DownscaleMode mode, int& numerator, int& denominator);
KovaRaw::ErrorValue downscaleFactorRatio(double factor, int& numerator, int& denominator);

}
