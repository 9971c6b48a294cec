#pragma once

#include "KovaRaw/Enumerations.h"
#include "KovaRaw/ErrorValue.h"

namespace KovaRawPrivate
{

/// The anamorphic factors that a mode allows.
enum class Squeeze
{
    Any,
    Keeps1_3, ///< any, but a squeeze of 1.3 stays in the picture
    None,
    Not2_0,
    Not1_3,
    Only1_3
};

/// What can be special about footage, as flags.
enum Footage : unsigned
{
    AnyFootage = 0,
    FourByThree = 1,
    Squeezed1_3 = 2,
    Squeezed2_0 = 4
};

enum class Kernels
{
    Designed,
    Tabled,
    TabledForQen ///< tabled after the Qen debayering methods only
};

struct PictureSize
{
    int width;
    int height;
};

/// Columns and rows that don't become picture: how many in all, and how many of them on the left and on top.
struct Cut
{
    int horizontal;
    int vertical;
    int left;
    int top;
};

/// The part of a half-size proxy image that becomes picture. A width or height of 0 means all but the cut, and a cut of
/// 0 as much on the right and at the bottom as on the left and on top.
struct ProxyArea
{
    int left;
    int top;
    int width = 0;
    int height = 0;
    int horizontalCut = 0;
    int verticalCut = 0;
};

/// Stands for the size of half-size proxy pictures that follow the fraction of the mode.
constexpr PictureSize scaledByFraction{0, 0};

/// How a mode makes its picture.
struct Scaling
{
    unsigned footage; ///< all the flags that it takes
    const char* preset;
    Cut cut;
    Kernels kernels;
    ProxyArea proxyArea;
    PictureSize proxySize;
};

/// All that is known of a downscale mode.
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
    /// The first one counts whose flags the footage has.
    Scaling scalings[4];

    const Scaling& scalingFor(unsigned footage) const;
};

/// Null for a value outside the enumeration.
const DownscaleModeRules* downscaleModeRules(KovaRaw::DownscaleMode mode);
/// Writes the mode to which the factor belongs; false without one.
bool findDownscaleMode(double factor, KovaRaw::DownscaleMode& mode);

KovaRaw::ErrorValue downscaleModeRatio(KovaRaw::DownscaleMode mode, int& numerator, int& denominator);
KovaRaw::ErrorValue downscaleFactorRatio(double factor, int& numerator, int& denominator);

}
