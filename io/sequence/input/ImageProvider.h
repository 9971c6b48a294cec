#pragma once

#include "foundation/HighPerfTimer.h"
#include "foundation/RunningStatistic.h"
#include "io/sequence/input/BufferElement.h"
#include "io/sequence/monitor/PerformanceSensor.h"
#include "ostra/Texture.h"

#include <memory>
#include <string>

namespace Kova
{

/// A source of frames for a read manager. For one thread at a time.
class ImageProvider
{
public:
    ImageProvider(const ImageProvider&) = delete;
    ImageProvider& operator=(const ImageProvider&) = delete;
    virtual ~ImageProvider() = default;

    virtual std::string getName() const = 0;
    /// In bytes.
    virtual std::uint64_t getFrameSize(const std::string& sourceName, std::uint32_t width, std::uint32_t height) = 0;
    /// Whether its frames must lie in memory from createAllocator.
    virtual bool usesAllocator() const { return false; }
    virtual std::unique_ptr<Memory::MemAllocator> createAllocator();

    /// A reader thread calls these before its first frame and after its last.
    virtual ErrorValue start() { return {}; }
    virtual ErrorValue stop();
    /// Fills the element, which tells the size of the frame. The source stays open until another one is named.
    ErrorValue read(const std::string& sourceName, BufferElement& element);

    /// Uploads the element. All calls share one texture as long as the size stays; the Gpu's context must be current,
    /// and again when the provider is destroyed.
    virtual ErrorValue provideTexture(const BufferElement& element, ostra::Texture& texture);

    PerformanceMonitor* getPerformanceMonitor() const { return m_monitor; }
    void setPerformanceMonitor(PerformanceMonitor* monitor) { m_monitor = monitor; }
    /// From now on the frame rate is told to the monitor, if there is one.
    virtual void createSensor();

protected:
    /// The smoothing is the weight of the last frame in the frame rate.
    explicit ImageProvider(ostra::Gpu* gpu = nullptr, double smoothing = 0.05);

    virtual ErrorValue open(const std::string& /*sourceName*/) { return {}; }
    virtual ErrorValue readFrame(BufferElement& element) = 0;
    /// An override calls this once its source is closed.
    virtual ErrorValue close();
    virtual ErrorValue createTexture(int width, int height, ostra::Texture& texture);

    /// Whether the element has a size, and memory of at least so many bytes.
    static ErrorValue checkElement(const BufferElement& element, std::uint64_t leastSize = 1);

private:
    void selectSource(const std::string& sourceName);
    void measureFrameRate();
    void upload(const BufferElement& element);

    std::string m_sourceName;
    bool m_isOpen = false;
    ostra::Gpu* const m_gpu;
    ostra::Texture m_texture;
    PerformanceMonitor* m_monitor = nullptr;
    HighPerfTimer m_frameTimer;
    RunningStatistic m_frameIntervals; ///< milliseconds
    bool m_isTiming = false;
    std::unique_ptr<PerformanceSensor> m_frameRate;
};

}
