#include "foundation/File.h"

#include "foundation/ErrorValue.h"

#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

#include <fcntl.h>
#include <unistd.h>

namespace Kova
{

std::string readFile(const std::string& path, std::uint64_t limit)
{
    std::ifstream file(path, std::ios::binary);
    if (!file || std::filesystem::is_directory(path))
        throw ErrorValue("cannot open file '%s': %s", path, std::strerror(file ? EISDIR : errno));
    std::string content;
    char buffer[1 << 16];
    while (file.read(buffer, sizeof buffer) || file.gcount() > 0) {
        content.append(buffer, static_cast<std::size_t>(file.gcount()));
        if (content.size() > limit)
            throw ErrorValue("file '%s' is larger than %ld bytes", path, limit);
    }
    if (file.bad())
        throw ErrorValue("cannot read file '%s'", path);
    return content;
}

namespace
{

/// A new file: one that somebody has put there, or a link to elsewhere, is never written to.
std::string createBeside(const std::string& path)
{
    static std::atomic<unsigned> sequence{0};
    for (;;) {
        const std::string name = formatString("%s.%d.%d.tmp", path, getpid(), sequence++);
        const int file = open(name.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0666);
        if (file >= 0) {
            close(file);
            return name;
        }
        if (errno != EEXIST)
            throw ErrorValue("%s", std::strerror(errno)).addContext("could not open \"%s\".", path);
    }
}

}

void replaceFile(const std::string& path, const std::function<void(std::ostream&)>& write)
{
    std::error_code error;
    const std::filesystem::file_status earlier = std::filesystem::symlink_status(path, error);
    if (exists(earlier) && !is_regular_file(earlier) && !is_symlink(earlier))
        throw ErrorValue("neither a file nor a link").addContext("could not open \"%s\".", path);
    const std::string temporary = createBeside(path);
    try {
        std::ofstream file(temporary, std::ios::binary);
        if (is_regular_file(earlier))
            std::filesystem::permissions(temporary, earlier.permissions(), error);
        write(file);
        file.close();
        if (!file)
            throw ErrorValue("Serious I/O error while writing to file!").addContext("could not write \"%s\".", path);
        std::filesystem::rename(temporary, path, error);
        if (error)
            throw ErrorValue("cannot rename '%s' to '%s': %s", temporary, path, error.message());
    } catch (...) {
        std::filesystem::remove(temporary, error);
        throw;
    }
}

}
