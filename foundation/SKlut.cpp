#include "foundation/SKlut.h"

#include "foundation/BasicLogger.h"

#include <algorithm>
#include <exception>

namespace Kova
{

template <class T>
void SKlut<T>::zero()
{
    std::fill(m_entries.begin(), m_entries.end(), T());
    m_name.clear();
}

template <class T>
ErrorValue SKlut<T>::resize(std::uint32_t channels, std::uint32_t depth)
{
    m_name.clear();
    m_channels = m_depth = 0;
    try {
        m_entries.assign(std::size_t{channels} * depth, T());
        m_channels = channels;
        m_depth = depth;
        return {};
    } catch (const std::exception&) {
        m_entries.clear();
        return ErrorValue("failed to allocate SKLut of depth %d / channels %d: could not allocate lut", depth,
                          channels);
    }
}

template <class T>
ErrorValue SKlut<T>::copy(const SKlut& source)
{
    if (source.m_channels != m_channels || source.m_depth != m_depth)
        return ErrorValue("SKlut<T>::copy: Failed.");
    return copyFrom(source);
}

template <class T>
ErrorValue SKlut<T>::copyFrom(const SKlut& source)
{
    return asResult([&] { *this = source; }).addContext("failed to copy lut");
}

template <>
ErrorValue SKlut<std::uint16_t>::resample(const SKlut& source, std::uint32_t newDepth, int mode)
{
    if (mode != 0 && mode != 1)
        return ErrorValue("invalid lut interpolation mode %d", mode);
    if (newDepth < 2 || source.isEmpty())
        return ErrorValue("cannot resample lut of depth %d to depth %d", source.m_depth, newDepth);
    SKlut result(0, 0);
    const ErrorValue resized = result.resize(source.m_channels, newDepth);
    if (resized.isError())
        return resized;
    const std::uint32_t last = source.m_depth - 1;
    for (std::uint32_t i = 0; i < newDepth; ++i) {
        const double position = static_cast<double>(i) / (newDepth - 1) * last;
        const auto below = static_cast<std::uint32_t>(position);
        for (std::uint32_t c = 0; c < source.m_channels; ++c) {
            const std::uint16_t* from = source.channel(c);
            result.channel(c)[i] = mode == 0 || below >= last
                                       ? from[below]
                                       : static_cast<std::uint16_t>(from[below] * (below + 1 - position) +
                                                                    from[below + 1] * (position - below) + 0.5);
        }
    }
    *this = std::move(result);
    return {};
}

template class SKlut<std::uint16_t>;
template class SKlut<std::uint32_t>;
template class SKlut<float>;

std::unique_ptr<SK3ChanLut<std::uint32_t>> SwapShortLutIdx(const SKlut<std::uint32_t>* source)
{
    if (!source || source->channels() < 3) {
        logErr(source ? "SwapShortLutIdx: input (%p) has fewer than 3 channels."
                      : "SwapShortLutIdx: input (%p) pointer is NULL.",
               static_cast<const void*>(source));
        return nullptr;
    }
    auto swapped = std::make_unique<SK3ChanLut<std::uint32_t>>();
    for (std::uint32_t c = 0; c < 3; ++c)
        for (std::uint32_t i = 0; i < source->depth(); ++i)
            swapped->channel(c)[(i >> 8 & 0xFF) | (i & 0xFF) << 8] = source->channel(c)[i];
    return swapped;
}

}
