#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <memory>
#include <ostream>
#include <string>

namespace Kova
{

struct StreamCloser
{
    void operator()(std::FILE* file) const { std::fclose(file); }
};
/// For a stream that is read: nobody learns whether closing it failed.
using OwnedStream = std::unique_ptr<std::FILE, StreamCloser>;

/// The whole content of a file of at most `limit` bytes; throws where it can't be read or is larger.
std::string readFile(const std::string& path, std::uint64_t limit);

/// Writes a file beside the wanted one and renames it, so that nobody sees half a file. Throws, and leaves an earlier
/// file as it was, where writing or closing fails (a full disk shows there). A file keeps its mode, a link is replaced,
/// and a directory, pipe or device is refused.
void replaceFile(const std::string& path, const std::function<void(std::ostream&)>& write);

}
