#pragma once

#include "api/chain/ProcessingGraphDescription.h"
#include "api/chain/ScalingParameters.h"

#include <functional>

namespace KovaRawPrivate
{

/// Turns the settings into node parameters and sends them. Those for nodes that the graph doesn't have are dropped.
class ProcessingGraphParameterizer
{
public:
    /// Receives one parameter of one node. "*" as id and type stands for all nodes.
    using Update = std::function<void(const std::string& nodeId, const std::string& nodeType, Kova::NodeMessage value)>;

    ProcessingGraphParameterizer(const ProcessingGraphSettings& settings, const ProcessingGraphDescription& graph,
                                 Update update)
        : m_settings(settings), m_graph(graph), m_update(std::move(update))
    {}

    /// Sends everything. Throws where settings and camera don't go together.
    void parameterize() const;
    /// Sends only what depends on the number of threads.
    void setThreads(int count) const;

private:
    bool has(const std::string& nodeId) const { return !m_graph.typeOf(nodeId).empty(); }
    void send(const std::string& nodeId, const NodeParameters& parameters) const;

    void parameterizeThreads(int count) const;
    void parameterizeBayerNodes() const;
    void parameterizeDebayering() const;
    void parameterizeCameraColors() const;
    void parameterizeScaling() const;
    void parameterizeOutputColors() const;
    void parameterizeLook() const;

    const ProcessingGraphSettings& m_settings;
    const ProcessingGraphDescription& m_graph;
    Update m_update;
};

}
