/*
 * Keeps a table from type names to node types, each beside the plug-in it came from. Registering
 * copies a type, cuts the copy down to what the plug-in's feature level covers and stores it.
 * `findType` and the XML template work on that copy, while `find` leads to the plug-in with its
 * full types. Types are handed out as shared pointers and so outlive `unloadPlugins`.
 */
#include "graph/PluginManager.h"

#include <algorithm>

#include <tinyxml.h>

namespace Kova
{
namespace
{

/// The type as graphs see it: without what lies beyond the feature level, its parameters sorted by key.
NodeInterface limitedToLevel(NodeInterface type, int featureLevel)
{
    if (featureLevel < FeatureLevel::withLabels)
        type.labels.clear();
    if (featureLevel < FeatureLevel::withAllowedValues)
        for (NodeMessageDefinition& parameter : type.parameters)
            parameter.allowedValues.clear();
    // Modes belong to types without inports; a type with an inport loses them at every level.
    if (featureLevel < FeatureLevel::withModes || !type.inPorts.empty()) {
        type.hasModes = false;
        type.modes.clear();
    }
    type.canBeDisabled &= featureLevel >= FeatureLevel::withDisabling;
    type.supportsThreading &= featureLevel >= FeatureLevel::withThreading;
    type.supportsProxyMode &= featureLevel >= FeatureLevel::withProxyMode;
    // The sort is stable, so parameters with equal keys keep their declared order.
    std::stable_sort(type.parameters.begin(), type.parameters.end(),
                     [](const auto& a, const auto& b) { return a.key < b.key; });
    return type;
}

std::string escaped(const std::string& text)
{
    // Characters that XML reserves, such as quotes and ampersands, become entities, so that the
    // text fits into an attribute.
    TIXML_STRING result;
    TiXmlBase::EncodeString(text, &result);
    return result;
}

std::string joined(const std::vector<std::string>& names)
{
    // The names "in0" and "in1" give "in0, in1"; an empty list gives an empty text.
    std::string text;
    for (const std::string& name : names)
        text += (text.empty() ? "" : ", ") + name;
    return text;
}

}

ErrorValue PluginManager::registerStaticPlugin(NodePluginInterface plugin)
{
    const int featureLevel = plugin.getFeatureLevel();
    if (featureLevel < FeatureLevel::basic)
        return ErrorValue("Plugin has incompatible feature level %d. Required level is %d or higher", featureLevel,
                          FeatureLevel::basic)
            .addContext("Error loading static linked plugin.");
    // The records of all types share this one object. If every name is already taken, no record
    // keeps it and it ends with this call.
    const auto kept = std::make_shared<NodePluginInterface>(std::move(plugin));
    for (const std::string& name : kept->getNodeTypes()) {
        m_types.emplace(name,
                        Record{kept, std::make_shared<NodeInterface>(limitedToLevel(*kept->find(name), featureLevel))});
        logMessage("loadPlugins: %s", name);
    }
    return {};
}

ErrorValue PluginManager::unloadPlugins()
{
    m_types.clear();
    return {};
}

NodePluginInterface* PluginManager::find(const std::string& typeName) const
{
    const auto found = m_types.find(typeName);
    // The caller gets no share in the plug-in, so this pointer must not be used after
    // `unloadPlugins`.
    return found == m_types.end() ? nullptr : found->second.plugin.get();
}

std::shared_ptr<const NodeInterface> PluginManager::findType(const std::string& typeName) const
{
    const auto found = m_types.find(typeName);
    return found == m_types.end() ? nullptr : found->second.type;
}

std::vector<std::string> PluginManager::getNodeTypes() const
{
    std::vector<std::string> names;
    for (const auto& [name, record] : m_types)
        names.push_back(name);
    return names;
}

std::string PluginManager::writeNodeXmlTemplate(const std::string& typeName) const
{
    const auto type = findType(typeName);
    if (!type)
        return {};
    std::string text = formatString("<node id=\"\" type=\"%s\">\n", escaped(typeName));
    // These are the parameters from `findType`; those that NodeFactory adds, such as "rendermode",
    // do not appear.
    for (const NodeMessageDefinition& parameter : type->parameters) {
        if (!parameter.description.empty())
            text += formatString("    <!-- %s -->\n", parameter.description);
        // A hidden or custom parameter gets no tag, though its description is still written. One
        // without a default gets an empty value.
        if (parameter.flag != NodeMessageDefinition::hiddenFlag && parameter.type != ValueType::Custom)
            text += formatString("    <param name=\"%s\" type=\"%s\" value=\"%s\" />\n", escaped(parameter.key),
                                 valueTypeName(parameter.type), escaped(parameter.defaultText.value_or("")));
    }
    if (type->parameters.empty())
        text += "    <!-- No <param> tags for this node. -->\n";
    if (type->inPorts.empty()) {
        text += formatString("    <!-- This root node has the following outports: %s -->\n", joined(type->outPorts));
    } else {
        text += formatString("    <!-- This node has the following inports: %s\n"
                             "         This node has the following outports: %s -->\n",
                             joined(type->inPorts), joined(type->outPorts));
        for (const std::string& port : type->inPorts)
            text += formatString("    <connection parent=\"\" outport=\"\" inport=\"%s\" />\n", escaped(port));
    }
    return text + "</node>\n";
}

}
