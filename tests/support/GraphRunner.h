#pragma once

#include "api/BuiltInPlugins.h"
#include "graph/RenderManager.h"

#include <string>
#include <vector>

namespace Kova::test
{

/// A render manager that is ready for descriptions, and the ways in which tests talk to it.
class GraphRunner
{
public:
    /// It knows the given types and, after them, those of the library. With a Gpu, nodes have their GPU halves too.
    explicit GraphRunner(std::vector<NodeInterface> types = {}, ostra::Gpu* gpu = nullptr, bool isStrict = true)
    {
        BasicLogger::instance().disableAll();
        engine.setGpuEnabled(gpu != nullptr);
        engine.setGpu(gpu);
        engine.pluginManager().registerStaticPlugin({"Tested", FeatureLevel::full, std::move(types)}).throwIfError();
        registerBuiltInPlugins(engine.pluginManager()).throwIfError();
        engine.initGpu(Memory::ManagedMemAllocator()).throwIfError();
        if (isStrict)
            engine.setProcessorFlagB();
        engine.renderOutputSignal().connect([this](const RenderOutputSet& outputs) { last = outputs; });
    }

    void set(const std::string& type, const std::string& name, const std::string& parameter, boost::any value)
    {
        engine.parameterStore().set({type, name}, {parameter, std::move(value)});
    }
    /// Hands the samples of the image's first plane to the node "ImageInput" of the same type.
    void setInput(Image& image)
    {
        set("ImageInput", "ImageInput", "setWidth", image.cols());
        set("ImageInput", "ImageInput", "setHeight", image.rows());
        set("ImageInput", "ImageInput", "setInputImage", image.plane(0).rowAddress(0));
    }
    /// The message of the error, empty where the frame succeeds.
    std::string run() { return engine.singleRun("frame").message(); }
    /// The names of the nodes that worked for the last frame, in order.
    std::vector<std::string> nodesRun() const
    {
        std::vector<std::string> names;
        for (const GraphStatistics::NodeTiming& timing : last.info.nodeTimings) {
            const std::size_t colon = timing.node.find(':');
            names.push_back(timing.node.substr(colon + 1, timing.node.size() - colon - 2));
        }
        return names;
    }

    RenderManager engine;
    RenderOutputSet last;
};

}
