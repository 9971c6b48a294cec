#pragma once

#include "io/sequence/input/BufferElement.h"

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

namespace Kova
{

/// A ring of frames, of which a window is in use. Its lock guards the ring, not what the elements hold. An element that
/// somebody holds outlives the ring's release.
class Buffer
{
public:
    /// What follows the end of the window.
    enum class Mode
    {
        OnePass, ///< nothing
        Rolling, ///< the oldest frame makes room, so that the newest is always at the end
        Loop     ///< its start
    };
    using Element = std::shared_ptr<BufferElement>;

    explicit Buffer(Mode mode = Mode::OnePass) : m_mode(mode) {}

    /// These replace the elements, by five of whole pages or by three from the allocator. They answer how many there
    /// was memory for.
    int createElements(std::uint64_t size);
    int createElements(std::uint64_t size, std::unique_ptr<Memory::MemAllocator> allocator);
    /// Why there are fewer elements than were asked for.
    ErrorValue creationError() const;
    void release();

    void setMode(Mode mode) { m_mode = mode; }
    /// The window includes both. Negative ones stand for the first and the last element.
    void setStart(int index);
    void setEnd(int index);
    /// The element that was filled last, -1 for none. Anything below that is ignored.
    void setPosition(int index);

    int getPosition() const;
    int getCount() const;
    std::uint64_t getElementSize() const;
    /// Null where there is no such element.
    Element getElement(int index) const;

    /// The element to fill or to play next; null where there is none.
    Element nextElement() const;
    /// Goes on to that element.
    void advance();

private:
    int create(std::uint64_t size, int wanted, const std::function<Element()>& makeElement);
    int count() const { return static_cast<int>(m_elements.size()); }
    int first() const;
    int last() const;

    std::atomic<Mode> m_mode;
    mutable std::mutex m_lock;
    std::vector<Element> m_elements;
    std::uint64_t m_elementSize = 0;
    ErrorValue m_creationError;
    int m_position = -1;
    int m_start = -1;
    int m_end = -1;
};

}
