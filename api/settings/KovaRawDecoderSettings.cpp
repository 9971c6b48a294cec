#include "api/PublicError.h"
#include "api/settings/DownscaleModes.h"
#include "api/settings/SettingsFields.h"
#include "nodes/looks/OrvelLookFile.h"

#include <tuple>

namespace KovaRaw
{

using KovaRawPrivate::downscaleModeRules;
using KovaRawPrivate::publicError;

namespace
{

constexpr double firstVersionWithLookFiles = 4.0;

}

ColorEncoding encodingOf(ColorSpace space)
{
    switch (space) {
    case KOVARAW_CS_NOLIC_CAMERA_NATIVE:
    case KOVARAW_CS_NOLIC_FILM:
    case KOVARAW_CS_NOLIC_WIDE_GAMUT:
    case KOVARAW_CS_NOLIC_MONOCHROME:
        return KOVARAW_ENCODING_NOLIC;
    case KOVARAW_CS_SCENE_LINEAR_ACES:
    case KOVARAW_CS_SCENE_LINEAR_WIDE_GAMUT:
    case KOVARAW_CS_SCENE_LINEAR_CAMERA_NATIVE:
        return KOVARAW_ENCODING_SCENE_LINEAR;
    default:
        return KOVARAW_ENCODING_VIDEO;
    }
}

KovaRawDecoderSettings::KovaRawDecoderSettings() : m_fields(std::make_unique<Fields>()) {}

KovaRawDecoderSettings::KovaRawDecoderSettings(const KovaRawDecoderSettings& other)
    : m_fields(std::make_unique<Fields>(*other.m_fields))
{
    if (m_fields->processingVersion < firstVersionWithLookFiles)
        m_fields->lookParameterFile.reset();
}

KovaRawDecoderSettings& KovaRawDecoderSettings::operator=(const KovaRawDecoderSettings& other)
{
    if (this != &other)
        m_fields = std::move(KovaRawDecoderSettings(other).m_fields);
    return *this;
}

KovaRawDecoderSettings::~KovaRawDecoderSettings() = default;

bool KovaRawDecoderSettings::operator==(const KovaRawDecoderSettings& other) const
{
    const auto all = [](const Fields& fields) {
        const auto& [range, space, illumination, camera, deBayering, downscale, look, integratedLut, iso, proxyFactor,
                     sharpness, factor, anamorph, blending, burntIn, balance, temperature, tint, version, proxy, lights,
                     slope, offset, power, luma, saturation, applied, file, lutApplied, lut, depth, channels, filter,
                     fourByThree, upres, monochrome] = fields;
        return std::tie(range, space, illumination, camera, deBayering, downscale, look, integratedLut, iso,
                        proxyFactor, sharpness, factor, anamorph, blending, burntIn, balance, temperature, tint,
                        version, proxy, lights, slope, offset, power, luma, saturation, applied, file, lutApplied, lut,
                        depth, channels, filter, fourByThree, upres, monochrome);
    };
    return all(*m_fields) == all(*other.m_fields);
}

bool KovaRawDecoderSettings::operator!=(const KovaRawDecoderSettings& other) const
{
    return !(*this == other);
}

// Accessors that only read or store.
#define GETTER(Type, getter, field)                                                                                    \
    Type KovaRawDecoderSettings::getter() const                                                                        \
    {                                                                                                                  \
        return m_fields->field;                                                                                        \
    }
#define VALUE(Type, getter, setter, field)                                                                             \
    GETTER(Type, getter, field)                                                                                        \
    ErrorValue KovaRawDecoderSettings::setter(Type value)                                                              \
    {                                                                                                                  \
        m_fields->field = value;                                                                                       \
        return {};                                                                                                     \
    }
#define TRIPLE_GETTER(getter, field)                                                                                   \
    void KovaRawDecoderSettings::getter(double& red, double& green, double& blue) const                                \
    {                                                                                                                  \
        std::tie(red, green, blue) = std::tuple_cat(m_fields->field);                                                  \
    }
#define TRIPLE(getter, setter, field)                                                                                  \
    TRIPLE_GETTER(getter, field)                                                                                       \
    ErrorValue KovaRawDecoderSettings::setter(double red, double green, double blue)                                   \
    {                                                                                                                  \
        m_fields->field = {red, green, blue};                                                                          \
        return {};                                                                                                     \
    }

VALUE(CameraType, getCameraType, setCameraType, cameraType)
VALUE(bool, isFourByThree, setFourByThree, fourByThree)
VALUE(bool, getFourByThreeMode, setFourByThreeMode, fourByThree)
VALUE(int, getISO, setISO, iso)
VALUE(unsigned short, getNDFilter, setNDFilter, ndFilter)
VALUE(ColorSpace, getColorSpace, setColorSpace, colorSpace)
VALUE(ColorEncodingRange, getColorEncodingRange, setColorEncodingRange, colorEncodingRange)
VALUE(double, getColorBlending, setColorBlending, colorBlending)
VALUE(DeBayeringMode, getDeBayeringMode, setDeBayeringMode, deBayeringMode)
VALUE(double, getAnamorphFactor, setAnamorphFactor, anamorphFactor)
VALUE(int, getSharpness, setSharpness, sharpness)
VALUE(double, getUpresEnhancementLevel, setUpresEnhancementLevel, upresEnhancementLevel)
VALUE(LookMode, getLookMode, setLookMode, lookMode)
VALUE(double, getCDLSaturationParameter, setCDLSaturationParameter, saturation)
VALUE(bool, isLookLUTApplied, applyLookLUT, lookLutApplied)
VALUE(IntegratedLookLut, getIntegratedLookLut, setIntegratedLookLut, integratedLookLut)
TRIPLE(getBurntInWhiteBalance, setBurntInWhiteBalance, burntInWhiteBalance)
TRIPLE(getPrinterLights, setPrinterLights, printerLights)
TRIPLE(getCDLSlope, setCDLSlope, slope)
TRIPLE(getCDLOffset, setCDLOffset, offset)
TRIPLE(getCDLPower, setCDLPower, power)
TRIPLE_GETTER(getWhiteBalance, whiteBalance)
GETTER(bool, isMonochromeSensor, monochromeSensor)
GETTER(double, getProcessingSettingsVersion, processingVersion)
GETTER(Illumination, getIllumination, illumination)
GETTER(double, getCorrelatedColorTemperature, colorTemperature)
GETTER(double, getGreenMagentaTint, tint)
GETTER(bool, getProxyMode, proxyMode)
GETTER(int, getProxyFactor, proxyFactor)
GETTER(DownscaleMode, getDownscaleMode, downscaleMode)
GETTER(double, getDownscaleFactor, downscaleFactor)
GETTER(bool, isLookApplied, lookApplied)
GETTER(int, getLookLutDepth, lookLutDepth)
GETTER(int, getLookLutNoOfChannels, lookLutChannels)

#undef TRIPLE
#undef TRIPLE_GETTER
#undef VALUE
#undef GETTER

ErrorValue KovaRawDecoderSettings::setMonochromeSensor(bool monochrome)
{
    m_fields->monochromeSensor = monochrome;
    m_fields->lookApplied = false;
    return {};
}

ErrorValue KovaRawDecoderSettings::setProcessingSettingsVersion(double version)
{
    if (version != 1.0 && version != 3.0 && version != 4.0)
        return publicError(ErrorCodes::IllegalSetting, "Processing version %.1f is not a valid processing version.",
                           version);
    m_fields->processingVersion = version;
    return {};
}

ColorEncoding KovaRawDecoderSettings::getColorEncoding() const
{
    return encodingOf(m_fields->colorSpace);
}

ErrorValue KovaRawDecoderSettings::setColorEncoding(ColorEncoding)
{
    return {};
}

void KovaRawDecoderSettings::setProxyMode(bool proxy)
{
    m_fields->proxyMode = proxy;
}

ErrorValue KovaRawDecoderSettings::setProxyFactor(int factor)
{
    if (factor < 1 || factor > 3)
        return publicError(ErrorCodes::IllegalSetting, "Proxy factor of %d not supported. Use value 1 or 2", factor);
    m_fields->proxyFactor = factor;
    return {};
}

ErrorValue KovaRawDecoderSettings::setDownscaleMode(DownscaleMode mode)
{
    m_fields->downscaleMode = mode;
    const auto* rules = downscaleModeRules(mode);
    if (rules && rules->factor != 0)
        m_fields->downscaleFactor = rules->factor;
    return {};
}

ErrorValue KovaRawDecoderSettings::getDownsamplingSetting(double& factor, double& anamorphFactor, int& sharpness) const
{
    factor = m_fields->downscaleFactor;
    anamorphFactor = m_fields->anamorphFactor;
    sharpness = m_fields->sharpness;
    return {};
}

ErrorValue KovaRawDecoderSettings::setDownsamplingSetting(double factor, double anamorphFactor, int sharpness)
{
    KovaRawPrivate::findDownscaleMode(factor, m_fields->downscaleMode);
    m_fields->downscaleFactor = factor;
    m_fields->anamorphFactor = anamorphFactor;
    m_fields->sharpness = sharpness;
    return {};
}

ErrorValue KovaRawDecoderSettings::getDownscaleSetting(double& factor, double& anamorphFactor, double& sharpness) const
{
    factor = m_fields->downscaleFactor;
    anamorphFactor = m_fields->anamorphFactor;
    sharpness = m_fields->sharpness / 100.0;
    return {};
}

ErrorValue KovaRawDecoderSettings::setDownscaleSetting(double factor, double anamorphFactor, double sharpness)
{
    // What no int can hold becomes a value that validate() refuses.
    const double hundredths = sharpness * 100.0;
    const bool representable = hundredths > -1e9 && hundredths < 1e9;
    return setDownsamplingSetting(factor, anamorphFactor, representable ? static_cast<int>(hundredths) : -1);
}

ErrorValue KovaRawDecoderSettings::applyLook(bool apply)
{
    m_fields->lookApplied = apply && !m_fields->monochromeSensor;
    if (apply && m_fields->monochromeSensor)
        return publicError(ErrorCodes::UnsupportedCombination, "Look is not supported for monochrome footage.");
    return {};
}

const unsigned short* KovaRawDecoderSettings::getLookLut() const
{
    return m_fields->lookLut.empty() ? nullptr : m_fields->lookLut.data();
}

ErrorValue KovaRawDecoderSettings::setLookLut(const unsigned short* lut, int depth, int channels)
{
    if (depth <= 0 || channels <= 0)
        return publicError(ErrorCodes::UnsupportedCombination,
                           "Look bit depth %d or no. of channels %d not supported. Please check your input data.",
                           depth, channels);
    // The source may be the LUT that is replaced.
    std::vector<unsigned short> entries;
    if (lut)
        entries.assign(lut, lut + std::size_t(depth) * std::size_t(channels));
    m_fields->lookLut = std::move(entries);
    m_fields->lookLutDepth = lut ? depth : 0;
    m_fields->lookLutChannels = lut ? channels : 0;
    m_fields->integratedLookLut = KOVARAW_INTEGRATED_LUT_NONE;
    return {};
}

const char* KovaRawDecoderSettings::getLookParameterFile() const
{
    return m_fields->lookParameterFile ? m_fields->lookParameterFile->c_str() : nullptr;
}

ErrorValue KovaRawDecoderSettings::setLookParameterFile(const char* name)
{
    if (m_fields->processingVersion < firstVersionWithLookFiles)
        return publicError(ErrorCodes::UnsupportedCombination,
                           "This processing version does not support look files! Use Processing 4.0 or higher");
    m_fields->lookParameterFile = name ? std::optional<std::string>(name) : std::nullopt;
    return {};
}

ErrorValue KovaRawDecoderSettings::loadLookParameterFile(const char* name)
try {
    const ErrorValue error = setLookParameterFile(name);
    if (error.isError())
        return error;
    const std::string path = m_fields->lookParameterFile.value_or("");
    Kova::OrvelLookFile file;
    const Kova::ErrorValue result = file.load(path);
    if (result.isError())
        return publicError(ErrorCodes::LookFile, "Error loading look file %s: %s", path, result.message());

    // The LUT comes first, since only that can fail.
    Fields& f = *m_fields;
    if (const auto& lut = file.getToneMapLut(); !lut.isEmpty()) {
        setLookLut(lut.channel(0), static_cast<int>(lut.depth()), static_cast<int>(lut.channels()));
        f.lookLutApplied = true;
    } else {
        // The LUT of an earlier look doesn't belong to this one.
        f.lookLut.clear();
        f.lookLutDepth = f.lookLutChannels = 0;
        f.lookLutApplied = f.lookLutApplied && f.integratedLookLut != KOVARAW_INTEGRATED_LUT_NONE;
    }
    f.saturation = file.getSaturation();
    f.printerLights = file.getPrinterLight();
    f.slope = file.getSlope();
    f.offset = file.getOffset();
    f.power = file.getPower();
    return {};
} catch (const std::exception& exception) {
    return ErrorValue(ErrorCodes::LookFile, "Error loading look file: %s", exception.what());
}

}
