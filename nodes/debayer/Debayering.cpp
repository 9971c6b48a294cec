#include "nodes/debayer/Debayering.h"

#include "nodes/debayer/GreenGuided.h"
#include "nodes/debayer/Linear.h"
#include "nodes/debayer/PqxMix.h"
#include "nodes/debayer/Qen.h"

namespace Kova
{

struct DebayerMethod
{
    enum class Range
    {
        Full, ///< samples are brought to 16 bits
        Declared
    };
    enum class Result
    {
        Picture,
        PictureAndDirections, ///< on request with a fourth plane, which is black so far
        HalfSize
    };

    const char* name;
    StripeJob (*start)(const DebayerTask& task) = nullptr; ///< null: not implemented
    Range range = Range::Full;
    Result result = Result::Picture;
    bool isAccepted = true; ///< some are only offered
};

namespace
{

using Range = DebayerMethod::Range;
using Result = DebayerMethod::Result;

constexpr DebayerMethod methods[] = {
    {"default", nullptr, Range::Full, Result::Picture, false},
    {"Zarn1", zarn1, Range::Full, Result::PictureAndDirections},
    {"Zarn1-SM"},
    {"NearestRel", nearestRel, Range::Full, Result::PictureAndDirections},
    {"NearestRelFast"},
    {"NearestRel-12bit-orig"},
    {"Bilinear", bilinear, Range::Full, Result::HalfSize},
    {"Separate"},
    {"Split", nullptr, Range::Full, Result::Picture, false},
    {"HighSpeedA"},
    {"PQX-KOVA-1A"},
    {"PQX-KOVA-1B"},
    {"PQX-KOVA-mix-1A"},
    {"PQX-KOVA-mix-1B", pqxMix},
    {"PQX-KOVA-mix-1C"},
    {"PQX-KOVA-sharp"},
    {"PQX-KOVA-hw"},
    {"QEN-3-SREF"},
    {"QEN-HW-SREF"},
    {"QEN-3", qen3, Range::Declared},
    {"QEN-HW", qenHw, Range::Declared},
    {"QEN-3-SM", qen3, Range::Declared},
    {"QEN-HW-SM", qenHw, Range::Declared},
    {"VerySimple"},
    {"Linear", linear},
    {"Linear-SM", linear},
};

const DebayerMethod& methodNamed(const std::string& name)
{
    for (const DebayerMethod& method : methods)
        if (method.isAccepted && name == method.name)
            return method;
    throw ErrorValue("invalid debayer method '%s'", name);
}

std::vector<std::string> methodNames()
{
    std::vector<std::string> names;
    for (const DebayerMethod& method : methods)
        names.emplace_back(method.name);
    return names;
}

}

template <class Field>
Parameter<Debayering> Debayering::unread(const std::string& name, const char* defaultText)
{
    return {name, [name](Debayering& d) -> Field& { return std::get<std::map<std::string, Field>>(d.m_unread)[name]; },
            defaultText};
}

Parameter<Debayering> Debayering::unreadDomain(const std::string& name, const char* defaultText,
                                               const char* errorFormat)
{
    return {name, name, [name](Debayering& d) -> int& { return std::get<0>(d.m_unread)[name]; },
            Choices{{{"lin16", 0}, {"log12", 1}}, errorFormat}, defaultText};
}

const ParameterTable<Debayering>& Debayering::parameters()
{
    const auto setting = [](auto DebayerSettings::*field) {
        return [field](Debayering & d) -> auto&
        {
            return d.m_settings.*field;
        };
    };
    const auto qen3 = [](int QenSettings::*field) {
        return [field](Debayering& d) -> int& { return d.m_settings.qen3.*field; };
    };
    const auto qenHw = [](int QenSettings::*field) {
        return [field](Debayering& d) -> int& { return d.m_settings.qenHw.*field; };
    };
    const auto ignored = [](const char* name, const char* defaultText, std::vector<std::string> values) {
        return Parameter<Debayering>(
                   name, [](Debayering&, const boost::any&) { return false; }, defaultText)
            .type(ValueType::String)
            .allowed(std::move(values));
    };
    static const ParameterTable<Debayering> table{
        ignored("pattern", "grbg", {"grbg", "gbrg", "rggb", "bggr"}),
        {"threshold", setting(&DebayerSettings::threshold), "2048"},
        unread<bool>("SaturationCorrection", "true"),
        unread<int>("DeSaturationGain", "64"),
        unread<int>("DeSaturationOffset", "0"),
        {"borderhandling", setting(&DebayerSettings::mirrorsBorder), "false"},
        Parameter<Debayering>("DebayerMethod", &Debayering::setMethod, "Zarn1").allowed(methodNames()),
        unread<bool>("XTalkCorrect", "false"),
        {"ImageBitDepth", setting(&DebayerSettings::bitDepth), "12"},
        unread<std::string>("LUTFile", ""),
        unread<std::string>("PreLUTMatrix", ""),
        unread<std::string>("PostLUTMatrix", ""),
        {"setDirDec", &Debayering::m_wantsDirections, "false"},
        {"setColorBalanceRed", setting(&DebayerSettings::redGain), "1.0"},
        {"setColorBalanceGreen", setting(&DebayerSettings::greenGain), "1.0"},
        {"setColorBalanceBlue", setting(&DebayerSettings::blueGain), "1.0"},
        {"setImageDataOffsetValue", setting(&DebayerSettings::blackLevel), "0"},
        unread<double>("setWeightRedGreen", "1.0"),
        unread<bool>("setAlternatingWeightRedGreen", "false"),
        unreadDomain("setPqxInputDomain", "lin16", "invalid PQX input domain %s , must be lin16 or log12"),
        unreadDomain("setPqxInternalDomain", "log12", "invalid PQX internal domain %s , must be lin16 or log12"),
        unreadDomain("setPqxOutputDomain", "lin16", "invalid PQX output domain %s , must be lin16 or log12"),
        {"setQen3WeightMatrixSize", qen3(&QenSettings::resolution), "0"},
        {"setQen3DarkAreaThresholdRBBit", qen3(&QenSettings::darkAreaRedBlueBits), "10"},
        {"setQen3DarkAreaThresholdGBit", qen3(&QenSettings::darkAreaGreenBits), "10"},
        {"setQen3HighPassShift_RB_G_RG", qen3(&QenSettings::highPassGreenShift), "3"},
        {"setQen3HighPassShift_G_RB_G", qen3(&QenSettings::highPassAtGreenShift), "1"},
        {"setQen3HighPassShift_G_R_B", qen3(&QenSettings::highPassRedAtBlueShift), "2"},
        {"setQen3HighPassShift_G_B_R", qen3(&QenSettings::highPassBlueAtRedShift), "2"},
        {"setQenHwWeightMatrixSize", qenHw(&QenSettings::resolution), "0"},
        {"setQenHwDarkAreaThresholdGBit", qenHw(&QenSettings::darkAreaGreenBits), "10"},
        {"setQenHwHighPassShift_RB_G_RG", qenHw(&QenSettings::highPassGreenShift), "3"},
        {"setQenHwHighPassShift_G_RB_G", qenHw(&QenSettings::highPassAtGreenShift), "2"},
        {"setQenHwHighPassShift_G_RB_RB", qenHw(&QenSettings::highPassRedAtBlueShift), "3"},
        unread<int>("setDebayerHighSpeedTabs", "8"),
        unread<double>("setDebayerHighSpeedSharpnessG", "1.0"),
        unread<double>("setDebayerHighSpeedSharpnessRB", "1.0"),
        unread<bool>("setDebayerHighSpeedIgnoreDeadPix", "false"),
        unread<int>("setStripeOverlap", "4"),
        ignored("setGPURenderMode", "CUDA", {"CUDA", "OpenGL"}),
    };
    return table;
}

Debayering::Debayering() : m_method(&methodNamed("Zarn1")) {}

bool Debayering::setMethod(const std::string& name)
{
    return std::exchange(m_method, &methodNamed(name)) != m_method;
}

void Debayering::prepare(Frame& /*frame*/, const ImageShape& input)
{
    if (!m_method->start)
        throw ErrorValue("debayer method '%s' is not implemented", m_method->name);
    const int bitDepth = m_settings.bitDepth;
    if (m_method->range == Range::Full && bitDepth != 12 && bitDepth != 14 && bitDepth != 16)
        throw ErrorValue("unsupported bit depth %d. Must be 12,14 or 16", bitDepth);

    const int rows = input.rows;
    const int cols = input.cols;
    if (m_method->result == Result::HalfSize ? rows < 2 || cols < 2
                                             : rows < 8 || cols < 6 || rows % 2 != 0 || cols % 2 != 0)
        throw ErrorValue("debayer method '%s' can't work on an image of size %dx%d", m_method->name, cols, rows);
}

ImageShape Debayering::outputShape(const ImageShape& input) const
{
    if (m_method->result == Result::HalfSize)
        return {3, input.rows / 2, input.cols / 2};
    return {m_wantsDirections && m_method->result == Result::PictureAndDirections ? 4 : 3, input.rows, input.cols};
}

void Debayering::compute(const Image& input, Image& output, Frame& frame) const
{
    const int shift = m_method->range == Range::Full ? 16 - m_settings.bitDepth : 0;
    const StripeJob job = m_method->start({input.plane(0), m_settings, shift, output});
    if (output.planeCount() > 3)
        output.plane(3).zero();
    frame.parallel.stripes(output.rows(), job, minimumStripeRows);
}

}
