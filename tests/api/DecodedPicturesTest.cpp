/*
 * Decodes one synthetic frame of grey bands under a wide range of settings and compares the
 * pictures with each other and with known grey values. settingsOf() lists the settings of a
 * processing version that can be decoded, decode() sets up the decoder and picks the sample type,
 * and read() scales the samples so that 1.0 is white. The test then holds a repeated decode and
 * one with seven threads to exactly the samples of the first, and the three channels of a band to
 * nearly the same value.
 */
#include "KovaRaw/KovaRaw.h"
#include "support/RawFrames.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <vector>

using namespace KovaRaw;

namespace
{

using Change = std::function<void(KovaRawDecoderSettings&)>;

/// From deep shadow to white; the middle one is a grey card.
const std::vector<std::uint16_t> greys{260, 300, 420, 911, 1500, 2600, 4095};

/// The samples of a picture, pixel by pixel; 1.0 is white.
struct Picture
{
    /// The middle of one of the frame's bands.
    const double* grey(std::size_t band) const
    {
        // The column is the centre of the band: with 7 bands and 768 columns, band 3 gives 768 * 7
        // / 14 = 384. The pointer leads to the red sample, with green and blue behind it.
        return &samples[3 * (rows / 2 * cols + cols * (2 * band + 1) / (2 * greys.size()))];
    }

    std::size_t cols, rows;
    std::vector<double> samples;
};

// T has to suit the colour encoding of the decoder's last setup, which decode() sees to.
template <class T>
Picture read(KovaRawImageDecoder& decoder, double white)
{
    static const Kova::test::RecordedFrame frame = Kova::test::greyFrame(2880, 32, greys);
    int cols = 0, rows = 0;
    EXPECT_STREQ(decoder.getFinalDimensions(2880, 32, cols, rows).getMsg(), "");
    RgbImageDataTpl<T> image;
    image.allocInterleavedImage(rows, cols, "RGB", 0);
    EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
    // The channels are interleaved as RGB, so the pointer to red is the start of the whole run of
    // 3 * cols * rows samples.
    const T* samples = image.channelData(0).data;
    Picture picture{std::size_t(cols), std::size_t(rows), {samples, samples + 3 * cols * rows}};
    for (double& sample : picture.samples)
        sample /= white;
    return picture;
}

Picture decode(KovaRawImageDecoder& decoder, const KovaRawDecoderSettings& settings)
{
    EXPECT_STREQ(decoder.setup(settings).getMsg(), "");
    return settings.getColorEncoding() == KOVARAW_ENCODING_SCENE_LINEAR ? read<half>(decoder, 1.0)
                                                                        : read<unsigned short>(decoder, 65535.0);
}

/// What can be combined with every colour space.
std::vector<Change> settingsChanges()
{
    std::vector<Change> changes{
        [](auto& s) { s.setMonochromeSensor(true); },
        [](auto& s) { s.setCameraType(KOVARAW_CAMERA_ZARN2); },
        [](auto& s) { s.setColorEncodingRange(KOVARAW_RANGE_LEGAL); },
        [](auto& s) { s.setNDFilter(1); },
        [](auto& s) { s.setAnamorphFactor(2.0); },
    };
    for (int debayering = KOVARAW_DEBAYER_QEN_1_HW; debayering <= KOVARAW_DEBAYER_QEN_3_SW; ++debayering)
        for (const int proxyFactor : {0, 1, 2})
            changes.push_back([=](auto& s) {
                // Captured by value, because the loop variables are gone when the change runs. A
                // factor of 0 stands for no proxy.
                s.setDeBayeringMode(DeBayeringMode(debayering));
                s.setProxyMode(proxyFactor > 0);
                s.setProxyFactor(proxyFactor);
            });
    for (const LookMode mode : {KOVARAW_LOOK_ORVEL_VIDEO, KOVARAW_LOOK_CDL_VIDEO, KOVARAW_LOOK_CDL_NOLIC})
        for (const IntegratedLookLut lut : {KOVARAW_INTEGRATED_LUT_NONE, KOVARAW_INTEGRATED_LUT_LCC})
            changes.push_back([=](auto& s) {
                s.applyLook(true);
                s.setLookMode(mode);
                s.applyLookLUT(lut != KOVARAW_INTEGRATED_LUT_NONE);
                s.setIntegratedLookLut(lut);
            });
    return changes;
}

/// All settings of a processing version that give a picture, but for those that only choose its size.
std::vector<KovaRawDecoderSettings> settingsOf(double version)
{
    std::vector<KovaRawDecoderSettings> all;
    for (int space = KOVARAW_CS_VIDEO_REC709; space <= KOVARAW_CS_SCENE_LINEAR_CAMERA_NATIVE; ++space)
        for (const Change& change : settingsChanges()) {
            KovaRawDecoderSettings settings;
            settings.setProcessingSettingsVersion(version);
            settings.setColorSpace(ColorSpace(space));
            settings.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
            settings.setDownscaleMode(SD_FROM_2880PX);
            // The change comes after the basic values so that it can replace them, as the
            // debayering changes do.
            change(settings);
            std::array<double, 3> balance{};
            // A decode of version 3.0 heeds the ND filter, as the settings do only from 4.0 on.
            KovaRawDecoderSettings camera = settings;
            // The gains are worked out on a copy, so the settings under test keep their version.
            // This has to follow the change, since the ND filter that it may set bears on the
            // gains.
            camera.setProcessingSettingsVersion(version == 3.0 ? 4.0 : version);
            camera.calcWhiteBalanceGainFactors(balance[0], balance[1], balance[2], 5600, 0);
            settings.setBurntInWhiteBalance(balance[0], balance[1], balance[2]);
            const bool isSceneLinear = settings.getColorEncoding() == KOVARAW_ENCODING_SCENE_LINEAR;
            // Version 1.0 gives neither a scene-linear nor a monochrome picture. What validate()
            // refuses is left out as well.
            const bool hasPicture = version > 1.0 || (!isSceneLinear && !settings.isMonochromeSensor());
            if (hasPicture && !settings.validate().isError())
                all.push_back(settings);
        }
    return all;
}

}

class DecodedPictures : public testing::TestWithParam<double>
{};

// Test names can't hold a dot, so 3.0 becomes ProcessingVersion3.
INSTANTIATE_TEST_SUITE_P(ImageDecoder, DecodedPictures, testing::Values(1.0, 3.0, 4.0),
                         [](const auto& test) { return Kova::formatString("ProcessingVersion%.0f", test.param); });

TEST_P(DecodedPictures, KeepGreyAndFollowNothingButTheSettings)
{
    KovaRawImageDecoder decoder, parallelDecoder;
    parallelDecoder.setNumCpus(7);
    for (const KovaRawDecoderSettings& settings : settingsOf(GetParam())) {
        SCOPED_TRACE(testing::Message() << "colour space " << settings.getColorSpace() << ", debayering "
                                        << settings.getDeBayeringMode() << ", proxy " << settings.getProxyMode() << "/"
                                        << settings.getProxyFactor() << ", look " << settings.getLookMode());
        KovaRawDecoderSettings warm = settings;
        warm.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 3200, 0, false);

        const Picture picture = decode(decoder, settings);
        // Another white must change a colour picture and leave a monochrome one as it is. The
        // decode after this one shows that nothing of the warm setup lingers in the decoder.
        EXPECT_EQ(decode(decoder, warm).samples == picture.samples, settings.isMonochromeSensor());
        EXPECT_TRUE(decode(decoder, settings).samples == picture.samples);
        EXPECT_TRUE(decode(parallelDecoder, settings).samples == picture.samples);

        for (std::size_t band = 0; band < greys.size(); ++band) {
            const double* grey = picture.grey(band);
            const auto [least, most] = std::minmax_element(grey, grey + 3);
            // Scene-linear samples can exceed 1.0, so the tolerance grows with them: at 4.0 the
            // channels may differ by 4 * 300 / 65535, about 0.018.
            EXPECT_LE(*most - *least, 300.0 / 65535 * std::max(1.0, *most)) << "band " << band;
        }
        // The older cameras record other codes.
        const bool isSceneLinear = settings.getColorEncoding() == KOVARAW_ENCODING_SCENE_LINEAR;
        // Band 3, recorded as 911, is the grey card. Its red sample is enough here, as the check
        // above ties the three channels together.
        if (settings.getCameraType() == KOVARAW_CAMERA_ORVEL) {
            EXPECT_NEAR(*picture.grey(greys.size() / 2), isSceneLinear ? 0.18 : 0.4, isSceneLinear ? 0.002 : 0.05);
        }
    }
}
