/*
 * Checks how an SKlut is read from text, XML and binary files, written, and shared through the
 * cache. The tests write small files to a temporary directory, read them into a table and compare
 * its entries, channel by channel. readFileAuto takes the shape from the file, while readFile
 * starts from the shape the table already has. The cache is one object for each element type and
 * outlives a test, so the test that uses it switches it on and off itself.
 */
#include "foundation/lut/SKlut.h"
#include "foundation/lut/SKlutCache.h"

#include "support/LogCapture.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

using Lut = SKlut<std::uint16_t>;
using Entries = std::vector<std::vector<int>>; // of each channel

// Copies the table into nested vectors, which compare shape and values at once: a different depth
// or channel count makes them unequal.
template <class T>
Entries entries(const SKlut<T>& lut)
{
    Entries result;
    for (std::uint32_t c = 0; c < lut.channels(); ++c)
        result.emplace_back(lut.channel(c), lut.channel(c) + lut.depth());
    return result;
}

class SKlutFile : public testing::Test
{
protected:
    const TemporaryDirectory directory;
};

// The element x in front makes sure that ToneMapLut is found when it is not the first child.
std::string look(const std::string& attributes, const std::string& content)
{
    return "<kovacam><x/><ToneMapLut " + attributes + ">" + content + "</ToneMapLut></kovacam>";
}

}

TEST_F(SKlutFile, TakesTheShapeOfItsText)
{
    // Texts list a row for each index, expected entries a row for each channel: "0 1 2 3" and "1 4
    // 5 6" become {1, 4}, {2, 5}, {3, 6}. Words after the third value are ignored. In a look the
    // line breaks do not matter, a comment may split the numbers, and the surplus 7 is left out.
    const struct
    {
        const char* what;
        std::string text;
        Entries expected;
    } cases[] = {
        {"last line without its end", "0 10\n1 20", {{10, 20}}},
        {"comments, blank lines, return characters",
         "# one two three\r\n\r\n \t0 1 2 3\r\n1 4 5 6 rest\r\n",
         {{1, 4}, {2, 5}, {3, 6}}},
        {"any order", "2 30\n0 10\n1 20\n", {{10, 20, 30}}},
        {"XML", "<a><b><c><lut><![CDATA[0 10\n1 20\n]]></lut></c></b></a>", {{10, 20}}},
        {"look", look("rows='2' cols='3'", "1 2 <!-- c -->3 4\n5 6 7"), {{1, 4}, {2, 5}, {3, 6}}},
    };
    for (const auto& c : cases) {
        // No case has 7 entries, so a correct result shows that the table took the shape of its
        // file.
        Lut lut(1, 7);
        EXPECT_EQ(lut.readFileAuto(directory.write("a.lut", c.text)).message(), "") << c.what;
        EXPECT_EQ(entries(lut), c.expected) << c.what;
    }
}

TEST_F(SKlutFile, TellsWhatIsWrongWithIt)
{
    // The number of lines gives the depth, so with two lines index 2 is out of range. The huge
    // sizes have a product beyond 32 bits and must be refused, not wrapped into a small table.
    const struct
    {
        std::string text;
        const char* message;
    } cases[] = {
        {"0 1\n0 1\n", "Index 0 specified twice."},
        {"0 1\n2 1\n", "Index 2 out of range."},
        {"0 1 2 3\n1 2\n", "Incorrect number of channels."},
        {"0 1\n1\n", "Incorrect number of channels 1."},
        {"0 1 2\n", "Internal error: no default format for this datatype."},
        {"0 65536\n", "Invalid value '65536'."},
        {"0 -1\n", "Invalid value '-1'."},
        {"0 1\n1 1" + std::string(2047, '0'), "failed to analyze lut data\n  - A line is longer than 2047 characters."},
        {"", "invalid lut file (depth=0 numChan=0)"},
        {"# 1 2\n", "invalid lut file (depth=0 numChan=0)"},
        {"<a><b/></a>", "Could not find lut in file"},
        {"<a><b><c><lut/></c></b></a>", "Could not find lut in file"},
        {"<kovacam/>", "Could not find ToneMapLut element"},
        {look("rows='2'", "1 2"), "attribute cols of ToneMapLut element in Look XML file"},
        {look("rows='2' cols='c'", "1 2"), "value is not an integer"},
        {look("rows='2' cols='1'", "1 <b/>"), "SKlut<T>::readFileFromDisk: Could not parse look data"},
        {look("rows='2' cols='1'", "1 x"), "invalid value for color 0 , index 1"},
        {look("rows='2' cols='2'", "1 2 3"), "unexpected end of file while trying to read value for color 1 , index 1"},
        {look("rows='2000000000' cols='2000000000'", "1 2 3"), "invalid lut file"},
        {look("rows='-1' cols='1'", "1 2 3"), "invalid lut file"},
    };
    for (const auto& c : cases) {
        Lut lut(1, 7);
        const std::string message = lut.readFileAuto(directory.write("a.lut", c.text)).message();
        // Searches within the message, since context may stand around the expected part.
        EXPECT_NE(message.find(c.message), std::string::npos) << message << " instead of " << c.message;
    }
    EXPECT_NE(Lut().readFileAuto(directory.file("none")).message().find("No such file"), std::string::npos);
}

TEST_F(SKlutFile, BecomesShorterWhereTheTextIs)
{
    Lut lut(3, 8);
    EXPECT_FALSE(lut.readFile(directory.write("a", "0 1 2 3\n2 4 5 6\n")).isError());
    // The highest index is 2, so the depth falls from 8 to 3, and index 1, which the text leaves
    // out, reads as 0.
    EXPECT_EQ(entries(lut), (Entries{{1, 0, 4}, {2, 0, 5}, {3, 0, 6}}));
    const Lut copy = lut;
    EXPECT_EQ(entries(copy), entries(lut));
    // Takes the 3 * 3 values that the present shape needs, all channels of one index after the
    // other, and does not look at what follows.
    EXPECT_FALSE(lut.parseText("1 2 3 4 5 6 7 8 9 rest").isError());
    EXPECT_EQ(entries(lut), (Entries{{1, 4, 7}, {2, 5, 8}, {3, 6, 9}}));
}

TEST_F(SKlutFile, ReadsOtherElements)
{
    SKlut<std::uint32_t> wide(1, 1);
    EXPECT_FALSE(wide.readFile(directory.write("a", "0 4294967295\n")).isError());
    EXPECT_EQ(wide.channel(0)[0], 4294967295u);
    SKlut<float> real(1, 1);
    EXPECT_FALSE(real.readFile(directory.write("a", "0 -1.5e-1\n")).isError());
    EXPECT_EQ(real.channel(0)[0], -0.15F);
    // 1e39 is beyond the range of float and must be an error, not infinity.
    EXPECT_TRUE(real.readFile(directory.write("a", "0 1e39\n")).isError());
}

TEST_F(SKlutFile, WritesWhatItReads)
{
    Lut lut(3, 2);
    ASSERT_FALSE(lut.parseText("1 2 3 4 5 65535").isError());
    // Text has a row for each index, but the binary form writes one channel after the other, two
    // bytes an entry with the low one first: 1 4, 2 5, 3 65535. The lengths are given because the
    // contents hold zeros. By name, the ending chooses the binary form whatever its case.
    const struct
    {
        const char* name;
        LutWriteMode mode;
        std::string content;
    } cases[] = {
        {"a.lut", LutWriteMode::ByName, "0 1 2 3\n1 4 5 65535\n"},
        {"a.RAWLUT", LutWriteMode::ByName, std::string("\1\0\4\0\2\0\5\0\3\0\xff\xff", 12)},
        {"b.BinLut", LutWriteMode::Binary, std::string("\1\0\4\0\2\0\5\0\3\0\xff\xff", 12)},
    };
    for (const auto& c : cases) {
        const std::string path = directory.file(c.name);
        EXPECT_FALSE(lut.writeFile(path, c.mode).isError());
        EXPECT_EQ(readFile(path, 100), c.content) << c.name;
        Lut read(3, 2);
        EXPECT_FALSE(read.readFile(path).isError());
        EXPECT_EQ(entries(read), entries(lut)) << c.name;
    }
    // Three channels of three entries need 18 bytes, but the file has 12.
    EXPECT_EQ(Lut(3, 3).readFile(directory.file("a.RAWLUT")).message(),
              "SKlut<T>::readFileFromDisk  failed.\n  - Unexpected end of file.");
    // The binary form holds only entries and no shape to adjust to.
    EXPECT_EQ(lut.readFileAuto(directory.file("a.RAWLUT")).message(), "auto-adjusting not supported for binary luts");
    EXPECT_TRUE(lut.writeFile(directory.file("none/a"), LutWriteMode::Text).isError());
}

TEST_F(SKlutFile, IsReadOnceThroughTheCache)
{
    auto& cache = SKlutCache<std::uint16_t>::instance();
    cache.setEnabled(true);
    const auto readCached = [](Lut& lut, const std::string& path, bool autoAdjust) {
        return lut.readFile(path, LutFormat::Automatic, LutSource::Cache, autoAdjust);
    };
    const std::string path = directory.write("a", "0 1\n1 2\n");
    // Has the shape of the file, as these reads may not adjust it.
    Lut lut(1, 2);
    EXPECT_FALSE(readCached(lut, path, false).isError());
    directory.write("a", "0 3\n1 4\n");
    EXPECT_FALSE(readCached(lut, path, false).isError());
    // The file has changed since, so the old values prove that the second read came from the
    // cache.
    EXPECT_EQ(entries(lut), (Entries{{1, 2}}));

    Lut other(1, 3);
    // A value other than 0 shows below that a failed read clears the table.
    other.channel(0)[0] = 9;
    EXPECT_NE(readCached(other, path, false).message().find("Expected 3 entries, but has 2."), std::string::npos);
    EXPECT_EQ(entries(other), (Entries{{0, 0, 0}}));
    EXPECT_FALSE(readCached(other, path, true).isError());
    EXPECT_EQ(entries(other), (Entries{{1, 2}}));
    {
        const test::LogCapture log;
        const std::string none = directory.file("none");
        EXPECT_TRUE(readCached(other, none, true).isError());
        // A failed read also logs what the cache holds: here one channel with 2 entries.
        EXPECT_TRUE(log.contains("dump:   1 2 '" + path + "'"));
        EXPECT_TRUE(log.contains("ERR: SKlutCache<T>::copyLutData: Error reading lut '" + none +
                                 "': Error reading lut " + none));
    }

    // Reads sixteen further files to push out the first table, which has not been used since.
    for (int i = 0; i < 16; ++i)
        EXPECT_FALSE(readCached(other, directory.write(std::to_string(i), "0 1\n"), true).isError());
    EXPECT_FALSE(readCached(lut, path, false).isError());
    // The values written after the first read appear only now, because the file had to be read
    // again.
    EXPECT_EQ(entries(lut), (Entries{{3, 4}})) << "the table used longest ago has left";

    // With the cache off, the same call goes to the file and sees the latest values.
    cache.setEnabled(false);
    directory.write("a", "0 5\n1 6\n");
    EXPECT_FALSE(readCached(lut, path, false).isError());
    EXPECT_EQ(entries(lut), (Entries{{5, 6}}));
}

}
