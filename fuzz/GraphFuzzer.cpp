#include "foundation/memory/MemoryManager.h"
#include "support/GraphRunner.h"

#include <algorithm>
#include <random>

#include <fuzzer/FuzzedDataProvider.h>

using namespace Kova;

namespace
{

/// All types that take an image.
std::vector<NodeInterface> imageNodeTypes(const PluginManager& plugins)
{
    std::vector<NodeInterface> types;
    for (const std::string& name : plugins.getNodeTypes())
        if (!plugins.findType(name)->inPorts.empty())
            types.push_back(*plugins.findType(name));
    return types;
}

std::string escaped(const std::string& text)
{
    std::string result;
    TiXmlBase::EncodeString(text, &result);
    return result;
}

template <class Item>
const Item& pick(const std::vector<Item>& items, FuzzedDataProvider& input)
{
    return items[input.ConsumeIntegralInRange<std::size_t>(0, items.size() - 1)];
}

/// Any text, or one of what lists, matrices and colour orders are made of. It names no file outside of the current
/// folder and asks for no table to be written.
std::string anyText(FuzzedDataProvider& input)
{
    constexpr std::string_view alphabet = "0123456789 ,,.-ergba()";
    const bool isList = input.ConsumeBool();
    std::string text = input.ConsumeRandomLengthString(40);
    for (char& c : text)
        c = isList ? alphabet[static_cast<unsigned char>(c) % alphabet.size()] : c == '/' ? '_' : c;
    return text.find("dump") == std::string::npos ? text : "";
}

/// A value as the parameter wants it, or any text.
std::string valueFor(const NodeMessageDefinition& parameter, FuzzedDataProvider& input)
{
    if (!parameter.allowedValues.empty() && !input.ConsumeBool())
        return pick(parameter.allowedValues, input);
    if (parameter.type == ValueType::Bool)
        return input.ConsumeBool() ? "true" : "false";
    if (parameter.type == ValueType::Int)
        return formatString("%d", input.ConsumeBool() ? input.ConsumeIntegral<std::int8_t>()
                                                      : input.ConsumeIntegral<std::int32_t>());
    if (parameter.type == ValueType::Double)
        return shortestText(input.ConsumeBool() ? input.ConsumeIntegral<std::int16_t>() / 100.0
                                                : input.ConsumeFloatingPoint<double>());
    return anyText(input);
}

/// It reads the node before it; a second port may read any earlier one.
std::string describeNode(const NodeInterface& type, int number, FuzzedDataProvider& input)
{
    constexpr const char* connection = "<connection parent=\"%d\" outport=\"out\" inport=\"%s\"/>";
    std::string text = formatString("<node id=\"%d\" type=\"%s\">", number, type.typeName);
    text += formatString(connection, number - 1, type.inPorts[0]);
    if (type.inPorts.size() > 1 && input.ConsumeBool())
        text += formatString(connection, input.ConsumeIntegralInRange(0, number - 1), type.inPorts[1]);
    for (int count = type.parameters.empty() ? 0 : input.ConsumeIntegralInRange(0, 5); count > 0; --count) {
        const NodeMessageDefinition& parameter = pick(type.parameters, input);
        text += formatString("<param name=\"%s\" type=\"%s\" value=\"%s\"/>", parameter.key,
                             valueTypeName(parameter.type), escaped(valueFor(parameter, input)));
    }
    return text + "</node>";
}

void runFrame(test::GraphRunner& graph, FuzzedDataProvider& input)
{
    const int planes = input.ConsumeBool() ? 3 : 1;
    const int rows = input.ConsumeIntegralInRange(1, 40);
    const int cols = input.ConsumeIntegralInRange(1, 40);
    std::vector<std::uint16_t> samples(static_cast<std::size_t>(planes * rows * cols));
    // With black, and with white, which marks dead sites.
    std::generate(samples.begin(), samples.end(), [noise = std::minstd_rand()]() mutable {
        return static_cast<std::uint16_t>(std::clamp(static_cast<int>(noise() % 80000) - 7000, 0, 65535));
    });
    graph.set("ImageInput", "0", "setWidth", cols);
    graph.set("ImageInput", "0", "setHeight", rows);
    graph.set("ImageInput", "0", "setColorPlanes", planes);
    graph.set("ImageInput", "0", "setInputImage", samples.data());
    graph.set("*", "*", "maxCpuThreads", input.ConsumeIntegralInRange(1, 3));
    graph.run();
}

}

/// Runs small pictures through a chain of nodes whose types and parameters the input chooses. Between the frames one
/// node is changed.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static test::GraphRunner graph({}, nullptr, false);
    static const std::vector<NodeInterface> types = imageNodeTypes(graph.engine.pluginManager());
    graph.engine.workerPool().setNumThreads(2);
    FuzzedDataProvider input(data, size);

    std::string description = "<ipgraph><node id=\"0\" type=\"ImageInput\"/>";
    std::vector<ElementIdHashedString> nodes;
    const int count = input.ConsumeIntegralInRange(1, 3);
    for (int number = 1; number <= count; ++number) {
        const NodeInterface& type = pick(types, input);
        description += describeNode(type, number, input);
        nodes.emplace_back(type.typeName, std::to_string(number));
    }
    graph.engine.setXmlData(description + "</ipgraph>");
    graph.engine.setRenderTarget({std::to_string(count)});
    runFrame(graph, input);
    for (int frame = 1; frame < 3 && input.remaining_bytes() > 0; ++frame) {
        const ElementIdHashedString& node = pick(nodes, input);
        const NodeInterface& type = *graph.engine.pluginManager().findType(node.first());
        if (type.parameters.empty() || input.ConsumeBool()) {
            graph.engine.parameterStore().set(node, {"disable", input.ConsumeBool()});
        } else {
            const NodeMessageDefinition& parameter = pick(type.parameters, input);
            graph.engine.parameterStore().set(
                node, {parameter.key, valueFromText(parameter.type, valueFor(parameter, input))});
        }
        runFrame(graph, input);
    }
    // The pool would keep the blocks of all sizes.
    Memory::MemoryManager::instance().collectGarbage();
    return 0;
}
