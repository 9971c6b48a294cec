/*
 * Computes a synthetic raw frame and writes it as a header followed by packed 12-bit samples.
 * writeTestScene() goes through the rows in groups of eight pixels, so the width must stay a
 * multiple of eight. For each pixel, sceneAt() gives the linear light, the position in the colour
 * pattern picks one channel and sensorCode() turns it into a code; pack() then joins the group.
 * The header comes last in the calculation, since it holds the size of the data.
 */
#include "TestScene.h"

#include <KovaRaw/KovaRaw.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <vector>

namespace
{

constexpr int width = 2880;
constexpr int height = 1620;
constexpr double pi = 3.14159265358979323846;

struct Light
{
    double red, green, blue;
};

Light grey(double level)
{
    return {level, level, level};
}

/// The scene in linear light, where 0.18 is a grey card and 1.0 a white sheet; x and y run from 0 to 1.
Light sceneAt(double x, double y)
{
    // Pixel centres keep x below 1, so the column stays within the eight patches.
    const int column = static_cast<int>(x * 8);
    if (y < 0.25) {
        constexpr Light patches[8] = {{0.38, 0.10, 0.08}, {0.13, 0.30, 0.11}, {0.10, 0.13, 0.35}, {0.50, 0.42, 0.10},
                                      {0.34, 0.13, 0.30}, {0.12, 0.32, 0.36}, {0.45, 0.28, 0.20}, {0.20, 0.26, 0.14}};
        const bool isInside = std::fabs(x * 8 - column - 0.5) < 0.35 && std::fabs(y - 0.125) < 0.08;
        return isInside ? patches[column] : grey(0.18);
    }
    // Sixteen steps, each one stop brighter than the last: from 2^-12 * 2, about 0.0005, up to 2^3
    // * 2 = 16.
    if (y < 0.32)
        return grey(std::pow(2.0, std::floor(x * 16) - 12) * 2);
    if (y < 0.4)
        return grey(x);
    if (x < 0.45) {
        // Distances are in pixels, which keeps the rings round. They get finer outwards, at r /
        // 2200 cycles per pixel: about 0.37 in the corners, where r is 810.
        const double dx = (x - 0.225) * width;
        const double dy = (y - 0.7) * height;
        return grey(0.2 + 0.18 * std::cos((dx * dx + dy * dy) * pi / 2200));
    }
    if (x < 0.75) {
        // Stripes with a period of 7 pixels, nearly level in the upper part and steep in the
        // lower.
        const double angle = y < 0.7 ? 0.12 : 1.0;
        const double across = x * width * std::sin(angle) + y * height * std::cos(angle);
        return grey(std::sin(across * 2 * pi / 7) > 0 ? 0.4 : 0.04);
    }
    const double distance = std::hypot((x - 0.875) * width, (y - 0.7) * height);
    const Light lamp{40.0, 30.0, 18.0};
    // sensorCode() clips from a light of about 17.9, so red is clipped up to some 44 pixels from
    // the centre, green only to about 28.
    const double glow = std::exp(-distance / 55);
    return {0.05 + lamp.red * glow, 0.05 + lamp.green * glow, 0.05 + lamp.blue * glow};
}

/// The camera's code for linear light: 16 bits over the black level, squeezed into 12 bits by halving the precision
/// with each stop above the first 1024 codes.
std::uint32_t sensorCode(double light)
{
    const double exposed = std::clamp(256 + light * 65535 / 18, 0.0, 65535.0);
    std::uint32_t code = static_cast<std::uint32_t>(exposed);
    std::uint32_t base = 0;
    // Shifted codes lie in 512 to 1023, so the curve has no gap: 1023 stays, 1024 becomes 512 +
    // 512. White, 3896, takes two shifts to 974 and ends as 1998; the maximum 65535 ends as 4095.
    while (code >= 1024) {
        code >>= 1;
        base += 512;
    }
    return base + code;
}

/// Eight samples become three 32-bit words, highest bits first; the samples of a pair change places.
void pack(const std::uint32_t (&codes)[8], std::vector<std::uint32_t>& words)
{
    // Codes 3 and 4 straddle two words; the left shifts drop the bits that the word before already
    // holds. A code above 12 bits would spill into its neighbour.
    words.push_back(codes[1] << 20 | codes[0] << 8 | codes[3] >> 4);
    words.push_back(codes[3] << 28 | codes[2] << 16 | codes[5] << 4 | codes[4] >> 8);
    words.push_back(codes[4] << 24 | codes[7] << 12 | codes[6]);
}

KovaRawMeta::KovaFileHeaderV3 headerOf(std::uint32_t dataSize)
{
    KovaRawMeta::KovaFileHeaderV3 header;
    // Fields that are not assigned below keep all their bits set.
    std::memset(&header, 0xFF, sizeof header);
    std::memcpy(header.Magic, "KOVA", sizeof header.Magic);
    header.ByteOrderMark = 0x78563412;
    header.HeaderSize = sizeof header;
    header.Version = 3;
    header.imageDataInfo.Width = width;
    header.imageDataInfo.Height = height;
    header.imageDataInfo.FullImage = {width, height};
    header.imageDataInfo.DataType = KovaRawMeta::Packed12Bit;
    header.imageDataInfo.DataOffset = sizeof header;
    header.imageDataInfo.DataSize = dataSize;
    header.cameraInfo.CameraType = 2;
    header.cameraInfo.NdFilter = 0;

    KovaRawMeta::ImageContentInfo& content = header.imageContentInfo;
    content.ColorProcessingVersion = 4;
    content.ExposureIndex = 400;
    content.TargetColorSpace = 0;
    content.Sharpness = 100;
    content.AnamorphicFactor = 1.0f;
    std::memset(&content.Look, 0, sizeof content.Look);
    // The camera has balanced the samples for daylight, so grey has equal codes in all colours.
    content.WhitePoint = 5600;
    content.Tint = 0.0f;
    double red, green, blue;
    KovaRaw::KovaRawDecoderSettings().calcWhiteBalanceGainFactors(red, green, blue, content.WhitePoint, content.Tint);
    content.WhiteBalanceGains[0] = static_cast<float>(red);
    content.WhiteBalanceGains[1] = static_cast<float>(green);
    content.WhiteBalanceGains[2] = static_cast<float>(blue);
    content.GainsValid = 1;
    return header;
}

}

bool writeTestScene(const std::string& path)
{
    std::vector<std::uint32_t> words;
    words.reserve(width * height / 8 * 3);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; x += 8) {
            std::uint32_t codes[8];
            for (int i = 0; i < 8; ++i) {
                const Light light = sceneAt((x + i + 0.5) / width, (y + 0.5) / height);
                // Even rows run green, red; odd rows run blue, green.
                const bool isGreen = ((x + i) & 1) == (y & 1);
                codes[i] = sensorCode(isGreen ? light.green : (y & 1) ? light.blue : light.red);
            }
            pack(codes, words);
        }

    // 1749600 words, which make 6998400 bytes.
    const std::uint32_t dataSize = static_cast<std::uint32_t>(words.size() * sizeof words[0]);
    const KovaRawMeta::KovaFileHeaderV3 header = headerOf(dataSize);
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(&header), sizeof header);
    file.write(reinterpret_cast<const char*>(words.data()), dataSize);
    file.close();
    // Asked after close(), so that a failure to open, write or flush counts.
    return static_cast<bool>(file);
}
