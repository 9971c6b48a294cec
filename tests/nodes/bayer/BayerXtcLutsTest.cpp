/*
 * Checks the cross talk tables from their text form to the grid on which samples look them up.
 * BayerXtcLuts supplies two tables over three axes, either parsed from text or loaded by preset,
 * and XtcIndexTable turns each 16 bit sample into a cell and a fraction on one axis. Malformed
 * text must give a message naming the exact fault.
 */
#include "nodes/bayer/BayerXtcLuts.h"

#include "foundation/ErrorValue.h"
#include "support/TemporaryDirectory.h"

#include <sstream>

#include <gtest/gtest.h>

namespace Kova
{
namespace
{

TEST(BayerXtcLutsTest, placesSamplesOnLogarithmicGrid)
{
    // 256 is the data offset: samples up to it lie at the first vertex, and those from 256 + 64511
    // = 64767 on at the last. In between, the expected positions follow log(1 + 99 * v / 64511) /
    // log(100) with v = sample - 256, so 1000 gives v = 744 and about 0.165.
    const XtcIndexTable index(BayerXtcLuts::loadByPreset("OrvelDefault", ""), 256);
    for (const auto& [sample, position] : {std::pair(0, 0.0),
                                           {256, 0.0},
                                           {1000, 0.165385276937},
                                           {4096, 0.419202516525},
                                           {30000, 0.834406258221},
                                           {64767, 1.0},
                                           {65535, 1.0}})
    {
        const auto at = static_cast<std::size_t>(sample);
        // The built-in tables have 16 vertices and thus 15 cells per axis, so cell plus fraction
        // runs from 0 to 15.
        EXPECT_NEAR((index.cell[at] + index.fraction[at]) / 15, position, 1e-12) << sample;
    }
}

TEST(BayerXtcLutsTest, readsTables)
{
    // Comments, empty lines, CRLF, tabs, a missing blank after N and a missing final line break
    // are all accepted.
    const BayerXtcLuts luts = BayerXtcLuts::parse("# any sensor\r\nXTCLUT\r\n\r\nN2\r\nVERTICES\t0 99 # range\r\n"
                                                  "0 0 0 1 -1\n99 0 0 2 -2\n0 0 99 3 -3\n 99 0\t99 4 -4 \n"
                                                  "0 99 0 5 -5\n99 99 0 6 -6\n0 99 99 7 -7\n99 99 99 8 -8");
    EXPECT_EQ(luts.vertexMax, 99);
    const auto values = [](const XtcLut3D& lut) { return std::vector<double>(lut.vertices(), lut.vertices() + 8); };
    // In the text the first index runs fastest, then the third, then the second. In memory the
    // third runs fastest and the first slowest, so the second row of the text, 99 0 0, ends up at
    // place 4.
    EXPECT_EQ(values(luts.first), (std::vector<double>{1, 3, 5, 7, 2, 4, 6, 8}));
    EXPECT_EQ(values(luts.second), (std::vector<double>{-1, -3, -5, -7, -2, -4, -6, -8}));
}

TEST(BayerXtcLutsTest, writesBuiltInTablesAsText)
{
    std::ostringstream text;
    // The writer has to deliver the complete text even into a stream that arrives in a failed
    // state.
    text.setstate(std::ios::failbit);
    BayerXtcLuts::buildDefaultXtcLutText(text);
    EXPECT_EQ(text.str().substr(text.str().rfind('\n')), "\n64511 64511 64511 126 98");

    const auto values = [](const BayerXtcLuts& luts) {
        // 4096 is 16 * 16 * 16, the whole table.
        const auto of = [](const XtcLut3D& lut) { return std::vector(lut.vertices(), lut.vertices() + 4096); };
        return std::tuple(luts.vertexMax, of(luts.first), of(luts.second));
    };
    EXPECT_TRUE(values(BayerXtcLuts::parse(text.str())) == values(BayerXtcLuts::loadByPreset("OrvelDefault", "")));
}

TEST(BayerXtcLutsTest, saysWhatIsWrong)
{
    const std::string header = "XTCLUT\nN 2\nVERTICES 0 99\n";
    for (const auto& [text, message] : std::vector<std::pair<std::string, std::string>>{
             {"", "expected 'XTCLUT'"},
             {"XTCLUT 1\n", "expected 'XTCLUT'"},
             {"XTCLUT\nN x\n", "Expected 1 integer values following prefix 'N[[:blank:]]*'"},
             {"XTCLUT\nN 1\n", "invalid number of vertices 1. must be 2 to 129"},
             {"XTCLUT\nN 130\n", "invalid number of vertices 130. must be 2 to 129"},
             {"XTCLUT\nN 4294967298\n", "Expected 1 integer values following prefix 'N[[:blank:]]*'"},
             {"XTCLUT\nN 2\nVERTICES0 99\n", "Expected 2 integer values following prefix 'VERTICES[[:blank:]]'"},
             {"XTCLUT\nN 2\nVERTICES 1 99\n", "invalid vertex range 1 99. must start with 0"},
             {"XTCLUT\nN 2\nVERTICES 0 -1\n", "invalid vertex range 0 -1. Values must not be negative."},
             {"XTCLUT\nN 2\nVERTICES 0 0\n", "invalid vertex range 0 0. must not be empty"},
             {header, "Expected 5 integer values following prefix ''"},
             {header + "0 0 0 1 1 1\n", "Expected 5 integer values following prefix ''"},
             {header + "0 0 0 1 1\n\n98 0 0 1 1\n",
              "invalid first (red) index value 98 in line 6. Expected 99 as 1-th index value"},
             {header + "0 1 0 1 1\n", "invalid second (blue) index value 1 in line 4. Expected 0 as 0-th index value"},
             {header + "0 0 0 1 1\n99 0 0 1 1\n0 0 0 1 1\n",
              "invalid third (green) index value 0 in line 6. Expected 99 as 1-th index value"},
         })
    {
        // The init capture is needed because C++17 does not let a lambda capture a structured
        // binding directly.
        const ErrorValue error = asResult([&text = text] { BayerXtcLuts::parse(text); });
        EXPECT_EQ(error.message(), "Failed to read XTC lut data\n  - " + message);
    }
    const std::string missing = TemporaryDirectory().file("missing");
    const ErrorValue error = asResult([&] { BayerXtcLuts::loadByPreset("free", missing); });
    // Position 0 means the message starts this way; whatever follows the file name is left open.
    EXPECT_EQ(
        error.message().find("Failed to read XTC lut '" + missing + "'\n  - Could not open file \"" + missing + "\"."),
        0u);
}

}
}
