/*
 * Translates the decoder settings into parameter messages for the nodes of a decode graph.
 * parameterize goes through the stages in processing order, and each stage sends values for the
 * nodes that a graph may contain. send looks up the id in the graph and drops what is meant for an
 * absent node, so most stages needn't know which chain was built. The values are computed before
 * that lookup, however, so a calculation that can throw needs a check of its own. Some nodes get
 * parameters in several steps, where a later message adds to or replaces an earlier one.
 */
#include "api/chain/ProcessingGraphParameterizer.h"

#include "api/PublicError.h"
#include "api/settings/ColorData.h"
#include "foundation/lut/SKlut.h"

#include <algorithm>
#include <array>

namespace KovaRawPrivate
{

using namespace KovaRaw;
using Kova::ColorDataHolder;
using Kova::ColorDataSet;
using Kova::MatrixElements;
using Gains = std::array<double, 3>;

namespace
{

// The offset for the Orvel mosaic, and for the debayering and colour nodes of both camera
// families.
constexpr int blackLevel = 256;
// The offset that the balancing nodes get for the other cameras. It is a sixteenth of blackLevel,
// which is the ratio of a 12-bit to a 16-bit scale.
constexpr int zarnBlackLevel = 16;
constexpr MatrixElements identity{1, 0, 0, 0, 1, 0, 0, 0, 1};

// Keeps the order of the lists and doesn't merge repeated names, so with a name given twice both
// messages are sent, one after the other.
NodeParameters join(std::initializer_list<NodeParameters> lists)
{
    NodeParameters all;
    for (const NodeParameters& list : lists)
        all.insert(all.end(), list.begin(), list.end());
    return all;
}

NodeParameters matrixParameters(const MatrixElements& matrix)
{
    NodeParameters parameters;
    // The elements are stored row by row: i = 5 gives row 5 / 3 = 1 and column 5 % 3 = 2, hence
    // "set12".
    for (std::size_t i = 0; i < matrix.size(); ++i)
        parameters.push_back({Kova::formatString("set%d%d", i / 3, i % 3), matrix[i]});
    return parameters;
}

NodeParameters gainParameters(const char* red, const char* green, const char* blue, const Gains& gains)
{
    return {{red, gains[0]}, {green, gains[1]}, {blue, gains[2]}};
}

NodeParameters colorBalance(const Gains& gains)
{
    return gainParameters("setColorBalanceRed", "setColorBalanceGreen", "setColorBalanceBlue", gains);
}

void requireOrvel(const ProcessingGraphSettings& settings)
{
    if (!settings.isOrvel())
        throw publicError(ErrorCodes::Internal, "Error parameterising internal image handler: camera does not support "
                                                "this processing version");
}

/// Not the choice of the settings class, to which the ND filter matters only from version 4.0 on.
const ColorDataSet& colorData(const ProcessingGraphSettings& settings)
{
    // Version 1.0 is the one version open to both camera families. Beyond it requireOrvel throws,
    // so the sets below are never used for another camera.
    if (settings.getProcessingVersion() == 1.0)
        return settings.isZarn() ? ColorDataSet::zarn() : ColorDataSet::processing1();
    requireOrvel(settings);
    return settings.settings().getNDFilter() == 1 ? ColorDataSet::ndFilter() : ColorDataSet::standard();
}

/// What is left to be done of the white balance after the camera's part.
Gains whiteBalance(const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    // A monochrome sensor gets neutral gains without asking for the colour data.
    if (s.isMonochromeSensor())
        return {1, 1, 1};
    Gains wanted, burntIn;
    s.getWhiteBalance(wanted[0], wanted[1], wanted[2]);
    s.getBurntInWhiteBalance(burntIn[0], burntIn[1], burntIn[2]);
    // Three zeros mean that no gains were set, so they are calculated from colour temperature and
    // tint. A failure throws before the division, so zeros are never passed on as gains.
    if (wanted == Gains{0, 0, 0})
        ColorDataHolder(&colorData(settings))
            .calcGainFactors2(wanted[0], wanted[1], wanted[2], s.getCorrelatedColorTemperature(),
                              s.getGreenMagentaTint())
            .throwIfError();
    // The camera has applied its gains to the data already, so they are divided out channel by
    // channel: with 2.0 wanted and 1.6 burnt in, 1.25 remains.
    std::transform(wanted.begin(), wanted.end(), burntIn.begin(), wanted.begin(), std::divides<>());
    return wanted;
}

MatrixElements cameraMatrix(const ColorDataSet& data, double colorTemperature)
{
    MatrixElements matrix = identity;
    ColorDataHolder(&data).calcMatrix(matrix, colorTemperature).throwIfError();
    return matrix;
}

/// From the camera's colours to the working colour space.
MatrixElements cameraMatrix(const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    // For these three spaces the matrix node leaves colours alone. The conversion to ACES happens
    // later, in the "ACES" node.
    switch (s.getColorSpace()) {
    case KOVARAW_CS_NOLIC_CAMERA_NATIVE:
    case KOVARAW_CS_SCENE_LINEAR_ACES:
    case KOVARAW_CS_SCENE_LINEAR_CAMERA_NATIVE:
        return identity;
    default:
        break;
    }
    const MatrixElements matrix = cameraMatrix(colorData(settings), s.getCorrelatedColorTemperature());
    // The chain of version 1.0 has no output matrix after this one, so the step to P3 is
    // multiplied in here. Later versions take it from outputMatrix in a node of their own.
    const bool isFinal = settings.getProcessingVersion() == 1.0 && s.getColorSpace() == KOVARAW_CS_VIDEO_P3;
    return isFinal ? Kova::toP3(matrix) : matrix;
}

/// As the node types "debayering" and "DebayerOpenCl" call it.
struct DebayerMethod
{
    std::string name;
    std::string openClName;
};

DebayerMethod debayerMethod(const ProcessingGraphSettings& settings)
{
    // A half-size proxy has a fixed method, so the mode isn't looked up and an unknown one doesn't
    // throw.
    if (settings.proxyKind() == ProxyKind::HalfSize)
        return {"Bilinear", "proxy"};
    const DeBayeringModeRules* rules = deBayeringModeRules(settings.debayerMode());
    if (!rules)
        throw Kova::ErrorValue(ErrorCodes::Internal,
                               "internal error creating processing setup: unknown debayer mode %d",
                               settings.debayerMode());
    // "NearestRel" replaces just the name for the "debayering" node; the OpenCL name still follows
    // the mode.
    return {settings.useNearestRel() ? "NearestRel" : rules->method, rules->openClMethod};
}

/// Whether the balanced mosaic goes on in three planes.
std::string balancedChannels(const ProcessingGraphSettings& settings)
{
    // One plane suffices on the CPU, and with CUDA outside the Pqx family. CUDA with Pqx, or a GPU
    // without CUDA, gets "Color", and so does a monochrome camera in every case.
    const bool takesOnePlane =
        !settings.rendersOnGpu() || (settings.useCuda() && settings.debayerFamily() != DebayerFamily::Pqx);
    return takesOnePlane && !settings.isMonochrome() ? "AsInput" : "Color";
}

/// The exposure index for which the logarithmic curve is made.
double logarithmicIso(const ProcessingGraphSettings& settings)
{
    // Scene-linear output uses a fixed 1600, so a clip at ISO 800 gets the same curve as one at
    // 3200. Its real ISO reaches the "ACES" node as "setIso".
    const bool isSceneLinear = settings.settings().getColorEncoding() == KOVARAW_ENCODING_SCENE_LINEAR;
    return isSceneLinear ? 1600.0 : settings.settings().getISO();
}

std::string curvePreset(const ProcessingGraphSettings& settings)
{
    return settings.isOrvel() ? "Orvel" : "Zarn2";
}

std::string gammaColorSpace(const ProcessingGraphSettings& settings)
{
    // Everything but P3 gets "ITU709", including spaces that aren't video.
    return settings.settings().getColorSpace() == KOVARAW_CS_VIDEO_P3 ? "P3" : "ITU709";
}

std::string toneMapping(const KovaRawDecoderSettings& settings)
{
    // A look table counts only while both the look and its table are switched on. With "Look" the
    // table itself follows in parameterizeLook.
    if (!settings.isLookApplied() || !settings.isLookLUTApplied())
        return "Camera";
    return settings.getIntegratedLookLut() == KOVARAW_INTEGRATED_LUT_LCC ? "LCC" : "Look";
}

}

void ProcessingGraphParameterizer::send(const std::string& nodeId, const NodeParameters& parameters) const
{
    // "*" addresses all nodes and serves as its own type, so it gets past the lookup. An id that
    // isn't in the graph gives an empty type and is dropped without an error.
    const std::string type = nodeId == "*" ? nodeId : m_graph.typeOf(nodeId);
    if (!type.empty())
        for (const Kova::NodeMessage& parameter : parameters)
            m_update(nodeId, type, parameter);
}

void ProcessingGraphParameterizer::parameterize() const
{
    withInternalError("failed to update node parameters: %s", [&] {
        // This goes out first, so that a later message to a single node can replace the general
        // value, as the "DeBayerLutIn" one does with the threading model.
        send("*", {{"rendermode", std::string(m_settings.rendersOnGpu() ? "gpu" : "cpu")},
                   {"setThreadingModel", std::string(m_settings.getThreadingModelName())},
                   {"setThreadingGroupId", std::string("default")}});
        parameterizeThreads(m_settings.getMaxCpuThreads());
        parameterizeBayerNodes();
        // A monochrome graph has no debayering node, and debayerMethod would still throw for an
        // unknown mode if this ran.
        if (!m_settings.isMonochrome())
            parameterizeDebayering();
        parameterizeCameraColors();
        parameterizeScaling();
        parameterizeOutputColors();
        parameterizeLook();
    });
}

void ProcessingGraphParameterizer::setThreads(int count) const
{
    // Changes the thread count of a graph that is already set up, without sending the other
    // parameters again.
    withInternalError("failed to update number of CPUs: %s", [&] { parameterizeThreads(count); });
}

void ProcessingGraphParameterizer::parameterizeThreads(int count) const
{
    send("*", {{"maxCpuThreads", count}});
    // The strategy depends on the count, so both are sent together: 1 and 3 threads work by
    // planes, 2, 4 or 8 by stripes.
    send("DownScale", {{"setThreadingStrategy", std::string(count == 1 || count == 3 ? "planes" : "stripes")}});
}

void ProcessingGraphParameterizer::parameterizeBayerNodes() const
{
    const KovaRawDecoderSettings& s = m_settings.settings();
    const bool isHalfSize = m_settings.proxyKind() == ProxyKind::HalfSize;
    // The gains of a half-size proxy are neutral here because parameterizeDebayering sends the
    // real ones. Using them in both places would apply the white balance twice.
    const Gains gains = isHalfSize ? Gains{1, 1, 1} : whiteBalance(m_settings);
    // Both borders count: an open gate border of 8 and an underscan of 4 give 12.
    const int overscan = m_settings.getOpenGateBorder() + m_settings.getUnderscan();
    // On the GPU a gain of four stops has taken the 12 bits of the older cameras to 16.
    const bool isAmplified =
        m_settings.isZarn() && m_settings.getProcessingVersion() <= 3.0 && m_settings.rendersOnGpu();
    const int bitDepth = m_settings.isOrvel() || isAmplified ? 16 : 12;
    const int offset = isHalfSize ? 0 : m_settings.isOrvel() ? blackLevel : zarnBlackLevel;

    send("UserDeadPixel", {{"deadPixelMapXml", m_settings.deadPixelMapXml()}});
    send("BayerProxy", {{"Factor", s.getProxyFactor()}});
    // The check keeps the crop from being calculated where the graph doesn't cut an open gate
    // border.
    if (has("OpenGateBorderCorrection"))
        send("OpenGateBorderCorrection", openGateCropParameters(m_settings));
    // The unit is stops, so 4.0 multiplies by 16 and takes a 12-bit maximum of 4095 to 65520. This
    // is the gain that isAmplified above relies on.
    send("Gain", {{"gain", 4.0}});
    // This node and "BayerColorBalance" get the same gains, overscan, depth and offset under
    // partly different names, so a change to one belongs in the other too.
    send("PrepDebayer",
         join({colorBalance(gains), {{"overscan", overscan}, {"bitDepth", bitDepth}, {"dataOffset", offset}}}));
    send("BayerColorBalance",
         join({{{"outputColorChannels", balancedChannels(m_settings)}},
               gainParameters("red", "green", "blue", gains),
               {{"overscan", overscan}, {"bitDepth", bitDepth}, {"setImageDataOffsetValue", offset}}}));
}

void ProcessingGraphParameterizer::parameterizeDebayering() const
{
    // The mosaic of a half-size proxy comes without white balance.
    const bool isBalancedHere = m_settings.proxyKind() == ProxyKind::HalfSize;
    // True where exactly one of the two holds: an Orvel at version 3.0 or 4.0 and another camera
    // at 1.0 get 2048, an Orvel at 1.0 gets 128.
    const bool hasHighThreshold = m_settings.isOrvel() != (m_settings.getProcessingVersion() == 1.0);
    const NodeParameters gains = colorBalance(isBalancedHere ? whiteBalance(m_settings) : Gains{1, 1, 1});
    const DebayerMethod method = debayerMethod(m_settings);
    // The depth is 12 for an Orvel as well when it is debayered in 12 bits, because the table
    // ahead of this node has reduced the data by then.
    send("debayering", join({{{"ImageBitDepth", m_settings.isOrvel() && !m_settings.debayers12Bit() ? 16 : 12},
                              {"threshold", hasHighThreshold ? 2048 : 128}},
                             gains,
                             {{"DebayerMethod", method.name},
                              {"setImageDataOffsetValue", blackLevel},
                              {"SaturationCorrection", false}}}));
    send("DebayerOpenCl", join({{{"method", method.openClName}}, gains, {{"setImageDataOffsetValue", blackLevel}}}));
    // Replaces the threading model that "*" gave to all nodes, so it has to be sent after it.
    send("DeBayerLutIn", {{"setThreadingModel", std::string("default")}});
    send("DeBayerLutOut", {{"setThreadingModel", std::string("default")}, {"lutDirection", std::string("PQX-Out")}});
}

void ProcessingGraphParameterizer::parameterizeCameraColors() const
{
    const KovaRawDecoderSettings& s = m_settings.settings();
    const double version = m_settings.getProcessingVersion();
    const NodeParameters matrix = matrixParameters(cameraMatrix(m_settings));
    const NodeParameters border{{"underscan", m_settings.getUnderscan()}, {"setImageDataOffsetValue", blackLevel}};

    // Does the work of matrix and logarithmic curve in one node, so it gets the parameters of
    // both: the matrix and border of "ColorMatrixV4" and the exposure index of "Nolicv3".
    send("Lin->Nolic", join({{{"inputLut", std::string("qLut 12->16 bit")}, {"outputLut", std::string("Nolicv3")}},
                             matrix,
                             {{"underscan", m_settings.getUnderscan()},
                              {"dataOffset", blackLevel},
                              {"asa", logarithmicIso(m_settings)}}}));
    send("ColorMatrixV4", join({matrix, border}));
    // Both saturation thresholds depend on the version, and at 1.0 the lower one is 0.
    send("ColorMatrixAdaptive", join({matrix,
                                      {{"setSaturationHighThreshold", version == 1.0 ? 0.015625 : 0.0468877},
                                       {"setSaturationLowThreshold", version == 1.0 ? 0.0 : 0.0052109}},
                                      border}));
    const double iso = s.getISO();
    // The curves of version 1.0, this one and "Nolic", take the real ISO, whereas "Nolicv3" takes
    // the fixed value for scene-linear output.
    send("Camera2VideoCurve", {{"Asa", iso}, {"preset", curvePreset(m_settings)}});
    send("Nolicv3", {{"Asa", logarithmicIso(m_settings)}});
    send("Nolic", {{"Asa", iso}, {"preset", curvePreset(m_settings)}});
}

void ProcessingGraphParameterizer::parameterizeScaling() const
{
    // The graph has at most one of these two scalers; the message for the other is dropped.
    send("DownScale", downscaleParameters(m_settings));
    send("DownScaleProxy", proxyParameters(m_settings));
    // The id "Crop" comes from the monochrome chain alone, so its parameters aren't calculated for
    // other graphs.
    if (has("Crop"))
        send("Crop", monochromeCropParameters(m_settings));
}

void ProcessingGraphParameterizer::parameterizeOutputColors() const
{
    const KovaRawDecoderSettings& s = m_settings.settings();
    // The pointer is null for a colour space without an output matrix. The identity is then sent,
    // so the node always has all nine elements.
    const MatrixElements* output = Kova::outputMatrix(s.getColorSpace());
    const NodeParameters matrix = matrixParameters(output ? *output : identity);
    const bool isCameraLook = s.isLookApplied() && s.getLookMode() == KOVARAW_LOOK_ORVEL_VIDEO;

    send("ColorMatrixV3", matrix);
    // With the camera's own look the saturation is applied here, and parameterizeLook switches it
    // off in "ColorDecisionList", so that it takes effect once.
    send("SaturationMatrix", join({matrix,
                                   {{"setSaturationFactor", isCameraLook ? s.getCDLSaturationParameter() : 1.0},
                                    {"setImageDataOffsetValue", blackLevel}}}));
    // Stands for tone map, output matrix and gamma curve together, so it carries the names of both
    // curves and the matrix between them.
    send("Nolic->Video", join({{{"inputLut", std::string("ToneMapCurveV3")},
                                {"outputLut", std::string("GammaCurveV3")},
                                {"asa", double(s.getISO())},
                                {"colorSpace", gammaColorSpace(m_settings)}},
                               matrix}));
    // Only "SaturationMatrix" works around the black level; the matrix node of the older version doesn't.
    if (m_settings.getProcessingVersion() == 4.0)
        send("Nolic->Video", {{"dataOffset", blackLevel}});
    // Without this check requireOrvel would throw for every other camera, even though its graph
    // has no such node.
    if (has("ACES")) {
        requireOrvel(m_settings);
        const ColorDataSet& data = s.getNDFilter() == 1 ? ColorDataSet::acesNdFilter() : ColorDataSet::aces();
        const bool isAces = s.getColorSpace() == KOVARAW_CS_SCENE_LINEAR_ACES;
        // ACES output gets its camera matrix here, having had the identity before. Other
        // scene-linear output gets the identity here too and so keeps the camera's colours.
        send("ACES", join({matrixParameters(isAces ? cameraMatrix(data, s.getCorrelatedColorTemperature()) : identity),
                           {{"setBlackSignal", blackLevel}, {"setNominalSpeed", 400}, {"setIso", s.getISO()}}}));
    }
    send("ToneMapCurveV3", {{"Asa", s.getISO()}, {"toneMapping", toneMapping(s)}});
    send("GammaCurveV3", {{"colorSpace", gammaColorSpace(m_settings)}});
}

void ProcessingGraphParameterizer::parameterizeLook() const
{
    const KovaRawDecoderSettings& s = m_settings.settings();
    Gains lights, slope, power, offset;
    s.getPrinterLights(lights[0], lights[1], lights[2]);
    s.getCDLSlope(slope[0], slope[1], slope[2]);
    s.getCDLPower(power[0], power[1], power[2]);
    s.getCDLOffset(offset[0], offset[1], offset[2]);

    // The three lights are sent one by one and again as a single string with six decimals, both
    // from the same values.
    send("PrinterLights",
         join({{{"scaling", std::string("PrinterLights")}},
               gainParameters("setPrinterPointsRed", "setPrinterPointsGreen", "setPrinterPointsBlue", lights),
               {{"setPrinterPointsTriplet", Kova::formatString("%.6f %.6f %.6f", lights[0], lights[1], lights[2])}}}));

    // The camera's own look puts its saturation into the output matrix.
    const bool hasSaturation = s.getLookMode() == KOVARAW_LOOK_CDL_VIDEO || s.getLookMode() == KOVARAW_LOOK_CDL_NOLIC;
    // These values are sent whether or not a look is applied, since the layout decides if the node
    // exists. Saturation is applied in the two CDL modes alone.
    send("ColorDecisionList",
         join({{{"globalOffset", blackLevel}},
               gainParameters("redSlope", "greenSlope", "blueSlope", slope),
               gainParameters("redPower", "greenPower", "bluePower", power),
               gainParameters("redOffset", "greenOffset", "blueOffset", offset),
               {{"saturationParameter", s.getCDLSaturationParameter()}, {"applySaturation", hasSaturation}}}));

    // The pointer is tested as well, because both switches can be on without a table having been
    // set.
    if (s.isLookApplied() && s.isLookLUTApplied() && s.getLookLut()) {
        const auto channels = static_cast<std::uint32_t>(s.getLookLutNoOfChannels());
        const auto depth = static_cast<std::uint32_t>(s.getLookLutDepth());
        Kova::SKlut<std::uint16_t> lut(channels, depth);
        // The table is copied in one run from the first channel on, so the source has to hold the
        // channels one after the other: 3 channels of 4096 entries are 12288 values. The product
        // is formed in std::size_t, so on a 64-bit platform it can't wrap at 32 bits.
        std::copy_n(s.getLookLut(), std::size_t{channels} * depth, lut.channel(0));
        send("ToneMapCurveV3", {{"lookLutData", lut}});
    }
}

}
