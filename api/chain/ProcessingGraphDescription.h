#pragma once

#include "api/chain/IpGuiLayout.h"

namespace KovaRawPrivate
{

/// A decode graph as the XML text that the render manager loads, with the ids and types of its nodes.
struct ProcessingGraphDescription
{
    std::string document; ///< empty while there is no graph
    std::map<std::string, std::string> idToType;
    std::string renderTargetNode; ///< the last node of the chain

    bool isEmpty() const { return document.empty(); }
    /// Empty where the graph has no such node.
    std::string typeOf(const std::string& id) const;
};

/// The chain of nodes for these settings. Throws for an unknown debayering mode or processing version, and for
/// rendering on a GPU that has neither CUDA nor OpenCL.
IpGuiLayout layOutGraph(const ProcessingGraphSettings& settings);
/// That chain as XML. `templates` gives the element of a node type with its default parameters.
ProcessingGraphDescription createProcessingGraph(const ProcessingGraphSettings& settings,
                                                 const IpGuiLayout::TemplateSource& templates,
                                                 bool combineNodes = false);

}
