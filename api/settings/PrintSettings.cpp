#include "KovaRaw/KovaRawUtils.h"
#include "api/settings/DownscaleModes.h"
#include "api/settings/NameOf.h"
#include "api/settings/SettingsFields.h"
#include "foundation/Text.h"

namespace KovaRaw
{

using Kova::formatString;
using KovaRawPrivate::nameOf;

namespace
{

class Printer
{
public:
    template <class... Arguments>
    void line(const char* format, const Arguments&... arguments)
    {
        text += formatString(format, arguments...) + "\n";
    }
    /// Nothing for a value that has no name.
    void named(const char* label, const char* name)
    {
        if (name)
            line("%s %s", label, name);
    }
    void triple(const char* label, const std::array<double, 3>& values)
    {
        line("%s red: %f, green: %f, blue: %f", label, values[0], values[1], values[2]);
    }

    std::string text;
};

}

void KovaRawDecoderSettings::printSettings(std::FILE* out) const
{
    static constexpr const char* ranges[] = {"fullRange", "extendedRange", "legalRange"};
    static constexpr const char* spaces[] = {"Video - ITU709",
                                             "Nolic - CameraNative",
                                             "Video - P3",
                                             "SceneLinear - ACES",
                                             "Nolic - Film",
                                             "Nolic - WideGamut",
                                             "Nolic - Monochrome",
                                             "Video - Monochrome",
                                             "SceneLinear - WideGamut",
                                             "SceneLinear - CameraNative"};
    static constexpr const char* looks[] = {"KOVARAW_LOOK_NONE", "KOVARAW_LOOK_ORVEL_VIDEO", "KOVARAW_LOOK_CDL_VIDEO",
                                            "KOVARAW_LOOK_CDL_NOLIC"};

    const Fields& f = *m_fields;
    const auto* mode = KovaRawPrivate::downscaleModeRules(f.downscaleMode);
    Printer printer;
    printer.named("Cameratype:\t\t\t\t\t", KovaRawUtils::getCameraTypeAsText(f.cameraType));
    printer.named("Colorrange:\t\t\t\t\t", nameOf(ranges, f.colorEncodingRange));
    printer.named("Colorspace:\t\t\t\t\t", nameOf(spaces, f.colorSpace));
    printer.named("Illumination:\t\t\t\t\t", KovaRawUtils::getIlluminationAsText(f.illumination));
    printer.named("DebayeringMode:\t\t\t\t\t", KovaRawUtils::getDeBayeringModeAsText(f.deBayeringMode));
    printer.line("ISO:\t\t\t\t\t\t %d", f.iso);
    printer.line("Proxy factor:\t\t\t\t\t %d", f.proxyFactor);
    printer.line("Downscale factor:\t\t\t\t %f", f.downscaleFactor);
    printer.named("Downscale mode:\t\t\t\t\t",
                  mode && mode->printedName ? mode->printedName : "Unknown Downscale mode!");
    printer.line("Anamorph:\t\t\t\t\t %f", f.anamorphFactor);
    printer.line("Crispness:\t\t\t\t\t %d", f.sharpness);
    printer.line("Color blending:\t\t\t\t\t %f", f.colorBlending);
    printer.triple("Burnt in whitebalance:\t\t\t\t", f.burntInWhiteBalance);
    printer.triple("Desired whitebalance:\t\t\t\t", f.whiteBalance);
    printer.line("Color temperature:\t\t\t\t %f", f.colorTemperature);
    printer.line("Green/magenta tint:\t\t\t\t %f", f.tint);
    printer.line("Processing version:\t\t\t\t %.1f", f.processingVersion);
    printer.line(f.proxyMode ? "Running in proxy mode" : "Running in high quality mode");
    if (f.lookApplied) {
        printer.line("Applied look:");
        printer.triple("Printerlights:\t\t\t\t\t", f.printerLights);
        printer.triple("Slope:\t\t\t\t\t\t", f.slope);
        printer.triple("Offset:\t\t\t\t\t\t", f.offset);
        printer.triple("Power:\t\t\t\t\t\t", f.power);
        printer.line("Saturation factor:\t\t\t\t %f", f.saturation);
        if (f.lookLutApplied)
            printer.line("Custom LUT used, channels %d, depth %d, middle sample %d.", f.lookLutChannels, f.lookLutDepth,
                         f.lookLut.empty() ? 0 : f.lookLut[std::size_t(f.lookLutDepth) / 2]);
        else
            printer.line("Regular tonemap curve applied.");
        printer.named("Look Mode:", nameOf(looks, f.lookMode, "unknown look mode!"));
    } else {
        printer.line("No look applied.");
    }
    if (f.processingVersion >= 4.0) {
        if (f.ndFilter != 0 && f.ndFilter != 0xFFFF)
            printer.line("ND-filter lot:\t\t\t\t %d", f.ndFilter);
        else
            printer.line("No ND-filter used.");
    }
    std::fputs(printer.text.c_str(), out ? out : stdout);
}

}
