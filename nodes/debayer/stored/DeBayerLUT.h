#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace Kova
{

/// A table each for red, green and blue, from a text file with three numbers to a line.
class DeBayerLUT
{
public:
    static constexpr std::size_t entries = 65536;

    /// The directory that "FW_LUT_PATH" names, with a separator at its end; empty where it names none.
    static std::string GetLUTPath();

    /// Looks for the file as named, then below the LUT directory, then there by the last component of its name. Throws
    /// where it finds none; the name is kept all the same, and there are no tables.
    void LoadLUTFile(const std::string& fileName);

    const std::string& getFileName() const { return m_fileName; }
    /// Red, green and blue, one after the other; empty while nothing is loaded.
    const std::vector<std::uint16_t>& tables() const { return m_tables; }

private:
    std::string m_fileName;
    std::vector<std::uint16_t> m_tables;
};

}
