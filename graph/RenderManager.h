#pragma once

#include "foundation/MeState.h"
#include "graph/NodeFactory.h"
#include "graph/PluginManager.h"
#include "graph/ProcessorMetaGraph.h"
#include "graph/description/GraphDescriptionWriter.h"
#include "graph/messages/NodeStorageDispatcher.h"
#include "graph/workers/MessageThreadPool.h"
#include "graph/workers/ThreadPool.h"
#include "io/sequence/input/InputManager.h"
#include "io/sequence/monitor/PerformanceMonitor.h"
#include "io/sequence/output/FileOutputManager.h"

#include <tinyxml.h>

#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Kova
{

/// The engine of one decoder: it owns everything that a graph needs, and runs the graph. Register plug-ins, call
/// initGpu, load a description, set the render target; then write parameters into the store and call singleRun for each
/// frame. A description is the graph as XML text; a render target is an out port whose data the caller wants.
class RenderManager : public ErrorObject
{
public:
    RenderManager();
    /// Frames that still wait to be saved are dropped.
    ~RenderManager() override;

    PluginManager& pluginManager() { return m_pluginManager; }
    NodeParameterStore& parameterStore() { return m_parameterStore; }
    ThreadPool& workerPool() { return m_workerPool; }
    MessageThreadPool& threadPool() { return m_threadPool; }
    NodeComHub& comHub() { return m_comHub; }
    DataSourcePluginManager& dataSourcePluginManager() { return m_dataSourcePluginManager; }
    PerformanceMonitor& performanceMonitor() { return m_performanceMonitor; }
    InputManager& inputManager() { return m_inputManager; }
    FileOutputManager& fileOutputManager() { return m_fileOutputManager; }
    /// Fires after each frame with copies of the render targets' data. The copies are made only while there is a
    /// listener or an output handler.
    RenderOutputSignal& renderOutputSignal() { return m_renderOutputSignal; }
    /// While an error is stored here, every frame fails with it.
    MeState& errorState() { return m_errorState; }

    /// Whether the engine is to render on the GPU; true at first. Call it before initGpu.
    void setGpuEnabled(bool enabled);
    /// The OpenGL context and resources for the GPU nodes; it must outlive the engine. Call it before initGpu.
    void setGpu(ostra::Gpu* gpu) { m_services.gpu = gpu; }
    /// Starts the engine; despite its name, it is needed for the CPU too. Images take their memory from a clone of the
    /// allocator. Later calls change nothing.
    ErrorValue initGpu(const Memory::MemAllocator& allocator);
    bool hasProcessor() const { return m_processor != nullptr; }

    // Three switches of the graph. Before initGpu they do nothing.

    /// Allows work in place, which is the default: nodes that are connected from now on may overwrite their input.
    void setProcessorFlagA();
    /// Makes messages strict: a parameter that a node doesn't know fails the frame, instead of being ignored.
    void setProcessorFlagB();
    /// Saves memory: each image between two nodes is freed as soon as its last reader has run.
    void setProcessorFlagC();

    /// Replaces the graph by the one that the text describes; the render targets must be set anew.
    ErrorValue setXmlData(const std::string& text);
    /// Describes the graph: an element "ipgraph" with the nodes and their connections.
    std::unique_ptr<TiXmlElement> createGraphXml() const;
    /// The same with the current values of the parameters. Each is written for the first node of its type only, and
    /// noted in `written`; those that are in `written` already are left out.
    std::unique_ptr<TiXmlElement> getXmlData(WrittenParameters& written) const;
    std::unique_ptr<TiXmlElement> getXmlData() const;
    /// Each target is "node" or "node.port"; without a port it is "out".
    ErrorValue setRenderTarget(const std::vector<std::string>& targets);
    ErrorValue setOutputHandler(OutputHandler handler);
    /// Runs one frame and returns when it is done.
    ErrorValue singleRun(const std::string& frameName);
    /// The same with the frame's number, or as a preflight: a run for the sizes of the results, which saves nothing.
    ErrorValue process(const ImageDefinition& definition);
    ErrorValue executeNodeAction(const ElementIdHashedString& node, const NodeMessage& action);
    /// Null where there is no such node.
    Node* findNode(const ElementIdHashedString& id) const;
    /// Which nodes the last frame ran, and for how long.
    GraphStatistics statistics() const;
    /// The sizes of the render targets' images. Empty unless the last frame was a preflight.
    PreflightResults preflightResults() const;

private:
    void loadDescription(const TiXmlElement& ipgraph);
    std::unique_ptr<TiXmlElement> describeGraph() const;

    MeState m_errorState;
    PluginManager m_pluginManager;
    NodeFactory m_nodeFactory{m_pluginManager};
    NodeParameterStore m_parameterStore{&m_nodeFactory};
    NodeStorageDispatcher m_storageDispatcher{m_parameterStore};
    NodeComHub m_comHub{&m_storageDispatcher};
    ImageLuMaLuFactory m_luMaLuFactory;
    DataSourcePluginManager m_dataSourcePluginManager;
    DataSourceFactory m_dataSourceFactory{m_dataSourcePluginManager};
    ScriptManager m_scriptManager;
    MessageThreadPool m_threadPool{m_errorState};
    PerformanceMonitor m_performanceMonitor;
    InputManager m_inputManager{m_performanceMonitor};
    FileOutputManager m_fileOutputManager;
    ThreadPool m_workerPool;
    RenderOutputSignal m_renderOutputSignal;
    bool m_gpuEnabled = true;
    ProcessorMetaGraph::Services m_services{
        m_nodeFactory,  m_parameterStore, m_luMaLuFactory,      m_dataSourceFactory,   m_scriptManager,
        m_inputManager, m_comHub,         m_renderOutputSignal, &m_performanceMonitor, &m_fileOutputManager};
    std::unique_ptr<ProcessorMetaGraph> m_processor;
    /// What was wrong with the last description. The graph may lack parts then, so it does not run.
    ErrorValue m_descriptionError;
    mutable std::mutex m_running;
};

}
