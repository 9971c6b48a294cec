#include "FileTesting.h"
#include "io/files/BufferedMemBlockFileAccessor.h"
#include "io/files/SingleReadFileAccessor.h"

namespace Kova
{
namespace
{

class FileAccessorTest : public FileTest
{
protected:
    void SetUp() override { ASSERT_OK(files.openUrl(directory.path(), false, 0777)); }
    void put(std::int64_t offset, const std::string& bytes)
    {
        ASSERT_OK(buffered.getMemBlock(block, offset, static_cast<std::int64_t>(bytes.size())));
        std::copy(bytes.begin(), bytes.end(), block);
        buffered.releaseMemBlock();
    }

    FileSystemUrl files;
    SingleReadFileAccessor single{&files};
    BufferedMemBlockFileAccessor buffered{&files, Memory::StandardMemAllocator()};
    unsigned char* block = nullptr;
};

TEST_F(FileAccessorTest, ReadsStayInsideTheFile)
{
    constexpr auto onward = SingleReadFileAccessor::currentPosition;
    directory.write("f", "0123456789");
    ASSERT_OK(single.open("f"));
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(single.view().data()) % 512, 0u);
    char text[11] = {};
    std::uint32_t count = 0;
    ASSERT_OK(single.read(text, 2, 4));
    EXPECT_SAYS(single.read(text, onward, 0xfffffffe), "Read over end of file.");
    ASSERT_OK(single.tryRead(text + 4, onward, 6, &count));
    EXPECT_EQ(count, 4u);
    EXPECT_STREQ(text, "23456789");
    EXPECT_SAYS(single.tryRead(text, onward, 1, &count), "tryRead failed.");
    ASSERT_OK(single.read(text, 10, 0));
    EXPECT_SAYS(single.seek(11), "Illegal seek offset.");
    EXPECT_SAYS(single.open("."), "File not found.");
    ASSERT_OK(single.open("f"));
}

TEST_F(FileAccessorTest, LargeBuffersAreRecycledWithinABound)
{
    FileBufferAllocator allocator;
    const void* const first = Memory::MemDescriptor(12000000, allocator).data();
    const std::size_t idle = FileBufferAllocator::idleBytes();
    const Memory::MemDescriptor second(12001000, allocator);
    EXPECT_EQ(second.data(), first);
    EXPECT_LT(FileBufferAllocator::idleBytes(), idle);
    for (std::size_t megabytes = 20; megabytes < 100; megabytes += 10) {
        Memory::MemDescriptor(megabytes << 20, allocator);
        EXPECT_LE(FileBufferAllocator::idleBytes(), FileBufferAllocator::maxIdleBytes);
    }
}

TEST_F(FileAccessorTest, GrowingKeepsTheContentAndGapsAreZero)
{
    directory.write("old", std::string(600, 'x'));
    ASSERT_OK(buffered.open("old", 600, true, FileSystem::ReadWrite, 0777));
    put(599, "yz");
    ASSERT_OK(buffered.close());
    EXPECT_EQ(onDisk("old"), std::string(599, 'x') + "yz");

    ASSERT_OK(buffered.open("new", 100, true, FileSystem::Write, 0777));
    put(2, "a");
    ASSERT_OK(buffered.reserveBuffer(3000));
    put(9000, "b");
    EXPECT_TRUE(buffered.getMemBlock(block, 0x7fffffff, 2).isError());
    ASSERT_OK(buffered.close());
    EXPECT_EQ(onDisk("new"), std::string(2, 0) + 'a' + std::string(8997, 0) + 'b');
}

TEST_F(FileAccessorTest, BlocksAreRefusedOutOfTurnAndOutOfBounds)
{
    EXPECT_SAYS(buffered.getMemBlock(block, 0, 1), "No open file.");
    ASSERT_OK(buffered.open("f", 100, false, FileSystem::Write, 0777));
    EXPECT_SAYS(buffered.open("g", 1, false, FileSystem::Write, 0777), "must be closed");
    for (const auto& [offset, size] : {std::pair{0, 700}, {1, 100}, {-1, 2}, {2, -1}, {0x7fffffff, 0x7fffffff}})
        EXPECT_TRUE(buffered.getMemBlock(block, offset, size).isError()) << offset << " " << size;
    ASSERT_OK(buffered.getMemBlock(block, 0, 100));
    EXPECT_SAYS(buffered.getMemBlock(block, 0, 1), "unreleased block");
}

TEST_F(FileAccessorTest, FailuresStillCloseTheFile)
{
    directory.write("f", "short");
    EXPECT_SAYS(buffered.open("f", 6, false, FileSystem::Read, 0777), "Failed to read the file into the file buffer.");
    ASSERT_OK(buffered.open("/dev/full", 0, true, FileSystem::Write, 0777));
    put(100000, "x");
    EXPECT_SAYS(buffered.close(), "Writing buffer back to file failed.");
    ASSERT_OK(buffered.open("f", 5, false, FileSystem::Read, 0777));
}

}
}
