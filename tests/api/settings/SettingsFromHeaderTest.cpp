/*
 * Checks how decoder settings are filled from the header of a recorded frame. frame() builds a
 * usual header, the tests alter some of its fields, setFromFileHeader() reads it, and the getters
 * and validate() show what arrived. Reading and validating give separate answers: a header can be
 * read without error and still leave settings that validate() refuses, or the other way round. The
 * result also depends on what the settings held before, so some checks reuse one object.
 */
#include "KovaRaw/KovaRaw.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <cstring>
#include <functional>
#include <limits>
#include <vector>

namespace KovaRaw
{
namespace
{

RawImageMetadata frame()
{
    RawImageMetadata metadata;
    auto& header = metadata.kovaFileHeader();
    header.imageDataInfo.Width = header.imageDataInfo.FullImage.Width = 2880;
    header.imageDataInfo.Height = 2160;
    auto& content = header.imageContentInfo;
    content.ColorProcessingVersion = 4;
    content.WhitePoint = 4300;
    content.Tint = 1.5f;
    content.GainsValid = 1;
    content.WhiteBalanceGains[0] = 1.5f;
    content.WhiteBalanceGains[1] = 1.0f;
    content.WhiteBalanceGains[2] = 1.25f;
    content.ExposureIndex = 320;
    content.Sharpness = 100;
    // As a double, 1.3f is about 1.29999995, yet the factor is later compared with exactly 1.3, so
    // reading must restore that value. The gains, tint and CDL values here are sums of powers of
    // two and survive the conversion unchanged.
    content.AnamorphicFactor = 1.3f;
    content.Look.Saturation = 0.5f;
    for (int i = 0; i < 3; ++i)
        content.Look.Slope[i] = content.Look.Power[i] = 1.25f;
    // Lights with all bits set must come out as 0, 0, 0, and the unset mode as
    // KOVARAW_LOOK_ORVEL_VIDEO.
    std::memset(content.Look.PrinterLights, 0xFF, sizeof content.Look.PrinterLights);
    content.Look.Mode = KovaRawMeta::unsetField;
    std::strcpy(content.Look.Name, "Warm");
    return metadata;
}

using Triple = std::array<double, 3>;

// Gathers the three output arguments of a getter, so that one EXPECT_EQ compares and prints them
// together.
Triple tripleOf(const KovaRawDecoderSettings& settings,
                void (KovaRawDecoderSettings::*getter)(double&, double&, double&) const)
{
    Triple triple{};
    (settings.*getter)(triple[0], triple[1], triple[2]);
    return triple;
}

}

TEST(SettingsFromHeader, TakeOverWhatTheCameraRecorded)
{
    RawImageMetadata metadata = frame();
    auto& look = metadata.kovaFileHeader().imageContentInfo.Look;
    look.LutPresent = 1;
    // Entries are packed in 12 bits, so 4096 of them take 4096 * 12 / 8 = 6144 bytes. The bytes AB
    // CD EF hold the first two, 0xABC and 0xDEF, and the second is checked below.
    std::vector<char> packed(6144, 0);
    packed[0] = '\xAB';
    packed[1] = '\xCD';
    packed[2] = '\xEF';
    metadata.setLookLut(packed.data(), static_cast<int>(packed.size()));

    KovaRawDecoderSettings settings;
    // A 3414 mode doesn't suit a frame 2880 wide, so reading has to replace it.
    settings.setDownscaleMode(NATIVE_3414PX);
    ASSERT_FALSE(settings.setFromFileHeader(metadata).isError());
    EXPECT_FALSE(settings.validate().isError()) << settings.validate().getMsg();
    EXPECT_EQ(settings.getDownscaleMode(), TWO_K_FROM_2880PX);
    EXPECT_EQ(settings.getAnamorphFactor(), 1.3);
    EXPECT_EQ(settings.getISO(), 320);
    EXPECT_EQ(settings.getCorrelatedColorTemperature(), 4300);
    EXPECT_EQ(settings.getGreenMagentaTint(), 1.5);
    EXPECT_TRUE(settings.isFourByThree());
    EXPECT_EQ(tripleOf(settings, &KovaRawDecoderSettings::getWhiteBalance), (Triple{1.5, 1.0, 1.25}));
    EXPECT_EQ(tripleOf(settings, &KovaRawDecoderSettings::getBurntInWhiteBalance), (Triple{1.5, 1.0, 1.25}));
    EXPECT_TRUE(settings.isLookApplied());
    EXPECT_EQ(settings.getLookMode(), KOVARAW_LOOK_ORVEL_VIDEO);
    EXPECT_EQ(settings.getCDLSaturationParameter(), 0.5);
    EXPECT_EQ(tripleOf(settings, &KovaRawDecoderSettings::getCDLPower), (Triple{1.25, 1.25, 1.25}));
    EXPECT_EQ(tripleOf(settings, &KovaRawDecoderSettings::getPrinterLights), (Triple{0, 0, 0}));
    ASSERT_EQ(settings.getLookLutDepth(), 4096);
    EXPECT_EQ(settings.getLookLut()[1], 0xDEF);

    // The camera's video look does not go with a Nolic colour space, and earlier headers have no look.
    metadata.kovaFileHeader().imageContentInfo.TargetColorSpace = 4;
    settings.setFromFileHeader(metadata);
    EXPECT_EQ(settings.getColorSpace(), KOVARAW_CS_NOLIC_FILM);
    EXPECT_FALSE(settings.isLookApplied());
    // The look is switched on by hand while the Nolic space is set. Reading a version 3 header
    // must then leave a combination that validate() accepts.
    settings.applyLook(true);
    metadata.kovaFileHeader().imageContentInfo.ColorProcessingVersion = 3;
    settings.setFromFileHeader(metadata);
    EXPECT_FALSE(settings.validate().isError()) << settings.validate().getMsg();
}

TEST(SettingsFromHeader, MeetUnusualHeaders)
{
    using Header = KovaRawMeta::KovaFileHeaderV3;
    constexpr float infinity = std::numeric_limits<float>::infinity();
    // GainsValid stays 1, so the zeros count as recorded gains and are an error unless the sensor
    // flag or camera type leads to other values.
    const auto withoutGains = [](Header& h) {
        for (float& gain : h.imageContentInfo.WhiteBalanceGains)
            gain = 0;
    };
    struct Case
    {
        std::function<void(Header&)> change;
        int code;
        int validationCode;
        Triple burntIn;
        Triple balance;
    };
    const Case cases[] = {
        {withoutGains, 3200, 3200, {0, 0, 0}, {0, 0, 0}},
        {[&](Header& h) {
             withoutGains(h);
             h.cameraInfo.SensorFlags = KovaRawMeta::monochromeSensor;
         },
         0,
         0,
         {1, 1, 1},
         {0, 0, 0}},
        {[&](Header& h) {
             withoutGains(h);
             h.cameraInfo.CameraType = 1;
         },
         0,
         0,
         {1.05, 1, 1.47},
         {0, 0, 0}},
        {[&](Header& h) {
             // With the valid flag off, neither the infinite gain nor the NaN tint may get
             // through: the burnt-in gains become 1 and the balance 0, which validate() accepts.
             h.imageContentInfo.GainsValid = 0;
             h.imageContentInfo.WhiteBalanceGains[1] = infinity;
             h.imageContentInfo.Tint = std::nanf("");
         },
         0,
         0,
         {1, 1, 1},
         {0, 0, 0}},
        {[&](Header& h) { h.imageContentInfo.WhiteBalanceGains[1] = 0; }, 0, 3200, {1.5, 0, 1.25}, {1.5, 0, 1.25}},
        {[&](Header& h) {
             // This width is an error, but the gains are taken over all the same and validate()
             // finds nothing wrong. A failed read doesn't leave the settings untouched.
             h.imageDataInfo.FullImage.Width = 3200;
             h.imageDataInfo.Width = 3200;
         },
         3600,
         0,
         {1.5, 1, 1.25},
         {1.5, 1, 1.25}},
    };
    for (const Case& c : cases) {
        RawImageMetadata metadata = frame();
        c.change(metadata.kovaFileHeader());
        KovaRawDecoderSettings settings;
        EXPECT_EQ(settings.setFromFileHeader(metadata).getErrorCode(), c.code);
        EXPECT_EQ(tripleOf(settings, &KovaRawDecoderSettings::getBurntInWhiteBalance), c.burntIn);
        EXPECT_EQ(tripleOf(settings, &KovaRawDecoderSettings::getWhiteBalance), c.balance);
        EXPECT_EQ(settings.validate().getErrorCode(), c.validationCode) << settings.validate().getMsg();
    }

    RawImageMetadata openGate = frame();
    openGate.kovaFileHeader().imageDataInfo.Width = 3424;
    openGate.kovaFileHeader().imageDataInfo.FullImage.Width = 3424;
    KovaRawDecoderSettings settings;
    EXPECT_FALSE(settings.setFromFileHeader(openGate).isError());
    EXPECT_EQ(settings.getDownscaleMode(), TWO_K_1_78_FROM_3414PX);
    // A 2880 mode set by the caller survives the 3424 frame, whereas the mode of fresh settings
    // was replaced above.
    settings.setDownscaleMode(QUAD_HD_FROM_2880PX);
    settings.setFromFileHeader(openGate);
    EXPECT_EQ(settings.getDownscaleMode(), QUAD_HD_FROM_2880PX);
}

}
