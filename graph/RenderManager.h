#pragma once

#include "foundation/MeState.h"
#include "graph/NodeFactory.h"
#include "graph/PluginManager.h"
#include "graph/ProcessorMetaGraph.h"
#include "graph/description/GraphDescriptionWriter.h"
#include "graph/messages/NodeStorageDispatcher.h"
#include "graph/workers/MessageThreadPool.h"
#include "graph/workers/ThreadPool.h"
#include "io/sequence/FileOutputManager.h"
#include "io/sequence/InputManager.h"
#include "io/sequence/PerformanceMonitor.h"

#include <tinyxml.h>

#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Kova
{

/// The engine of one decoder: it owns everything that a graph needs, and runs the graph. Register plug-ins, call
/// initGpu, load a description, set the render target; then write parameters into the store and call singleRun for each
/// frame.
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
    /// Announces the outputs of each frame. Render targets are copied only for a listener or an output handler.
    RenderOutputSignal& renderOutputSignal() { return m_renderOutputSignal; }
    /// An error that is stored here ends all rendering.
    MeState& errorState() { return m_errorState; }

    /// Whether the engine is to render on the GPU. Tell it before initGpu.
    void setGpuEnabled(bool enabled);
    /// What GPU nodes work with; it must outlive the engine. Tell it before initGpu.
    void setGpu(ostra::Gpu* gpu) { m_services.gpu = gpu; }
    /// Starts the engine, on the CPU too. Images take their memory from a clone of the allocator. Later calls change
    /// nothing.
    ErrorValue initGpu(const Memory::MemAllocator& allocator);
    bool hasProcessor() const { return m_processor != nullptr; }

    /// Nodes that are connected from now on may write into their input, as they do at first.
    void setProcessorFlagA();
    /// From now on a parameter that a node doesn't know fails the frame.
    void setProcessorFlagB();
    /// From now on the images between the nodes are freed as soon as they have been read.
    void setProcessorFlagC();

    /// Replaces the graph by the one that the text describes; the render targets must be set anew.
    ErrorValue setXmlData(const std::string& text);
    /// The nodes and their connections.
    std::unique_ptr<TiXmlElement> createGraphXml() const;
    /// The same with the values that the parameters have now, but for those in the set, to which the others are added.
    std::unique_ptr<TiXmlElement> getXmlData(WrittenParameters& written) const;
    std::unique_ptr<TiXmlElement> getXmlData() const;
    /// Each a node's name, or name and out port with a point between them.
    ErrorValue setRenderTarget(const std::vector<std::string>& targets);
    ErrorValue setOutputHandler(OutputHandler handler);
    /// Runs one frame and returns when it is done.
    ErrorValue singleRun(const std::string& frameName);
    /// The same for a frame that has a number, or is a preflight.
    ErrorValue process(const ImageDefinition& definition);
    ErrorValue executeNodeAction(const ElementIdHashedString& node, const NodeMessage& action);
    /// Null where there is no such node.
    Node* findNode(const ElementIdHashedString& id) const;
    /// Which nodes the last frame ran, and for how long.
    GraphStatistics statistics() const;
    /// Empty unless the last frame was a preflight.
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
