#pragma once

#include "foundation/ErrorValue.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>

namespace Kova
{

/// A location (a directory or an FTP address) and one open file in it: openUrl, then for each file fileOpen, reads or
/// writes and fileClose, then closeUrl. Either slash separates the levels of a path. For one thread at a time.
class FileSystem
{
public:
    enum Mode : int
    {
        Read,
        Write, ///< Creates or empties the file.
        ReadWrite
    };
    enum Whence : int
    {
        FromStart,
        FromCurrent,
        FromEnd
    };
    /// As the offset of a read: go on where the last one ended.
    static constexpr int currentPosition = -1;
    static constexpr int fullAccess = 0777;

    virtual ~FileSystem() = default;

    virtual ErrorValue openUrl(const std::string& url, bool create, int access) = 0;
    virtual ErrorValue closeUrl() = 0;

    virtual ErrorValue fileOpen(const char* name, int mode, int access) = 0;
    /// Only its success says that everything written has arrived.
    virtual ErrorValue fileClose() = 0;
    virtual int getAccessMode() const { return m_accessMode; }
    virtual ErrorValue fileSeek(int offset, int whence) = 0;
    /// Exactly `size` bytes.
    virtual ErrorValue fileRead(void* buffer, int offset, int size) = 0;
    /// Up to `size` bytes; none at all is an error.
    virtual ErrorValue fileTryRead(void* buffer, int offset, int size, int* bytesRead) = 0;
    virtual ErrorValue fileWrite(const void* buffer, int offset, int size) = 0;
    virtual ErrorValue fileGetFileSize(const std::string& name, std::uint32_t* size);

    virtual ErrorValue makeDir(const std::string& name, int access) = 0;
    virtual bool exists(const std::string& name) = 0;
    /// The flag once chose between two forms of the FTP command; both are RMD now.
    virtual ErrorValue removeDir(const std::string& name, bool standardCommand = true) = 0;
    virtual ErrorValue changeDir(const std::string& name) = 0;
    /// Makes and enters each level of the path in turn.
    virtual ErrorValue createDirPath(const std::string& path, int access);
    virtual std::string getCurrentDir() = 0;

    virtual ErrorValue setDirectIo(bool directIo);
    virtual void setAccessValue(int access) { m_accessValue = access; }
    /// The copy is in the same place, but has no open file of its own.
    virtual std::unique_ptr<FileSystem> clone() const = 0;
    virtual std::string getFileName() const { return m_fileName; }
    /// 0 for a name that was never set.
    virtual std::uint32_t getOption(const char* name) const;
    void setOption(const char* name, std::uint32_t value) { m_options[name] = value; }

protected:
    FileSystem() = default;
    FileSystem(const FileSystem&) = default;
    FileSystem& operator=(const FileSystem&) = delete;

    static bool isMode(int mode) { return mode >= Read && mode <= ReadWrite; }

    std::string m_fileName;
    int m_accessMode = Read;
    bool m_directIo = false;

private:
    int m_accessValue = -1;
    std::map<std::string, std::uint32_t> m_options;
};

}
