#pragma once

#include "KovaRaw/KovaRawImageDecoder.h"

#include <string>
#include <vector>

namespace KovaRawPrivate
{

enum class ProxyKind
{
    None,
    BayerNode, ///< the mosaic is reduced before debayering
    HalfSize   ///< debayering gives half the size
};

/// KovaRaw::DeBayeringMode with the two cases that a host doesn't choose. Hosts can store any other number too.
enum class DebayerMode
{
    Zarn,
    Pqx,
    QenHw,
    Qen3,
    Linear, ///< for proxies of full size
    None    ///< of monochrome footage; on colour footage it is as invalid as any higher number
};

struct EngineSettings
{
    int threadingModel = 0;
    int maxCpuThreads = 0;
    std::string deadPixelMapXml; ///< a user's pixel mask; empty: none
    bool rendersOnGpu = false;
    bool cudaAvailable = false;
    bool openClAvailable = false;
    KovaRaw::GpuMode gpuMode = KovaRaw::KOVARAW_GPU_CUDA; ///< chooses where both are available
};

/// The settings of a host with everything else that decides how the decode graph looks.
class ProcessingGraphSettings
{
public:
    explicit ProcessingGraphSettings(const KovaRaw::KovaRawDecoderSettings& settings, EngineSettings engine = {});

    const KovaRaw::KovaRawDecoderSettings& settings() const { return m_settings; }
    const std::string& deadPixelMapXml() const { return m_engine.deadPixelMapXml; }
    int getMaxCpuThreads() const { return m_engine.maxCpuThreads; }
    const char* getThreadingModelName() const;

    bool rendersOnGpu() const { return m_engine.rendersOnGpu; }
    KovaRaw::GpuMode getGpuMode() const { return m_engine.gpuMode; }
    bool useCuda() const
    {
        return m_engine.cudaAvailable && (!m_engine.openClAvailable || getGpuMode() == KovaRaw::KOVARAW_GPU_CUDA);
    }
    bool useOpenCl() const
    {
        return m_engine.openClAvailable && (!m_engine.cudaAvailable || getGpuMode() == KovaRaw::KOVARAW_GPU_OPENCL);
    }
    bool debayersWithOpenCl() const { return rendersOnGpu() && !useCuda(); }

    double getProcessingVersion() const { return m_settings.getProcessingSettingsVersion(); }
    bool isMonochrome() const { return m_settings.isMonochromeSensor(); }
    bool isOrvel() const { return m_settings.getCameraType() == KovaRaw::KOVARAW_CAMERA_ORVEL; }
    bool isZarn() const;
    ProxyKind proxyKind() const { return m_proxyKind; }
    DebayerMode debayerMode() const { return m_debayerMode; }
    bool isQen() const { return m_debayerMode == DebayerMode::QenHw || m_debayerMode == DebayerMode::Qen3; }
    bool isNolicEncoding() const { return m_settings.getColorEncoding() == KovaRaw::KOVARAW_ENCODING_NOLIC; }
    bool isVideoEncoding() const { return m_settings.getColorEncoding() == KovaRaw::KOVARAW_ENCODING_VIDEO; }

    /// Whether cross-talk between the sensor's sites is corrected.
    bool useXtc() const { return m_useXtc; }
    /// Whether the environment asks for the plain debayering method that needs no 12-bit samples.
    bool useNearestRel() const { return m_useNearestRel; }
    /// Whether debayering works on 12-bit samples, with a curve before and one after it.
    bool debayers12Bit() const { return isQen() && m_proxyKind != ProxyKind::HalfSize && !m_useNearestRel; }
    /// Pixels on each side that are cut from an open gate image and then mirrored anew.
    int getOpenGateBorder() const;
    /// Pixels on each side that debayering needs beyond the picture, and that a later node cuts off.
    int getUnderscan() const;

    /// Whether the other settings need a graph of other nodes; if not, other parameters are enough.
    bool needsNewGraph(const ProcessingGraphSettings& other) const;

private:
    KovaRaw::KovaRawDecoderSettings m_settings;
    EngineSettings m_engine;
    ProxyKind m_proxyKind = ProxyKind::None;
    DebayerMode m_debayerMode;
    bool m_useXtc;
    bool m_useNearestRel;
};

/// In the order of their numbers.
const std::vector<std::string>& threadingModelNames();

}
