/*
 * Checks how a list of dead pixel sites is read from XML and how the node repairs or marks those
 * sites. The first tests use UserPixelMask alone: reading, refusals, coordinates and the offset
 * that places an image on the sensor. The later ones send messages to the node through an
 * OperationRunner, run small computed images and compare the samples that come back. Sites are
 * sensor coordinates, so with an offset of 1708, 1096 the site 1712,1100 means row 4, column 4.
 */
#include "nodes/bayer/deadpixel/UserDeadPixel.h"

#include "support/OperationRunner.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <map>

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

std::string maskText(const std::string& sites)
{
    return "<kovacam><UserPixelMask><Serial>+42</Serial><PixelCoordinates cols=\"2\" rows=\"1\">" + sites +
           "</PixelCoordinates></UserPixelMask></kovacam>";
}

TEST(UserPixelMaskTest, readsSites)
{
    // The declared size of 2 by 1 does not limit the list: three sites are read.
    const UserPixelMask mask = UserPixelMask::readFromXml(maskText("\n  100,200\n  -5,7 300,400\n"));
    EXPECT_EQ(mask.serial, 42);
    EXPECT_EQ(mask.sites, (std::vector<UserPixelMask::Site>{{100, 200}, {-5, 7}, {300, 400}}));
    // Without cols the coordinates are not taken, though the text holds a site.
    EXPECT_TRUE(UserPixelMask::readFromXml("<a><UserPixelMask><PixelCoordinates rows=\"1\">1,1</PixelCoordinates>"
                                           "</UserPixelMask></a>")
                    .sites.empty());
}

TEST(UserPixelMaskTest, handsOutCoordinates)
{
    UserPixelMask mask;
    // The row comes first here: 7 is read back as Y and 3 as X. Index 1 is past the end and gives
    // the largest unsigned value for both.
    mask.add(7, 3);
    EXPECT_EQ(std::pair(mask.getX(0), mask.getY(0)), std::pair(3u, 7u));
    EXPECT_EQ(std::pair(mask.getX(1), mask.getY(1)), std::pair(4294967295u, 4294967295u));
}

TEST(UserPixelMaskTest, saysWhatIsWrong)
{
    // The code tells which stage failed: 23498 the XML, 23499 the search for the mask below the
    // root, 23500 its contents. White space separates sites, so "1, 2" falls into two incomplete
    // ones.
    for (const auto& [text, code] : std::vector<std::pair<std::string, int>>{
             {"<a>", 23498},
             {"<UserPixelMask/>", 23499},
             {"<a><UserPixelMask><Serial>0x2A</Serial></UserPixelMask></a>", 23500},
             {"<a><UserPixelMask><Serial/></UserPixelMask></a>", 23500},
             {maskText("1,2,3"), 23500},
             {maskText("12"), 23500},
             {maskText("1, 2"), 23500},
             {maskText("1,4294967296"), 23500},
         })
        EXPECT_EQ(asResult([&text = text] { UserPixelMask::readFromXml(text); }).code(), code) << text;
    EXPECT_EQ(asResult([] { UserPixelMask::readFromFile(TemporaryDirectory().file("missing")); }).code(), 23497);
}

TEST(UserPixelMaskTest, placesImageOnSensor)
{
    // Half the size difference, moved to an even number: 2160 rows leave (2202 - 2160) / 2 = 21,
    // and 22 is expected. Even offsets keep the parity of rows and columns, and with it the Bayer
    // colour.
    for (const auto& [cols, rows, x, y] : {std::tuple(3424, 2202, 0, 0),
                                           {2880, 2160, 272, 22},
                                           {2880, 1620, 272, 290},
                                           {1920, 1080, 752, 560},
                                           {3430, 2206, -4, -2}})
        EXPECT_EQ(UserPixelMask::sensorOffset(cols, rows), (UserPixelMask::Site{x, y})) << cols << "x" << rows;
}

/// The samples that the node changes in a small image, by row and column. Its first sample lies at 1708, 1096.
using Changes = std::map<std::pair<int, int>, int>;

TEST(UserDeadPixelTest, repairsListedSites)
{
    const auto formula = [](int, int y, int x) { return 1000 + 100 * y + x * x; };
    struct Case
    {
        const char* sites;
        const char* mode;
        Changes changes;
    };
    // A site takes the value of the unlisted neighbour of its own colour that is nearest to their
    // mean. At row 4, column 4 the eight greens average 1417.5, and 1404, two columns to the left,
    // is nearest. Sites outside the image are ignored, and a duplicate changes nothing.
    for (const Case& c : {
             Case{"", "Correct", {}},
             // Greens: in the middle, in the corner, and one that has a listed neighbour.
             Case{"1712,1100", "Correct", {{{4, 4}, 1404}}},
             Case{"1708,1096", "Correct", {{{0, 0}, 1101}}},
             Case{"1712,1100 1713,1101 1712,1100", "Correct", {{{4, 4}, 1404}, {{5, 5}, 1549}}},
             Case{"1711,1100", "Correct", {{{4, 3}, 1401}}},
             // The sites at the edge keep two neighbours, equally far from their mean: the one in their column wins.
             Case{"1709,1096 1711,1098", "Correct", {{{0, 1}, 1201}, {{2, 3}, 1225}}},
             Case{"1714,1105 1712,1103", "Correct", {{{9, 6}, 1736}, {{7, 4}, 1704}}},
             Case{"1711,1100 1,1 1716,1096 -2147483648,2147483647", "Mark", {{{4, 3}, 65535}}},
         })
        for (const int threads : {1, 7})
            for (const bool isShared : {false, true}) {
                const Image mosaic = test::makeImage(1, 10, 8, formula);
                test::OperationRunner<UserDeadPixel> runner(threads);
                if (isShared)
                    runner.shareInput();
                runner.send("deadPixelMapXml", maskText(c.sites));
                runner.send("mode", std::string(c.mode));
                Changes changes;
                const Image& result = runner.run(mosaic);
                for (int y = 0; y < 10; ++y)
                    for (int x = 0; x < 8; ++x)
                        if (result.plane(0).rowAddress(y)[x] != formula(0, y, x))
                            changes[{y, x}] = result.plane(0).rowAddress(y)[x];
                EXPECT_EQ(changes, c.changes) << c.sites << " " << c.mode;
                EXPECT_EQ(result.plane(0).sharesPixelsWith(mosaic.plane(0)), !isShared);
            }
}

TEST(UserDeadPixelTest, readsMaskAnew)
{
    const TemporaryDirectory directory;
    const Image mosaic = test::makeImage(1, 8, 8, [](int, int, int) { return 7; });
    test::OperationRunner<UserDeadPixel> runner;
    // Without this the node would write its marks into the mosaic, and those of one frame would
    // still be there in the next.
    runner.shareInput();
    runner.send("mode", std::string("Mark"));
    // The mode is case-sensitive, and a refused one leaves Mark in force for the frames below.
    const std::string refusal = runner.send("mode", std::string("mark")).error.message();
    EXPECT_NE(refusal.find(": invalid data "), std::string::npos) << refusal;
    const auto markedColumns = [&] {
        std::string columns;
        const Image& result = runner.run(mosaic);
        for (int x = 0; x < 8; ++x)
            if (result.plane(0).rowAddress(0)[x] == 65535)
                columns += std::to_string(x);
        return columns;
    };
    runner.send("deadPixelMapXml", maskText("1709,1096"));
    EXPECT_EQ(markedColumns(), "1");
    runner.send("deadPixelMapFilename", directory.write("mask.xml", maskText("1710,1096")));
    EXPECT_EQ(markedColumns(), "2");
    runner.send("deadPixelMapFilename", std::string("missing"));
    // The failure lasts from frame to frame until another source is sent.
    EXPECT_THROW(markedColumns(), ErrorValue);
    EXPECT_THROW(markedColumns(), ErrorValue);
    runner.send("deadPixelMapXml", maskText("1711,1096"));
    EXPECT_EQ(markedColumns(), "3");

    // The file wins where both change before a frame, and an empty source gives way to the other.
    runner.send("deadPixelMapFilename", directory.file("mask.xml"));
    runner.send("deadPixelMapXml", maskText("1709,1096"));
    EXPECT_EQ(markedColumns(), "2");
    runner.send("deadPixelMapXml", std::string());
    EXPECT_EQ(markedColumns(), "2");
    runner.send("deadPixelMapXml", maskText("1709,1096"));
    // Clearing the file name brings back the XML that the file would have overruled.
    runner.send("deadPixelMapFilename", std::string());
    EXPECT_EQ(markedColumns(), "1");
}

}
}
