#pragma once

#include "foundation/lut/SKlut.h"

#include <atomic>
#include <list>
#include <mutex>
#include <string>

namespace Kova
{

/// Keeps the tables that were last read from files, one cache for each element type. Off until somebody switches it on.
/// A file that changes is read again only after its table has left the cache.
template <class T>
class SKlutCache
{
public:
    static SKlutCache& instance();

    bool isEnabled() const { return m_enabled; }
    void setEnabled(bool enabled) { m_enabled = enabled; }

    /// Fills the table from the cache, reading the file first where it is missing there. Without autoAdjust the table
    /// must have the file's shape. After a failure the table holds zeros.
    ErrorValue copyLutData(SKlut<T>& lut, const std::string& path, bool autoAdjust);
    void dump();

private:
    struct Entry
    {
        std::string path;
        SKlut<T> lut;
    };

    const SKlut<T>& find(const SKlut<T>& shape, const std::string& path, bool autoAdjust);
    void logContents() const;

    std::atomic<bool> m_enabled{false};
    std::mutex m_mutex;
    std::list<Entry> m_entries; ///< the last used first
};

extern template class SKlutCache<std::uint16_t>;
extern template class SKlutCache<std::uint32_t>;
extern template class SKlutCache<float>;

}
