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
    None,     ///< only footage without a squeeze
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

/// Where the coefficients of the downscale filter come from.
enum class Kernels
{
    Designed,    ///< computed for the ratio and the sharpness
    Tabled,      ///< taken from stored tables
    TabledForQen ///< tabled where the footage is debayered with QEN-3, otherwise designed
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

/// The part of the debayered half-size image that becomes the proxy picture. A proxy of fixed size takes `width` by
/// `height`, or the whole image where they are 0. One that is scaled by a fraction takes all but the cuts; where a cut
/// is 0, `left` or `top` is left out on both sides.
struct ProxyArea
{
    int left;
    int top;
    int width = 0;
    int height = 0;
    int horizontalCut = 0;
    int verticalCut = 0;
};

/// A `proxySize` that isn't fixed: the half-size proxy is scaled by the fraction of its mode.
constexpr PictureSize scaledByFraction{0, 0};

/// How a mode makes its picture from one kind of footage.
struct Scaling
{
    unsigned footage;   ///< the Footage flags that must all be set for this scaling to apply
    const char* preset; ///< the parameter "downscale" of the node "DownScale", which names the ratio
    Cut cut;
    Kernels kernels;
    ProxyArea proxyArea;
    PictureSize proxySize;
};

/// All that is known of a downscale mode.
struct DownscaleModeRules
{
    KovaRaw::DownscaleMode mode;
    /// The name in printSettings and in messages; null for the modes that are printed as unknown.
    const char* printedName;
    const char* text; ///< for display
    /// Output size / input size; 0 / 0 where no fraction is defined.
    int numerator;
    int denominator;
    /// The one downscale factor that belongs to the mode, or 0. Processing versions up to 3.0 know only these modes.
    double factor;
    Squeeze squeeze;
    bool halfSizeProxy; ///< whether a proxy factor of 2 is allowed
    /// Made for the open gate image, 3424 pixels wide; otherwise for 2880 pixels.
    bool openGate;
    /// Whether setFromFileHeader replaces the mode by a 2K one where the frame has the other of the two widths.
    bool givesWay;
    /// The first one that fits the footage applies, so the last one in use is for AnyFootage.
    Scaling scalings[4];

    const Scaling& scalingFor(unsigned footage) const;
};

/// Null for a value outside the enumeration.
const DownscaleModeRules* downscaleModeRules(KovaRaw::DownscaleMode mode);
/// Writes the mode to which the factor belongs; false without one.
bool findDownscaleMode(double factor, KovaRaw::DownscaleMode& mode);

/// Output size / input size. Where there is no such fraction these answer an error and leave the arguments alone.
KovaRaw::ErrorValue downscaleModeRatio(KovaRaw::DownscaleMode mode, int& numerator, int& denominator);
KovaRaw::ErrorValue downscaleFactorRatio(double factor, int& numerator, int& denominator);

}
