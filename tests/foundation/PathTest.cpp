/*
 * Checks the functions that take paths apart, recognise absolute ones and split strings. They work
 * on the text alone, and backslashes come out as slashes.
 */
#include "foundation/Path.h"

#include "foundation/Text.h"

#include <gtest/gtest.h>

namespace Kova
{

TEST(Path, TakesPathsApart)
{
    struct Case
    {
        std::string path, directory, name, extension, bare;
    };
    // Only a dot in the last part starts an extension, so "dir.x/file" has none. A final dot is
    // kept by removeExtension, while "x", with neither dot nor slash, gives an empty text.
    for (const Case& c : std::vector<Case>{
             {"a/b/c.txt", "a/b", "c.txt", "txt", "a/b/c"},
             {"C:\\x\\y.dpx", "C:/x", "y.dpx", "dpx", "C:/x/y"},
             {"dir.x/file", "dir.x", "file", "", "dir.x/file"},
             {"file.", ".", "file.", "", "file."},
             {"/file", "", "file", "", "/file"},
             {"x/", "x", "", "", "x/"},
             {"x", ".", "x", "", ""},
             {"", "", "", "", ""},
         })
    {
        EXPECT_EQ(directoryOfPath(c.path), c.directory) << c.path;
        EXPECT_EQ(fileNameOfPath(c.path), c.name) << c.path;
        EXPECT_EQ(fileExtension(c.path), c.extension) << c.path;
        EXPECT_EQ(removeExtension(c.path), c.bare) << c.path;
    }
}

TEST(Path, SplitsInPlace)
{
    struct Case
    {
        std::string path, directory, name;
    };
    // Each case is copied because splitPath cuts its argument down to the directory and returns
    // the name. A single character stays as the directory, whereas "cd" gets ".".
    for (Case c : std::vector<Case>{{"a\\b/c", "a/b", "c"}, {"cd", ".", "cd"}, {"x", "x", ""}, {"/c", "", "c"}}) {
        EXPECT_EQ(splitPath(c.path), c.name);
        EXPECT_EQ(c.path, c.directory);
    }
}

TEST(Path, KnowsDriveLetters)
{
    for (const char* path : {"/", "/a", "C:", "C:/x", "C:\\x"})
        EXPECT_TRUE(isAbsolutePath(path)) << path;
    // A drive needs a letter, and a slash must follow if anything does.
    for (const char* path : {"", "a", "C:x", "\\\\server", "1:/"})
        EXPECT_FALSE(isAbsolutePath(path)) << path;
    EXPECT_EQ(convertCygdrivePath("/cygdrive/d/x/y"), "d:/x/y");
    // Only a single letter between slashes is a drive.
    EXPECT_EQ(convertCygdrivePath("/cygdrive/cx/y"), "/cygdrive/cx/y");
    EXPECT_EQ(convertCygdrivePath("/home/usr/c/cygdrive/d/x"), "/home/usr/c/cygdrive/d/x");
}

TEST(SplitString, KeepsEmptyPieces)
{
    using Pieces = std::vector<std::string>;
    EXPECT_EQ(splitString("a..b"), (Pieces{"a", "", "b"}));
    // An empty piece between two dots is kept, but none is added after a final dot.
    EXPECT_EQ(splitString("a.b."), (Pieces{"a", "b"}));
    EXPECT_EQ(splitString(""), Pieces{});
}

}
