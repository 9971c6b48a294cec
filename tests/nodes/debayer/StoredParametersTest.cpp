/*
 * Pins down how tables and matrices are read from loosely written text. The LUT tests write files
 * into a temporary directory, load them and look at single entries, or set FW_LUT_PATH to steer
 * the search. The matrix tests pass text directly and compare the result in fixed point, where
 * 4096 is 1.
 */
#include "nodes/debayer/stored/BayerMatrix.h"
#include "nodes/debayer/stored/DeBayerLUT.h"

#include "support/EnvironmentVariable.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <climits>

#include <sys/stat.h>

namespace Kova
{
namespace
{

using Entry = std::vector<int>;
Entry entryOf(const DeBayerLUT& lut, std::size_t index)
{
    // The three colours lie one after another, 65536 values each.
    const std::vector<std::uint16_t>& tables = lut.tables();
    return {tables.at(index), tables.at(65536 + index), tables.at(2 * 65536 + index)};
}

}

TEST(DeBayerLUT, ReadsWhateverDigitsItFinds)
{
    using namespace std::string_literals;
    std::string tooMany;
    for (int entry = 0; entry < 65537; ++entry)
        tooMany += std::to_string(entry) + " 1 2\n";
    struct Case
    {
        std::string text;
        Entry second;
        // Entry 65535 shows what fills the table after the text has ended.
        Entry last;
    };
    const TemporaryDirectory directory;
    for (const Case& c : {
             Case{"0 0 0\n10 20 30\n", {10, 20, 30}, {10, 20, 30}},
             Case{"red green blue\n1 2 3 4\r\n\r\n-5,\n6;7", {5, 6, 7}, {5, 6, 7}},
             Case{"1 2 3\r65537 99999999999999999999999 4\n ", {1, 65535, 4}, {0, 0, 0}},
             Case{"1 2 3\n4 5\0 6\n7 8 9\n"s, {4, 5, 0}, {4, 5, 0}},
             Case{tooMany, {1, 1, 2}, {65535, 1, 2}},
         })
    {
        DeBayerLUT lut;
        lut.LoadLUTFile(directory.write("lut", c.text));
        EXPECT_EQ(entryOf(lut, 1), c.second) << c.text.substr(0, 40);
        EXPECT_EQ(entryOf(lut, 65535), c.last) << c.text.substr(0, 40);
    }
}

TEST(DeBayerLUT, SearchesTheLutDirectory)
{
    const TemporaryDirectory directory;
    std::filesystem::create_directory(directory.file("below"));
    directory.write("a.lut", "1 1 1");
    directory.write("below/a.lut", "2 2 2");
    const test::EnvironmentVariable path("FW_LUT_PATH", directory.path());
    DeBayerLUT lut;
    // A relative path is tried below the directory, so below/a.lut gives 2. Absolute paths of
    // either style fall back to their bare file name there.
    for (const auto& [name, value] : {std::pair("a.lut", 1), std::pair("below/a.lut", 2),
                                      std::pair("/nowhere/below/a.lut", 1), std::pair("c:\\luts\\a.lut", 1)})
    {
        lut.LoadLUTFile(name);
        EXPECT_EQ(entryOf(lut, 0)[0], value) << name;
    }

    EXPECT_EQ(asResult([&] { lut.LoadLUTFile("below/b.lut"); }).message(),
              "LoadLUT failed.\n  - Error loading '" + directory.file("b.lut") + "'");
    // A failed load keeps the requested name but drops the tables of the load before.
    EXPECT_EQ(lut.getFileName(), "below/b.lut");
    EXPECT_TRUE(lut.tables().empty());
}

TEST(DeBayerLUT, EndsItsDirectoryWithASeparatorOfTheSameKind)
{
    using Case = std::pair<std::string, std::string>;
    // One backslash anywhere makes the added separator a backslash, and a value of 260 characters
    // counts as no directory.
    for (const auto& [value, expected] :
         {Case("a/b", "a/b/"), Case("a\\b/c", "a\\b/c\\"), Case("a\\b/", "a\\b/"), Case(std::string(260, 'a'), "")})
    {
        const test::EnvironmentVariable path("FW_LUT_PATH", value);
        EXPECT_EQ(DeBayerLUT::GetLUTPath(), expected);
    }
}

TEST(DeBayerLUT, RefusesEmptyHugeAndEndlessFiles)
{
    const TemporaryDirectory directory;
    directory.write("empty", "");
    std::filesystem::resize_file(directory.write("huge", "1 2 3"), (64 << 20) + 1);
    // Opening a pipe without a writer for reading would normally block, so a missing refusal shows
    // as a hang, not as a failed check.
    ASSERT_EQ(mkfifo(directory.file("pipe").c_str(), 0600), 0);
    for (const char* name : {"empty", "huge", "pipe", "."})
        EXPECT_THROW(DeBayerLUT().LoadLUTFile(directory.file(name)), ErrorValue) << name;
}

TEST(BayerMatrix, ReadsNineOrTwelveNumbers)
{
    struct Case
    {
        const char* text;
        BayerMatrix::Fixed fixed;
    };
    BayerMatrix matrix;
    // -0.3 * 4096 = -1228.8 is cut to -1228, a lone minus counts as 0, and a thirteenth number is
    // ignored. An exponent is read again as a number of its own: 1e-3 gives 4 and then -3 * 4096.
    // Values beyond int are clamped, and empty text means identity.
    for (const Case& c : {
             Case{"-0.3 +.5 - 0 1 0 0 0 1 2 3 4 5", {-1228, 2048, 0, 0, 4096, 0, 0, 0, 4096, 8192, 12288, 16384}},
             Case{"[1,0,0; 0,1,0; 0,0,1]\n", {4096, 0, 0, 0, 4096, 0, 0, 0, 4096}},
             Case{"1e-3 1e999 -9999999 -nan 0 0 1", {4, -12288, INT_MAX, 999 * 4096, INT_MIN, 0, 0, 0, 4096}},
             Case{"", {4096, 0, 0, 0, 4096, 0, 0, 0, 4096}},
         })
    {
        EXPECT_FALSE(matrix.SetMatrix(c.text).isError()) << c.text;
        EXPECT_EQ(matrix.fixed(), c.fixed) << c.text;
        // Among these cases only the identities begin with 4096.
        EXPECT_EQ(matrix.isIdentity(), c.fixed[0] == 4096) << c.text;
    }
}

TEST(BayerMatrix, KeepsWhatItReadOfARefusedText)
{
    BayerMatrix matrix;
    EXPECT_EQ(matrix.SetMatrix("2.5 3").message(), "SetMatrix failed.\n  - Invalid Matrix definition '2.5 3'.");
    EXPECT_EQ(matrix.getDefinition(), "2.5 3");
    // The elements that the text did not reach hold the identity's values.
    EXPECT_EQ(matrix.toString(), "\n2.500000\t3.000000\t0.000000\n0.000000\t1.000000\t0.000000"
                                 "\n0.000000\t0.000000\t1.000000\n0.000000\t0.000000\t0.000000\n");
}

}
