#pragma once

#include "support/OperationRunner.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

namespace Kova::test
{

using Messages = std::vector<NodeMessage>;

/// The picture that the reference figures of the colour nodes start from.
inline Image referenceColors(int planes = 4)
{
    return makeImage(planes, 40, 48,
                     [](int c, int y, int x) { return 16 * referenceCode(y + 11 * c, x + 17 * c) + 5 * c; });
}

/// Adds the matrix of those figures.
inline Messages referenceMatrix(Messages messages = {})
{
    constexpr double elements[3][3] = {{1.5, -0.3, -0.2}, {-0.1, 1.4, -0.3}, {0.05, -0.45, 1.4}};
    for (int row = 0; row < 3; ++row)
        for (int col = 0; col < 3; ++col)
            messages.push_back({formatString("set%d%d", row, col), elements[row][col]});
    return messages;
}

/// As in a graph: the declared defaults, then the values, which are named by their keys.
template <class Operation>
void configure(OperationRunner<Operation>& runner, const Messages& values)
{
    const std::vector<NodeMessageDefinition> definitions = Operation::parameters().definitions();
    for (const NodeMessageDefinition& definition : definitions)
        if (definition.defaultText)
            runner.send(definition.name, valueFromText(definition.type, *definition.defaultText));
    for (const NodeMessage& value : values) {
        const auto found = std::find_if(definitions.begin(), definitions.end(),
                                        [&](const auto& definition) { return definition.key == value.name; });
        ASSERT_NE(found, definitions.end()) << value.name;
        EXPECT_EQ(runner.send(found->name, value.value).returnType, MsgReturnType::MsgHandled) << value.name;
    }
}

/// In place and with a shared input, which must stay as it is; with one thread and with seven.
template <class Operation>
void expectPlanes(const Messages& values, int inputPlanes, const std::vector<std::uint32_t>& crcs)
{
    SCOPED_TRACE(typeid(Operation).name());
    for (const int threads : {1, 7})
        for (const bool isShared : {false, true}) {
            OperationRunner<Operation> runner(threads);
            if (isShared)
                runner.shareInput();
            configure(runner, values);
            const Image input = referenceColors(inputPlanes);
            EXPECT_EQ(crcsOf(runner.run(input)), crcs) << threads << " threads, shared: " << isShared;
            EXPECT_TRUE(!isShared || crcsOf(input) == crcsOf(referenceColors(inputPlanes)));
        }
}

template <class Operation>
void expectReference(const Messages& values, const std::vector<std::uint32_t>& crcs)
{
    expectPlanes<Operation>(values, 4, crcs);
}

/// It stays a failure until a message mends it.
template <class Operation>
void expectRefusal(const Messages& values, int inputPlanes, const std::string& text)
{
    OperationRunner<Operation> runner;
    configure(runner, values);
    for (int frame = 0; frame < 2; ++frame) {
        const std::string message = asResult([&] { runner.run(referenceColors(inputPlanes)); }).message();
        EXPECT_NE(message.find(text), std::string::npos) << "wanted: " << text << "\ngot: " << message;
    }
}

}
