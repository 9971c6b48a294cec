#include "graph/RenderManager.h"

#include "foundation/Xml.h"
#include "graph/description/GraphDescriptionReader.h"
#include "graph/description/GraphDescriptionWriter.h"

namespace Kova
{

RenderManager::RenderManager() : ErrorObject("RenderManager")
{
    m_nodeFactory.setWorkerPool(&m_workerPool);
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
    if (m_gpuEnabled)
        return ErrorValue("GPU has not been set.").addContext("Error initializing OpenGL");
    m_processor = std::make_unique<ProcessorMetaGraph>(m_services, allocator);
    return {};
}

void RenderManager::setProcessorFlagB()
{
    const std::lock_guard<std::mutex> lock(m_running);
    if (m_processor)
        m_processor->graph().setStrictMessages(true);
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
    if (!m_processor)
        return ErrorValue("No Processors available");
    m_descriptionError = asResult([&] { loadDescription(text); });
    return m_descriptionError;
}

void RenderManager::loadDescription(const std::string& text)
{
    TiXmlDocument document;
    if (const auto fault = parseXml(document, text))
        throw ErrorValue("Malformed XML: %s At line %d, col %d", fault->description, fault->line, fault->column);
    const TiXmlElement* root = document.RootElement();
    if (!root)
        throw ErrorValue("Malformed XML: No root element found");
    if (root->ValueStr() != "ipgraph")
        root = root->FirstChildElement("ipgraph");
    if (!root)
        throw ErrorValue("Malformed XML: No <ipgraph> element found");

    const std::vector<std::string> problems = GraphDescriptionReader(*m_processor, m_services).read(*root);
    if (problems.empty())
        return;
    ErrorValue error("Found %d error(s).", problems.size());
    for (const std::string& problem : problems) {
        logError("setXmlData: %s", problem);
        error.addContext("%s", problem);
    }
    throw error;
}

std::unique_ptr<TiXmlElement> RenderManager::getXmlData() const
{
    const std::lock_guard<std::mutex> lock(m_running);
    return m_processor ? writeGraphDescription(*m_processor, m_parameterStore) : nullptr;
}

ErrorValue RenderManager::setRenderTarget(const std::vector<std::string>& targets)
{
    const std::lock_guard<std::mutex> lock(m_running);
    return asResult([&] {
        if (m_processor)
            m_processor->setRenderTargets(targets);
    });
}

ErrorValue RenderManager::singleRun(const std::string& frameName)
{
    const std::lock_guard<std::mutex> lock(m_running);
    logMessage("singleRun: Processing %s, %d.", frameName, 0);
    if (m_errorState.hasError())
        return m_errorState.getLastError();
    if (!m_processor)
        return ErrorValue("No Processors available");
    if (m_descriptionError.isError())
        return m_descriptionError;
    return m_processor->process({0, frameName});
}

Node* RenderManager::findNode(const ElementIdHashedString& id) const
{
    const std::lock_guard<std::mutex> lock(m_running);
    return m_processor ? m_processor->findNode(id) : nullptr;
}

GraphStatistics RenderManager::statistics() const
{
    const std::lock_guard<std::mutex> lock(m_running);
    return m_processor ? m_processor->statistics() : GraphStatistics();
}

}
