#pragma once

#include <cstdint>

namespace KovaRawMeta
{

/// What the fields of the header hold while nobody has set them.
constexpr std::uint32_t unsetField = 0xFFFFFFFF;
constexpr std::uint16_t unsetShortField = 0xFFFF;

/// The bit of SensorFlags that says so.
constexpr std::uint16_t monochromeSensor = 0x10;

enum ImageDataType : std::uint32_t
{
    Packed12Bit = 1,
    Plain16Bit = 2,
    Bayer16Bit = 4
};

struct ImageSize
{
    std::uint32_t Width;
    std::uint32_t Height;
};

struct ImageDataInfo
{
    std::uint32_t Width;
    std::uint32_t Height;
    std::uint32_t DataType; ///< an ImageDataType
    std::uint32_t Unused32[7];
    ImageSize FullImage;
    std::uint32_t DataOffset; ///< from the start of the frame; 0 or unset: directly after the header
    std::uint32_t DataSize;   ///< in bytes
};

/// The look that was chosen in the camera. Colours are in the order red, green, blue.
struct LookInfo
{
    char Name[32]; ///< padded with zeros; a name of 32 characters has no terminator
    std::uint32_t LutPresent;
    std::uint32_t LutOffset; ///< from the start of the frame
    std::uint32_t LutSize;   ///< in bytes
    std::uint32_t Unused248;
    float Saturation;
    float Slope[3];
    float Offset[3];
    float Power[3];
    float PrinterLights[3];
    std::uint32_t Mode;
};

/// How the picture is meant to look.
struct ImageContentInfo
{
    std::uint32_t Unused84;
    std::uint32_t ColorProcessingVersion; ///< below 4 there is no look
    std::uint32_t WhitePoint;             ///< colour temperature in kelvin
    float Tint;                           ///< between green and magenta
    float WhiteBalanceGains[3];           ///< red, green, blue
    std::uint32_t GainsValid;
    std::uint32_t ExposureIndex;
    std::uint32_t Unused120[17];
    std::uint32_t TargetColorSpace;
    std::uint32_t Sharpness; ///< in hundredths
    float AnamorphicFactor;
    std::uint32_t Unused200;
    LookInfo Look;
    std::uint32_t Unused308[11];
};

struct CameraInfo
{
    std::uint32_t Unused352;
    std::uint32_t CameraType; ///< 1: Zarn2, everything else: the ORVEL family
    std::uint32_t IdentificationA;
    std::uint32_t Unused364;
    std::uint32_t ModelId;
    std::uint32_t IdentificationB;
    std::uint32_t IdentificationC;
    std::uint32_t Unused380[9];
    std::uint32_t SensorFrameRate; ///< frame rates are in thousandths of a frame per second
    std::uint32_t FrameRate;
    std::uint32_t Timecode;   ///< binary-coded decimals, from the highest byte: hours, minutes, seconds, frames
    std::uint32_t FrameCount; ///< the timecode as a number of frames
    std::uint32_t RecordedFrameRate;
    std::uint32_t UserBits;
    std::uint32_t Unused440[57];
    char CreatorName[114]; ///< texts end at their first zero or with their field
    std::uint16_t SensorFlags;
    std::uint16_t Unused784[60];
    std::uint16_t NdFilter; ///< 0: none, 1: in use
    std::uint16_t Unused906[183];
    char ShortTextA[8];
    char ShortTextB[8];
    char Unused1288[8];
    char ShortTextC[8];
    char Unused1304[64];
    char LongText[2728];
};

/// The header in front of every raw frame, as it lies in the file: 4096 bytes, little-endian.
struct KovaFileHeaderV3
{
    char Magic[4]; ///< "KOVA"
    std::uint32_t ByteOrderMark;
    std::uint32_t HeaderSize;
    std::uint32_t Version;
    std::uint32_t Unused16;
    ImageDataInfo imageDataInfo;
    std::uint32_t Unused76[2];
    ImageContentInfo imageContentInfo;
    CameraInfo cameraInfo;
};

}
