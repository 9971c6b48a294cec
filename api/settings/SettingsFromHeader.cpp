#include "KovaRaw/RawImageMetadata.h"
#include "api/PublicError.h"
#include "api/settings/ColorData.h"
#include "api/settings/DownscaleModes.h"
#include "api/settings/SettingsFields.h"
#include "foundation/lut/LookLutCodec.h"

#include <algorithm>
#include <cmath>

namespace KovaRaw
{
namespace
{

using Triple = std::array<double, 3>;

/// An unset field reads as NaN.
double finiteOr(double otherwise, float value)
{
    return std::isfinite(value) ? value : otherwise;
}

Triple finiteOr(double otherwise, const float (&values)[3])
{
    return {finiteOr(otherwise, values[0]), finiteOr(otherwise, values[1]), finiteOr(otherwise, values[2])};
}

bool isMonochromeModel(std::uint32_t model)
{
    return model >= 8760 && model <= 8762;
}

struct TargetSpace
{
    ColorSpace color;
    ColorSpace monochrome;
};

/// By the header's code.
constexpr TargetSpace targetSpaces[] = {
    {KOVARAW_CS_VIDEO_REC709, KOVARAW_CS_VIDEO_MONOCHROME},
    {KOVARAW_CS_VIDEO_P3, KOVARAW_CS_VIDEO_MONOCHROME},
    {KOVARAW_CS_NOLIC_WIDE_GAMUT, KOVARAW_CS_NOLIC_MONOCHROME},
    {KOVARAW_CS_NOLIC_CAMERA_NATIVE, KOVARAW_CS_NOLIC_MONOCHROME},
    {KOVARAW_CS_NOLIC_FILM, KOVARAW_CS_NOLIC_MONOCHROME},
    {KOVARAW_CS_NOLIC_CAMERA_NATIVE, KOVARAW_CS_NOLIC_MONOCHROME},
};

}

void KovaRawDecoderSettings::Fields::adoptCamera(const KovaRawMeta::KovaFileHeaderV3& header)
{
    const auto& camera = header.cameraInfo;
    const auto& content = header.imageContentInfo;
    cameraType = camera.CameraType == 1 ? KOVARAW_CAMERA_ZARN2 : KOVARAW_CAMERA_ORVEL;
    if (camera.SensorFlags != KovaRawMeta::unsetShortField)
        monochromeSensor = (camera.SensorFlags & KovaRawMeta::monochromeSensor) != 0;
    else if (isMonochromeModel(camera.ModelId))
        monochromeSensor = true;

    const std::uint32_t version = content.ColorProcessingVersion;
    const bool knownVersion = version == 3 || version == 4;
    processingVersion = knownVersion && cameraType == KOVARAW_CAMERA_ORVEL ? version : 1.0;
    if (processingVersion < 3.0)
        deBayeringMode = KOVARAW_DEBAYER_QEN_1_HW;

    colorEncodingRange = KOVARAW_RANGE_FULL;
    if (content.TargetColorSpace < std::size(targetSpaces)) {
        const TargetSpace& target = targetSpaces[content.TargetColorSpace];
        colorSpace = monochromeSensor ? target.monochrome : target.color;
    }
    downscaleFactor = 1.4;
    iso = static_cast<int>(content.ExposureIndex);
    // The nearest float is not the number that the rules compare with.
    anamorphFactor = content.AnamorphicFactor == 1.3f ? 1.3 : content.AnamorphicFactor;
    sharpness = static_cast<int>(content.Sharpness);
    colorBlending = 1.0;
}

void KovaRawDecoderSettings::Fields::adoptWhiteBalance(const KovaRawMeta::ImageContentInfo& content)
{
    illumination = KOVARAW_ILLUMINATION_PLANCK;
    colorTemperature = content.WhitePoint;
    tint = finiteOr(0.0, content.Tint);

    constexpr Triple unset{0.0, 0.0, 0.0};
    const float(&gains)[3] = content.WhiteBalanceGains;
    const Triple recorded{gains[0], gains[1], gains[2]};
    burntInWhiteBalance = content.GainsValid == 1 ? recorded : Triple{1.0, 1.0, 1.0};
    if (burntInWhiteBalance == unset) {
        if (cameraType == KOVARAW_CAMERA_ORVEL && !monochromeSensor)
            throw Kova::ErrorValue(ErrorCodes::ErroneousMetadata,
                                   "Erroneous metadata: no burnt in whitebalance possible in ORVEL cameras!");
        burntInWhiteBalance = {1.0, 1.0, 1.0};
        if (cameraType == KOVARAW_CAMERA_ZARN2)
            Kova::ColorDataHolder(&Kova::ColorDataSet::zarn())
                .calcGainFactors2(burntInWhiteBalance[0], burntInWhiteBalance[1], burntInWhiteBalance[2],
                                  colorTemperature, 0.0)
                .throwIfError();
    }
    const bool finite = std::all_of(recorded.begin(), recorded.end(), [](double gain) { return std::isfinite(gain); });
    whiteBalance = finite ? recorded : unset;
}

void KovaRawDecoderSettings::Fields::adoptSensorFormat(const KovaRawMeta::ImageDataInfo& image)
{
    const bool openGate = image.FullImage.Width != 2880;
    if (openGate && image.Width != 3424)
        throw Kova::ErrorValue(ErrorCodes::UnsupportedCombination,
                               "Erroneous metadata: Images with width %d are not supported by this SDK!", image.Width);
    const auto* rules = KovaRawPrivate::downscaleModeRules(downscaleMode);
    if (rules && rules->openGate != openGate && rules->givesWay)
        downscaleMode = openGate ? TWO_K_1_78_FROM_3414PX : TWO_K_FROM_2880PX;
}

void KovaRawDecoderSettings::Fields::adoptLook(const RawImageMetadata& metadata)
{
    lookApplied = false;
    if (processingVersion < 4.0 || monochromeSensor || !metadata.hasLook())
        return;
    const KovaRawMeta::LookInfo& look = metadata.kovaFileHeader().imageContentInfo.Look;
    lookMode = look.Mode == KovaRawMeta::unsetField ? KOVARAW_LOOK_ORVEL_VIDEO : LookMode(look.Mode);
    const bool nolic = encodingOf(colorSpace) == KOVARAW_ENCODING_NOLIC;
    lookApplied = lookMode == KOVARAW_LOOK_CDL_NOLIC ||
                  (!nolic && (lookMode == KOVARAW_LOOK_ORVEL_VIDEO || lookMode == KOVARAW_LOOK_CDL_VIDEO));
    slope = finiteOr(1.0, look.Slope);
    offset = finiteOr(0.0, look.Offset);
    power = finiteOr(1.0, look.Power);
    saturation = finiteOr(1.0, look.Saturation);
    printerLights = finiteOr(0.0, look.PrinterLights);

    lookLutApplied = look.LutPresent == 1;
    if (!lookLutApplied)
        return;
    lookLut.clear();
    if (const char* packed = metadata.lookLut())
        lookLut = Kova::unpackLookLut(Kova::ByteView(packed, std::size_t(metadata.lookLutSize())));
    lookLutDepth = static_cast<int>(lookLut.size());
    lookLutChannels = lookLut.empty() ? 0 : 1;
}

ErrorValue KovaRawDecoderSettings::setFromFileHeader(const RawImageMetadata& metadata)
{
    return KovaRawPrivate::asPublicResult(ErrorCodes::ErroneousMetadata, [&] {
        const KovaRawMeta::KovaFileHeaderV3& header = metadata.kovaFileHeader();
        const KovaRawMeta::ImageDataInfo& image = header.imageDataInfo;
        m_fields->adoptCamera(header);
        m_fields->adoptWhiteBalance(header.imageContentInfo);
        m_fields->fourByThree = image.Width == 2880 && image.Height == 2160;
        if (m_fields->processingVersion >= 4.0) {
            m_fields->ndFilter = header.cameraInfo.NdFilter;
            m_fields->adoptSensorFormat(image);
        }
        m_fields->adoptLook(metadata);
    });
}

}
