/*
 * Answers table requests from a short list ordered by last use, and reads a file only when its
 * path is not listed. copyLutData takes the lock, lets find bring the entry to the front, compares
 * shapes and copies the table out, so callers get no reference into the list. find and logContents
 * do not lock and rely on a caller that holds m_mutex.
 */
#include "foundation/lut/SKlutCache.h"

#include "foundation/BasicLogger.h"

#include <algorithm>

namespace Kova
{
namespace
{
constexpr std::size_t maxEntries = 16;
}

template <class T>
SKlutCache<T>& SKlutCache<T>::instance()
{
    static SKlutCache cache;
    return cache;
}

template <class T>
ErrorValue SKlutCache<T>::copyLutData(SKlut<T>& lut, const std::string& path, bool autoAdjust)
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    // Calling dump here would lock the same non-recursive mutex a second time.
    logContents();
    ErrorValue result = asResult([&] {
        const SKlut<T>& cached = find(lut, path, autoAdjust);
        // A hit goes by path alone, so the table may stem from a request of another shape: one
        // with 65536 entries is refused for a table of 4096.
        if (!autoAdjust && cached.depth() != lut.depth())
            throw ErrorValue("Expected %d entries, but has %d.", lut.depth(), cached.depth());
        if (!autoAdjust && cached.channels() != lut.channels())
            throw ErrorValue("Incorrect number of channels.");
        if (const ErrorValue copied = lut.copyFrom(cached); copied.isError())
            throw ErrorValue("Cannot copy lut data: %s.", copied.message());
    });
    if (result.isError()) {
        logErr("SKlutCache<T>::copyLutData: Error reading lut '%s': %s.", path, result.message());
        lut.zero();
    }
    return result;
}

template <class T>
const SKlut<T>& SKlutCache<T>::find(const SKlut<T>& shape, const std::string& path, bool autoAdjust)
{
    const auto found =
        std::find_if(m_entries.begin(), m_entries.end(), [&](const Entry& entry) { return entry.path == path; });
    if (found != m_entries.end()) {
        logDbg("SKlutCache<T>::dump: Lut '%s' cache hit.", path);
        // Relinks the node without copying its table.
        m_entries.splice(m_entries.begin(), m_entries, found);
        return m_entries.front().lut;
    }
    logDbg("SKlutCache<T>::dump: Lut '%s' cache miss.", path);
    // Reading into a separate entry leaves the list unchanged when the file fails.
    Entry entry{path, SKlut<T>(shape.channels(), shape.depth())};
    entry.lut.readFile(path, LutFormat::Automatic, LutSource::Disk, autoAdjust)
        .addContext("Error reading lut %s.", path)
        .throwIfError();
    m_entries.push_front(std::move(entry));
    // The new entry is at the front, so dropping the last cannot invalidate the reference returned
    // below.
    if (m_entries.size() > maxEntries)
        m_entries.pop_back();
    return m_entries.front().lut;
}

template <class T>
void SKlutCache<T>::dump()
{
    const std::lock_guard<std::mutex> lock(m_mutex);
    logContents();
}

template <class T>
void SKlutCache<T>::logContents() const
{
    logDbg("SKlutCache<T>::dump: Contents of lut cache:");
    for (const Entry& entry : m_entries)
        logDbg("SKlutCache<T>::dump:   %ld %ld '%s'", entry.lut.channels(), entry.lut.depth(), entry.path);
}

template class SKlutCache<std::uint16_t>;
template class SKlutCache<std::uint32_t>;
template class SKlutCache<float>;

}
