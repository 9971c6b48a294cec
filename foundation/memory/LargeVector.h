#pragma once

#include <algorithm>
#include <cstddef>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include <boost/any.hpp>

namespace Kova
{

/// An array whose copies share their elements until one of them asks for write access. Buffers that share elements
/// belong to one thread at a time while one of them writes.
template <class T>
class LargeVector
{
public:
    LargeVector() = default;
    explicit LargeVector(std::size_t size) : m_block(size ? std::make_shared<std::vector<T>>(size) : nullptr) {}
    template <class Iterator>
    LargeVector(Iterator begin, Iterator end) : m_block(std::make_shared<std::vector<T>>(begin, end))
    {}

    std::size_t size() const { return m_block ? m_block->size() : 0; }
    const T* constData() const { return m_block ? m_block->data() : nullptr; }
    /// For writing: these elements are no longer shared afterwards.
    T* data()
    {
        if (isShared())
            m_block = std::make_shared<std::vector<T>>(*m_block);
        return m_block ? m_block->data() : nullptr;
    }
    /// The attributes stay.
    void clear() { m_block.reset(); }

    bool operator==(const LargeVector& other) const
    {
        return m_block == other.m_block ||
               std::equal(constData(), constData() + size(), other.constData(), other.constData() + other.size());
    }
    bool operator!=(const LargeVector& other) const { return !(*this == other); }

    /// Named values that travel with the elements.
    std::map<std::string, boost::any> attributes;

private:
    /// Reading the count orders nothing. Dropping a share does, so one is taken for the question: a write that follows
    /// comes after all that the former holders have read on their threads.
    bool isShared() const { return std::shared_ptr(m_block).use_count() > 2; }

    std::shared_ptr<std::vector<T>> m_block;
};

}
