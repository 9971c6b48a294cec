#include "foundation/File.h"

#include "foundation/ErrorValue.h"

#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>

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

void replaceFile(const std::string& path, const std::function<void(std::ostream&)>& write)
{
    static std::atomic<unsigned> sequence{0};
    const std::string temporary = formatString("%s.%d.%d.tmp", path, getpid(), sequence++);
    std::error_code error;
    try {
        std::ofstream file(temporary, std::ios::binary | std::ios::trunc);
        if (!file)
            throw ErrorValue("cannot create file '%s': %s", temporary, std::strerror(errno));
        write(file);
        file.close();
        if (!file)
            throw ErrorValue("cannot write file '%s'", path);
        std::filesystem::rename(temporary, path, error);
        if (error)
            throw ErrorValue("cannot rename '%s' to '%s': %s", temporary, path, error.message());
    } catch (...) {
        std::filesystem::remove(temporary, error);
        throw;
    }
}

}
