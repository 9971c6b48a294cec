#pragma once

#include "KovaRaw/KovaRawImageDecoder.h"
#include "api/settings/DeBayeringModes.h"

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

/// What shapes the decode graph, but isn't part of KovaRawDecoderSettings.
struct EngineSettings
{
    int threadingModel = 0; ///< an index into threadingModelNames()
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
    /// The mode of the settings, or linearDeBayering or noDeBayering in its place.
    KovaRaw::DeBayeringMode debayerMode() const { return m_debayerMode; }
    DebayerFamily debayerFamily() const;
    bool isQen() const { return debayerFamily() == DebayerFamily::Qen; }
    bool isNolicEncoding() const { return m_settings.getColorEncoding() == KovaRaw::KOVARAW_ENCODING_NOLIC; }
    bool isVideoEncoding() const { return m_settings.getColorEncoding() == KovaRaw::KOVARAW_ENCODING_VIDEO; }

    /// Whether cross-talk between the sensor's sites is corrected.
    bool useXtc() const { return m_useXtc; }
    /// Whether KOVARAW_DEBAYER_NEAREST_REL is set: the method "NearestRel" then replaces that of the debayering mode.
    bool useNearestRel() const { return m_useNearestRel; }
    /// Whether debayering works on 12-bit samples, with a curve before and one after it.
    bool debayers12Bit() const { return isQen() && m_proxyKind != ProxyKind::HalfSize && !m_useNearestRel; }
    /// Pixels on each side that are cut from an open gate image (the whole sensor, 3424 wide) and replaced by a mirror
    /// image of their neighbours.
    int getOpenGateBorder() const;
    /// Pixels on each side that debayering needs beyond the picture, and that a later node cuts off.
    int getUnderscan() const;

    /// Whether changing between the two settings takes a new graph; if not, new parameters for its nodes are enough.
    bool needsNewGraph(const ProcessingGraphSettings& other) const;

private:
    KovaRaw::KovaRawDecoderSettings m_settings;
    EngineSettings m_engine;
    ProxyKind m_proxyKind = ProxyKind::None;
    KovaRaw::DeBayeringMode m_debayerMode;
    bool m_useXtc;
    bool m_useNearestRel;
};

/// The values of KOVARAW_SDK_THREADING_MODEL, in the order of Kova::ThreadingModel.
const std::vector<std::string>& threadingModelNames();

}
