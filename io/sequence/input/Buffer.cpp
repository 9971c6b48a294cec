#include "io/sequence/input/Buffer.h"

#include <algorithm>

namespace Kova
{

int Buffer::createElements(std::uint64_t size)
{
    return create(size, 5, [&] { return std::make_shared<BufferElement>(size); });
}

int Buffer::createElements(std::uint64_t size, std::unique_ptr<Memory::MemAllocator> allocator)
{
    return create(size, 3, [&] {
        if (!allocator)
            throw ErrorValue("failed to create allocator");
        return std::make_shared<BufferElement>(size, *allocator);
    });
}

int Buffer::create(std::uint64_t size, int wanted, const std::function<Element()>& makeElement)
{
    const std::lock_guard lock(m_lock);
    m_elements.clear();
    m_elementSize = size;
    m_position = -1;
    m_creationError = asResult([&] {
        while (count() < wanted)
            m_elements.push_back(makeElement());
    });
    return count();
}

ErrorValue Buffer::creationError() const
{
    const std::lock_guard lock(m_lock);
    return m_creationError;
}

void Buffer::release()
{
    create(0, 0, {});
}

void Buffer::setStart(int index)
{
    const std::lock_guard lock(m_lock);
    m_start = std::min(index, count() - 1);
}

void Buffer::setEnd(int index)
{
    const std::lock_guard lock(m_lock);
    m_end = std::min(index, count() - 1);
}

void Buffer::setPosition(int index)
{
    const std::lock_guard lock(m_lock);
    if (index >= -1)
        m_position = std::min(index, count() - 1);
}

int Buffer::getPosition() const
{
    const std::lock_guard lock(m_lock);
    return m_position;
}

int Buffer::getCount() const
{
    const std::lock_guard lock(m_lock);
    return count();
}

std::uint64_t Buffer::getElementSize() const
{
    const std::lock_guard lock(m_lock);
    return m_elementSize;
}

Buffer::Element Buffer::getElement(int index) const
{
    const std::lock_guard lock(m_lock);
    return index >= 0 && index < count() ? m_elements[static_cast<std::size_t>(index)] : nullptr;
}

int Buffer::first() const
{
    return std::max(m_start, 0);
}

/// The window may have been set when the ring had more elements.
int Buffer::last() const
{
    return m_end < 0 ? count() - 1 : std::min(m_end, count() - 1);
}

Buffer::Element Buffer::nextElement() const
{
    const std::lock_guard lock(m_lock);
    const bool isAtEnd = m_position >= last();
    if (first() > last() || (isAtEnd && m_mode == Mode::OnePass))
        return nullptr;
    return m_elements[static_cast<std::size_t>(isAtEnd ? first() : std::max(m_position + 1, first()))];
}

void Buffer::advance()
{
    const std::lock_guard lock(m_lock);
    if (first() > last())
        return;
    if (m_position < last()) {
        m_position = std::max(m_position + 1, first());
    } else if (m_mode == Mode::Rolling) {
        const auto oldest = m_elements.begin() + first();
        std::rotate(oldest, oldest + 1, m_elements.begin() + last() + 1);
        m_position = last();
    } else {
        m_position = m_mode == Mode::Loop ? first() : last() + 1;
    }
}

}
