/*
 * Gives a block of bytes a path, for readers that open files by name; the path is good only while
 * the object lives.
 */
#pragma once

#include "foundation/Text.h"

#include <cstdlib>
#include <string>

#include <sys/mman.h>
#include <unistd.h>

namespace Kova
{

/// A file that lies in memory.
class MemoryFile
{
public:
    MemoryFile(const void* data, std::size_t size) : m_file(memfd_create("input", MFD_CLOEXEC))
    {
        if (m_file < 0 || write(m_file, data, size) != static_cast<ssize_t>(size))
            std::abort();
    }
    // A copy would close the same descriptor a second time.
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;
    ~MemoryFile() { close(m_file); }

    std::string path() const { return formatString("/proc/self/fd/%d", m_file); }

private:
    int m_file;
};

}
