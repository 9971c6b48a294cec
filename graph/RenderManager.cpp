/*
 * Puts one mutex in front of a graph processor, so that loading a description, running a frame and
 * reading results exclude one another. Until initGpu has built the processor there is no graph:
 * frames and descriptions fail, while queries give empty results. A description goes from text
 * through the XML parser to the graph reader, and its outcome is kept, because process refuses
 * frames after a failed load.
 */
#include "graph/RenderManager.h"

#include "foundation/Xml.h"
#include "graph/description/GraphDescriptionReader.h"

namespace Kova
{
namespace
{

ErrorValue noProcessor()
{
    return ErrorValue("No Processors available");
}

// The returned element belongs to `document`, which must outlive every use of it.
const TiXmlElement& parseDescription(TiXmlDocument& document, const std::string& text)
{
    if (const auto fault = parseXml(document, text))
        throw ErrorValue("Malformed XML: %s At line %d, col %d", fault->description, fault->line, fault->column);
    const TiXmlElement* root = document.RootElement();
    if (!root)
        throw ErrorValue("Malformed XML: No root element found");
    // The element may be the root or a direct child of it, as in <job><ipgraph/></job>; one nested
    // deeper is not found.
    if (root->ValueStr() != "ipgraph")
        root = root->FirstChildElement("ipgraph");
    if (!root)
        throw ErrorValue("Malformed XML: No <ipgraph> element found");
    return *root;
}

}

RenderManager::RenderManager() : ErrorObject("RenderManager")
{
    m_nodeFactory.setWorkerPool(&m_workerPool);
}

RenderManager::~RenderManager()
{
    // Background work is stopped first. The processor goes last, while the members that its
    // services refer to still exist.
    m_inputManager.dismissReaders();
    m_threadPool.shutDown();
    if (SaveThread* saveThread = m_fileOutputManager.saveThread())
        saveThread->clearQueue();
    m_processor.reset();
}

void RenderManager::setGpuEnabled(bool enabled)
{
    m_gpuEnabled = enabled;
    m_nodeFactory.setGpuEnabled(enabled);
}

ErrorValue RenderManager::initGpu(const Memory::MemAllocator& allocator)
{
    if (m_processor)
        return {};
    // With the GPU turned off, a null pointer is accepted and goes on to the processor, which then
    // makes no OpenGL call.
    if (m_gpuEnabled && !m_services.gpu)
        return ErrorValue("GPU has not been set.");
    m_fileOutputManager.setGpu(m_services.gpu);
    // If the constructor throws, m_processor stays null, so a later call can try again.
    return asResult([&] { m_processor = std::make_unique<ProcessorMetaGraph>(m_services, allocator); })
        .addContext("Error initializing OpenGL");
}

void RenderManager::setProcessorFlagA()
{
    const std::lock_guard<std::mutex> lock(m_running);
    // The argument is copyAlways, so false is what permits work in place.
    if (m_processor)
        m_processor->setConnectOption(false);
}

void RenderManager::setProcessorFlagB()
{
    const std::lock_guard<std::mutex> lock(m_running);
    if (m_processor)
        m_processor->setStrictMessages(true);
}

void RenderManager::setProcessorFlagC()
{
    const std::lock_guard<std::mutex> lock(m_running);
    if (m_processor)
        m_processor->graph().setReleaseMode(true);
}

ErrorValue RenderManager::setXmlData(const std::string& text)
{
    const std::lock_guard<std::mutex> lock(m_running);
    const ErrorValue result = asResult([&] {
        TiXmlDocument document;
        const TiXmlElement& ipgraph = parseDescription(document, text);
        if (!m_processor)
            throw noProcessor();
        loadDescription(ipgraph);
    });
    // Even malformed text, which leaves the old graph untouched, blocks frames until a description
    // loads. Without a processor nothing is kept, or the error would still fail frames after a
    // later initGpu.
    if (m_processor)
        m_descriptionError = result;
    return result;
}

void RenderManager::loadDescription(const TiXmlElement& ipgraph)
{
    const std::vector<std::string> problems = GraphDescriptionReader(*m_processor, m_services).parseXml(&ipgraph);
    if (problems.empty())
        return;
    // Two problems give "Found 2 error(s)." with both texts added, so the caller learns of all of
    // them at once.
    ErrorValue error("Found %d error(s).", problems.size());
    for (const std::string& problem : problems) {
        logError("setXmlData: %s", problem);
        error.addContext("%s", problem);
    }
    throw error;
}

// Takes no lock: the callers hold m_running already, and a thread must not lock a std::mutex
// twice.
std::unique_ptr<TiXmlElement> RenderManager::describeGraph() const
{
    return writeGraphDescription(m_processor ? m_processor->describeGraph()
                                             : std::vector<ProcessorMetaGraph::NodeDescription>());
}

std::unique_ptr<TiXmlElement> RenderManager::createGraphXml() const
{
    const std::lock_guard<std::mutex> lock(m_running);
    return describeGraph();
}

std::unique_ptr<TiXmlElement> RenderManager::getXmlData(WrittenParameters& written) const
{
    const std::lock_guard<std::mutex> lock(m_running);
    std::unique_ptr<TiXmlElement> ipgraph = describeGraph();
    writeParameters(*ipgraph, m_parameterStore, written);
    return ipgraph;
}

std::unique_ptr<TiXmlElement> RenderManager::getXmlData() const
{
    // Starts with an empty record, so no parameter is left out as written earlier.
    WrittenParameters written;
    return getXmlData(written);
}

ErrorValue RenderManager::setRenderTarget(const std::vector<std::string>& targets)
{
    const std::lock_guard<std::mutex> lock(m_running);
    return asResult([&] {
        if (m_processor)
            m_processor->setRenderTargets(targets);
    });
}

ErrorValue RenderManager::setOutputHandler(OutputHandler handler)
{
    const std::lock_guard<std::mutex> lock(m_running);
    if (!m_processor)
        return noProcessor();
    m_processor->setOutputHandler(std::move(handler));
    return {};
}

ErrorValue RenderManager::singleRun(const std::string& frameName)
{
    logMessage("singleRun: Processing %s, %d.", frameName, 0);
    return process({frameName, "", 0});
}

ErrorValue RenderManager::process(const ImageDefinition& definition)
{
    // Held for the whole frame, so an output handler must not call back into a method that locks
    // m_running.
    const std::lock_guard<std::mutex> lock(m_running);
    if (m_errorState.hasError())
        return m_errorState.getLastError();
    if (!m_processor)
        return noProcessor();
    if (m_descriptionError.isError())
        return m_descriptionError;
    return m_processor->process(definition);
}

ErrorValue RenderManager::executeNodeAction(const ElementIdHashedString& node, const NodeMessage& action)
{
    // Unlike process, this checks neither the error state nor the description's result, so an
    // action can run while frames are refused.
    const std::lock_guard<std::mutex> lock(m_running);
    return m_processor ? m_processor->executeNodeAction(node, action) : noProcessor();
}

// The graph owns the node, so the pointer must not be used after the graph is replaced; the lock
// ends on return.
Node* RenderManager::findNode(const ElementIdHashedString& id) const
{
    const std::lock_guard<std::mutex> lock(m_running);
    return m_processor ? m_processor->findNode(id) : nullptr;
}

GraphStatistics RenderManager::statistics() const
{
    const std::lock_guard<std::mutex> lock(m_running);
    // Copied under the lock, since the next frame changes the processor's own statistics.
    return m_processor ? m_processor->statistics() : GraphStatistics();
}

PreflightResults RenderManager::preflightResults() const
{
    const std::lock_guard<std::mutex> lock(m_running);
    return m_processor ? m_processor->preflightResults() : PreflightResults();
}

}
