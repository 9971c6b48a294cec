#include "FileTesting.h"
#include "io/readers/FileLocation.h"

#include <cstdio>

#include <signal.h>

namespace Kova
{
namespace
{

/// Prints its process and port once it listens. It dies in the middle of receiving a file named "fatal", and with the
/// process that started it.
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
server = FTPServer(("127.0.0.1", 0), FTPHandler)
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
