#pragma once

#include "foundation/ErrorValue.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Kova
{

/// How a LUT lies in a file. Binary files hold one channel after the other without a header, so they need a LUT that
/// already has their shape.
enum class LutFormat
{
    IndexedText, ///< lines of an index and one value for each channel
    Binary,
    Automatic, ///< binary by the file's name, else by its content
    Xml,       ///< indexed text in a "lut" element
    LookXml    ///< the tone-map LUT of a look file
};

enum class LutSource
{
    Disk,
    Cache ///< where it is switched on, see SKlutCache
};

enum class LutWriteMode
{
    Text,
    Binary,
    ByName ///< binary for ".rawlut", else text
};

/// A lookup table: channels of equal depth, one after the other in one block. Callers read and write the entries
/// through `channel`. T is uint16_t, uint32_t or float.
template <class T>
class SKlut
{
public:
    /// 3 channels of 65536 zeros.
    SKlut() : SKlut(3, 65536) {}
    SKlut(std::uint32_t channels, std::uint32_t depth) { resize(channels, depth).throwIfError(); }

    std::uint32_t channels() const { return m_channels; }
    /// Entries per channel.
    std::uint32_t depth() const { return m_depth; }
    bool isEmpty() const { return m_entries.empty(); }
    T* channel(std::uint32_t index) { return m_entries.data() + std::size_t{index} * m_depth; }
    const T* channel(std::uint32_t index) const { return m_entries.data() + std::size_t{index} * m_depth; }

    const std::string& name() const { return m_name; }
    void setName(std::string name) { m_name = std::move(name); }

    /// Sets every entry to 0 and drops the name.
    void zero();
    /// A zeroed table of this shape.
    ErrorValue resize(std::uint32_t channels, std::uint32_t depth);
    /// Takes entries and name from a table of the same shape.
    ErrorValue copy(const SKlut& source);
    /// Takes shape, entries and name.
    ErrorValue copyFrom(const SKlut& source);
    /// Refills this table from the source at another depth. Mode 0 takes the nearest entry below, mode 1 interpolates.
    /// Exists for uint16_t.
    ErrorValue resample(const SKlut& source, std::uint32_t newDepth, int mode);

    /// Fills this table from a file that has its shape. With autoAdjust the table takes the file's shape, which binary
    /// files do not state. Indexed text may name fewer entries than the table has; the table then becomes shorter.
    ErrorValue readFile(const std::string& path, LutFormat format = LutFormat::Automatic,
                        LutSource source = LutSource::Disk, bool autoAdjust = false);
    ErrorValue readFileAuto(const std::string& path)
    {
        return readFile(path, LutFormat::Automatic, LutSource::Cache, true);
    }
    /// Takes the entries from plain numbers: for each index one of each channel.
    ErrorValue parseText(std::string_view text);
    ErrorValue writeFile(const std::string& path, LutWriteMode mode) const;

private:
    ErrorValue readFileFromDisk(const std::string& path, LutFormat format, bool autoAdjust);
    void readBinary(std::string_view data);
    void readIndexedText(std::string_view text);
    void readValues(std::string_view text);
    void shorten(std::uint32_t depth);

    std::vector<T> m_entries;
    std::uint32_t m_channels = 0;
    std::uint32_t m_depth = 0;
    std::string m_name;
};

template <>
ErrorValue SKlut<std::uint16_t>::resample(const SKlut& source, std::uint32_t newDepth, int mode);

extern template class SKlut<std::uint16_t>;
extern template class SKlut<std::uint32_t>;
extern template class SKlut<float>;

template <class T>
class SK3ChanLut final : public SKlut<T>
{
public:
    explicit SK3ChanLut(std::uint32_t depth = 65536) : SKlut<T>(3, depth) {}
};

/// The table for samples whose two bytes are exchanged. Null, with a line in the log, where the source lacks a channel.
std::unique_ptr<SK3ChanLut<std::uint32_t>> SwapShortLutIdx(const SKlut<std::uint32_t>* source);

}
