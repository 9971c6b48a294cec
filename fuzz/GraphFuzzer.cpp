/*
 * Describes a random chain of one to three nodes as XML, loads it and runs up to three frames
 * through it. The chain starts at the image input, followed by the Source operation, which varies
 * the number of planes and the metadata. ParameterValues supplies the parameter texts, both for
 * the description and for the changes between frames. The graph and the list of types are built
 * once and serve all inputs, while the samples belong to runChain, as the graph reads them in
 * place.
 */
#include "foundation/memory/MemoryManager.h"
#include "fuzz/ParameterValues.h"
#include "graph/node/CpuNode.h"
#include "support/GraphRunner.h"
#include "support/RawFrames.h"

#include <algorithm>
#include <random>

using namespace Kova;

namespace
{

/// Makes of the input's one plane what that node can't deliver: any number of planes, and a header with a look.
struct Source : ImageOperation
{
    // The names are those under which setPicture sets the values; the last text of an entry is its
    // default.
    static const ParameterTable<Source>& parameters()
    {
        static const ParameterTable<Source> table{{"planes", &Source::planes, "1"},
                                                  {"hasLook", &Source::hasLook, "false"}};
        return table;
    }
    DataAccessPolicy accessPolicy() const override { return DataAccessPolicy::ReadOnly; }
    // row fills the planes in a loop of its own, so one call has to cover all of them.
    int computedPlanes() const override { return allPlanes; }
    ImageShape outputShape(const ImageShape& input) const override { return {planes, input.rows, input.cols}; }
    void prepare(Frame& frame, const ImageShape&) override
    {
        if (!hasLook)
            return;
        // A recorded frame of no size is made just for its header, which is copied so that it can
        // be changed and outlive the frame.
        const auto header = std::make_shared<KovaFileHeaderV3>(test::RecordedFrame(0, 0).header());
        header->imageContentInfo.Look = {"Look", 1, 0, packedLookLutSize, 0, 1, {1, 1, 2}, {}, {1, 2, 1}, {}, 0};
        frame.metaData.set(fileHeaderEntry, header);
        // As long as the look in the header says.
        const std::vector<unsigned char> curve(packedLookLutSize, 'k');
        frame.metaData.set(lookLutEntry, PackedLookLut(curve.begin(), curve.end()));
    }
    void row(ConstRows in, Rows out, int width, int) const override
    {
        // Each plane is the input row turned by its own number, so that mixed-up planes show: in
        // plane 1 the samples a b c become b c a. The remainder keeps the turning point inside
        // rows narrower than the plane number.
        for (int plane = 0; plane < planes; ++plane)
            std::rotate_copy(in[0], in[0] + plane % width, in[0] + width, out[plane]);
    }

    int planes = 1;
    bool hasLook = false;
};

/// All types that take an image; those with many parameters and methods several times.
std::vector<NodeInterface> imageNodeTypes(const PluginManager& plugins)
{
    std::vector<NodeInterface> types;
    for (const std::string& name : plugins.getNodeTypes()) {
        const NodeInterface& type = *plugins.findType(name);
        // Parameters and their allowed values count alike. With 10 of them a type is listed once
        // (1 + 100 / 200), with 20 three times (1 + 400 / 200), and pick takes it that much more
        // often.
        std::size_t choices = type.parameters.size();
        for (const NodeMessageDefinition& parameter : type.parameters)
            choices += parameter.allowedValues.size();
        // describeNode connects the first input port, so a type without one can't be used. Source
        // has its fixed place at the head of the chain.
        if (!type.inPorts.empty() && name != "Source")
            types.insert(types.end(), 1 + choices * choices / 200, type);
    }
    return types;
}

std::string escaped(const std::string& text)
{
    // The text goes into a quoted attribute, where a bare quote or angle bracket would break the
    // description.
    std::string result;
    TiXmlBase::EncodeString(text, &result);
    return result;
}

std::string valueFor(const NodeMessageDefinition& parameter, FuzzedDataProvider& input)
{
    // Its constructor writes files, so one object serves all calls.
    static const ParameterValues values;
    return values.textFor(parameter, input);
}

std::string describeParameter(const NodeMessageDefinition& parameter, FuzzedDataProvider& input)
{
    return formatString("<param name=\"%s\" type=\"%s\" value=\"%s\"/>", parameter.key, valueTypeName(parameter.type),
                        escaped(valueFor(parameter, input)));
}

/// It reads the node before it; a second port may read any earlier one.
std::string describeNode(const NodeInterface& type, int number, FuzzedDataProvider& input)
{
    // Parents have lower numbers than the node itself, down to 0 for Source, so the graph can't
    // have a cycle.
    constexpr const char* connection = "<connection parent=\"%d\" outport=\"out\" inport=\"%s\"/>";
    std::string text = formatString("<node id=\"%d\" type=\"%s\">", number, type.typeName);
    text += formatString(connection, number - 1, type.inPorts[0]);
    if (type.inPorts.size() > 1 && input.ConsumeBool())
        text += formatString(connection, input.ConsumeIntegralInRange(0, number - 1), type.inPorts[1]);
    // Methods and presets decide which code runs at all, so they are set more often than the others.
    for (const NodeMessageDefinition& parameter : type.parameters)
        if (parameter.allowedValues.size() > 4 && input.ConsumeBool())
            text += describeParameter(parameter, input);
    // The same parameter may come up repeatedly, also one that was set above. An empty list is
    // skipped because pick needs at least one item.
    for (int count = type.parameters.empty() ? 0 : input.ConsumeIntegralInRange(0, 7); count > 0; --count)
        text += describeParameter(pick(type.parameters, input), input);
    return text + "</node>";
}

/// Mostly one that every debayer method and downscaler takes.
int anyLength(FuzzedDataProvider& input)
{
    // The second form gives even lengths from 24 to 72, the first any from 1 to 70.
    return input.ConsumeBool() ? input.ConsumeIntegralInRange(1, 70) : 24 + 2 * input.ConsumeIntegralInRange(0, 24);
}

/// The graph reads the samples where they are: they must stay until its last frame with them.
std::vector<std::uint16_t> setPicture(test::GraphRunner& graph, FuzzedDataProvider& input)
{
    const int rows = anyLength(input);
    const int cols = anyLength(input);
    // Shifted by 4 the samples end at 4095, by 15 only 0 and 1 are left. No shift is listed twice
    // to make it likelier.
    const int shift = input.PickValueInArray({0, 0, 4, 15});
    std::vector<std::uint16_t> samples(static_cast<std::size_t>(rows * cols));
    // With black, and with white, which marks dead sites.
    std::generate(samples.begin(), samples.end(), [shift, noise = std::minstd_rand()]() mutable {
        // The noise runs from -7000 to 72999 before it is clamped, so roughly one sample in eleven
        // is 0 and as many are 65535. The generator starts from its default seed: the same size
        // and shift give the same picture.
        return static_cast<std::uint16_t>(std::clamp(static_cast<int>(noise() % 80000) - 7000, 0, 65535) >> shift);
    });
    graph.set("ImageInput", "in", "setWidth", cols);
    graph.set("ImageInput", "in", "setHeight", rows);
    graph.set("ImageInput", "in", "setInputImage", samples.data());
    graph.set("Source", "0", "planes", input.PickValueInArray({3, 1, 3, 1, 2, 4, 5}));
    graph.set("Source", "0", "hasLook", input.ConsumeBool());
    // Returning and assigning the vector moves it, so the address given to the graph stays good.
    return samples;
}

void changeNode(test::GraphRunner& graph, const ElementIdHashedString& node, FuzzedDataProvider& input)
{
    const NodeInterface& type = *graph.engine.pluginManager().findType(node.first());
    // A quarter of the changes, and each one to a type without parameters, switches the node off
    // or on instead.
    if (type.parameters.empty() || input.ConsumeIntegralInRange(0, 3) == 3)
        return graph.engine.parameterStore().set(node, {"disable", input.ConsumeBool()});
    const NodeMessageDefinition& parameter = pick(type.parameters, input);
    graph.engine.parameterStore().set(node, {parameter.key, valueFromText(parameter.type, valueFor(parameter, input))});
}

void runChain(FuzzedDataProvider& input)
{
    static test::GraphRunner graph({imageNodeType<Source>("Source", {1, 0, 0, 0})}, nullptr, false);
    graph.engine.workerPool().setNumThreads(2);
    // Has to follow the graph, whose plugin manager knows the types.
    static const std::vector<NodeInterface> types = imageNodeTypes(graph.engine.pluginManager());

    std::string description =
        R"(<ipgraph><node id="in" type="ImageInput"/><node id="0" type="Source"><connection parent="in"/></node>)";
    std::vector<ElementIdHashedString> nodes;
    const int count = input.PickValueInArray({1, 1, 2, 3});
    // Numbers start at 1 because 0 is Source, and each node reads the one before. The last number
    // is therefore the end of the chain and becomes the render target.
    for (int number = 1; number <= count; ++number) {
        const NodeInterface& type = pick(types, input);
        description += describeNode(type, number, input);
        nodes.emplace_back(type.typeName, std::to_string(number));
    }
    graph.engine.setXmlData(description + "</ipgraph>");
    graph.engine.setRenderTarget({std::to_string(count)});
    // Lives outside the loop because a frame without a new picture reads the samples of an earlier
    // one.
    std::vector<std::uint16_t> samples;
    for (int frame = 0; frame < 3; ++frame) {
        if (frame == 0 || input.ConsumeBool())
            samples = setPicture(graph, input);
        graph.set("*", "*", "maxCpuThreads", input.PickValueInArray({1, 2, 3, 7, 64, 0}));
        graph.run();
        // Used-up input yields the lowest value for every choice: no new picture and no changes.
        // Further frames would show hardly anything new.
        if (input.remaining_bytes() == 0)
            break;
        for (int changes = input.ConsumeIntegralInRange(0, 3); changes > 0; --changes)
            changeNode(graph, pick(nodes, input), input);
    }
}

}

/// Runs small pictures through a chain of nodes whose types and parameters the input chooses. Between the frames
/// parameters and the picture change.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    FuzzedDataProvider input(data, size);
    runChain(input);
    // The pool would keep the blocks of all sizes.
    Memory::MemoryManager::instance().collectGarbage();
    return 0;
}
