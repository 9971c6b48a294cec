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
    /// Takes a KovaRawDecoder::RenderMode, and starts the engine at the first call. Throws for a mode that it refuses,
    /// and changes nothing then.
    void applyRenderMode(int mode);
    /// Gives the nodes the parameters for these settings, after building a new graph if they need other nodes.
    KovaRaw::ErrorValue parameterize(const KovaRaw::KovaRawDecoderSettings& settings);

    /// Stores the mode and, if there is a graph, rebuilds it with the same settings.
    KovaRaw::ErrorValue setGpuMode(KovaRaw::GpuMode mode);
    /// Whether the next graph replaces certain sequences of nodes by one node that does the work of all (see
    /// IpGuiLayout::combineNodes). No exported call switches it on.
    void setUseCombinedNodes(bool use);
    /// What the next parameterize() uses beside the host's settings. No exported call sets a pixel mask or makes a GPU
    /// available.
    EngineSettings& engineSettings() { return m_engine; }
    /// See KovaRawImageDecoderExtended::init.
    int exportGraphXml(int mode, void*& output) const noexcept;

    bool hasGraph() const { return !m_graph.isEmpty(); }
    /// Makes the next parameterize() build a new graph.
    void discardGraph() { m_graph.document.clear(); }
    /// The settings of the last parameterize() that succeeded.
    const ProcessingGraphSettings& graphSettings() const { return m_graphSettings; }
    /// Nothing until the engine has started.
    std::optional<int> currentRenderMode() const { return m_renderMode; }
    Kova::RenderManager& renderManager() { return m_renderManager; }

    /// Sends a frame through the graph and copies the result into the image. T is unsigned short or half. Errors of the
    /// graph are thrown, those of the copy returned.
    template <class T>
    KovaRaw::ErrorValue decode(const RawFrame& frame, KovaRaw::RgbImageDataTpl<T>& image);

private:
    ProcessingGraphParameterizer parameterizer(const ProcessingGraphSettings& settings);
    /// The node that KOVARAW_SPECIAL_RENDERTARGET_TYPE and _NAME name, if the graph has it. The host then gets this
    /// node's picture instead of the last node's.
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
    /// The frame's samples, unpacked. The memory is kept from frame to frame; the graph reads and overwrites it.
    std::vector<std::uint16_t> m_mosaic;
};

}
