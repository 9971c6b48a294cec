/*
 * Translates the settings into key and value lists for the nodes that resize or crop. The
 * processing version decides whether the downscale factor or the mode selects the rules, and the
 * footage flags then pick one Scaling entry from them. That entry supplies presets, cuts, kernels
 * and proxy sizes, while sharpness and filter size follow from the debayering family and from
 * environment variables, which are read anew on each call. The two crop functions use fixed sensor
 * coordinates instead and throw where no crop applies.
 */
#include "api/chain/ScalingParameters.h"

#include "api/PublicError.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace KovaRawPrivate
{

using namespace KovaRaw;

namespace
{

constexpr const char* noScaling = "off";

/// Up to processing version 3.0 the downscale factor decides, whatever the mode.
const DownscaleModeRules& rulesFor(const ProcessingGraphSettings& settings)
{
    // Starts with a valid mode because the result of findDownscaleMode() isn't looked at.
    DownscaleMode mode = TWO_K_FROM_2880PX;
    if (settings.getProcessingVersion() <= 3.0)
        findDownscaleMode(settings.settings().getDownscaleFactor(), mode);
    else
        mode = settings.settings().getDownscaleMode();
    // A mode without rules is treated as TWO_K_FROM_2880PX. That entry must stay in the table,
    // since the fallback is dereferenced without a test.
    const DownscaleModeRules* rules = downscaleModeRules(mode);
    return rules ? *rules : *downscaleModeRules(TWO_K_FROM_2880PX);
}

const Scaling& scalingFor(const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    unsigned footage = s.isFourByThree() ? FourByThree : AnyFootage;
    // The factors are compared exactly, and one other than 1.3 or 2.0 adds no flag. The flags
    // combine: 4:3 footage with factor 2.0 gives FourByThree | Squeezed2_0.
    if (s.getAnamorphFactor() == 1.3)
        footage |= Squeezed1_3;
    else if (s.getAnamorphFactor() == 2.0)
        footage |= Squeezed2_0;
    return rulesFor(settings).scalingFor(footage);
}

bool isDesqueezed(const ProcessingGraphSettings& settings)
{
    // Footage with factor 2.0 is desqueezed in every mode, but with 1.3 a mode may keep the
    // squeeze.
    const double factor = settings.settings().getAnamorphFactor();
    return factor == 2.0 || (factor == 1.3 && rulesFor(settings).squeeze != Squeeze::Keeps1_3);
}

/// A value that is no integer as a whole counts as 0.
std::optional<int> environmentNumber(const char* name)
{
    // An unset variable gives nullopt rather than 0, so that callers can tell it from a number and
    // use their own default.
    const char* value = std::getenv(name);
    if (!value)
        return std::nullopt;
    std::string_view text = value;
    const std::optional<int> number = Kova::takeNumber<int>(text);
    return number && text.empty() ? *number : 0;
}

/// The resampler's scale of sharpness for the one of the settings.
int filterSharpness(const ProcessingGraphSettings& settings)
{
    // Hosts may ask for the size of a picture before the settings are valid.
    const int s = std::clamp(settings.settings().getSharpness(), 0, 300);
    // The cast truncates, so adding 0.5 rounds. Sharpness 100 gives 145 - 15 = 130 for Plain and 5
    // + 85 = 90 by default. Both curves start at 0 and meet again at 300, the upper end of the
    // clamp. Without debayering the setting has no influence.
    switch (settings.debayerFamily()) {
    case DebayerFamily::Plain:
        return static_cast<int>(s * 1.45 - s * 0.0015 * s + 0.5);
    case DebayerFamily::None:
        return 100;
    default:
        return static_cast<int>(s * 0.0005 * s + s * 0.85 + 0.5);
    }
}

/// The sharpness from which on the filters limit their ringing.
int sharpnessLimit(const ProcessingGraphSettings& settings, bool isSharpDebayering)
{
    // Out of reach, as filterSharpness() yields at most 300.
    constexpr int never = 999;
    // A number from 0 up overrides the choice below, and so does text that isn't a number, because
    // it counts as 0. A negative number leaves the choice to the mode.
    const std::optional<int> wanted = environmentNumber("KOVARAW_DOWNSCALE_SHARPNESS_LIMIT");
    if (wanted && *wanted >= 0)
        return *wanted;
    const DownscaleMode mode = settings.settings().getDownscaleMode();
    // Tests a range of the enum, so a mode inserted between these two would lose its limit as
    // well.
    if (mode >= FOUR_K_DCI_1_78_FROM_3414PX && mode <= QUAD_HD_FROM_2880PX)
        return never;
    return isSharpDebayering ? 0 : 200;
}

int filterSize(const ProcessingGraphSettings& settings, bool isSharpDebayering, bool isTabled)
{
    // Also relies on the order of the enum: the modes up to NATIVE_2868PX are taken as those of
    // native size.
    const bool isNativeSize = settings.settings().getDownscaleMode() <= NATIVE_2868PX;
    // Tabled kernels have fixed sizes, so the environment variable isn't asked for them.
    if (isTabled)
        return isNativeSize && settings.isQen() && settings.getProcessingVersion() == 4.0 ? 15 : 9;
    const std::optional<int> wanted = environmentNumber("KOVARAW_DOWNSCALE_FILTERSIZE");
    // An unset variable equals neither number, and other sizes are ignored.
    if (wanted == 7 || wanted == 9)
        return *wanted;
    return isSharpDebayering ? 9 : 7;
}

NodeParameters cropParameters(int width, int height, int x, int y)
{
    return {{"setCropDX", width}, {"setCropDY", height}, {"setCropX", x}, {"setCropY", y}};
}

}

NodeParameters downscaleParameters(const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    const Scaling& scaling = scalingFor(settings);
    const bool isSharpDebayering = settings.isQen() || settings.debayerFamily() == DebayerFamily::Pqx;
    const bool isTabled =
        scaling.kernels == Kernels::Tabled || (scaling.kernels == Kernels::TabledForQen && settings.isQen());
    // Compares the sharpness as set, before any clamping. An unset variable becomes -1, which no
    // sharpness of 0 or more matches. On a match, method 1 is sent with sharpness 100 in place of
    // the converted value.
    const bool isCameraReference =
        s.getDownscaleFactor() == 1.5 &&
        s.getSharpness() == environmentNumber("KOVARAW_DOWNSCALE_SHARPNESS_CAMERA_REFERENCE").value_or(-1);

    // A downscale factor of 0.0 turns scaling off whatever preset the mode has. The filter size
    // goes out as text, unlike the sharpness and its limit.
    NodeParameters parameters{
        {"anamorph", std::string(!isDesqueezed(settings)        ? "none"
                                 : s.getAnamorphFactor() == 2.0 ? "compress"
                                                                : "hawk")},
        {"method", isCameraReference ? 1 : 0},
        {"sharpness", isCameraReference ? 100 : filterSharpness(settings)},
        {"downscale", std::string(s.getDownscaleFactor() == 0.0 ? noScaling : scaling.preset)},
        {"filterSize", std::to_string(filterSize(settings, isSharpDebayering, isTabled))},
        {"sharpnessLimit", sharpnessLimit(settings, isSharpDebayering)},
    };
    // Only version 4.0 gets these keys. For other versions isTabled still affects the filter size
    // above, though it isn't sent.
    if (settings.getProcessingVersion() == 4.0) {
        parameters.push_back({"horizontalCut", scaling.cut.horizontal});
        parameters.push_back({"verticalCut", scaling.cut.vertical});
        parameters.push_back({"horizontalOffset", scaling.cut.left});
        parameters.push_back({"verticalOffset", scaling.cut.top});
        parameters.push_back({"useTabulatedFilter", isTabled});
    }
    return parameters;
}

bool hasFixedProxySize(const ProcessingGraphSettings& settings)
{
    // The width alone tells whether a size is fixed; scaledByFraction marks the entries without
    // one.
    return settings.getProcessingVersion() == 4.0 && scalingFor(settings).proxySize.width != scaledByFraction.width;
}

NodeParameters proxyParameters(const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    const Scaling& scaling = scalingFor(settings);
    const ProxyArea area = settings.getProcessingVersion() == 4.0 ? scaling.proxyArea : ProxyArea{0, 0};
    NodeParameters parameters{
        {"setInputOffsetX", area.left},
        {"setInputOffsetY", area.top},
        {"setXCut", area.horizontalCut},
        {"setYCut", area.verticalCut},
        {"setInputWidth", area.width},
        {"setInputHeight", area.height},
        {"methodByName", std::string("bilinear")},
    };
    // Returns early so that a fixed size and a fraction are never sent together.
    if (hasFixedProxySize(settings)) {
        parameters.push_back({"width", scaling.proxySize.width});
        parameters.push_back({"height", scaling.proxySize.height});
        return parameters;
    }
    // These stay where a factor or a mode has no fraction.
    int numerator = 1, denominator = 1;
    // A factor of 0.0 takes this branch at version 4.0 too, so the mode's fraction isn't applied
    // when scaling is off.
    if (settings.getProcessingVersion() < 4.0 || s.getDownscaleFactor() == 0.0)
        downscaleFactorRatio(s.getDownscaleFactor(), numerator, denominator);
    else
        downscaleModeRatio(s.getDownscaleMode(), numerator, denominator);
    parameters.push_back({"scaleFractionNumerator", numerator});
    parameters.push_back({"scaleFractionDenominator", denominator});
    // The factor below is sent even where this is false, as with 1.3 footage whose squeeze is
    // kept.
    parameters.push_back({"scaleAnamorph", isDesqueezed(settings)});
    parameters.push_back({"anamorphFactor", s.getAnamorphFactor()});
    return parameters;
}

NodeParameters openGateCropParameters(const ProcessingGraphSettings& settings)
{
    const int border = settings.getOpenGateBorder();
    if (border == 0)
        throw ErrorValue(
            ErrorCodes::Internal,
            "Error parameterising internal image handler: unknown error parameterising open gate border correction");
    // With a border of 2 this keeps 3420 x 2198 pixels, starting at (2, 2).
    return cropParameters(3424 - 2 * border, 2202 - 2 * border, border, border);
}

NodeParameters monochromeCropParameters(const ProcessingGraphSettings& settings)
{
    // Goes by the mode at every version, unlike rulesFor(), which goes by the factor up to 3.0.
    switch (settings.settings().getDownscaleMode()) {
    case NATIVE_2868PX:
    case TWO_K_FROM_2868PX:
        return cropParameters(2868, settings.settings().isFourByThree() ? 2152 : 1614, 6, 4);
    // From here on the crops differ in height but share a centre near row 1100: 140 + 1920 / 2 =
    // 1100 and 385 + 1430 / 2 = 1100. A new height therefore needs its own offset.
    case FOUR_K_DCI_1_78_FROM_3414PX:
    case FOUR_K_1_78_FROM_3414PX:
        return cropParameters(3414, 1920, 5, 140);
    case FOUR_K_DCI_1_85_FROM_3414PX:
    case FOUR_K_1_85_FROM_3414PX:
    case QUAD_HD_1_85_FROM_3414PX:
        return cropParameters(3414, 1845, 5, 177);
    case FOUR_K_2_39_FROM_3414PX:
    case QUAD_HD_2_39_FROM_3414PX:
        return cropParameters(3414, 1430, 5, 385);
    default:
        throw ErrorValue(ErrorCodes::Internal,
                         "Error parameterising internal image handler: unknown error parameterising crop");
    }
}

}
