#include "api/settings/PictureSizes.h"

#include "api/PublicError.h"
#include "api/chain/ProcessingGraphDescription.h"
#include "graph/node/CpuNode.h"
#include "nodes/scale/Crop.h"
#include "nodes/scale/DownScale.h"
#include "nodes/scale/Resize.h"

#include <algorithm>

namespace KovaRawPrivate
{

using namespace KovaRaw;

namespace
{

/// The node type itself answers which size it makes, with the parameters that it gets for a decode. So the answer can't
/// differ from the picture.
template <class Operation>
PictureSize sizeAfter(Operation operation, const NodeParameters& parameters, PictureSize input)
{
    const Tobrik::Alignment alignment;
    const Kova::Memory::StandardMemAllocator allocator;
    const Kova::ParallelProcessor parallel;
    Kova::CpuNode<Operation> node({}, alignment, allocator, {}, std::move(operation));
    const auto definitions = Operation::parameters().definitions();
    for (Kova::NodeMessage parameter : parameters) {
        const auto definition = std::find_if(definitions.begin(), definitions.end(),
                                             [&](const auto& row) { return row.key == parameter.name; });
        if (definition != definitions.end())
            parameter.name = definition->name;
        node.receiveMsg(parameter).error.throwIfError();
    }
    Kova::Frame frame{node, parallel, alignment, allocator, {}, {}};
    const Kova::ImageShape shape{3, input.height, input.width};
    node.operation().prepare(frame, shape);
    const Kova::ImageShape output = node.operation().outputShape(shape.within(node.operation().area(shape)));
    return {output.cols, output.rows};
}

/// The size of the picture that the decode graph of these settings makes of a frame.
PictureSize decodedSize(const ProcessingGraphSettings& settings, PictureSize recorded)
{
    const IpGuiLayout graph = layOutGraph(settings);
    PictureSize size = recorded;
    for (const IpGuiLayout::GraphNode& node : graph.nodes()) {
        if (node.id == "OpenGateBorderCorrection") {
            size = sizeAfter(Kova::Crop(), openGateCropParameters(settings), size);
        } else if (node.type == "BayerColorBalance") {
            size.width += 2 * settings.getOpenGateBorder();
            size.height += 2 * settings.getOpenGateBorder();
        } else if (node.type == "debayering" && settings.proxyKind() == ProxyKind::HalfSize) {
            size = {size.width / 2, size.height / 2};
        } else if (node.type == "DownScale") {
            size = sizeAfter(Kova::DownScale(), downscaleParameters(settings), size);
        } else if (node.id == "DownScaleProxy") {
            size = sizeAfter(Kova::Resize(node.type == "resample"), proxyParameters(settings), size);
        } else if (node.id == "Crop") {
            size = sizeAfter(Kova::Crop(), monochromeCropParameters(settings), size);
        }
    }
    return size;
}

template <class... Arguments>
void require(bool condition, int code, const char* format, const Arguments&... arguments)
{
    if (!condition)
        throw publicError(code, "getFinalDimensions: %s", Kova::formatString(format, arguments...));
}

}

PictureSize finalDimensions(const KovaRawDecoderSettings& settings, PictureSize recorded)
{
    const DownscaleMode mode = settings.getDownscaleMode();
    const DownscaleModeRules* rules = downscaleModeRules(mode);
    require(rules, ErrorCodes::IllegalSetting, "Unknown downscale mode %d", mode);

    const int reduction = settings.getProxyMode() ? settings.getProxyFactor() : 1;
    // No frame decodes with a proxy factor of 3, so the answer is a third of the full picture.
    const bool isThird = reduction == 3;
    const bool hasKnownWidth = recorded.width == 2880 && !isThird;
    const bool hasKnownHeight = recorded.height == 1620 || recorded.height == 2160;
    constexpr auto unsupported = ErrorCodes::UnsupportedCombination;
    if (mode == NATIVE_2868PX) {
        require(hasKnownWidth, unsupported, "downscale mode %s not supported for image width %d", rules->printedName,
                recorded.width / reduction);
        require(hasKnownHeight, unsupported, "downscale mode %s not supported for image height %d", rules->printedName,
                recorded.height / reduction);
    } else if (mode == TWO_K_FROM_2868PX) {
        require(hasKnownWidth, unsupported, "downscale mode %s not supported for image size %d", rules->printedName,
                recorded.width / reduction);
    } else if (mode == FOUR_K_FROM_2880PX || mode == QUAD_HD_FROM_2880PX) {
        require(hasKnownHeight, 0, "downscale mode and %s not supported for image height %d", rules->printedName,
                recorded.height / reduction);
    }

    // Frames of another width don't decode. A mode that stands for a format answers for those that do; one that stands
    // for a factor scales whatever it is given.
    if (rules->openGate && recorded.width != 3424)
        recorded = {3424, 2202};
    else if (!rules->openGate && recorded.width != 2880 && rules->factor == 0)
        recorded = {2880, hasKnownHeight ? recorded.height : settings.isFourByThree() ? 2160 : 1620};

    // Damaged headers hold any number, and the answer takes time and memory for each row.
    constexpr int longest = 65536;
    require(std::min(recorded.width, recorded.height) > 0 && std::max(recorded.width, recorded.height) <= longest,
            unsupported, "image size %d x %d not supported", recorded.width, recorded.height);

    KovaRawDecoderSettings possible = settings;
    possible.setProxyMode(reduction == 2 && rules->halfSizeProxy);
    // Neither changes the size, and either may be what makes the settings invalid.
    possible.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
    possible.applyLook(false);
    const PictureSize size = decodedSize(ProcessingGraphSettings(possible), recorded);
    return isThird && mode < FOUR_K_DCI_1_78_FROM_3414PX ? PictureSize{size.width / 3, size.height / 3} : size;
}

}
