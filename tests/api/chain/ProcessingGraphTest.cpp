/*
 * Checks how decoder settings turn into a processing graph and into the values sent to its nodes.
 * The settings are wrapped in ProcessingGraphSettings together with the engine's, laid out as a
 * chain, possibly with runs of nodes combined, and then handed to the parameterizer, which reports
 * each value through a callback. Helpers turn chains, values and errors into text, so most tests
 * are tables of a change to the default settings and what should come of it. Environment variables
 * are set only in the scope of the checks they are meant for.
 */
#include "api/chain/ProcessingGraphParameterizer.h"

#include "api/PublicError.h"
#include "support/EnvironmentVariable.h"

#include <gtest/gtest.h>

using Kova::test::EnvironmentVariable;
using namespace KovaRaw;
using namespace KovaRawPrivate;

namespace
{

using Change = std::function<void(KovaRawDecoderSettings&)>;

KovaRawDecoderSettings settingsWith(const Change& change)
{
    KovaRawDecoderSettings settings;
    change(settings);
    return settings;
}

/// "id" or "id:type", joined.
std::string textOf(const IpGuiLayout& graph)
{
    std::string text;
    for (const IpGuiLayout::GraphNode& node : graph.nodes())
        text += (text.empty() ? "" : " ") + node.id + (node.id == node.type ? "" : ":" + node.type);
    return text;
}

// Uses the default engine settings, which give the chain for the CPU.
std::string chainOf(const KovaRawDecoderSettings& settings)
{
    return textOf(layOutGraph(ProcessingGraphSettings(settings)));
}

// This part ends in a space and videoOutput begins with one, so chains can be joined as input +
// qenDebayering + matrix + "DownScale" + videoOutput. A space more or less fails the comparison.
const std::string qenDebayering = "DebayerQenQLutIn:QLut16to12 debayering DebayerQenQLutOut:QLut12to16 ";
const std::string videoOutput = " ToneMapCurveV3 SaturationMatrix GammaCurveV3";

/// The values that reach the nodes, under "id.name".
std::map<std::string, std::string> parametersOf(const KovaRawDecoderSettings& settings,
                                                const EngineSettings& engine = {}, bool combineNodes = false)
{
    const ProcessingGraphSettings graphSettings(settings, engine);
    IpGuiLayout layout = layOutGraph(graphSettings);
    // Combining has to come before the description below, which takes its ids and types from the
    // layout; otherwise values would be reported for the single nodes.
    if (combineNodes)
        layout.combineNodes(graphSettings);
    const ProcessingGraphDescription graph{"", layout.idToType(), layout.lastNodeId()};
    std::map<std::string, std::string> values;
    // Stands in for the engine's update function. Values meant for the whole graph arrive with the
    // id "*" and so end up under names like "*.rendermode".
    const auto keep = [&](const std::string& id, const std::string&, const Kova::NodeMessage& parameter) {
        // The entry is made before the type is known. A value of a type not handled below
        // therefore shows as an empty text, which differs from one that was never sent. any_cast
        // wants the exact type, so a float does not count as a double.
        std::string& text = values[id + "." + parameter.name];
        if (const auto* number = boost::any_cast<int>(&parameter.value))
            text = std::to_string(*number);
        else if (const auto* real = boost::any_cast<double>(&parameter.value))
            text = Kova::formatString("%.6f", *real);
        else if (const auto* flag = boost::any_cast<bool>(&parameter.value))
            text = *flag ? "true" : "false";
        else if (const auto* string = boost::any_cast<std::string>(&parameter.value))
            text = *string;
    };
    ProcessingGraphParameterizer(graphSettings, graph, keep).parameterize();
    return values;
}

// Looks only at the names listed, so further values do not matter. To demand that a value is not
// sent, expect "nothing".
void expectParameters(const std::map<std::string, std::string>& values,
                      const std::map<std::string, std::string>& expected)
{
    for (const auto& [name, value] : expected)
        EXPECT_EQ(values.count(name) ? values.at(name) : "nothing", value) << name;
}

template <class Work>
std::string refusalOf(const Work& work)
{
    // Turns an exception into the public error a host would see, then joins code and text, as in
    // "1900 failed to create processing XML: none".
    const ErrorValue error = asPublicResult(0, [&] { work(); });
    return Kova::formatString("%d %s", error.getErrorCode(), error.getMsg());
}

}

TEST(ProcessingGraph, HasTheNodesThatTheSettingsCallFor)
{
    const std::string input = "ImageInput QLut12to16 BayerXTC BayerColorBalance ";
    const std::string openGateInput = "ImageInput OpenGateBorderCorrection:Crop QLut12to16 BayerXTC BayerColorBalance ";
    const std::string matrix = "ColorMatrixV4:ColorMatrix Nolicv3 ";
    // In proxy mode the chain has no BayerColorBalance and a DownScaleProxy whose type depends on
    // the downscale mode: resample for one, ResampleByScale for the other.
    const auto proxy = [](KovaRawDecoderSettings& s, DownscaleMode mode) {
        s.setProxyMode(true);
        s.setDownscaleMode(mode);
    };
    // The look mode decides where ColorDecisionList stands: after the video output for the ORVEL
    // look, directly after DownScale for the Nolic one.
    const auto look = [](KovaRawDecoderSettings& s, LookMode mode) {
        s.applyLook(true);
        s.setLookMode(mode);
    };
    // A monochrome sensor needs neither debayering nor colour matrices, so those nodes drop out.
    // The 2868 mode adds a Crop, the 2880 mode keeps the full size.
    const auto monochrome = [](KovaRawDecoderSettings& s, DownscaleMode mode) {
        s.setMonochromeSensor(true);
        s.setColorSpace(KOVARAW_CS_VIDEO_MONOCHROME);
        s.setDownscaleMode(mode);
    };
    const struct
    {
        Change change;
        std::string chain;
    } cases[] = {
        {[](auto& s) { s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_3_SW); },
         input + qenDebayering + matrix + "DownScale" + videoOutput},
        {[](auto& s) { s.setDownscaleMode(TWO_K_1_78_FROM_3414PX); },
         openGateInput + qenDebayering + matrix + "DownScale" + videoOutput},
        {[](auto& s) { s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_2_SW); },
         "ImageInput QLut12to16 BayerColorBalance debayering " + matrix + "DownScale" + videoOutput},
        {[&](auto& s) { proxy(s, TWO_K_2_39_FROM_3414PX); },
         "ImageInput QLut12to16 BayerXTC debayering " + matrix + "DownScaleProxy:resample" + videoOutput},
        {[&](auto& s) { proxy(s, TWO_K_FROM_2880PX); },
         "ImageInput QLut12to16 BayerXTC debayering " + matrix + "DownScaleProxy:ResampleByScale" + videoOutput},
        {[&](auto& s) { look(s, KOVARAW_LOOK_ORVEL_VIDEO); },
         input + qenDebayering + matrix + "DownScale PrinterLights" + videoOutput + " ColorDecisionList"},
        {[&](auto& s) { look(s, KOVARAW_LOOK_CDL_NOLIC); },
         input + qenDebayering + matrix + "DownScale ColorDecisionList" + videoOutput},
        {[](auto& s) { s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES); },
         input + qenDebayering + matrix + "DownScale InvertedNolicv3 ACES"},
        {[](auto& s) { s.setColorSpace(KOVARAW_CS_NOLIC_WIDE_GAMUT); }, input + qenDebayering + matrix + "DownScale"},
        {[](auto& s) { s.setProcessingSettingsVersion(3.0); },
         input + qenDebayering +
             "ColorMatrixAdaptive Nolicv3 DownScale ToneMapCurveV3 ColorMatrixV3:ColorMatrix "
             "GammaCurveV3"},
        {[](auto& s) {
             // The only chain in this table without QLut12to16. It also has no colour matrix, and
             // Nolic takes the place of Nolicv3.
             s.setProcessingSettingsVersion(1.0);
             s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
             s.setCameraType(KOVARAW_CAMERA_ZARN2);
             s.setColorSpace(KOVARAW_CS_NOLIC_CAMERA_NATIVE);
         },
         "ImageInput BayerColorBalance debayering Nolic DownScale"},
        {[&](auto& s) { monochrome(s, NATIVE_2880PX); },
         "ImageInput QLut12to16 BayerColorBalance Nolicv3 ToneMapCurveV3 GammaCurveV3"},
        {[&](auto& s) { monochrome(s, NATIVE_2868PX); },
         "ImageInput QLut12to16 BayerColorBalance Nolicv3 Crop ToneMapCurveV3 GammaCurveV3"},
    };
    for (const auto& test : cases)
        EXPECT_EQ(chainOf(settingsWith(test.change)), test.chain);

    // Set after the loop so that the table is not affected. Together the two variables remove
    // BayerXTC and the pair of lookup nodes around debayering.
    const EnvironmentVariable noXtc("DISABLE_KOVARAW_XTC", "01");
    const EnvironmentVariable nearest("KOVARAW_DEBAYER_NEAREST_REL", "");
    EXPECT_EQ(chainOf({}), "ImageInput QLut12to16 BayerColorBalance debayering " + matrix + "DownScale" + videoOutput);
}

TEST(ProcessingGraph, PutsCombinedNodesInThePlaceOfRuns)
{
    const auto combined = [](const Change& change) {
        const ProcessingGraphSettings settings(settingsWith(change));
        IpGuiLayout graph = layOutGraph(settings);
        graph.combineNodes(settings);
        return textOf(graph);
    };
    // Thirteen nodes become six. The four between the input and debayering turn into PrepDebayer,
    // the three after debayering into Lin->Nolic, and the three video output nodes into
    // Nolic->Video.
    EXPECT_EQ(combined([](auto&) {}),
              "ImageInput PrepDebayer debayering Lin->Nolic:OrvelLuMaLu DownScale Nolic->Video:OrvelLuMaLu");
    // With a look applied the video output nodes stay separate, while the two earlier runs are
    // still combined.
    EXPECT_EQ(combined([](auto& s) { s.applyLook(true); }),
              "ImageInput PrepDebayer debayering Lin->Nolic:OrvelLuMaLu DownScale" + videoOutput +
                  " ColorDecisionList");
}

TEST(ProcessingGraph, GivesTheCombinedVideoNodeABlackLevelOnlyInVersion4)
{
    expectParameters(parametersOf({}, {}, true), {{"Nolic->Video.dataOffset", "256"}});
    const KovaRawDecoderSettings older = settingsWith([](auto& s) { s.setProcessingSettingsVersion(3.0); });
    // In version 3 the combined node starts with the ToneMapCurveV3 table and is sent no data
    // offset.
    expectParameters(parametersOf(older, {}, true),
                     {{"Nolic->Video.inputLut", "ToneMapCurveV3"}, {"Nolic->Video.dataOffset", "nothing"}});
}

TEST(ProcessingGraph, IsRebuiltOnlyForOtherNodes)
{
    // Compares the changed settings with the defaults. False means that the existing graph can be
    // kept and only needs new values.
    const auto needsNewGraph = [](const Change& change) {
        return ProcessingGraphSettings(settingsWith(change)).needsNewGraph(ProcessingGraphSettings({}));
    };
    // White balance, sharpness, ISO and slope only change values of nodes that are there anyway.
    EXPECT_FALSE(needsNewGraph([](auto& s) {
        s.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 3200, 1, false);
        s.setSharpness(150);
        s.setISO(800);
        s.setCDLSlope(1, 2, 1);
    }));
    EXPECT_TRUE(needsNewGraph([](auto& s) { s.setAnamorphFactor(1.3); }));
    // The look mode alone calls for a new graph, even though applyLook is not set here.
    EXPECT_TRUE(needsNewGraph([](auto& s) { s.setLookMode(KOVARAW_LOOK_CDL_VIDEO); }));
    EXPECT_TRUE(needsNewGraph([](auto& s) { s.setProxyMode(true); }));
}

TEST(ProcessingGraph, SendsWhatTheSettingsMeanForTheNodes)
{
    const struct
    {
        Change change;
        std::map<std::string, std::string> expected;
    } cases[] = {
        {[](auto& s) {
             // The white balance must be applied once. Here BayerColorBalance multiplies red by 2,
             // so debayering is sent a neutral 1. The overscan of 4 that the balance node adds is
             // the underscan that ColorMatrixV4 takes away.
             s.setWhiteBalance(2, 1, 1.5, false);
             s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_3_SW);
         },
         {{"BayerColorBalance.red", "2.000000"},
          {"BayerColorBalance.overscan", "4"},
          {"debayering.DebayerMethod", "QEN-3"},
          {"debayering.ImageBitDepth", "12"},
          {"debayering.setColorBalanceRed", "1.000000"},
          {"ColorMatrixV4.underscan", "4"},
          {"SaturationMatrix.set20", "0.010776"},
          {"DownScale.sharpness", "90"},
          {"DownScale.downscale", "1_40"},
          {"DownScale.method", "0"},
          {"DownScale.filterSize", "9"},
          {"ToneMapCurveV3.toneMapping", "Camera"}}},
        {[](auto& s) { s.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 5000, 0, false); },
         {{"BayerColorBalance.red", "1.557140"}, {"BayerColorBalance.blue", "1.473749"}}},
        {[](auto& s) {
             // The proxy chain has no BayerColorBalance, so the factor 2 goes to debayering
             // instead. The scale is 32/45, which takes 2880 columns to 2048.
             s.setWhiteBalance(2, 1, 1.5, false);
             s.setProxyMode(true);
         },
         {{"debayering.setColorBalanceRed", "2.000000"},
          {"debayering.DebayerMethod", "Bilinear"},
          {"debayering.ImageBitDepth", "16"},
          {"DownScaleProxy.scaleFractionNumerator", "32"},
          {"DownScaleProxy.scaleFractionDenominator", "45"}}},
        {[](auto& s) { s.setDownscaleMode(DownscaleMode(33)); },
         {{"DownScale.downscale", "1_40"}, {"DownScale.sharpnessLimit", "0"}}},
        {[](auto& s) {
             // 33 is a bare number cast to the enum. The normal chain falls back to 1_40 for it,
             // as in the case before, while the proxy keeps the size with 1/1.
             s.setDownscaleMode(DownscaleMode(33));
             s.setProxyMode(true);
         },
         {{"DownScaleProxy.scaleFractionNumerator", "1"}, {"DownScaleProxy.scaleFractionDenominator", "1"}}},
        {[](auto& s) { s.setDownscaleMode(TWO_K_1_78_FROM_3414PX); },
         {{"OpenGateBorderCorrection.setCropDX", "3420"},
          {"BayerColorBalance.overscan", "2"},
          {"DownScale.verticalCut", "282"},
          {"DownScale.verticalOffset", "141"},
          {"DownScale.useTabulatedFilter", "true"}}},
        {[](auto& s) {
             // Version 1.0 has its own defaults for scaling: sharpness 130 and filter size 7,
             // where the first case expects 90 and 9.
             s.setProcessingSettingsVersion(1.0);
             s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
         },
         {{"debayering.threshold", "128"}, {"DownScale.sharpness", "130"}, {"DownScale.filterSize", "7"}}},
        {[](auto& s) {
             // Saturation, too, must be applied only once. For this look the SaturationMatrix node
             // gets the 1.5, and ColorDecisionList is told to leave saturation alone.
             s.applyLook(true);
             s.setLookMode(KOVARAW_LOOK_ORVEL_VIDEO);
             s.setCDLSaturationParameter(1.5);
         },
         {{"SaturationMatrix.setSaturationFactor", "1.500000"}, {"ColorDecisionList.applySaturation", "false"}}},
        {[](auto& s) {
             // The crop is centred across the width: (2880 - 2868) / 2 = 6 columns are cut on the
             // left.
             s.setMonochromeSensor(true);
             s.setDownscaleMode(NATIVE_2868PX);
         },
         {{"Crop.setCropDX", "2868"}, {"Crop.setCropDY", "1614"}, {"Crop.setCropX", "6"}, {"Crop.setCropY", "4"}}},
    };
    for (const auto& test : cases)
        expectParameters(parametersOf(settingsWith(test.change)), test.expected);

    // A value that is not a number to its end is ignored: "7" is taken, while "7x" leaves the
    // default of 9.
    for (const auto& [value, size] : {std::pair{"7", "7"}, {"7x", "9"}}) {
        const EnvironmentVariable variable("KOVARAW_DOWNSCALE_FILTERSIZE", value);
        expectParameters(parametersOf({}), {{"DownScale.filterSize", size}});
    }
}

TEST(ProcessingGraph, HasOtherNodesAndValuesOnTheGpu)
{
    // The fields are filled by position, so a change of their order in EngineSettings changes what
    // these three lines mean, possibly without an error from the compiler.
    const EngineSettings cuda{0, 1, "", true, true, true, KOVARAW_GPU_CUDA};
    const EngineSettings openCl{0, 1, "", true, true, true, KOVARAW_GPU_OPENCL};
    // Asks for CUDA although the fifth value is false, and the last case expects DebayerOpenCl:
    // what is available outweighs what was asked for.
    const EngineSettings onlyOpenCl{0, 1, "", true, false, true, KOVARAW_GPU_CUDA};
    const struct
    {
        EngineSettings engine;
        Change change;
        // Only the beginning of the chain is compared, up to where the GPU chains differ from
        // those of the CPU.
        std::string start;
        std::map<std::string, std::string> expected;
    } cases[] = {
        {cuda,
         [](auto&) {},
         "ImageInput QLut12to16 BayerXTC BayerColorBalance " + qenDebayering,
         {{"*.rendermode", "gpu"},
          {"BayerColorBalance.outputColorChannels", "AsInput"},
          {"BayerColorBalance.overscan", "8"},
          {"ColorMatrixV4.underscan", "8"},
          {"debayering.DebayerMethod", "QEN-HW-SM"}}},
        {cuda,
         [](auto& s) { s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_2_SW); },
         "ImageInput QLut12to16 BayerColorBalance DeBayerLutIn:DebayerLuts debayering DeBayerLutOut:DebayerLuts ",
         {{"BayerColorBalance.outputColorChannels", "Color"},
          {"DeBayerLutIn.setThreadingModel", "default"},
          {"DeBayerLutIn.lutDirection", "nothing"},
          {"DeBayerLutOut.lutDirection", "PQX-Out"}}},
        {openCl,
         [](auto& s) {
             // Unlike on the CPU, BayerColorBalance stays in the proxy chain, but with a neutral
             // factor and no overscan. The white balance goes to DebayerOpenCl, so it is still
             // applied once.
             s.setProxyMode(true);
             s.setWhiteBalance(2, 1, 1.5, false);
         },
         "ImageInput QLut12to16 BayerXTC BayerColorBalance DebayerOpenCl ColorMatrixV4",
         {{"BayerColorBalance.red", "1.000000"},
          {"BayerColorBalance.setImageDataOffsetValue", "0"},
          {"BayerColorBalance.overscan", "0"},
          {"DebayerOpenCl.method", "proxy"},
          {"DebayerOpenCl.setColorBalanceRed", "2.000000"}}},
        {onlyOpenCl,
         [](auto& s) {
             // For this camera a Gain node of 4 stands where the other cases have QLut12to16.
             s.setProcessingSettingsVersion(1.0);
             s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
             s.setCameraType(KOVARAW_CAMERA_ZARN2);
         },
         "ImageInput Gain BayerColorBalance DebayerOpenCl ColorMatrixAdaptive",
         {{"Gain.gain", "4.000000"},
          {"BayerColorBalance.bitDepth", "16"},
          {"BayerColorBalance.overscan", "4"},
          {"BayerColorBalance.outputColorChannels", "Color"},
          {"DebayerOpenCl.method", "Zarn1"}}},
    };
    // Held for the whole loop to show that it does nothing on the GPU: the first CUDA case still
    // expects the lookup nodes around debayering.
    const EnvironmentVariable onlyForTheCpu("KOVARAW_DEBAYER_NEAREST_REL", "");
    for (const auto& test : cases) {
        const KovaRawDecoderSettings settings = settingsWith(test.change);
        EXPECT_EQ(textOf(layOutGraph(ProcessingGraphSettings(settings, test.engine))).substr(0, test.start.size()),
                  test.start);
        expectParameters(parametersOf(settings, test.engine), test.expected);
    }
    // The decoder settings are equal here, so the GPU mode by itself is enough to call for a new
    // graph.
    EXPECT_TRUE(ProcessingGraphSettings({}, cuda).needsNewGraph(ProcessingGraphSettings({}, openCl)));
    // The first engine asks for the GPU with neither interface available, the second has both but
    // a mode of 2. Both are refused with the same text.
    for (const EngineSettings& engine :
         {EngineSettings{0, 1, "", true}, EngineSettings{0, 1, "", true, true, true, GpuMode(2)}})
        EXPECT_EQ(refusalOf([&] { layOutGraph(ProcessingGraphSettings({}, engine)); }),
                  "3600 CUDA or OpenCL is required. Only processing on CPU is possible.");
}

TEST(ProcessingGraph, TellsWhichStepFailed)
{
    const ProcessingGraphSettings settings({});
    // The return type has to be written out, because a body that only throws would be deduced as
    // void.
    const auto noTemplates = [](const std::string&) -> std::string { throw std::runtime_error("none"); };
    EXPECT_EQ(refusalOf([&] { createProcessingGraph(settings, noTemplates); }),
              "1900 failed to create processing XML: none");

    // Takes any arguments, so it fits whatever signature the parameterizer calls. The graph is
    // empty, yet both steps fail, which shows that values are sent even when there are no nodes.
    const auto noUpdate = [](const auto&...) { throw std::runtime_error("none"); };
    const ProcessingGraphDescription empty;
    EXPECT_EQ(refusalOf([&] { ProcessingGraphParameterizer(settings, empty, noUpdate).parameterize(); }),
              "1900 failed to update node parameters: none");
    EXPECT_EQ(refusalOf([&] { ProcessingGraphParameterizer(settings, empty, noUpdate).setThreads(2); }),
              "1900 failed to update number of CPUs: none");

    // The default settings need no crop, so a graph that holds a crop node cannot be given its
    // values. The callback accepts everything, so the error can only come from the crop step. Both
    // nodes have the type Crop, and the id decides which name the message uses.
    for (const auto& [id, name] :
         {std::pair{"Crop", "crop"}, {"OpenGateBorderCorrection", "open gate border correction"}}) {
        const ProcessingGraphDescription graph{"", {{id, "Crop"}}, ""};
        EXPECT_EQ(
            refusalOf([&] { ProcessingGraphParameterizer(settings, graph, [](const auto&...) {}).parameterize(); }),
            std::string("1900 Error parameterising internal image handler: unknown error parameterising ") + name);
    }
}
