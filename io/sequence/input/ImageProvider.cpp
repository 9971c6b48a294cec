#include "io/sequence/input/ImageProvider.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace Kova
{

ImageProvider::ImageProvider(ostra::Gpu* gpu, double smoothing) : m_gpu(gpu), m_texture(gpu)
{
    m_frameIntervals.factor = smoothing;
}

std::unique_ptr<Memory::MemAllocator> ImageProvider::createAllocator()
{
    return std::make_unique<Memory::StandardMemAllocator>();
}

void ImageProvider::createSensor()
{
    if (m_monitor)
        m_frameRate = std::make_unique<PerformanceSensor>(getName(), m_monitor);
}

ErrorValue ImageProvider::stop()
{
    if (std::exchange(m_isTiming, false))
        m_frameRate->update(0.0);
    return m_isOpen ? close().addContext("Error destroying image provider.") : ErrorValue();
}

ErrorValue ImageProvider::close()
{
    m_sourceName.clear();
    m_isOpen = false;
    return {};
}

ErrorValue ImageProvider::checkElement(const BufferElement& element, std::uint64_t leastSize)
{
    if (element.width < 1 || element.height < 1)
        return ErrorValue("Image size is invalid.");
    if (element.size() < leastSize)
        return ErrorValue("Element buffer size is invalid.");
    if (!element.data())
        return ErrorValue("Element buffer is invalid.");
    return {};
}

ErrorValue ImageProvider::read(const std::string& sourceName, BufferElement& element)
{
    if (ErrorValue unfit = checkElement(element); unfit.isError())
        return unfit;
    ErrorValue result = asResult([&] { selectSource(sourceName); });
    if (!result.isError()) {
        element.providerName = getName();
        element.sourceName = sourceName;
        element.note.clear();
        element.planeCount = 1;
        result = asResult([&] { return readFrame(element); });
        measureFrameRate();
    }
    return result.isError() ? result.addContext("%s failed", getName()) : result;
}

void ImageProvider::selectSource(const std::string& sourceName)
{
    if (sourceName == m_sourceName)
        return;
    if (m_isOpen)
        close().throwIfError();
    open(sourceName).throwIfError();
    m_sourceName = sourceName;
    m_isOpen = true;
}

void ImageProvider::measureFrameRate()
{
    if (!m_frameRate)
        return;
    if (std::exchange(m_isTiming, true)) {
        m_frameIntervals.add(m_frameTimer.lapMilliseconds());
        m_frameRate->update(1000.0 / m_frameIntervals.average);
    } else {
        m_frameTimer.start();
        const double smoothing = std::exchange(m_frameIntervals, {}).factor;
        m_frameIntervals.factor = smoothing;
    }
}

ErrorValue ImageProvider::createTexture(int width, int height, ostra::Texture& texture)
{
    texture = ostra::Texture(m_gpu);
    return texture.create(width, height, 1);
}

ErrorValue ImageProvider::provideTexture(const BufferElement& element, ostra::Texture& texture)
{
    if (ErrorValue unfit = checkElement(element); unfit.isError())
        return unfit;
    ErrorValue result = asResult([&] {
        upload(element);
        texture = m_texture;
    });
    return result.addContext("Failed providing texture for buffer.");
}

void ImageProvider::upload(const BufferElement& element)
{
    const int width = static_cast<int>(element.width), height = static_cast<int>(element.height);
    if (!m_texture.isCreated() || m_texture.width() != width || m_texture.height() != height ||
        m_texture.planes() != element.planeCount)
        createTexture(width, height, m_texture).throwIfError();
    void* texels = nullptr;
    m_texture.map(ostra::MapMode::Write, texels).throwIfError();
    std::memcpy(texels, element.data(), std::min<std::uint64_t>(element.size(), m_texture.byteSize()));
    m_texture.unmap(ostra::MapMode::Write).throwIfError();
}

}
