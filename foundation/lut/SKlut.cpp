/*
 * Fills lookup tables from files or text, and resamples, copies and writes them. A read from disk
 * goes through fixed stages: loadLut settles the format and cuts out the part with the entries,
 * shapeOf and resize fit the table if the caller asks for it, and one of three readers stores the
 * values. Without that adjustment the present shape of the table decides how much is read. Helpers
 * and readers throw ErrorValue; readFile, parseText and writeFile return it instead. The entries
 * lie channel after channel in one vector.
 */
#include "foundation/lut/SKlut.h"

#include "foundation/BasicLogger.h"
#include "foundation/ByteView.h"
#include "foundation/File.h"
#include "foundation/Xml.h"
#include "foundation/lut/SKlutCache.h"

#include <algorithm>
#include <charconv>
#include <exception>
#include <limits>
#include <optional>
#include <ostream>

namespace Kova
{
namespace
{

// Larger than the 64 MiB that parseXml accepts, so an indexed text between the two limits can
// still be read.
constexpr std::uint64_t maxFileSize = 256u << 20;
constexpr std::size_t maxLineLength = 2047;

struct LutShape
{
    std::uint32_t channels;
    std::uint32_t depth;
};

/// The part of a file that holds the entries. The format is settled; a look file states the shape.
struct LutData
{
    LutFormat format;
    std::string text;
    // Set by loadLookLut and used by shapeOf alone, so a read without adjustment ignores the shape
    // that the file states.
    std::optional<LutShape> shape;
};

// Only the path is lowered, so the ending must be passed in lower case: "A.RAWLUT" matches
// ".rawlut".
bool hasEnding(const std::string& path, std::string_view ending)
{
    return path.size() >= ending.size() && lowerCase(path.substr(path.size() - ending.size())) == ending;
}

/// The log names the reading function; the error that its caller gets has words of its own.
template <class... Arguments>
void logReadFault(const char* format, const Arguments&... arguments)
{
    // The finished message is passed as an argument of "%s", so a percent sign in a path is not
    // taken for a format.
    if (BasicLogger::instance().isEnabled(LogLevel::Error))
        logErr("SKlut<T>::readFileFromDisk: %s", formatString(format, arguments...));
}

// A missing attribute leaves an empty view, so it ends in the same branch as a text without a
// number; only the wording differs.
std::uint32_t lookAttribute(const TiXmlElement& element, const char* name, const std::string& path)
{
    const auto text = xmlAttribute(element, name);
    std::string_view rest = text ? *text : std::string_view();
    const auto number = takeInteger(rest);
    if (!number) {
        const ErrorValue error("Could not read attribute %s of ToneMapLut element in Look XML file \"%s\" : %s.", name,
                               path, text ? "value is not an integer" : "attribute is missing");
        logReadFault("%s", error.message());
        throw error;
    }
    // A negative number becomes 0, which shapeOf refuses, and 3000000000 becomes 2147483647, so
    // the narrowing cannot wrap.
    return static_cast<std::uint32_t>(std::clamp<std::int64_t>(*number, 0, std::numeric_limits<std::int32_t>::max()));
}

// The numbers may be spread over several text nodes with comments between them; any other child is
// an error.
LutData loadLookLut(const TiXmlDocument& document, const std::string& path)
{
    const TiXmlElement* look = document.FirstChildElement("kovacam");
    const TiXmlElement* lut = look ? look->FirstChildElement("ToneMapLut") : nullptr;
    if (!lut) {
        logReadFault("Could not find kovacam.ToneMapLut element in Look XML file \"%s\".", path);
        throw ErrorValue(" Could not find ToneMapLut element in Look XML fil \"%s\".", path);
    }
    const std::uint32_t rows = lookAttribute(*lut, "rows", path);
    LutData data{LutFormat::LookXml, {}, LutShape{lookAttribute(*lut, "cols", path), rows}};
    for (const TiXmlNode* child = lut->FirstChild(); child; child = child->NextSibling()) {
        if (child->ToComment())
            continue;
        if (!child->ToText()) {
            const ErrorValue error("SKlut<T>::readFileFromDisk: Could not parse look data");
            logErr("%s", error.message());
            throw error;
        }
        // The space keeps numbers on both sides of a comment apart: 12 and 34 must not join to
        // 1234.
        data.text += ' ' + child->ValueStr();
    }
    return data;
}

// The lut element has to stand on the fourth level, below the first element of each level above,
// whatever those are called. The handle passes a missing level on as null, so one check at the end
// covers them all.
LutData loadXmlLut(TiXmlDocument& document, const std::string& path)
{
    const TiXmlNode* lut = TiXmlHandle(&document)
                               .FirstChildElement()
                               .FirstChildElement()
                               .FirstChildElement()
                               .FirstChild("lut")
                               .ToElement();
    const char* text = lut ? lut->ToElement()->GetText() : nullptr;
    if (!text) {
        logReadFault("Could not find lut element in XML file \"%s\".", path);
        throw ErrorValue("Could not find lut in file \"%s\".", path);
    }
    return {LutFormat::Xml, text, {}};
}

// Settles Automatic in this order: the ending of the path, whether the text parses as XML, the
// name of the root element. The format in the answer is therefore never Automatic.
LutData loadLut(const std::string& path, LutFormat format)
{
    if (format == LutFormat::Automatic && (hasEnding(path, ".binlut") || hasEnding(path, ".rawlut")))
        format = LutFormat::Binary;
    constexpr const char* notLoaded = "Could not load file \"%s\".";
    constexpr const char* notOpened = "Could not open file \"%s\".";
    std::string text;
    if (ErrorValue result = asResult([&] { text = readFile(path, maxFileSize); }); result.isError()) {
        logReadFault(notOpened, path);
        const bool isXml = format == LutFormat::Xml || format == LutFormat::LookXml;
        throw result.addContext(isXml ? notLoaded : notOpened, path);
    }
    if (format == LutFormat::Binary || format == LutFormat::IndexedText)
        return {format, std::move(text), {}};

    TiXmlDocument document;
    const auto fault = parseXml(document, text);
    // Plain lines of numbers are not XML, so here a fault means indexed text. If the caller asked
    // for XML, the same fault is an error.
    if (fault && format == LutFormat::Automatic)
        return {LutFormat::IndexedText, std::move(text), {}};
    if (fault) {
        logReadFault(notOpened, path);
        throw ErrorValue("%s", fault->description).addContext(notLoaded, path);
    }
    const TiXmlElement* root = document.FirstChildElement();
    const bool isLook =
        format == LutFormat::LookXml || (format == LutFormat::Automatic && root && root->ValueStr() == "kovacam");
    return isLook ? loadLookLut(document, path) : loadXmlLut(document, path);
}

/// The next line that holds an entry; empty at the end.
std::string_view takeDataLine(std::string_view& text)
{
    while (!text.empty()) {
        const std::size_t end = text.find('\n');
        const std::string_view line = trimmed(text.substr(0, end));
        // The limit applies to the trimmed line and is tested before the '#', so it holds for
        // comment lines too.
        if (line.size() > maxLineLength)
            throw ErrorValue("A line is longer than %d characters.", maxLineLength);
        // Without the case for npos, npos + 1 would wrap to 0 and a last line without a line break
        // would be taken again and again.
        text.remove_prefix(end == std::string_view::npos ? text.size() : end + 1);
        if (!line.empty() && line.front() != '#')
            return line;
    }
    return {};
}

/// The shape that the lines of an indexed text have.
LutShape analyzeText(std::string_view text)
{
    // The view is a copy, so the reader that follows starts at the first line again.
    LutShape shape{0, 0};
    std::string_view line = takeDataLine(text);
    for (std::string_view fields = line; takeDouble(fields);)
        ++shape.channels;
    // The first number of a line is its index: "0 10 20 30" holds four numbers but three channels.
    // The condition keeps a line without numbers from wrapping 0 to 4294967295.
    shape.channels -= shape.channels > 0;
    for (; !line.empty(); line = takeDataLine(text))
        ++shape.depth;
    return shape;
}

LutShape shapeOf(const LutData& data)
{
    if (data.format == LutFormat::Binary)
        throw ErrorValue("auto-adjusting not supported for binary luts");
    const LutShape shape =
        data.shape ? *data.shape : withContext([&] { return analyzeText(data.text); }, "failed to analyze lut data");
    // Each entry takes at least one character, so a shape with more entries than the text has
    // characters cannot be filled. Refusing it here keeps a few stated digits from causing a huge
    // allocation. The product of two 32-bit numbers fits into 64 bits.
    const std::uint64_t entries = std::uint64_t{shape.channels} * shape.depth;
    if (entries == 0 || entries > data.text.size())
        throw ErrorValue("invalid lut file (depth=%d numChan=%d)", shape.depth, shape.channels);
    return shape;
}

/// Runs the reading of entries; a failure of the standard library becomes an error of the reader.
template <class Work>
ErrorValue readData(const Work& work)
{
    try {
        work();
        return {};
    } catch (const ErrorValue& error) {
        return error;
    } catch (const std::exception& exception) {
        return ErrorValue("failed to read from file : %s", exception.what());
    }
}

template <class T>
void writeBinary(std::ostream& stream, const std::vector<T>& entries)
{
    stream.write(reinterpret_cast<const char*>(entries.data()),
                 static_cast<std::streamsize>(entries.size() * sizeof(T)));
    // Flushing brings out the failure of a buffered write while it can still be reported.
    if (!stream.flush())
        throw ErrorValue("Serious I/O error while writing.");
}

// Writes lines in the form that readIndexedText takes: the index, then one value for each channel,
// as in "0 10 20 30".
template <class T>
void writeText(std::ostream& stream, const SKlut<T>& lut)
{
    std::string text;
    char number[64];
    const auto append = [&](auto value, char separator) {
        // The conversion ignores the locale and gives a float the fewest digits that still read
        // back as the same value.
        text.append(number, std::to_chars(number, number + sizeof number, value).ptr) += separator;
    };
    for (std::uint32_t i = 0; i < lut.depth(); ++i) {
        append(i, lut.channels() ? ' ' : '\n');
        for (std::uint32_t c = 0; c < lut.channels(); ++c)
            append(lut.channel(c)[i], c + 1 < lut.channels() ? ' ' : '\n');
    }
    stream << text;
}

}

// Keeps the shape, so the table can be filled again without a resize.
template <class T>
void SKlut<T>::zero()
{
    std::fill(m_entries.begin(), m_entries.end(), T());
    m_name.clear();
}

// Doesn't preserve old entries: after success all of them are zero.
template <class T>
ErrorValue SKlut<T>::resize(std::uint32_t channels, std::uint32_t depth)
{
    m_name.clear();
    // The shape stays 0 until the allocation has succeeded, so a failure leaves an empty table
    // whose shape and entries agree.
    m_channels = m_depth = 0;
    try {
        // Widening comes before the multiplication, which in 32 bits would turn 65536 times 65536
        // into 0.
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

// Insists on equal shapes, whereas copyFrom takes over the shape of the source.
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

// Spreads the new indices evenly over the old range, so the first and last entries are kept. Mode
// 0 takes the entry at or below each position, mode 1 blends the two neighbours.
template <>
ErrorValue SKlut<std::uint16_t>::resample(const SKlut& source, std::uint32_t newDepth, int mode)
{
    if (mode != 0 && mode != 1)
        return ErrorValue("invalid lut interpolation mode %d", mode);
    // A new depth of 1 would divide by zero below.
    if (newDepth < 2 || source.isEmpty())
        return ErrorValue("cannot resample lut of depth %d to depth %d", source.m_depth, newDepth);
    // The result is built apart, so a table can be resampled from itself and stays unchanged on an
    // error.
    SKlut result(0, 0);
    const ErrorValue resized = result.resize(source.m_channels, newDepth);
    if (resized.isError())
        return resized;
    const std::uint32_t last = source.m_depth - 1;
    for (std::uint32_t i = 0; i < newDepth; ++i) {
        // From depth 3 to depth 5, index 1 lands on 1 / 4 * 2 = 0.5, halfway between the old
        // entries 0 and 1.
        const double position = static_cast<double>(i) / (newDepth - 1) * last;
        const auto below = static_cast<std::uint32_t>(position);
        for (std::uint32_t c = 0; c < source.m_channels; ++c) {
            const std::uint16_t* from = source.channel(c);
            // The last entry has no neighbour above it, so it is taken as it is. Elsewhere the
            // added 0.5 rounds: halfway between 0 and 101 gives 50.5 + 0.5 = 51.
            result.channel(c)[i] = mode == 0 || below >= last
                                       ? from[below]
                                       : static_cast<std::uint16_t>(from[below] * (below + 1 - position) +
                                                                    from[below + 1] * (position - below) + 0.5);
        }
    }
    *this = std::move(result);
    return {};
}

template <class T>
ErrorValue SKlut<T>::readFile(const std::string& path, LutFormat format, LutSource source, bool autoAdjust)
{
    SKlutCache<T>& cache = SKlutCache<T>::instance();
    // The cache is asked only if it is enabled and the caller doesn't insist on the disk.
    if (source == LutSource::Disk || !cache.isEnabled()) {
        logDbg(source == LutSource::Disk ? "SKlut<T>::readFile: Reading lut '%s' from disk."
                                         : "SKlut<T>::readFile: Reading lut '%s' from disk since cache is disabled.",
               path);
        return readFileFromDisk(path, format, autoAdjust);
    }
    logDbg("SKlut<T>::readFile: Requesting lut '%s' from cache.", path);
    constexpr const char* notRead = "SKlut<T>::readFile: Cannot read lut '%s'.";
    ErrorValue result = cache.copyLutData(*this, path, autoAdjust);
    if (result.isError())
        logErr(notRead, path);
    return result.addContext(notRead, path);
}

// A fault in loadLut or shapeOf leaves the table untouched. After resize the old entries are gone,
// and a reader that fails midway leaves the table partly filled.
template <class T>
ErrorValue SKlut<T>::readFileFromDisk(const std::string& path, LutFormat format, bool autoAdjust)
{
    return asResult([&] {
        const LutData data = loadLut(path, format);
        if (autoAdjust) {
            const LutShape shape = shapeOf(data);
            resize(shape.channels, shape.depth).throwIfError();
        }
        // readData holds the failure of a reader back as a value, so that it can be logged with
        // the path before it is returned.
        ErrorValue result = readData([&] {
            if (data.format == LutFormat::Binary)
                readBinary(data.text);
            else if (data.format == LutFormat::LookXml)
                readValues(data.text);
            else
                readIndexedText(data.text);
        });
        if (result.isError())
            logErr("Error reading \"%s\" : %s.", path, result.message());
        return result.addContext("SKlut<T>::readFileFromDisk  failed.");
    });
}

template <class T>
void SKlut<T>::readBinary(std::string_view data)
{
    const ByteView bytes(data.data(), data.size());
    // One check covers all entries, so the loop needs none. Bytes beyond the table are ignored.
    if (!bytes.contains(0, std::uint64_t{m_entries.size()} * sizeof(T)))
        throw ErrorValue("Unexpected end of file.");
    for (std::size_t i = 0; i < m_entries.size(); ++i)
        m_entries[i] = bytes.read<T>(i * sizeof(T));
}

// Lines may come in any order, but each index only once. Reading ends with the text or after
// m_depth entry lines; what follows those is not looked at.
template <class T>
void SKlut<T>::readIndexedText(std::string_view text)
{
    if (m_channels != 1 && m_channels != 3 && m_channels != 4)
        throw ErrorValue("Internal error: no default format for this datatype.");
    std::vector<bool> seen(m_depth);
    std::vector<T> values(m_channels);
    std::uint32_t count = 0;
    std::uint32_t usedDepth = 0;
    while (count < m_depth) {
        std::string_view line = takeDataLine(text);
        if (line.empty())
            break;
        const auto index = takeInteger(line);
        for (T& value : values) {
            const auto entry = takeNumber<T>(line);
            // A bad word and a line that ends too early both yield no entry; only the bad word
            // leaves something on the line.
            if (!entry && !trimmed(line).empty())
                throw ErrorValue("Invalid value '%s'.", trimmed(line));
            if (!index || !entry)
                throw ErrorValue(m_channels == 1 ? "Incorrect number of channels %d." : "Incorrect number of channels.",
                                 m_channels);
            value = *entry;
        }
        if (*index < 0 || *index >= m_depth)
            throw ErrorValue("Index %lu out of range.", *index);
        const auto i = static_cast<std::uint32_t>(*index);
        if (seen[i])
            throw ErrorValue("Index %lu specified twice.", i);
        seen[i] = true;
        // The values are stored only after the index has passed its checks, so a refused line
        // changes no entry.
        for (std::uint32_t c = 0; c < m_channels; ++c)
            channel(c)[i] = values[c];
        usedDepth = std::max(usedDepth, i + 1);
        ++count;
    }
    if (count == 0)
        throw ErrorValue("Unexpected end of file.");
    // If a table of depth 1024 gets only the indices 0 to 255, it shrinks to depth 256. A gap
    // below the highest index keeps the entry it had.
    shorten(usedDepth);
}

// The text runs index by index, not channel by channel: with 3 channels, "1 2 3 4 5 6" gives
// channel 0 the values 1 and 4. Text behind the last entry is ignored.
template <class T>
void SKlut<T>::readValues(std::string_view text)
{
    for (std::uint32_t i = 0; i < m_depth; ++i) {
        for (std::uint32_t c = 0; c < m_channels; ++c) {
            if (text.empty())
                throw ErrorValue("unexpected end of file while trying to read value for color %lu , index %lu", c, i);
            const auto entry = takeNumber<T>(text);
            if (!entry)
                throw ErrorValue("invalid value for color %lu , index %lu", c, i);
            channel(c)[i] = *entry;
        }
    }
}

// Closes the gaps that a smaller depth leaves between channels. From 1024 to 256, channel 1 moves
// from position 1024 to 256 and channel 2 from 2048 to 512. The depth must not exceed the present
// one, and the channels go in rising order so that none is overwritten before it has moved.
template <class T>
void SKlut<T>::shorten(std::uint32_t depth)
{
    for (std::uint32_t c = 1; c < m_channels; ++c)
        std::copy_n(channel(c), depth, m_entries.data() + std::size_t{c} * depth);
    // Set only now, because the loop finds the channels by the old depth.
    m_depth = depth;
    m_entries.resize(std::size_t{m_channels} * depth);
}

// Fills the present shape, so the table must have been sized before.
template <class T>
ErrorValue SKlut<T>::parseText(std::string_view text)
{
    return readData([&] { readValues(text); });
}

template <class T>
ErrorValue SKlut<T>::writeFile(const std::string& path, LutWriteMode mode) const
{
    // ByName writes raw entries for the ending .rawlut and text for all others.
    const bool binary = mode == LutWriteMode::Binary || (mode == LutWriteMode::ByName && hasEnding(path, ".rawlut"));
    ErrorValue result = asResult([&] {
        replaceFile(path, [&](std::ostream& stream) {
            if (binary)
                writeBinary(stream, m_entries);
            else
                writeText(stream, *this);
        });
    });
    if (result.isError())
        logErr("%s", result.message());
    return result;
}

// The member templates are defined in this source file, so other sources can link only against the
// entry types instantiated here. New members have to be defined above these lines.
template class SKlut<std::uint16_t>;
template class SKlut<std::uint32_t>;
template class SKlut<float>;

// Reorders the first three channels for a lookup by 16-bit indices with swapped bytes: the entry
// at 0x1234 moves to 0x3412. Answers null if there is no source or it has too few channels.
std::unique_ptr<SK3ChanLut<std::uint32_t>> SwapShortLutIdx(const SKlut<std::uint32_t>* source)
{
    if (!source || source->channels() < 3) {
        logErr(source ? "SwapShortLutIdx: input (%p) has fewer than 3 channels."
                      : "SwapShortLutIdx: input (%p) pointer is NULL.",
               static_cast<const void*>(source));
        return nullptr;
    }
    auto swapped = std::make_unique<SK3ChanLut<std::uint32_t>>();
    // The masks keep the target index within 65535 however deep the source is.
    for (std::uint32_t c = 0; c < 3; ++c)
        for (std::uint32_t i = 0; i < source->depth(); ++i)
            swapped->channel(c)[(i >> 8 & 0xFF) | (i & 0xFF) << 8] = source->channel(c)[i];
    return swapped;
}

}
