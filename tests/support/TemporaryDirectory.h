#pragma once

#include "foundation/File.h"

#include <filesystem>
#include <iterator>
#include <stdexcept>
#include <string>

#include <stdlib.h>

namespace Kova
{

/// A directory of its own for a test's files, gone with the object.
class TemporaryDirectory
{
public:
    TemporaryDirectory() : m_path((std::filesystem::temp_directory_path() / "kovaraw-test-XXXXXX").string())
    {
        if (!mkdtemp(m_path.data()))
            throw std::runtime_error("no temporary directory");
    }
    TemporaryDirectory(const TemporaryDirectory&) = delete;
    TemporaryDirectory& operator=(const TemporaryDirectory&) = delete;
    ~TemporaryDirectory() { std::filesystem::remove_all(m_path); }

    const std::string& path() const { return m_path; }
    std::string file(const std::string& name) const { return m_path + "/" + name; }
    /// Writes the file and answers its path.
    std::string write(const std::string& name, const std::string& content) const
    {
        replaceFile(file(name), [&](std::ostream& stream) { stream << content; });
        return file(name);
    }
    int fileCount() const { return static_cast<int>(std::distance(std::filesystem::directory_iterator(m_path), {})); }

private:
    std::string m_path;
};

}
