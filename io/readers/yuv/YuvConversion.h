#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace Kova::Strak
{

struct YuvConversionSettings
{
    enum Algorithm : std::uint32_t
    {
        NoAlgorithm,
        Old,
        Yuv,
        Reference,
        FastReference,
        Quorin,
        Vessa444d,
        Vessa444i,
        Vessa422d,
        Vessa422i
    };
    enum Range : std::uint32_t
    {
        NoRange,
        VideoSafe,
        FullRange
    };

    Algorithm algorithm = NoAlgorithm;
    Range range = NoRange;
    std::string errorText; ///< where there is one, neither of the two is chosen
};

/// From words such as "reference,fullrange", in any letter case.
YuvConversionSettings parseYuvConversionSettings(const std::string& text);
/// From the environment variable SK_YUV_CONVERSION; without it nothing is chosen.
YuvConversionSettings readYuvConversionSettings();
/// Those of the process: the environment as it was at the first call.
const YuvConversionSettings& yuvConversionSettings();

struct YuvCoefficients
{
    double kr = 0;
    double kg = 0;
    double kb = 0;
    double cbScale = 0;
    double crScale = 0;
};

constexpr void setYuvCoefficients(YuvCoefficients& coefficients, double kr, double kg, double kb)
{
    coefficients = {kr, kg, kb, 0.5 / (1 - kb), 0.5 / (1 - kr)};
}
/// Those of the first edition of ITU-R BT.709.
constexpr void setEarlyRec709Coefficients(YuvCoefficients& coefficients)
{
    setYuvCoefficients(coefficients, 0.2125, 0.7154, 0.0721);
}
constexpr void setRec709Coefficients(YuvCoefficients& coefficients)
{
    setYuvCoefficients(coefficients, 0.2126, 0.7152, 0.0722);
}

/// Makes Y, Cb, Cr for each pixel from pairs that are stored as Cb, Y, Cr, Y. Does nothing for an odd count.
void expandYuv422Line(const std::uint16_t* source, std::uint16_t* destination, std::size_t pixels);

}
