/*
 * Lets copies of a map share one table until one of them changes it. shared takes the lock, hands
 * out the table and marks it as no longer owned; the next set or erase then goes through detached,
 * which duplicates such a table first. detached does not lock and expects its caller to hold
 * m_lock.
 */
#include "foundation/metadata/MetaDataMap.h"

namespace Kova
{

MetaDataMap::MetaDataMap(const MetaDataMap& other) : m_map(other.shared()) {}

MetaDataMap& MetaDataMap::operator=(const MetaDataMap& other)
{
    // Fetched before this object is locked: holding both locks would deadlock on self-assignment
    // or when two threads assign crosswise. The old table is released after the lock.
    std::shared_ptr<Map> map = other.shared();
    const std::lock_guard<std::mutex> lock(m_lock);
    m_map.swap(map);
    m_isOwn = false;
    return *this;
}

std::shared_ptr<MetaDataMap::Map> MetaDataMap::shared() const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_isOwn = false;
    return m_map;
}

MetaDataMap::Map& MetaDataMap::detached()
{
    if (!m_map)
        m_map = std::make_shared<Map>();
    else if (!m_isOwn)
        m_map = std::make_shared<Map>(*m_map);
    m_isOwn = true;
    return *m_map;
}

void MetaDataMap::set(const std::string& name, boost::any value)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    detached()[name].swap(value);
}

std::size_t MetaDataMap::erase(const std::string& name)
{
    const std::lock_guard<std::mutex> lock(m_lock);
    return detached().erase(name);
}

void MetaDataMap::clear()
{
    const std::lock_guard<std::mutex> lock(m_lock);
    m_map.reset();
}

std::size_t MetaDataMap::count(const std::string& name) const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    return m_map ? m_map->count(name) : 0;
}

boost::any MetaDataMap::find(const std::string& name) const
{
    const std::lock_guard<std::mutex> lock(m_lock);
    if (!m_map)
        return {};
    const auto found = m_map->find(name);
    // Returned by value, because the table may change once the lock is gone.
    return found == m_map->end() ? boost::any() : found->second;
}

}
