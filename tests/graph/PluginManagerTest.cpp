/*
 * Checks how plugins and the node types they bring are looked up, described and listed. A
 * PluginManager hands out the plugins themselves, while a NodeFactory built on it answers with the
 * merged description of a type. A type has to be registered before either can find it, and
 * unloading makes both forget it again.
 */
#include "graph/PluginManager.h"

#include "api/BuiltInPlugins.h"
#include "graph/NodeFactory.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using Names = std::vector<std::string>;

NodeInterface typeNamed(std::string name)
{
    NodeInterface type;
    type.typeName = std::move(name);
    return type;
}

}

TEST(PluginManager, HandsOutItsPluginsWithTheirValues)
{
    PluginManager manager;
    ASSERT_EQ(registerBuiltInPlugins(manager).message(), "");
    // An unknown name is an error for one plugin, while Gain accepts it without storing anything.
    EXPECT_EQ(manager.find("Nolicv3")->setPluginValue("x", 1).message(), "unkown attribute 'x'");
    EXPECT_FALSE(manager.find("Gain")->setPluginValue("x", 1).isError());
    EXPECT_TRUE(manager.find("Gain")->getPluginValue("x").empty());

    const auto flagAfter = [&](boost::any value) {
        EXPECT_FALSE(manager.find("ImageInput")->setPluginValue("sampleFlag", std::move(value)).isError());
        return boost::any_cast<bool>(manager.find("ImageInput")->getPluginValue("sampleFlag"));
    };
    // A value of another type is no error but has no effect: the int 1 leaves the flag false, and
    // an empty value leaves it true.
    EXPECT_FALSE(flagAfter(1));
    EXPECT_TRUE(flagAfter(true));
    EXPECT_TRUE(flagAfter({}));
}

TEST(PluginManager, DescribesATypeAsItsLatestPluginDoes)
{
    PluginManager manager;
    NodeFactory factory(manager);
    NodeInterface type = typeNamed("Source");
    type.inPorts.clear();
    type.hasModes = true;
    type.createGpuNode = [](const NodeArguments&) { return nullptr; };
    for (const int featureLevel : {9, 10}) {
        // Feature level 9 hides hasModes and level 10 shows it. Only a GPU creator is set, hence
        // the single name OpenGL.
        manager.registerStaticPlugin({"", featureLevel, {type}});
        EXPECT_EQ(factory.getNodeTypeInfo("Source")->hasModes, featureLevel == 10);
        EXPECT_EQ(factory.getNodeTypeInfo("Source")->implementationNames(), Names{"OpenGL"});
        manager.unloadPlugins();
        EXPECT_EQ(manager.find("Source"), nullptr);
        EXPECT_EQ(factory.getNodeTypeInfo("Source"), nullptr);
    }
}

TEST(NodePluginInterface, ListsItsTypesByNameOrAsGiven)
{
    const std::vector<NodeInterface> types{typeNamed("b"), typeNamed("a")};
    // Names are sorted unless AsGiven is passed.
    EXPECT_EQ(NodePluginInterface("", FeatureLevel::full, types).getNodeTypes(), (Names{"a", "b"}));
    EXPECT_EQ(
        NodePluginInterface("", FeatureLevel::full, types, NodePluginInterface::TypeOrder::AsGiven).getNodeTypes(),
        (Names{"b", "a"}));
    EXPECT_THROW(NodePluginInterface("", FeatureLevel::full, {types[0], types[1], types[0]}), ErrorValue);
}

}
