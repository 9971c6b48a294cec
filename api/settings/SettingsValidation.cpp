#include "api/settings/SettingsValidation.h"

#include "api/PublicError.h"
#include "api/settings/DownscaleModes.h"
#include "api/settings/SettingsFields.h"
#include "foundation/KeyStore.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace KovaRaw
{

using KovaRawPrivate::downscaleModeRules;
using KovaRawPrivate::Squeeze;

namespace
{

using Triple = std::array<double, 3>;

template <class... Arguments>
void require(bool rule, ErrorCodes::Code code, const char* format, const Arguments&... arguments)
{
    if (!rule)
        throw Kova::ErrorValue(code, "KOVARAW Decoder Settings: %s", Kova::formatString(format, arguments...));
}

/// False for NaN, as every rule here has to be.
template <class T>
bool within(T value, T lowest, T highest)
{
    return value >= lowest && value <= highest;
}

template <class Rule>
bool each(const Triple& triple, Rule rule)
{
    return std::all_of(triple.begin(), triple.end(), rule);
}

void validateCamera(CameraType camera, double version, int iso, double cct, double tint)
{
    constexpr auto outOfRange = ErrorCodes::OutOfRange;
    if (camera == KOVARAW_CAMERA_ORVEL) {
        if (version < 3.0)
            require(within(iso, 50, 1600), outOfRange, "exposure index %d out of range [50 .. 1600]", iso);
        else
            require(within(iso, 50, 3200), outOfRange, "exposure index %d out of range [50 ... 3200]", iso);
        require(within(cct, 2000.0, 11000.0), outOfRange,
                "color temperature %lf out of range [2000 ... 11000] for camera ORVEL", cct);
        require(within(tint, -12.0, 12.0), outOfRange,
                "green magenta tint %lf out of range [-12.0 ... 12.0] for camera ORVEL", tint);
        return;
    }
    require(within(iso, 50, 500), outOfRange, "exposure index %d out of range [50 ... 500]", iso);
    if (camera == KOVARAW_CAMERA_ZARN1 || camera == KOVARAW_CAMERA_ZARN2) {
        require(within(cct, 3200.0, 7000.0), outOfRange,
                "color temperature out of range [3200 ... 7000] for camera Zarn1/Zarn2");
        require(within(tint, -8.0, 8.0), outOfRange,
                "green magenta tint out of range [-8.0 ... 8.0] for camera Zarn1/Zarn2.");
        require(version == 1.0, outOfRange, "processing version not available for camera Zarn1/Zarn2. Use 1.0.");
    } else {
        require(within(cct, 2000.0, 11000.0), outOfRange,
                "color temperature out of range [2000 ... 11000] for unknown camera model");
        require(within(tint, -8.0, 8.0), outOfRange,
                "green magenta tint out of range [-8.0 ... 8.0] for unknown camera model");
    }
}

bool isDownscaleFactor(double factor)
{
    DownscaleMode mode;
    return KovaRawPrivate::findDownscaleMode(factor, mode) ||
           (factor == 0.0 && KovaRawPrivate::isHiddenDownscaleSwitchOn());
}

void validateDownscale(DownscaleMode mode, double factor, double version, double anamorph, bool fourByThree)
{
    constexpr auto unsupported = ErrorCodes::UnsupportedCombination;
    const auto* rules = downscaleModeRules(mode);
    if (version <= 3.0) {
        require(isDownscaleFactor(factor), unsupported, "downscaling factor not supported in this processing version");
        require(!rules || rules->factor != 0, unsupported, "downscale mode not supported in this processing version");
        return;
    }
    require(isDownscaleFactor(factor), ErrorCodes::IllegalSetting, "illegal downscaling factor.");
    const Squeeze squeeze = rules ? rules->squeeze : Squeeze::Any;
    require(squeeze != Squeeze::None || anamorph == 1.0, unsupported,
            "anamorphic desqueeze not yet supported for this downscale mode!");
    require(squeeze != Squeeze::Not2_0 || anamorph != 2.0, unsupported,
            "anamorphic desqueeze of factor 2.0 not yet supported for this downscale mode!");
    require(squeeze != Squeeze::Only1_3 || anamorph == 1.3, unsupported,
            "This downscale mode does only support anamorphic desqueeze of factor 1.3.");
    require(squeeze != Squeeze::Not1_3 || anamorph != 1.3, unsupported,
            "This downscale mode does not support anamorphic desqueeze of factor 1.3.");
    require(squeeze != Squeeze::Only1_3 || fourByThree, unsupported,
            "This downscale mode is only supported with 4:3 footage.");
}

void validateCdl(double saturation, const Triple& power, const Triple& slope)
{
    constexpr auto illegal = ErrorCodes::IllegalSetting;
    require(saturation >= 0, illegal, "illegal saturation factor. Only non negative values allowed!");
    require(each(power, [](double p) { return p > 0; }), illegal,
            "look, power value to low. Only positive values are allowed!");
    require(each(slope, [](double s) { return s >= 0; }), illegal,
            "look, slope value to low. Only non negative values allowed!");
}

void validateCameraLook(double saturation, const Triple& power, const Triple& slope, const Triple& offset,
                        const Triple& lights)
{
    constexpr auto outOfRange = ErrorCodes::OutOfRange;
    const auto atLeast = [](double limit) { return [limit](double value) { return value >= limit; }; };
    const auto atMost = [](double limit) { return [limit](double value) { return value <= limit; }; };
    require(within(saturation, 0.0, 2.0), outOfRange, "illegal saturation factor. Range is from 0.0 to 2.0!");
    require(each(power, atLeast(0.5)), outOfRange, "look, power value to low. Range is from 0.5 to 2.0!");
    require(each(slope, atLeast(0.5)), outOfRange, "look, slope value to low. Range is from 0.5 to 2.0!");
    require(each(offset, atLeast(-0.5)), outOfRange, "look, offset value to low. Range is from -0.5 to 0.5!");
    require(each(power, atMost(2.0)), outOfRange, "look, power value to high. Range is from 0.5 to 2.0!");
    require(each(slope, atMost(2.0)), outOfRange, "look, slope value to high. Range is from 0.5 to 2.0!");
    require(each(offset, atMost(0.5)), outOfRange, "look, offset value to high. Range is from -0.5 to 0.5!");
    require(each(lights, [](double light) { return within(light, -1.0, 1.0); }), outOfRange,
            "look, printer lights values (%f, %f, %f) out of range. Legal range is from -1.0 to 1.0!", lights[0],
            lights[1], lights[2]);
}

}

ErrorValue KovaRawDecoderSettings::validate() const
{
    return KovaRawPrivate::asPublicResult(ErrorCodes::Internal, [this] {
        constexpr auto illegal = ErrorCodes::IllegalSetting;
        constexpr auto outOfRange = ErrorCodes::OutOfRange;
        const Fields& f = *m_fields;
        const ColorEncoding encoding = getColorEncoding();

        require(within<int>(f.colorEncodingRange, 0, 2), illegal, "no legal color encoding range set");
        require(within<int>(f.colorSpace, 0, 9), illegal, "color space not yet supported.");
        require(!f.monochromeSensor || f.colorSpace == KOVARAW_CS_NOLIC_MONOCHROME ||
                    f.colorSpace == KOVARAW_CS_VIDEO_MONOCHROME,
                illegal, "color space not supported for monochrome footage.");
        require(f.processingVersion >= 4.0 || (f.colorSpace != KOVARAW_CS_SCENE_LINEAR_WIDE_GAMUT &&
                                               f.colorSpace != KOVARAW_CS_SCENE_LINEAR_CAMERA_NATIVE),
                illegal, "color space not supported in this processign version.");
        if (f.lookApplied) {
            require(encoding != KOVARAW_ENCODING_NOLIC || f.lookMode == KOVARAW_LOOK_CDL_NOLIC, illegal,
                    "look mode not supported for Nolic colour space.");
            require(encoding != KOVARAW_ENCODING_SCENE_LINEAR, illegal,
                    "look not supported for scene linear colour spaces.");
            require(f.processingVersion >= 4.0, ErrorCodes::UnsupportedCombination,
                    "look only supported in processing version 4.0 and higher.");
        }
        require(f.illumination <= 0, illegal, "illegal data for illumination");
        validateDownscale(f.downscaleMode, f.downscaleFactor, f.processingVersion, f.anamorphFactor, f.fourByThree);
        validateCamera(f.cameraType, f.processingVersion, f.iso, f.colorTemperature, f.tint);

        require(f.anamorphFactor == 1.0 || f.anamorphFactor == 1.3 || f.anamorphFactor == 2.0, illegal,
                "illegal value %1.0f for pixel aspect. Please use 1.0, 1.3 or 2.0", f.anamorphFactor);
        require(within(f.sharpness, 0, 300), outOfRange, "crispness value out of range [0 ... 300] i.e. [0.0 ... 3.0]");
        require(within(f.colorBlending, 0.0, 1.0), outOfRange, "colour saturation value out of range [0.0 ... 1.0]");
        static constexpr const char* channels[] = {"red", "green", "blue"};
        for (std::size_t i = 0; i < 3; ++i)
            require(within(f.whiteBalance[i], 0.0, 16.0), outOfRange,
                    "white balance %s factor %lf out of range [0.0 ... 16.0]", channels[i], f.whiteBalance[i]);
        require(f.processingVersion >= 3.0 ||
                    (f.colorSpace != KOVARAW_CS_NOLIC_FILM && f.colorSpace != KOVARAW_CS_NOLIC_WIDE_GAMUT),
                illegal,
                "color space not available in this processing version. Please choose CameraNative, ITU709 or P3");

        if (f.proxyMode) {
            const auto* rules = downscaleModeRules(f.downscaleMode);
            require(f.proxyFactor != 2 || !rules || rules->halfSizeProxy, illegal,
                    "half size proxy mode not supported for this upscale mode.");
            require(!f.monochromeSensor, illegal, "proxy mode not supported for monochrome processing.");
            require(within(f.proxyFactor, 1, 2), illegal, "illegal proxy factor. Must be 1 or 2!");
        }
        require(f.processingVersion >= 3.0 || f.deBayeringMode == KOVARAW_DEBAYER_QEN_1_HW, illegal,
                "selected debayer mode is not supported for processing version %.2f. Please use version 3.0 and above",
                f.processingVersion);

        if (f.processingVersion >= 4.0) {
            if (f.lookApplied && (f.lookMode == KOVARAW_LOOK_CDL_VIDEO || f.lookMode == KOVARAW_LOOK_CDL_NOLIC))
                validateCdl(f.saturation, f.power, f.slope);
            if (f.lookApplied && f.lookMode == KOVARAW_LOOK_ORVEL_VIDEO) {
                validateCameraLook(f.saturation, f.power, f.slope, f.offset, f.printerLights);
                require(!f.lookLutApplied || f.integratedLookLut != KOVARAW_INTEGRATED_LUT_NONE || !f.lookLut.empty(),
                        ErrorCodes::MissingLookLut, "no look LUT set! Please set LUT from file or check your metadata");
            }
            require(f.ndFilter <= 1 || f.ndFilter == 0xFFFF, illegal,
                    "illegal value for ND Filter. Allowed values: 0, 1, 0xFFFF.");
        }

        // The wanted gains are divided by these.
        require(f.monochromeSensor ||
                    each(f.burntInWhiteBalance, [](double gain) { return gain > 0 && std::isfinite(gain); }),
                ErrorCodes::ErroneousMetadata, "burnt in white balance (%f, %f, %f) is not positive",
                f.burntInWhiteBalance[0], f.burntInWhiteBalance[1], f.burntInWhiteBalance[2]);
    });
}

}

namespace KovaRawPrivate
{

bool isHiddenDownscaleSwitchOn()
{
    static const bool isOn = [] {
        const char* value = std::getenv(KovaCryptography::decipherStoredName().c_str());
        return value && std::strcmp(value, "off") == 0;
    }();
    return isOn;
}

}
