#pragma once

#include "api/chain/IpGuiLayout.h"

namespace KovaRawPrivate
{

/// A decode graph in the form in which the render manager loads it, and what it takes to reach its nodes.
struct ProcessingGraphDescription
{
    std::string document; ///< empty while there is no graph
    std::map<std::string, std::string> idToType;
    std::string renderTargetNode; ///< the last node of the chain

    bool isEmpty() const { return document.empty(); }
    /// Empty where the graph has no such node.
    std::string typeOf(const std::string& id) const;
};

/// The nodes that the settings call for. Throws where they call for nothing that exists.
IpGuiLayout layOutGraph(const ProcessingGraphSettings& settings);
ProcessingGraphDescription createProcessingGraph(const ProcessingGraphSettings& settings,
                                                 const IpGuiLayout::TemplateSource& templates,
                                                 bool combineNodes = false);

}
