/*
 * Checks the texts that the extended decoder's init exports about its graph, and the placing of
 * nodes on a grid. The mode number picks the text: the bare graph, the graph with a grid, or the
 * chain, which can be tied to a master control. Helpers boil the XML down to short strings with
 * regular expressions, so expected layouts can be read in one line. computeLayout is also tested
 * directly on small graphs made from letters.
 */
#include "api/chain/LayoutExport.h"

#include "foundation/Xml.h"
#include "support/GraphRunner.h"

#include <gtest/gtest.h>

#include <regex>

using namespace KovaRaw;
using namespace KovaRawPrivate;

namespace
{

// Mode 2 is the chain; adding 65536 ties it to the master control.
constexpr int withMasterControl = 2 + 65536;

/// The text, or the result where there is none.
std::string exported(KovaRawImageDecoderExtended& decoder, int mode)
{
    // The export comes as a malloc block that the caller frees, so the text is copied first. Where
    // nothing is exported the pointer stays null, which free accepts.
    void* output = nullptr;
    const int result = decoder.init(mode, output);
    const std::string text = output ? static_cast<const char*>(output) : std::to_string(result);
    std::free(output);
    return text;
}

/// All matches of the pattern, each in the format.
std::string listed(const std::string& text, const char* pattern, const char* format)
{
    // With format_no_copy the text between the matches is dropped, so the result holds only the
    // formatted matches.
    return std::regex_replace(text, std::regex(pattern), format, std::regex_constants::format_no_copy);
}

std::string placesIn(const std::string& text)
{
    return listed(text,
                  R"re(<Node name="([^"]*)" type="\w*" col="(\d+)" row="(\d+)" col_extent="(\d)" row_extent="(\d)")re",
                  "$1 $2,$3 $4x$5; ");
}

// Lists which master control port drives which node: "ASA>Nolicv3" means that Nolicv3 follows ASA.
std::string slavesIn(const std::string& text)
{
    return listed(text, R"re(<Connection slave="([^"]*)" outport="(\w*)" inport="slaveport")re", "$2>$1 ");
}

/// Nodes are letters, and the letters behind a node's own are its parents.
std::string layoutOf(const std::vector<std::string>& nodes)
{
    // For "DBC" this makes a node with id D and two connections, to the parents B and C.
    TiXmlElement graph("ipgraph");
    for (const std::string& letters : nodes) {
        TiXmlElement node("node");
        node.SetAttribute("id", letters.substr(0, 1));
        for (const char parent : letters.substr(1)) {
            TiXmlElement connection("connection");
            connection.SetAttribute("parent", std::string(1, parent));
            node.InsertEndChild(connection);
        }
        graph.InsertEndChild(node);
    }
    std::string text;
    for (const NodePlace& place : computeLayout(graph))
        text += Kova::formatString("%s%d,%d ", place.id, place.col, place.row);
    return text;
}

}

TEST(LayoutExport, NeedsAGraphAndAKnownMode)
{
    KovaRawImageDecoderExtended decoder;
    // Before any setup even the known modes give 666; after it, an unknown mode gives 0.
    for (const int mode : {0, 1, 2, 3})
        EXPECT_EQ(exported(decoder, mode), "666");
    KovaRawDecoderSettings settings;
    ASSERT_FALSE(decoder.setup(settings).isError());
    // 65536 and 65537 are modes 0 and 1 with the master control bit, which only mode 2 supports.
    // The next higher bit, 131072, is ignored.
    for (const int mode : {3, -1, 65536, 65537})
        EXPECT_EQ(exported(decoder, mode), "0");
    EXPECT_EQ(exported(decoder, 2 + 131072), exported(decoder, 2));

    // The export shows the last setup that succeeded: a refused ISO, copying the decoder and a new
    // GPU mode without a setup leave it as it was.
    const std::string before = exported(decoder, withMasterControl);
    settings.setISO(1);
    ASSERT_TRUE(decoder.setup(settings).isError());
    EXPECT_EQ(exported(decoder, withMasterControl), before);
    KovaRawImageDecoderExtended copy(decoder);
    EXPECT_EQ(exported(copy, withMasterControl), before);
    decoder.setGpuMode(KOVARAW_GPU_OPENCL);
    EXPECT_EQ(exported(decoder, withMasterControl), before);
}

TEST(LayoutExport, ShowsTheDescriptionOnAGrid)
{
    KovaRawImageDecoderExtended decoder{KovaRawDecoderSettings()};
    const std::string graph = exported(decoder, 1);
    EXPECT_EQ(graph.rfind("<ip><ipgraph><node id=\"ImageInput\"", 0), 0u);
    EXPECT_EQ(graph.back(), '>');
    EXPECT_EQ(Kova::test::GraphRunner().engine.setXmlData(graph).message(), "");

    const std::string grid = exported(decoder, 0);
    // Mode 0 is the text of mode 1 with a grid section before the closing tag. Cutting there and
    // closing the tag again has to give mode 1 exactly.
    EXPECT_EQ(grid.substr(0, grid.find("<ipgui version=\"1.0\">")) + "</ip>", graph);
    // Each node is two columns wide and a row holds eight, so the ninth, Nolicv3, starts row 1 at
    // column 0.
    EXPECT_EQ(
        placesIn(grid),
        "ImageInput 0,0 2x1; QLut12to16 2,0 2x1; BayerXTC 4,0 2x1; BayerColorBalance 6,0 2x1; DebayerQenQLutIn 8,0 "
        "2x1; "
        "debayering 10,0 2x1; DebayerQenQLutOut 12,0 2x1; ColorMatrixV4 14,0 2x1; Nolicv3 0,1 2x1; DownScale 2,1 2x1; "
        "ToneMapCurveV3 4,1 2x1; SaturationMatrix 6,1 2x1; GammaCurveV3 8,1 2x1; ");
}

TEST(LayoutExport, FollowsTheChainAndTiesItToTheMasterControl)
{
    KovaRawDecoderSettings settings;
    KovaRawImageDecoderExtended decoder(settings);
    std::string text = exported(decoder, withMasterControl);
    EXPECT_EQ(text.find("ImageInput"), std::string::npos);
    EXPECT_EQ(text.rfind("<ip><ipmastercontrol version=\"1.0\"><MasterControl name=\"KovaRawMasterControl\"", 0), 0u);
    EXPECT_NE(text.find("name=\"DebayerMethod\" value=\"QEN-HW-SM\""), std::string::npos);
    // Here the column is the sum of the widths before it: QLut12to16 takes 0 and 1, BayerXTC only
    // 2, so BayerColorBalance starts at 3. The input node is left out.
    EXPECT_EQ(placesIn(text), "QLut12to16 0,0 2x1; BayerXTC 2,0 1x1; BayerColorBalance 3,0 2x1; DebayerQenQLutIn 5,0 "
                              "2x1; debayering 7,0 2x2; "
                              "DebayerQenQLutOut 9,0 2x1; ColorMatrixV4 11,0 2x1; Nolicv3 13,0 1x1; DownScale 14,0 "
                              "2x2; ToneMapCurveV3 16,0 1x1; "
                              "SaturationMatrix 17,0 2x2; GammaCurveV3 19,0 1x1; ");
    EXPECT_EQ(listed(text, R"re(<Setting name="(\w*)" value="([^"]*)")re", "$1=$2 "),
              "acesDatasetVersion=OrvelAces asa=400 colorSpace=ITU709 colorTemperature=5600.000000 "
              "datasetVersion=OrvelV3 greenMagentaTint=0.000000 ");
    EXPECT_EQ(slavesIn(text),
              "ASA>ToneMapCurveV3 ASA>Nolicv3 ColorBalance>BayerColorBalance ColorMatrix>ColorMatrixV4 ");

    // With ACES output the ASA port drives the ACES node, and Nolicv3 is no longer tied to it.
    settings.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES);
    settings.setDownscaleMode(TWO_K_1_78_FROM_3414PX);
    ASSERT_FALSE(decoder.setup(settings).isError());
    text = exported(decoder, withMasterControl);
    EXPECT_EQ(placesIn(text).rfind("OpenGateBorderCorrection 0,0", 0), 0u);
    EXPECT_NE(placesIn(text).find("ACES 18,0"), std::string::npos);
    EXPECT_EQ(slavesIn(text), "ASA>ACES AcesMatrix>ACES ColorBalance>BayerColorBalance ColorMatrix>ColorMatrixV4 ");
}

TEST(LayoutExport, GivesEachBranchItsRowsAndEachNodeOnePlace)
{
    // C is the second child of A and opens row 1. D has two parents and still gets one place, in
    // the row of the first.
    EXPECT_EQ(layoutOf({"A", "BA", "CA", "DBC"}), "A0,0 B1,0 D2,0 C1,1 ");
    // C lies one column past its farthest parent: B is in column 1, so C goes to 2 although A is
    // in 0.
    EXPECT_EQ(layoutOf({"A", "BA", "CBA"}), "A0,0 B1,0 C2,0 ") << "second child of one, first of another";
    // In a cycle no node is without a parent, so there is nowhere to start and nothing is placed.
    EXPECT_EQ(layoutOf({"AB", "BA"}), "");
}
