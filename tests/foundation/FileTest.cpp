/*
 * Checks that replacing a file either succeeds as a whole or leaves the old content, and that
 * failures to open are reported as errors. The writer passed to replaceFile fills a stream and may
 * throw.
 */
#include "foundation/File.h"

#include "foundation/ErrorValue.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <sys/stat.h>

namespace Kova
{

TEST(File, IsReplacedOnlyByAWholeOne)
{
    const TemporaryDirectory directory;
    const std::string path = directory.file("a");
    replaceFile(path, [](std::ostream& stream) { stream << "first"; });
    EXPECT_EQ(readFile(path, 5), "first");
    // The second argument is the largest size accepted: "first" has 5 bytes, so 5 is enough and 4
    // is refused.
    EXPECT_TRUE(asResult([&] { readFile(path, 4); }).isError());

    const ErrorValue failed = asResult([&] {
        replaceFile(path, [](std::ostream& stream) {
            stream << "half";
            throw ErrorValue("stopped");
        });
    });
    EXPECT_EQ(failed.message(), "stopped");
    EXPECT_EQ(readFile(path, 5), "first");
    // Only the old file may remain; a partly written one must not stay beside it.
    EXPECT_EQ(directory.fileCount(), 1);
}

TEST(File, ReportsWhatCannotBeOpened)
{
    const TemporaryDirectory directory;
    EXPECT_EQ(asResult([&] { readFile(directory.file("a"), 1); }).message(),
              "cannot open file '" + directory.file("a") + "': No such file or directory");
    EXPECT_TRUE(asResult([&] { readFile(directory.path(), 1); }).isError());
    EXPECT_TRUE(asResult([&] { replaceFile(directory.file("no/a"), [](std::ostream&) {}); }).isError());
}

TEST(File, KeepsItsModeAndNeverTakesThePlaceOfAPipe)
{
    namespace fs = std::filesystem;
    const TemporaryDirectory directory;
    const std::string path = directory.write("a", "first");
    fs::permissions(path, fs::perms(0640));
    directory.write("a", "second");
    EXPECT_EQ(fs::status(path).permissions(), fs::perms(0640));

    const std::string pipe = directory.file("pipe");
    // Nobody reads this pipe, so an open for writing that waits for a reader would hang the test.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_EQ(asResult([&] { directory.write("pipe", "x"); }).message().rfind("could not open", 0), 0u);
    EXPECT_TRUE(fs::is_fifo(pipe));
}

}
