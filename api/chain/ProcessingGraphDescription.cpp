/*
 * Chooses the nodes of a decode graph from the settings and turns the resulting chain into XML.
 * layOutGraph checks the GPU setup, takes a short path for monochrome cameras, and otherwise
 * appends input, debayering and the colour chain of the processing version to one IpGuiLayout.
 * Since a node reads the one added before it, the order of the calls is the order of processing.
 * createProcessingGraph can then combine nodes before it reads the text, the types and the last
 * node from the same layout.
 */
#include "api/chain/ProcessingGraphDescription.h"

#include "api/PublicError.h"
#include "api/chain/ScalingParameters.h"

namespace KovaRawPrivate
{

using namespace KovaRaw;

namespace
{

// The conditions are independent of each other, so the chain can be as short as the input node
// alone, and whatever comes next attaches to the last node added.
void addInputChain(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    graph.addNode("ImageInput");
    if (!settings.deadPixelMapXml().empty())
        graph.addNode("UserDeadPixel");
    if (settings.getProcessingVersion() == 1.0 && settings.isZarn() && settings.rendersOnGpu())
        graph.addNode("Gain");
    if (settings.proxyKind() == ProxyKind::BayerNode)
        graph.addNode("BayerProxy");
    // The id differs from the type so that this crop and the "Crop" of the monochrome chain get
    // their parameters separately.
    if (settings.getOpenGateBorder() > 0)
        graph.addNode("OpenGateBorderCorrection", "Crop");
    if (settings.isOrvel())
        graph.addNode("QLut12to16");
    if (settings.useXtc())
        graph.addNode("BayerXTC");
    // A half-size proxy is balanced while it is debayered.
    if (settings.proxyKind() != ProxyKind::HalfSize || settings.debayersWithOpenCl())
        graph.addNode("BayerColorBalance");
}

void addDebayerChain(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    const DebayerFamily family = settings.debayerFamily();
    const bool isFullSize = settings.proxyKind() != ProxyKind::HalfSize;
    // A half-size proxy gets past this check with an unknown mode, because its debayering method
    // doesn't depend on the mode.
    if (isFullSize && family == DebayerFamily::None)
        throw publicError(ErrorCodes::IllegalSetting, "Invalid debayer mode %d", settings.debayerMode());
    const char* const type = settings.debayersWithOpenCl() ? "DebayerOpenCl" : "debayering";
    // The debayering node is enclosed by two tables that take the data from 16 to 12 bits and
    // back, so the nodes after it see the same depth as without them.
    if (settings.debayers12Bit()) {
        graph.addNode("DebayerQenQLutIn", "QLut16to12");
        graph.addNode(type);
        graph.addNode("DebayerQenQLutOut", "QLut12to16");
    } else if (isFullSize && family == DebayerFamily::Pqx && settings.rendersOnGpu()) {
        // Both tables have the same type, so they need ids of their own. The parameterizer sets a
        // direction for the second one by its id.
        graph.addNode("DeBayerLutIn", "DebayerLuts");
        graph.addNode(type);
        graph.addNode("DeBayerLutOut", "DebayerLuts");
    } else {
        graph.addNode(type);
    }
}

/// The matrix has nothing to do where the camera's colours stay and no border is to be cut.
bool needsCameraMatrix(const ProcessingGraphSettings& settings)
{
    const ColorSpace space = settings.settings().getColorSpace();
    // Camera-native colours skip the matrix where the underscan is 0; with an underscan the node
    // stays, because it cuts the border. Scene-linear ACES skips it for a half-size proxy from
    // version 3.0 on: at 4.0 the result is false, at 1.0 it is true.
    return (space != KOVARAW_CS_NOLIC_CAMERA_NATIVE || settings.getUnderscan() != 0) &&
           (space != KOVARAW_CS_SCENE_LINEAR_ACES || settings.proxyKind() != ProxyKind::HalfSize ||
            settings.getProcessingVersion() < 3.0);
}

void addScaling(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    // Both kinds of proxy scaler share one id, so the parameterizer can address them without
    // knowing the type.
    if (settings.proxyKind() == ProxyKind::None)
        graph.addNode("DownScale");
    else
        graph.addNode("DownScaleProxy", hasFixedProxySize(settings) ? "resample" : "ResampleByScale");
}

bool keepsCameraColors(ColorSpace space)
{
    return space == KOVARAW_CS_NOLIC_CAMERA_NATIVE || space == KOVARAW_CS_NOLIC_WIDE_GAMUT;
}

void addSceneLinearOutput(IpGuiLayout& graph)
{
    graph.addNode("InvertedNolicv3");
    graph.addNode("ACES");
}

void addColorChainV1(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    // Encodings that are neither video nor logarithmic get no curve here. Scaling ends this chain,
    // so its node is the one rendered from.
    if (needsCameraMatrix(settings))
        graph.addNode("ColorMatrixAdaptive");
    if (settings.isVideoEncoding())
        graph.addNode("Camera2VideoCurve");
    else if (settings.isNolicEncoding())
        graph.addNode("Nolic");
    addScaling(graph, settings);
}

void addColorChainV3(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    const ColorSpace space = settings.settings().getColorSpace();
    if (needsCameraMatrix(settings))
        graph.addNode("ColorMatrixAdaptive");
    graph.addNode("Nolicv3");
    addScaling(graph, settings);
    // ACES output leaves here, before the tone map, output matrix and gamma curve are considered.
    if (space == KOVARAW_CS_SCENE_LINEAR_ACES)
        return addSceneLinearOutput(graph);
    if (settings.isVideoEncoding())
        graph.addNode("ToneMapCurveV3");
    if (!keepsCameraColors(space))
        graph.addNode("ColorMatrixV3", "ColorMatrix");
    if (settings.isVideoEncoding())
        graph.addNode("GammaCurveV3");
}

void addLookChain(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    // The colour decision list appears at most once: ahead of the tone map in this look mode, and
    // at the very end in the other modes of an applied look.
    const bool isGradedBeforeToneMap = s.isLookApplied() && s.getLookMode() == KOVARAW_LOOK_CDL_NOLIC;
    if (isGradedBeforeToneMap)
        graph.addNode("ColorDecisionList");
    if (settings.isVideoEncoding()) {
        if (s.isLookApplied() && s.getLookMode() == KOVARAW_LOOK_ORVEL_VIDEO)
            graph.addNode("PrinterLights");
        graph.addNode("ToneMapCurveV3");
    }
    // The matrix has to stand between tone map and gamma curve. For logarithmic output it is added
    // without those two.
    if (!keepsCameraColors(s.getColorSpace()))
        graph.addNode("SaturationMatrix");
    if (settings.isVideoEncoding())
        graph.addNode("GammaCurveV3");
    if (s.isLookApplied() && !isGradedBeforeToneMap)
        graph.addNode("ColorDecisionList");
}

void addColorChainV4(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    if (needsCameraMatrix(settings))
        graph.addNode("ColorMatrixV4", "ColorMatrix");
    graph.addNode("Nolicv3");
    addScaling(graph, settings);
    // Whatever is neither logarithmic nor video counts as scene-linear here, not just ACES.
    if (settings.isNolicEncoding() || settings.isVideoEncoding())
        addLookChain(graph, settings);
    else
        addSceneLinearOutput(graph);
}

void addMonochromeChain(IpGuiLayout& graph, const ProcessingGraphSettings& settings)
{
    const KovaRawDecoderSettings& s = settings.settings();
    for (const char* type : {"ImageInput", "QLut12to16", "BayerColorBalance", "Nolicv3"})
        graph.addNode(type);
    // One native size needs a crop. The other needs no node at all with an anamorphic factor of
    // 1.0, but with a factor of 2.0 it gets the scaler.
    if (s.getDownscaleMode() == NATIVE_2868PX)
        graph.addNode("Crop");
    else if (s.getDownscaleMode() != NATIVE_2880PX || s.getAnamorphFactor() != 1.0)
        graph.addNode("DownScale");
    if (settings.isVideoEncoding()) {
        graph.addNode("ToneMapCurveV3");
        graph.addNode("GammaCurveV3");
    }
}

}

std::string ProcessingGraphDescription::typeOf(const std::string& id) const
{
    // The lookup doesn't insert anything. The parameterizer takes the empty answer as a sign to
    // send nothing to that node.
    const auto node = idToType.find(id);
    return node == idToType.end() ? std::string() : node->second;
}

IpGuiLayout layOutGraph(const ProcessingGraphSettings& settings)
{
    // This comes before the monochrome branch, so it holds for those cameras too.
    if (settings.rendersOnGpu() && !settings.useCuda() && !settings.useOpenCl())
        throw publicError(ErrorCodes::UnsupportedCombination,
                          "CUDA or OpenCL is required. Only processing on CPU is possible.");
    IpGuiLayout graph;
    // Monochrome cameras return before the version is looked at, so an unknown version doesn't
    // throw for them.
    if (settings.isMonochrome()) {
        addMonochromeChain(graph, settings);
        return graph;
    }
    addInputChain(graph, settings);
    addDebayerChain(graph, settings);
    const double version = settings.getProcessingVersion();
    if (version == 1.0)
        addColorChainV1(graph, settings);
    else if (version == 3.0)
        addColorChainV3(graph, settings);
    else if (version == 4.0)
        addColorChainV4(graph, settings);
    else
        throw publicError(ErrorCodes::IllegalSetting, "unknown processing settings version %lf", version);
    return graph;
}

ProcessingGraphDescription createProcessingGraph(const ProcessingGraphSettings& settings,
                                                 const IpGuiLayout::TemplateSource& templates, bool combineNodes)
{
    return withInternalError("failed to create processing XML: %s", [&] {
        IpGuiLayout graph = layOutGraph(settings);
        // Combining changes ids and the last node, so it has to come before the three reads below.
        // Otherwise the text, the types and the render target would disagree.
        if (combineNodes)
            graph.combineNodes(settings);
        return ProcessingGraphDescription{graph.toXml(templates), graph.idToType(), graph.lastNodeId()};
    });
}

}
