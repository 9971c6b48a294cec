#include "FileTesting.h"
#include "io/files/BufferedMemBlockFileAccessor.h"
#include "io/readers/FileLocation.h"

#include <cstdio>

#include <netdb.h>
#include <signal.h>

/// Takes the place of the C library's function: this program runs as on a machine that has no list of services.
extern "C" [[gnu::visibility("default")]] int getservbyname_r(const char*, const char*, servent*, char*, std::size_t,
                                                              servent** found)
{
    *found = nullptr;
    return 0;
}

namespace Kova
{
namespace
{

/// Prints its process and port once it listens. It dies in the middle of receiving a file named "fatal", and with the
/// process that started it. It transfers all of a file named "disowned", and then answers with an error.
constexpr const char* serverScript = R"(
import logging, os, sys
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import FTPServer
logging.basicConfig(level=logging.CRITICAL)
root, parent = sys.argv[1], os.getppid()
FTPHandler.authorizer = DummyAuthorizer()
FTPHandler.authorizer.add_user("ann", "p@ss\\", root, perm="elradfmwM")
FTPHandler.authorizer.add_user("ftp", "guest", root)
FTPHandler.auth_failed_timeout = 0.001
class Handler(FTPHandler):
    def pre_process_command(self, line, command, argument):
        self.argument = argument
        super().pre_process_command(line, command, argument)
    def respond(self, reply, *args, **kwargs):
        disowned = reply.startswith("226") and self.argument == "disowned"
        super().respond("451 Local error." if disowned else reply, *args, **kwargs)
server = FTPServer(("127.0.0.1", 0), Handler)
print(os.getpid(), server.address[1], flush=True)
while os.getppid() == parent and not (os.path.exists(root + "/fatal") and os.path.getsize(root + "/fatal")):
    server.ioloop.loop(0.02, blocking=False)
os._exit(0)
)";

class FileSystemFtpTest : public FileTest
{
protected:
    void SetUp() override
    {
        const std::string script = directory.write("server.py", serverScript);
        server = popen(formatString("exec /usr/bin/python3 '%s' '%s'", script, directory.path()).c_str(), "r");
        ASSERT_TRUE(server);
        ASSERT_EQ(std::fscanf(server, "%d %d", &process, &port), 2);
    }
    void TearDown() override
    {
        files.closeUrl();
        if (process > 0)
            kill(process, SIGKILL);
        if (server)
            pclose(server);
    }
    ErrorValue open(const std::string& url, bool create = false)
    {
        files.closeUrl();
        return asResult([&] { return files.openUrl(formatString(url.c_str(), port), create, 0755); });
    }

    const std::string home = "ftp://ann:p@ss\\@127.0.0.1:%d/";
    std::FILE* server = nullptr;
    int process = 0;
    int port = 0;
    FileSystemUrl files{{true, false, "guest"}};
};

TEST_F(FileSystemFtpTest, FilesGoThereAndComeBack)
{
    const std::string content = noise(5000000);
    ASSERT_OK(open(home + "a/b", true));
    ASSERT_OK(store(files, "f", content, 0640));
    EXPECT_TRUE(onDisk("a/b/f") == content);
    EXPECT_EQ(std::filesystem::status(directory.file("a/b/f")).permissions(), std::filesystem::perms(0640));

    ASSERT_OK(open("ftp://127.0.0.1:%d/a"));
    std::string back(content.size() + 1, 0);
    int count = 0;
    ASSERT_OK(files.fileOpen("b\\f", FileSystem::Read, 0));
    ASSERT_OK(files.fileRead(back.data(), 0, 10));
    ASSERT_OK(files.fileTryRead(back.data(), 0, 5000001, &count));
    EXPECT_TRUE(back.substr(0, count) == content);
    EXPECT_SAYS(files.fileRead(back.data(), 0, 5000001), "(could only read 5000000 bytes of 5000001)");
    EXPECT_SAYS(files.fileRead(back.data(), 5, 1), "does not support offsets");
    ASSERT_OK(files.fileOpen("missing", FileSystem::Read, 0));
    EXPECT_SAYS(files.fileRead(back.data(), 0, 1), "Cannot get read access to file '/a/missing'");
    EXPECT_SAYS(store(files, "g", "x"), "Cannot get write access");
    EXPECT_TRUE(files.exists("b/f"));
    ASSERT_OK(files.clone()->closeUrl());
    EXPECT_SAYS(files.changeDir("b"), "There is no ftp connection open.");
}

TEST_F(FileSystemFtpTest, DirectoryOperationsStayWhereTheyWere)
{
    ASSERT_OK(open(home + "a/b", true));
    ASSERT_OK(store(files, "f", "x"));
    ASSERT_OK(files.makeDir("/a", 0777));
    for (const char* name : {"f", "/a", "/a/", "/a/b/f", "/server.py"})
        EXPECT_TRUE(files.exists(name)) << name;
    for (const char* name : {"g", "/f", "nowhere/f", "f/"})
        EXPECT_FALSE(files.exists(name)) << name;
    EXPECT_EQ(files.getCurrentDir(), "/a/b/");
    EXPECT_SAYS(files.makeDir("x\r\nDELE f", 0777), "Control characters");
    EXPECT_SAYS(files.removeDir("/a/"), "Failed to remove directory '/a' (FtpRmdir).");
    ASSERT_OK(files.removeDir("f"));
    ASSERT_OK(files.changeDir(".."));
    ASSERT_OK(files.removeDir("b/", false));
    EXPECT_TRUE(std::filesystem::is_empty(directory.file("a")));
}

TEST_F(FileSystemFtpTest, AQuoteIsPartOfADirectorysName)
{
    ASSERT_OK(open(home + "reel", true));
    for (const std::string name : {"reel\"2", "reel\"", "reel\"\" 2"}) {
        ASSERT_OK(open(home + name, true));
        EXPECT_EQ(files.getCurrentDir(), "/" + name + "/");
        EXPECT_FALSE(files.exists("f"));
        ASSERT_OK(store(files, "f", "x"));
        EXPECT_TRUE(std::filesystem::exists(directory.file(name + "/f"))) << name;
    }
}

TEST_F(FileSystemFtpTest, WriteModeLeavesAnEmptyFileHoweverItIsClosed)
{
    const std::function<ErrorValue()> closings[] = {[&] { return files.fileClose(); }, [&] { return files.closeUrl(); },
                                                    [&] { return files.fileOpen("g", FileSystem::Read, 0); }};
    for (const auto& close : closings) {
        directory.write("f", "old");
        ASSERT_OK(open(home));
        ASSERT_OK(files.fileOpen("f", FileSystem::Write, 0644));
        ASSERT_OK(close());
        EXPECT_EQ(onDisk("f"), "");
    }
    ASSERT_OK(files.fileOpen("nowhere/f", FileSystem::Write, 0644));
    EXPECT_SAYS(files.fileClose(), "Cannot get write access");

    // Neither a copy nor its original empties what the other has written.
    ASSERT_OK(files.fileOpen("f", FileSystem::Write, 0644));
    const auto writer = files.clone(), bystander = files.clone();
    ASSERT_OK(writer->fileWrite("new", 0, 3));
    ASSERT_OK(bystander->fileClose());
    ASSERT_OK(files.fileClose());
    EXPECT_EQ(onDisk("f"), "new");
}

TEST_F(FileSystemFtpTest, TheOtherModesLoseNothingOfAFile)
{
    std::string content = noise(101), back = content;
    directory.write("f", content);
    ASSERT_OK(open(home));
    ASSERT_OK(files.fileOpen("f", FileSystem::Read, 0644));
    EXPECT_SAYS(files.fileWrite("x", 0, 1), "has not been opened for writing");
    ASSERT_OK(files.fileOpen("f", FileSystem::ReadWrite, 0644));
    int count = 0;
    EXPECT_SAYS(files.fileTryRead(back.data(), 0, 100, &count), "to its end");
    EXPECT_SAYS(files.fileWrite(back.data(), 0, 100), "to its end");

    BufferedMemBlockFileAccessor accessor(&files, Memory::StandardMemAllocator());
    for (const std::uint32_t size : {0, 100}) {
        EXPECT_SAYS(accessor.open("f", size, false, FileSystem::ReadWrite, 0644), "to its end");
        ASSERT_OK(accessor.close());
    }
    ASSERT_TRUE(onDisk("f") == content);
    unsigned char* block = nullptr;
    ASSERT_OK(accessor.open("f", 101, false, FileSystem::ReadWrite, 0644));
    ASSERT_OK(accessor.getMemBlock(block, 0, 1));
    *block = content[0] = '!';
    ASSERT_OK(accessor.close());
    EXPECT_TRUE(onDisk("f") == content);
}

TEST_F(FileSystemFtpTest, AnErrorAfterTheDataFailsTheTransfer)
{
    ASSERT_OK(open(home));
    EXPECT_SAYS(store(files, "disowned", "abc"), "Could not close file.");
    char back[4];
    int count = 0;
    ASSERT_OK(files.fileOpen("disowned", FileSystem::Read, 0));
    EXPECT_SAYS(files.fileTryRead(back, 0, 4, &count), "Failed to read '/disowned'.");
    // All that was asked for has come; but only who writes it back must know that it was the whole file.
    ASSERT_OK(files.fileRead(back, 0, 3));
    ASSERT_OK(files.fileOpen("disowned", FileSystem::ReadWrite, 0));
    EXPECT_SAYS(files.fileRead(back, 0, 3), "to its end");
}

TEST_F(FileSystemFtpTest, AFullPathHas900BytesAtMost)
{
    std::string levels;
    for (int level = 0; level < 4; ++level)
        levels += std::string(199, 'd') + '/';
    const std::string longest(99, 'n');
    ASSERT_OK(open(home + levels, true));
    ASSERT_OK(store(files, longest, "x"));
    EXPECT_TRUE(files.exists(longest));
    ASSERT_OK(files.removeDir(longest));
    ASSERT_OK(files.clone()->createDirPath(longest, 0777));
    ASSERT_OK(files.changeDir("/" + levels));

    // The server doubles each quote in its replies.
    for (const std::string& name : {longest + 'n', '/' + levels + longest + 'n', std::string(50, '"')}) {
        EXPECT_SAYS(store(files, name, "x"), "too long");
        EXPECT_SAYS(files.removeDir(name), "too long");
        EXPECT_SAYS(files.makeDir(name, 0777), "too long");
        EXPECT_SAYS(files.clone()->changeDir(name), "too long");
    }
    directory.write(levels + longest + "f", "x");
    EXPECT_FALSE(files.exists(longest + "f"));
    EXPECT_SAYS(open(home + levels + longest + 'n'), "too long");
}

TEST_F(FileSystemFtpTest, NoFailureShowsThePassword)
{
    const char* const cases[][2] = {{"ftp://ann:SECRET@127.0.0.1:%d/", "Cannot login as ann to host '127.0.0.1:"},
                                    {"ftp://ann:SECRET@SECRET@127.0.0.1:%d/", "Cannot login as ann"},
                                    {"ftp://ann:SECRET/SECRET@127.0.0.1:%d/", "URL 'ftp://127.0.0.1:"},
                                    {"ftp://ann:x@127.0.0.1:0000/SECRET@host/", "Cannot connect to host '(not shown)'"},
                                    {"ftp://ann:SECRET\n@127.0.0.1:%d/", "Control characters"},
                                    {"FTP://ann:SECRET@host/", "URL 'FTP://host/' is not an ftp URL!"},
                                    {"ftp:\\\\ann:SECRET@host/", "is not an ftp URL!"},
                                    {"ftp://ann:p@ss\\@127.0.0.1:%d", "(out of range)"},
                                    {"ftp://ann:p@ss\\@127.0.0.1:%d/server.py/x", "createDirPath(ftp://127.0.0.1:"}};
    std::string shown;
    for (const auto& [url, text] : cases) {
        const ErrorValue result = open(url, true);
        EXPECT_SAYS(result, text);
        shown += result.message();
    }
    shown += log.text();
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "user='ann'", shown);
    for (const char* password : {"SECRET", "p@ss", "ss\\"})
        EXPECT_PRED_FORMAT2(testing::IsNotSubstring, password, shown);
}

TEST(FileLocation, NeverCutsAUrlAtItsPassword)
{
    for (const char* url : {"ftp://ann:SECRET@host", "ftp://ann:SECRET/SECRET@host"}) {
        EXPECT_EQ(FileLocation(url).directory, url);
        EXPECT_EQ(FileLocation(url).name, "");
    }
    for (const char* path : {"ftp://ann:SECRET@host/a/f@2", "ftp://host:21/a/f@2", "/a/f@2"})
        EXPECT_EQ(FileLocation(path).name, "f@2") << path;
}

TEST_F(FileSystemFtpTest, APortThatIsNoneReachesNoServer)
{
    for (const std::string& suffix : {std::string(), std::string("no-such-service"), std::to_string(port + 65536)})
        EXPECT_SAYS(open("ftp://ann:x@127.0.0.1:" + suffix + "/"), "Cannot connect to host");
}

TEST_F(FileSystemFtpTest, AUrlWithoutAPortNeedsNoListOfServices)
{
    // No connection, or no login where the machine runs a server of its own.
    EXPECT_SAYS(open("ftp://no-such-user:x@127.0.0.1/"), "to host '127.0.0.1'");
}

TEST_F(FileSystemFtpTest, AServerThatGoesAwayIsAnError)
{
    ASSERT_OK(open(home));
    EXPECT_TRUE(store(files, "fatal", std::string(64 << 20, 'x')).isError());
    for (int attempt = 0; attempt < 3; ++attempt)
        EXPECT_TRUE(files.changeDir("/").isError());
    sigset_t blocked;
    pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
    EXPECT_FALSE(sigismember(&blocked, SIGPIPE));
}

}
}
