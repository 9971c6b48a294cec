/*
 * Finds a text file of number triples and turns it into three tables of 65536 entries, stored one
 * behind the other. Loading drops the old tables, searches up to three paths, and parses the first
 * text that isn't empty. A failed read counts as an empty text, so the search simply goes on, and
 * the error names the path tried last.
 */
#include "nodes/debayer/stored/DeBayerLUT.h"

#include "foundation/ErrorObject.h"
#include "foundation/ErrorValue.h"
#include "foundation/File.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <string_view>

namespace Kova
{
namespace
{

using Entry = std::array<std::uint16_t, 3>;

/// Empty where the file can't be had. Pipes and devices might never end.
std::string readTextFile(const std::string& path)
{
    constexpr std::uint64_t largestFile = 64 << 20;
    std::string text;
    // An exception ends here and its result is dropped; the text then stays empty, which callers
    // take as not found.
    asResult([&] {
        if (std::filesystem::is_regular_file(path))
            text = readFile(path, largestFile);
    });
    return text;
}

/// Leaves the path that was tried last.
std::string searchFile(const std::string& fileName, std::string& path)
{
    // The assignment inside the call records the path for the caller's message.
    std::string text = readTextFile(path = fileName);
    if (!text.empty())
        return text;
    const std::string directory = DeBayerLUT::GetLUTPath();
    if (directory.empty())
        return text;
    text = readTextFile(path = directory + fileName);
    // A slash takes precedence: "a\b/c.txt" is cut to "c.txt". A backslash separates only in names
    // without any slash.
    const std::size_t separator = fileName.rfind(fileName.find('/') != std::string::npos ? '/' : '\\');
    if (text.empty() && separator != std::string::npos)
        text = readTextFile(path = directory + fileName.substr(separator + 1));
    return text;
}

void skipTo(std::string_view& text, std::size_t position)
{
    // A search that found nothing passes npos, which empties the text and so ends the parsing.
    text.remove_prefix(std::min(position, text.size()));
}

/// Takes three numbers and the rest of their last line out of the text. Numbers that are missing are 0.
Entry readEntry(std::string_view& text)
{
    Entry entry{};
    for (std::uint16_t& number : entry) {
        // Whatever isn't a digit separates, line ends included: "12 300,7 x" gives 12, 300 and 7,
        // while "1.5" counts as two numbers.
        skipTo(text, text.find_first_of("0123456789"));
        for (; !text.empty() && text.front() >= '0' && text.front() <= '9'; text.remove_prefix(1))
            number = static_cast<std::uint16_t>(10 * number + (text.front() - '0'));
    }
    skipTo(text, text.find_first_of("\r\n"));
    skipTo(text, text.find_first_not_of("\r\n"));
    return entry;
}

/// The last entry fills the rest of the tables.
std::vector<std::uint16_t> parseLUTText(std::string_view text)
{
    std::vector<std::uint16_t> tables(3 * DeBayerLUT::entries);
    Entry entry{};
    for (std::size_t index = 0; index < DeBayerLUT::entries; ++index) {
        if (!text.empty())
            entry = readEntry(text);
        // Green for index 2 lands at 65536 + 2 = 65538.
        for (std::size_t color = 0; color < entry.size(); ++color)
            tables[color * DeBayerLUT::entries + index] = entry[color];
    }
    return tables;
}

}

std::string DeBayerLUT::GetLUTPath()
{
    constexpr std::size_t longestPath = 259;
    const char* value = std::getenv("FW_LUT_PATH");
    std::string path = value ? value : "";
    // Unset and empty count alike, and so does a path of 260 characters or more: the reason is
    // logged and the caller gets an empty string.
    if (path.empty() || path.size() > longestPath) {
        BasicLogger::instance().message(
            "GetEnvironmentVariableA(DeBayerLUT::GetLUTPath  -  FW_LUT_PATH... returned the errorcode %d",
            path.empty() ? ENOENT : ENAMETOOLONG);
        return {};
    }
    BasicLogger::instance().message(
        "DeBayerLUT::GetLUTPath  -  GetEnvironmentVariableA(FW_LUT_PATH... returned successfully %s", path);
    // Takes the separator that the path itself uses: "/luts" becomes "/luts/", and "C:\luts" gets
    // a backslash.
    if (path.back() != '/' && path.back() != '\\')
        path += path.find('\\') != std::string::npos ? '\\' : '/';
    return path;
}

void DeBayerLUT::LoadLUTFile(const std::string& fileName)
{
    // Done before the search, so that a failure can't leave the tables of the previous file under
    // the new name.
    m_tables = std::vector<std::uint16_t>();
    m_fileName = fileName;
    std::string path;
    const std::string text = searchFile(fileName, path);
    if (text.empty())
        throw ErrorValue("Error loading '%s'", path).addContext("LoadLUT failed.");
    ErrorObject("DeBayerLUT").logDebug("LoadLUTFile: Using LUT file '%s'.", path);
    // The text ends at its first null character; without one, npos makes substr take it whole.
    m_tables = parseLUTText(std::string_view(text).substr(0, text.find('\0')));
}

}
