#pragma once

#include "io/files/FileSystemUrl.h"
#include "support/LogCapture.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <random>

#define ASSERT_OK(result) ASSERT_EQ((result).message(), "")
#define EXPECT_SAYS(result, text) EXPECT_PRED_FORMAT2(testing::IsSubstring, text, (result).message())

namespace Kova
{

inline std::string noise(std::size_t size)
{
    std::mt19937 random(7);
    std::string bytes(size, 0);
    for (char& byte : bytes)
        byte = static_cast<char>(random());
    return bytes;
}

/// Opens, writes and closes; the first error.
inline ErrorValue store(FileSystem& files, const std::string& name, const std::string& content, int access = 0777)
{
    ErrorValue result = files.fileOpen(name.c_str(), FileSystem::Write, access);
    if (!result.isError())
        result = files.fileWrite(content.data(), 0, static_cast<int>(content.size()));
    const ErrorValue closed = files.fileClose();
    return result.isError() ? result : closed;
}

class FileTest : public testing::Test
{
protected:
    std::string onDisk(const std::string& name) const { return readFile(directory.file(name), 1 << 24); }

    test::LogCapture log;
    TemporaryDirectory directory;
};

}
