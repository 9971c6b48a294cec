#pragma once

#include "KovaRaw/KovaRawDecoder.h"
#include "KovaRaw/RgbImageData.h"
#include "Portabel/CordalIP/img.h"
#include "api/KovaRawExternalMemAllocator.h"
#include "api/chain/ProcessingGraphParameterizer.h"
#include "api/frame/RawFrame.h"
#include "graph/RenderManager.h"

#include <optional>
#include <vector>

namespace KovaRawPrivate
{

/// The engine of one image decoder: it keeps the decode graph that the settings call for, and sends frames through it.
class KovaInternalImageHandler
{
public:
    /// Switches the logger off for the whole process.
    KovaInternalImageHandler();

    KovaRaw::ErrorValue setAllocator(const KovaRaw::KovaRawMemoryAllocator& allocator);
    void setNumThreads(int count);
    /// Starts the engine. A refused mode changes nothing.
    void applyRenderMode(int mode);
    /// Makes the graph follow these settings.
    KovaRaw::ErrorValue parameterize(const KovaRaw::KovaRawDecoderSettings& settings);

    /// Builds a graph that exists anew.
    KovaRaw::ErrorValue setGpuMode(KovaRaw::GpuMode mode);
    /// Whether the next graph has single nodes in the place of runs. No exported operation asks for it.
    void setUseCombinedNodes(bool use);
    /// What the next settings are completed with. No exported operation sets a pixel mask or makes a GPU available.
    EngineSettings& engineSettings() { return m_engine; }
    /// See KovaRawImageDecoderExtended::init.
    int exportGraphXml(int mode, void*& output) const noexcept;

    bool hasGraph() const { return !m_graph.isEmpty(); }
    /// Makes the next settings build a new graph.
    void discardGraph() { m_graph.document.clear(); }
    /// What the graph runs with.
    const ProcessingGraphSettings& graphSettings() const { return m_graphSettings; }
    /// Nothing until the engine has started.
    std::optional<int> currentRenderMode() const { return m_renderMode; }
    Kova::RenderManager& renderManager() { return m_renderManager; }

    /// T is unsigned short or half.
    template <class T>
    KovaRaw::ErrorValue decode(const RawFrame& frame, KovaRaw::RgbImageDataTpl<T>& image);

private:
    ProcessingGraphParameterizer parameterizer(const ProcessingGraphSettings& settings);
    /// The node of the graph whose picture the environment asks for in the place of the last one's.
    std::optional<Kova::ElementIdHashedString> specialRenderTarget() const;
    Kova::ElementIdHashedString renderTarget() const;
    void loadSamples(const RawFrame& frame);
    void setImageData(int width, int height);
    template <class T>
    Tobrik::img<T> run();

    Kova::RenderManager m_renderManager;
    Kova::ParallelProcessor m_parallel;
    KovaRawExternalMemAllocator m_allocator;
    EngineSettings m_engine;
    bool m_useCombinedNodes = false;
    std::optional<int> m_renderMode;
    ProcessingGraphDescription m_graph;
    ProcessingGraphSettings m_graphSettings{KovaRaw::KovaRawDecoderSettings()};
    /// Kept from frame to frame. The graph reads and overwrites it while it runs.
    std::vector<std::uint16_t> m_mosaic;
};

}
