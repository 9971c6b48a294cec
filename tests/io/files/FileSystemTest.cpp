#include "FileTesting.h"
#include "io/files/FileSystemDirectFile.h"
#include "io/files/SingleReadFileAccessor.h"
#include "io/readers/FileLocation.h"

#include <csignal>

#include <sys/resource.h>

namespace Kova
{
namespace
{

namespace fs = std::filesystem;

struct Kind
{
    const char* name;
    FileSystemUrl::Settings settings;
    const char* file;
    const char* shortRead;
    const char* failedClose;
};

void PrintTo(const Kind& kind, std::ostream* stream)
{
    *stream << kind.name;
}

/// Makes a directory that of the process for a while.
class WorkingDirectory
{
public:
    explicit WorkingDirectory(const std::string& path) { fs::current_path(path); }
    ~WorkingDirectory() { fs::current_path(m_former); }

private:
    const fs::path m_former = fs::current_path();
};

/// Does the work while no file of this process can grow beyond two bytes.
template <class Work>
ErrorValue onAFullDisk(Work work)
{
    rlimit former{};
    getrlimit(RLIMIT_FSIZE, &former);
    const rlimit small{2, former.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const ErrorValue result = work();
    setrlimit(RLIMIT_FSIZE, &former);
    std::signal(SIGXFSZ, handler);
    return result;
}

class FileKindTest : public FileTest, public testing::WithParamInterface<Kind>
{
protected:
    void SetUp() override { ASSERT_OK(files.openUrl(directory.path(), false, 0777)); }

    FileSystemUrl files{GetParam().settings};
    const char* const file = GetParam().file;
};

TEST_P(FileKindTest, ReadsWhatWasWritten)
{
    const std::string content = noise(100000);
    ASSERT_OK(files.fileOpen(file, FileSystem::Write, 0777));
    ASSERT_OK(files.fileWrite(content.data(), 0, 10));
    ASSERT_OK(files.fileWrite(content.data() + 10, 10, 99990));
    EXPECT_TRUE(files.fileWrite(content.data(), 0, -1).isError());
    EXPECT_SAYS(files.fileOpen(file, FileSystem::Read, 0777), "is still open");
    ASSERT_OK(files.fileClose());
    std::uint32_t size = 0;
    ASSERT_OK(files.fileGetFileSize(file, &size));
    EXPECT_EQ(size, content.size());

    std::string part(40, 0);
    ASSERT_OK(files.fileOpen(file, FileSystem::Read, 0777));
    ASSERT_OK(files.fileRead(part.data(), 0, 40));
    EXPECT_EQ(part, content.substr(0, 40));
    EXPECT_TRUE(files.fileRead(part.data(), -1, -1).isError());
    EXPECT_TRUE(files.fileSeek(-2, FileSystem::FromStart).isError());
    EXPECT_TRUE(files.fileWrite(part.data(), 40, 1).isError());
    ASSERT_OK(files.fileSeek(99950, FileSystem::FromStart));
    ASSERT_OK(files.fileRead(part.data(), -1, 40));
    EXPECT_EQ(part, content.substr(99950, 40));
    int count = 0;
    ASSERT_OK(files.fileTryRead(part.data(), -1, 40, &count));
    EXPECT_EQ(part.substr(0, count), content.substr(99990));
    EXPECT_TRUE(files.fileTryRead(part.data(), -1, 40, &count).isError());
    EXPECT_SAYS(files.fileRead(part.data(), -1, 40), GetParam().shortRead);
    if (!GetParam().settings.compressed) {
        ASSERT_OK(files.fileRead(part.data(), 5, 40));
        EXPECT_EQ(part, content.substr(5, 40));
    }
    ASSERT_OK(files.fileClose());
}

TEST_P(FileKindTest, ReportsAFullDisk)
{
    fs::create_symlink("/dev/full", directory.file(file));
    EXPECT_SAYS(store(files, file, "fits any buffer"), GetParam().failedClose);
    EXPECT_TRUE(store(files, file, noise(1000000)).isError());
    ASSERT_OK(files.fileOpen(file, FileSystem::Write, 0777));
    ASSERT_OK(files.fileWrite("x", 0, 1));
    EXPECT_TRUE(files.closeUrl().isError());
}

TEST_P(FileKindTest, AUrlOfAnUnknownSchemeDoesNotShowItsPassword)
{
    const WorkingDirectory here(directory.path());
    for (const char* url : {"sftp://ann:SECRET@host/out", "ftps://ann:SECRET/SECRET@host", " ftp://ann:SECRET@host/out",
                            "smb:\\\\team\\ann:SECRET@host", "https://SECRET@host/out"})
    {
        SCOPED_TRACE(url);
        FileSystemUrl closed(GetParam().settings);
        for (const ErrorValue& result :
             {closed.openUrl(url, true, 0777), closed.openUrl(url, false, 0777), files.makeDir(url, 0777),
              files.createDirPath(url, 0777), files.changeDir(url), files.removeDir(url)})
            EXPECT_EQ(result.message(), "A URL with user information cannot be used as a path.");
    }
    EXPECT_TRUE(files.makeDir("ftp://ann:SECRET@host/out", 0777).isError());
    EXPECT_SAYS(files.fileOpen("ftps://ann:SECRET@host/f", FileSystem::Read, 0777), "ftps://host/f");
    EXPECT_EQ(directory.fileCount(), 0);
    EXPECT_FALSE(log.contains("SECRET"));

    for (const char* name : {"ann:1@home", "take:/a@2x", "C://ann@home", "a/take://b@2x", "take://a/b@2x"}) {
        ASSERT_OK(FileSystemUrl(GetParam().settings).openUrl(name, true, 0777));
        EXPECT_TRUE(fs::is_directory(name)) << name;
    }
}

TEST_P(FileKindTest, FailedOpensLeaveItUsable)
{
    EXPECT_TRUE(files.fileOpen(file, FileSystem::Read, 0777).isError());
    EXPECT_SAYS(files.fileOpen("", FileSystem::Read, 0777), "No file name specified.");
    EXPECT_SAYS(files.fileOpen(file, 3, 0777), "Unknown mode for opening file.");
    EXPECT_EQ(files.getAccessMode(), 3);
    EXPECT_THROW(files.fileGetFileSize(file, nullptr), ErrorValue);
    ASSERT_OK(store(files, file, ""));
    ASSERT_OK(SingleReadFileAccessor(files.clone().get()).open(file));
    EXPECT_TRUE(files.exists(file));
}

INSTANTIATE_TEST_SUITE_P(
    Kinds, FileKindTest,
    testing::Values(Kind{"Direct", {true, false}, "f", "Failed to read from file", "Could not close file"},
                    Kind{"Stream", {false, false}, "f", "Failed to read from file", "Could not close file"},
                    Kind{"Gzip", {true, true}, "f.gz", "gzread could not read 40 bytes.", "Failed to close URL."},
                    Kind{"Bzip2", {true, true}, "fBZ2", "bzread could not read 40 bytes.", "Failed to close URL."}),
    testing::PrintToStringParamName());

TEST_F(FileTest, AFailedFlushIsReportedAtTheClose)
{
    for (const bool direct : {true, false}) {
        for (const int offset : {0, FileSystem::currentPosition}) {
            SCOPED_TRACE(formatString("direct %d, offset %d", direct, offset));
            FileSystemUrl files({direct, false});
            ASSERT_OK(files.openUrl(directory.path(), false, 0777));
            for (const auto close : {&FileSystem::fileClose, &FileSystem::closeUrl}) {
                ASSERT_OK(store(files, "f", ""));
                ASSERT_OK(files.fileOpen("f", FileSystem::ReadWrite, 0777));
                ASSERT_OK(files.fileWrite("12345", 0, 5));
                char byte = 0;
                EXPECT_TRUE(onAFullDisk([&] { return files.fileRead(&byte, offset, 1); }).isError());
                ASSERT_OK(store(*files.clone(), "g", "x"));
                EXPECT_SAYS((files.*close)(), "File too large") << "with " << onDisk("f");
            }
        }
    }
}

TEST_F(FileTest, CompressedFilesAreThoseOfTheUsualPrograms)
{
    const std::string content = noise(50000);
    directory.write("plain", content);
    for (const auto& [program, file] : {std::pair{"gzip", "f.gz"}, {"bzip2", "f.bz2"}}) {
        SCOPED_TRACE(program);
        const auto run = [&](const std::string& line) {
            return std::system(("cd " + directory.path() + " && " + line).c_str());
        };
        FileSystemUrl files({true, true});
        SingleReadFileAccessor accessor(&files);
        ASSERT_OK(files.openUrl(directory.path(), false, 0777));
        ASSERT_OK(store(files, file, content));
        EXPECT_EQ(run(formatString("%s -dc %s | cmp - plain", program, file)), 0);

        ASSERT_EQ(run(formatString("%s -c plain >> %s", program, file)), 0);
        ASSERT_OK(accessor.open(file));
        EXPECT_TRUE(std::string(accessor.view().data(), accessor.view().data() + accessor.view().size()) ==
                    content + content);

        fs::resize_file(directory.file(file), fs::file_size(directory.file(file)) - 3);
        EXPECT_SAYS(accessor.open(file), "damaged or cut off");
        EXPECT_EQ(accessor.view().size(), 0u);
    }
}

TEST_F(FileTest, ADamagedCompressedFileGivesItsContentOrAnError)
{
    std::string content = noise(700);
    for (char& byte : content)
        byte &= 15;
    FileSystemUrl files({true, true});
    ASSERT_OK(files.openUrl(directory.path(), false, 0777));
    for (const char* file : {"f.gz", "f.bz2"}) {
        ASSERT_OK(store(files, file, content));
        const std::string sound = onDisk(file);
        // Without its signature, a gzip file counts as one that is not compressed.
        for (std::size_t place = 2; place < sound.size(); place += 7) {
            std::string damaged = sound, back(content.size(), 0);
            damaged[place] ^= 4;
            directory.write(file, damaged);
            ASSERT_OK(files.fileOpen(file, FileSystem::Read, 0777));
            const ErrorValue read = files.fileRead(back.data(), 0, static_cast<int>(back.size()));
            EXPECT_TRUE(files.fileClose().isError() || read.isError() || back == content) << file << " " << place;
        }
    }
}

TEST_F(FileTest, ReadWriteModeAppendsToAGzipFile)
{
    FileSystemUrl files({true, true});
    ASSERT_OK(files.openUrl(directory.path(), false, 0777));
    ASSERT_OK(store(files, "f", "abc"));
    ASSERT_OK(files.fileOpen("f", FileSystem::ReadWrite, 0777));
    ASSERT_OK(files.fileWrite("de", 0, 2));
    ASSERT_OK(files.fileClose());
    std::uint32_t size = 0;
    ASSERT_OK(files.fileGetFileSize("f", &size));
    EXPECT_EQ(size, 5u);
}

TEST_F(FileTest, ChangeDirWorksOnTheText)
{
    const char* const cases[][3] = {{"/a/b", "..", "/a/"},      {"/", "..", "/"},         {"a", "..", ""},
                                    {"/a/b", "..\\c", "/a/c/"}, {"/a", "..x", "/a/..x/"}, {"/a", "C:\\d", "C:/d/"},
                                    {"/a", "", "/a/"},          {"", "../c", "../c/"},    {"..", "..", "../../"},
                                    {"/a/b", "../C:", "/a/C:/"}};
    for (const auto& [start, name, expected] : cases) {
        FileSystemDirectFile files;
        files.changeDir(start);
        files.changeDir(name);
        EXPECT_EQ(files.getCurrentDir(), expected) << start << " " << name;
    }
}

TEST_F(FileTest, DirectoriesCountFromTheCurrentOne)
{
    FileSystemUrl files;
    ASSERT_OK(files.openUrl(directory.file("a//b\\c/"), true, 0777));
    EXPECT_EQ(files.getCurrentDir(), directory.file("a/b/c/"));
    ASSERT_OK(files.makeDir("x/y", 0777));
    EXPECT_TRUE(files.exists("x"));
    ASSERT_OK(files.removeDir("x"));
    EXPECT_FALSE(fs::exists(directory.file("a/b/c/x")));
    for (const char* name : {"", ".", "..", "./", "..\\"})
        EXPECT_SAYS(files.removeDir(name), "cannot be removed");

    ASSERT_OK(store(files, "huge", ""));
    EXPECT_SAYS(files.createDirPath("huge/d", 7), "createDirPath(huge/d, access = 7) failed");
    fs::resize_file(directory.file("a/b/c/huge"), 1ull << 31);
    EXPECT_SAYS(files.fileGetFileSize(directory.file("a/b/c/huge"), nullptr), "too large");
}

TEST_F(FileTest, OnlyTheFirstLevelCanBeADrive)
{
    const WorkingDirectory here(directory.path());
    FileSystemUrl files;
    ASSERT_OK(files.openUrl("out/A:/x", true, 0777));
    EXPECT_EQ(files.getCurrentDir(), "out/A:/x/");
    ASSERT_OK(store(files, FileLocation("out/A:/x/B:").name, "x"));
    EXPECT_TRUE(fs::exists("out/A:/x/B:"));
    EXPECT_EQ(directory.fileCount(), 1);
}

TEST_F(FileTest, TheFacadeServesOneUrlAtATime)
{
    FileSystemUrl files;
    EXPECT_SAYS(files.setDirectIo(true), "Cannot set direct IO");
    EXPECT_SAYS(files.fileOpen("f", 0, 0), "no file system has been opened");
    ASSERT_OK(files.openUrl("a", false, 0777));
    EXPECT_SAYS(files.openUrl("b", false, 0777), "already open");
    EXPECT_EQ(files.getOption("directIo"), 0u);
    ASSERT_OK(files.setDirectIo(true));
    for (const bool onNetwork : {true, false}) {
        ASSERT_OK(files.closeUrl());
        ASSERT_OK(files.openUrl((onNetwork ? "/" : "") + directory.file("new"), true, 0777));
        EXPECT_EQ(files.getOption("directIo"), onNetwork ? 0u : 1u);
        EXPECT_EQ(directory.fileCount(), onNetwork ? 0 : 1);
    }
}

}
}
