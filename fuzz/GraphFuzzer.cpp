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

/// A value as the parameter wants it, or any text.
std::string valueFor(const NodeMessageDefinition& parameter, FuzzedDataProvider& input)
{
    if (!parameter.allowedValues.empty() && !input.ConsumeBool())
        return parameter
            .allowedValues[input.ConsumeIntegralInRange<std::size_t>(0, parameter.allowedValues.size() - 1)];
    if (parameter.type == ValueType::Int)
        return formatString("%d", input.ConsumeBool() ? input.ConsumeIntegral<std::int8_t>()
                                                      : input.ConsumeIntegral<std::int32_t>());
    if (parameter.type == ValueType::Double)
        return shortestText(input.ConsumeBool() ? input.ConsumeIntegral<std::int16_t>() / 100.0
                                                : input.ConsumeFloatingPoint<double>());
    return input.ConsumeRandomLengthString(40);
}

std::string describeNode(const NodeInterface& type, int number, FuzzedDataProvider& input)
{
    std::string text =
        formatString("<node id=\"%d\" type=\"%s\"><connection parent=\"%d\"/>", number, type.typeName, number - 1);
    for (int count = type.parameters.empty() ? 0 : input.ConsumeIntegralInRange(0, 5); count > 0; --count) {
        const auto index = input.ConsumeIntegralInRange<std::size_t>(0, type.parameters.size() - 1);
        const NodeMessageDefinition& parameter = type.parameters[index];
        text += formatString("<param name=\"%s\" type=\"%s\" value=\"%s\"/>", parameter.key,
                             valueTypeName(parameter.type), escaped(valueFor(parameter, input)));
    }
    return text + "</node>";
}

}

/// Runs a small picture through a chain of nodes whose types and parameters the input chooses.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static test::GraphRunner graph;
    static const std::vector<NodeInterface> types = imageNodeTypes(graph.engine.pluginManager());
    FuzzedDataProvider input(data, size);
    const int planes = input.ConsumeBool() ? 3 : 1;
    const int rows = input.ConsumeIntegralInRange(1, 40);
    const int cols = input.ConsumeIntegralInRange(1, 40);
    std::vector<std::uint16_t> samples(static_cast<std::size_t>(planes * rows * cols));
    std::generate(samples.begin(), samples.end(), std::minstd_rand());

    std::string description = "<ipgraph><node id=\"0\" type=\"ImageInput\"/>";
    int count = 0;
    while (count < 3 && input.remaining_bytes() > 0) {
        const NodeInterface& type = types[input.ConsumeIntegralInRange<std::size_t>(0, types.size() - 1)];
        description += describeNode(type, ++count, input);
    }
    graph.engine.setXmlData(description + "</ipgraph>");
    graph.engine.setRenderTarget({formatString("%d", count)});
    graph.set("ImageInput", "0", "setWidth", cols);
    graph.set("ImageInput", "0", "setHeight", rows);
    graph.set("ImageInput", "0", "setColorPlanes", planes);
    graph.set("ImageInput", "0", "setInputImage", samples.data());
    graph.run();
    return 0;
}
