#pragma once

#include "io/sequence/input/ImageProvider.h"

#include <atomic>

namespace Kova
{

/// Frames of one 16-bit plane that show their number, delivered no faster than the frame rate.
class TestPatternProvider : public ImageProvider
{
public:
    struct Settings
    {
        std::uint32_t frameCounter = 0; ///< the first frame shows the next number
        int margin = 10;                ///< pixels around and between the digits
        double frameRate = 25.0;
        double smoothing = 0.05;
        ostra::Gpu* gpu = nullptr;
    };

    TestPatternProvider() : TestPatternProvider(Settings()) {}
    explicit TestPatternProvider(const Settings& settings);

    std::string getName() const override { return "Test Pattern"; }
    std::uint64_t getFrameSize(const std::string& sourceName, std::uint32_t width, std::uint32_t height) override;

    /// Frames a second; with 0 or less they come as fast as they are asked for. From any thread.
    virtual void setFrameRate(double frameRate) { m_frameRate = frameRate; }
    virtual double getFrameRate() const { return m_frameRate; }

protected:
    ErrorValue readFrame(BufferElement& element) override;

private:
    std::uint32_t m_frameCounter;
    const int m_margin;
    std::atomic<double> m_frameRate;
};

}
