#pragma once

#include "foundation/ErrorObject.h"
#include "io/files/FileSystem.h"

namespace Kova
{

/// Directories on local disks and network shares. Relative names count from the object's own current directory; that
/// of the process is never changed.
class FileSystemFile : public FileSystem, public ErrorObject
{
public:
    ErrorValue openUrl(const std::string& url, bool create, int access) override;
    /// Throws "File not found."; a size of 2 GiB or more is a returned error.
    ErrorValue fileGetFileSize(const std::string& name, std::uint32_t* size) override;
    ErrorValue makeDir(const std::string& name, int access) override;
    bool exists(const std::string& name) override;
    /// With everything in it. A name that is empty, the root, or ends in "." or ".." is refused.
    ErrorValue removeDir(const std::string& name, bool standardCommand = true) override;
    /// Does not test whether the directory exists.
    ErrorValue changeDir(const std::string& name) override;
    std::string getCurrentDir() override { return m_currentDir; }

protected:
    explicit FileSystemFile(std::string objectName) : ErrorObject(std::move(objectName)) {}

    /// The number of bytes that can be read from the file; counting may stop beyond the largest int.
    virtual ErrorValue contentSize(const std::string& fullName, std::uint64_t& size) const;

    /// Stores the mode and the full name of the file that is about to be opened, and checks both.
    ErrorValue nameFile(const char* name, int mode);
    ErrorValue checkMode(int mode) const;
    ErrorValue emptyNameError() const;
    ErrorValue stillOpenError() const;
    void forgetLocation();

private:
    std::string resolve(const std::string& name) const;
    void goUp();

    /// Ends in a slash, or is empty for the working directory of the process.
    std::string m_currentDir;
};

}
