#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace Kova::Strak
{

/// A row that is put together from runs of pixels, and that no run can overflow.
template <std::size_t SamplesPerPixel>
class RunWriter
{
public:
    using Pixel = std::array<std::uint16_t, SamplesPerPixel>;

    explicit RunWriter(int pixels) : m_samples(SamplesPerPixel * static_cast<std::size_t>(pixels)) {}

    void restart() { m_written = 0; }
    /// In pixels.
    int room() const { return static_cast<int>((m_samples.size() - m_written) / SamplesPerPixel); }
    const std::uint16_t* samples() const { return m_samples.data(); }

    /// Takes so many pixels from `next`, or for a repeat one. False, and nothing is taken, where they don't fit.
    template <class Next>
    bool write(int count, bool isRepeat, Next&& next)
    {
        if (count > room())
            return false;
        Pixel pixel = isRepeat ? next() : Pixel{};
        for (int i = 0; i < count; ++i, m_written += SamplesPerPixel) {
            if (!isRepeat)
                pixel = next();
            std::copy(pixel.begin(), pixel.end(), m_samples.data() + m_written);
        }
        return true;
    }

private:
    std::vector<std::uint16_t> m_samples;
    std::size_t m_written = 0;
};

}
