#pragma once

#include "KovaRaw/KovaFileHeaderV3.h"
#include "KovaRaw/KovaRawDecoderSettings.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace KovaRaw
{

ColorEncoding encodingOf(ColorSpace space);

/// A field that is added here must join the list in operator==, which doesn't compile without it.
struct KovaRawDecoderSettings::Fields
{
    using Triple = std::array<double, 3>;

    ColorEncodingRange colorEncodingRange = KOVARAW_RANGE_FULL;
    ColorSpace colorSpace = KOVARAW_CS_VIDEO_REC709;
    Illumination illumination = KOVARAW_ILLUMINATION_PLANCK;
    CameraType cameraType = KOVARAW_CAMERA_ORVEL;
    DeBayeringMode deBayeringMode = KOVARAW_DEBAYER_QEN_3_HW;
    DownscaleMode downscaleMode = TWO_K_FROM_2880PX;
    LookMode lookMode = KOVARAW_LOOK_NONE;
    IntegratedLookLut integratedLookLut = KOVARAW_INTEGRATED_LUT_NONE;
    int iso = 400;
    int proxyFactor = 2;
    int sharpness = 100;
    double downscaleFactor = 1.4;
    double anamorphFactor = 1.0;
    double colorBlending = 1.0;
    Triple burntInWhiteBalance{1.0, 1.0, 1.0};
    Triple whiteBalance{0.0, 0.0, 0.0};
    double colorTemperature = 5600.0;
    double tint = 0.0;
    double processingVersion = 4.0;
    bool proxyMode = false;
    Triple printerLights{0.0, 0.0, 0.0};
    Triple slope{1.0, 1.0, 1.0};
    Triple offset{0.0, 0.0, 0.0};
    Triple power{1.0, 1.0, 1.0};
    Triple lumaWeights{0.2126, 0.7152, 0.0722};
    double saturation = 1.0;
    bool lookApplied = false;
    std::optional<std::string> lookParameterFile;
    bool lookLutApplied = false;
    std::vector<unsigned short> lookLut;
    int lookLutDepth = 0;
    int lookLutChannels = 0;
    unsigned short ndFilter = 0;
    bool fourByThree = false;
    double upresEnhancementLevel = 1.0;
    bool monochromeSensor = false;

    // The steps of setFromFileHeader.
    void adoptCamera(const KovaRawMeta::KovaFileHeaderV3& header);
    void adoptWhiteBalance(const KovaRawMeta::ImageContentInfo& content);
    void adoptSensorFormat(const KovaRawMeta::ImageDataInfo& image);
    void adoptLook(const RawImageMetadata& metadata);
};

}
