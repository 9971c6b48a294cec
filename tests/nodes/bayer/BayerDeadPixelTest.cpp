/*
 * Checks two nodes that repair defective pixels in Bayer mosaics: BayerDeadPixel, which finds them
 * by a chosen method, and BayerDeadPixelVUSK, which takes them from a map at its second input.
 * MosaicGraph builds a node with its connections, passes parameters through set and returns the
 * resulting picture. Large pictures are compared by checksum with fixed references, while small
 * mosaics made by hand pin down single values, and further tests cover refusals and their
 * messages.
 */
#include "nodes/bayer/deadpixel/BayerDeadPixel.h"

#include "MosaicGraph.h"

#include <cmath>

namespace Kova
{
namespace
{

using namespace test;
using namespace std::string_literals;
using Crcs = std::vector<std::uint32_t>;

TEST(BayerDeadPixelTest, reproducesReferencePictures)
{
    struct Case
    {
        std::string method;
        std::uint32_t plain;
        std::uint32_t withTies;
    };
    const Case cases[] = {
        {"OrvelStatic", 0x8137834f, 0xfcd085aa},
        {"MarkDeadPixel", 0x8137834f, 0xfcd085aa},
        {"OrvelStaticGradient", 0xb225dc49, 0x5129481f},
        {"OrvelStaticMeanGrad", 0x8845d297, 0xc3f226b1},
        {"OrvelStaticColNeighbours", 0xc276f496, 0x9fec57b3},
        {"DeadPixelTest", 0xc276f496, 0x9fec57b3},
        {"OrvelDynamic", 0x81b41a90, 0xf261507f},
        {"OrvelStaticExp", 0xdf62fb00, 0x1b8ffbf2},
        {"OrvelStaticDN", 0xe68ab5bb, 0x9d5f6e4f},
        {"OrvelStaticDirectional", 0x125e32d5, 0x9261ef62},
        {"Zarn2Static", 0xf8b7c633, 0x66f30b00},
        {"DravinRefMeanSDPCwithDDPC", 0x9890deed, 0x8d1eb21b},
        {"DravinRefGradSDPCwithDDPC", 0x32c53f51, 0xe083851f},
        {"DravinRefMeanSDPC", 0xd188fbea, 0x12ce7f68},
        {"DravinRefGradSDPC", 0x7bdd1a56, 0x7f53486c},
        {"DravinRefSDPC", 0x9c2ddc64, 0x679a8f5b},
        {"DravinRefDDPC", 0xa1bf3e22, 0xbf4771eb},
    };
    const Image plain = markedMosaic();
    // The function yields just 13 values, from 0 to 3600, so many neighbours are equal and the way
    // a method orders equals can show in the result.
    const Image withTies = markedMosaic([](int code) { return 300 * (code % 13); });
    // One graph serves all methods, so a method must not carry anything over from the one before.
    MosaicGraph graph("BayerDeadPixel", "<connection parent='first' inport='in'/>");
    for (const Case& c : cases) {
        graph.set({{"method", c.method}});
        EXPECT_EQ(crcsOf(graph.resultFor(plain)), Crcs{c.plain}) << c.method;
        EXPECT_EQ(crcsOf(graph.resultFor(withTies)), Crcs{c.withTies}) << c.method;
        // Four rows or three columns leave no pixel with a full neighbourhood, so these pictures
        // must come out as they went in.
        for (const Image& allBorder : {Image(plain, ImageShape{1, 4, 96}.whole()), noiseImage(1, 30, 3)})
            EXPECT_EQ(crcsOf(graph.resultFor(allBorder)), crcsOf(allBorder)) << c.method;
    }
    graph.set({{"method", "OrvelDynamic"s}, {"extra", "neg"s}, {"weakalpha", 0.5}});
    EXPECT_EQ(crcsOf(graph.resultFor(plain)), Crcs{0x6c56f46c});
}

TEST(BayerDeadPixelTest, ignoresMaskAndCanBeDisabled)
{
    MosaicGraph graph("BayerDeadPixel",
                      "<connection parent='first' inport='in'/><connection parent='second' inport='mask'/>");
    // The mask is far smaller than the mosaic and still changes nothing: the checksum below is the
    // one that OrvelStatic gives without a mask.
    graph.setImage("second", noiseImage(1, 3, 3));
    for (const bool isDisabled : {false, true, false}) {
        graph.set({{"disable", isDisabled}});
        EXPECT_EQ(crcsOf(graph.resultFor(markedMosaic())), isDisabled ? crcsOf(markedMosaic()) : Crcs{0x8137834f});
    }
}

TEST(BayerDeadPixelTest, followsPattern)
{
    // Without its first column a mosaic has the pattern with swapped columns. That column is out of every ring's reach.
    const Image mosaic = referencePicture([](int, int y, int x) {
        // Defects start at column 10. Cutting off the first column moves the left border by one,
        // and here that border covers equal values either way.
        return x < 10 ? 3000 : referenceCode(y, x) % 97 < 20 ? 65535 : 16 * referenceCode(y, x);
    });
    const auto shifted = [](const Image& image) { return Image(image, Tobrik::AOI{0, 64, 1, 95}); };
    for (const std::string& method : {"OrvelDynamic"s, "Zarn2Static"s, "DravinRefMeanSDPCwithDDPC"s})
        for (const auto& [pattern, swapped] : {std::pair("grbg"s, "rggb"s), {"gbrg", "bggr"}}) {
            MosaicGraph graph("BayerDeadPixel");
            graph.set({{"method", method}, {"pattern", pattern}});
            const Crcs expected = crcsOf(shifted(graph.resultFor(mosaic)));
            // The method stays as set before; the pattern alone changes.
            graph.set({{"pattern", swapped}});
            EXPECT_EQ(crcsOf(graph.resultFor(shifted(mosaic))), expected) << method << " " << swapped;
        }
}

TEST(BayerDeadPixelTest, replacesBlendsOrPaints)
{
    struct Case
    {
        std::string method;
        int site; ///< in a ring of 3000
        // Value of the pixels whose y + x is odd, among them the four direct neighbours of the
        // site.
        int direct;
        MosaicGraph::Parameters parameters;
        int expected;
    };
    const std::string dynamic = "OrvelDynamic";
    // 32768 is the paint for a site in the class that visualize names. With direct neighbours of
    // 4000 the site of 5000 is a weak defect and is blended to 3156; with 9000 it is a strong one
    // and is replaced by the ring's 3000. A raised darkoffset leaves it at 5000.
    const Case cases[] = {
        {dynamic, 5000, 4000, {}, 3156},
        {dynamic, 5000, 4000, {{"visualize", "dynamic weak"s}}, 32768},
        {dynamic, 5000, 4000, {{"visualize", "dynamic strong"s}}, 3156},
        {dynamic, 5000, 9000, {}, 3000},
        {dynamic, 5000, 9000, {{"visualize", "dynamic strong"s}}, 32768},
        {dynamic, 5000, 4000, {{"darkoffset", 4001}}, 5000},
        {dynamic, 5000, 4000, {{"defectlimitsamecolor", -2.0}}, 5000},
        {dynamic, 5000, 4000, {{"weaklimitdirectneighbour", -1.0}}, 3000},
        {dynamic, 5000, 4000, {{"weakalpha", std::nan("")}}, 3003},
        {dynamic, 65535, 4000, {{"visualize", "all"s}}, 3000},
        {dynamic, 65535, 4000, {{"extra", "pos"s}, {"visualize", "static full"s}}, 3156},
        {dynamic, 65535, 4000, {{"extra", "pos"s}, {"visualize", "static mix"s}}, 32768},
        {dynamic, 65535, 4000, {{"extra", "neg"s}, {"visualize", "static full"s}}, 32768},
        {"DravinRefSDPC", 65535, 4000, {{"visualize", "static mix"s}}, 32768},
        {"DravinRefDDPC", 5000, 5000, {{"visualize", "static all"s}}, 4156},
        {"DravinRefDDPC", 3001, 5000, {{"visualize", "dynamic weak"s}}, 32768},
    };
    for (const Case& c : cases) {
        // A new graph for each case, so that the parameters of one do not reach the next.
        MosaicGraph graph("BayerDeadPixel");
        graph.set({{"method", c.method}});
        graph.set(c.parameters);
        const Image mosaic = makeImage(1, 11, 11, [&](int, int y, int x) {
            return y == 5 && x == 5 ? c.site : (y + x) % 2 ? c.direct : 3000;
        });
        EXPECT_EQ(graph.resultFor(mosaic).plane(0).rowAddress(5)[5], c.expected) << "case " << &c - cases;
    }
}

TEST(BayerDeadPixelTest, refusesMessagesInNameOfType)
{
    // The node is named node, yet its messages start with the type. Patterns are lower case, so
    // RGGB is refused, and darkoffset takes the int 4001 above but not the double 1.0.
    CpuNode<BayerDeadPixel> node({"BayerDeadPixel", "node"}, {}, Memory::ManagedMemAllocator());
    EXPECT_EQ(node.receiveMsg({"pattern", "RGGB"s}).error.message(),
              "BayerDeadPixel: cannot process message: invalid value 'RGGB'");
    EXPECT_EQ(node.receiveMsg({"darkoffset", 1.0}).error.message().find("BayerDeadPixel: invalid data type double"),
              0u);
}

constexpr const char* mosaicAndMap =
    "<connection parent='first' inport='in0'/><connection parent='second' inport='in1'/>";

TEST(BayerDeadPixelVuskTest, repairsWhatMapMarks)
{
    MosaicGraph graph("BayerDeadPixelVUSK", mosaicAndMap);
    graph.setImage("second", markedMosaic());
    EXPECT_EQ(crcsOf(graph.resultFor(referenceCodes())), Crcs{0x773c3175});

    // A new map alone makes the node work again. This one is larger than the mosaic.
    graph.setImage("second", makeImage(2, 70, 100, [](int, int, int) { return 65534; }));
    // 65534 is one below the mark of 65535, so this map marks nothing and the mosaic passes
    // unchanged.
    EXPECT_EQ(crcsOf(graph.result()), crcsOf(referenceCodes()));
}

TEST(BayerDeadPixelVuskTest, estimatesEveryPlaneFromFirst)
{
    MosaicGraph graph("BayerDeadPixelVUSK", mosaicAndMap);
    const auto isDefect = [](int plane, int y, int x) { return plane == 3 && y == 2 && x == 2; };
    graph.setImage("second",
                   makeImage(4, 5, 5, [&](int plane, int y, int x) { return 65535 * isDefect(plane, y, x); }));
    graph.setImage("first", makeImage(4, 5, 5, [](int plane, int, int) { return 5000 + plane; }));
    for (const int maxValue : {100, 65535}) {
        graph.set({{"maxval", maxValue}});
        const Image expected = makeImage(4, 5, 5, [&](int plane, int y, int x) {
            // The site in plane 3 gets 5000, the value of plane 0, not the 5003 around it. maxval
            // limits just the repaired pixel: with 100 the site becomes 100, while the rest keep
            // 5000 to 5003.
            return isDefect(plane, y, x) ? std::min(5000, maxValue) : 5000 + plane;
        });
        EXPECT_EQ(crcsOf(graph.result()), crcsOf(expected)) << maxValue;
    }
}

TEST(BayerDeadPixelVuskTest, doesNotKnowDisable)
{
    MosaicGraph graph("BayerDeadPixelVUSK", mosaicAndMap);
    // BayerDeadPixel accepts this message; here it makes the run fail.
    graph.set({{"disable", true}});
    EXPECT_TRUE(contains(graph.run(), "unknown message type 'disable'"));
}

TEST(BayerDeadPixelVuskTest, needsMapThatCoversMosaic)
{
    MosaicGraph graph("BayerDeadPixelVUSK", mosaicAndMap);
    graph.setImage("first", noiseImage(2, 8, 8));
    // Each map falls short of the 2 x 8 x 8 mosaic in one dimension: planes, rows, then columns.
    for (const Image& map : {noiseImage(1, 8, 8), noiseImage(2, 7, 8), noiseImage(2, 8, 7)}) {
        graph.setImage("second", map);
        EXPECT_TRUE(contains(graph.run(), "does not cover the mosaic"));
    }
    MosaicGraph unconnected("BayerDeadPixelVUSK", "<connection parent='first' inport='in0'/>");
    unconnected.setImage("first", noiseImage(1, 8, 8));
    EXPECT_TRUE(contains(unconnected.run(), "in1 is not connected"));
}

}
}
