/*
 * Checks the curve nodes by what they do to samples: an image that holds each 16-bit value once
 * goes through a node, so the output at position i is entry i of its table. Messages set a node
 * up, and the faulty values tried here are accepted when sent and refused only when a frame is
 * processed. Expected entries are fixed numbers, so even a change in rounding shows. Further tests
 * compare quantisation with its generator, look at dumped files, log lines and published display
 * tables, and make generators by name. The last ones cover the plugin that writes whole sets of
 * tables.
 */
#include "nodes/curves/Camera2VideoCurve.h"
#include "nodes/curves/Camera2VideoCurveV3.h"
#include "nodes/curves/CameraLutsPlugin.h"
#include "nodes/curves/DebayerLuts.h"
#include "nodes/curves/GammaCurveV3.h"
#include "nodes/curves/Nolic.h"
#include "nodes/curves/Nolicv3.h"
#include "nodes/curves/QLut.h"
#include "nodes/curves/ToneMapCurve.h"
#include "nodes/curves/ToneMapCurveV3.h"

#include "graph/messages/NodeComHub.h"
#include "support/LogCapture.h"
#include "support/OperationRunner.h"
#include "support/PluginCheck.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <filesystem>

#include <unistd.h>

namespace Kova
{
using namespace test;

using Messages = std::vector<NodeMessage>;
using Entries = std::vector<std::pair<int, int>>;

/// Every sample value once.
const Image& allSamples()
{
    // The value v stands in row v / 256 and column v % 256, which is the rule that entry() uses to
    // find it again. The image is made at the first call and shared by all tests, so it must stay
    // unchanged.
    static const Image image = makeImage(1, 256, 256, [](int, int y, int x) { return 256 * y + x; });
    return image;
}

// Sends the messages in the order given and expects each to be handled, so a misspelled name is
// reported by name and does not quietly test the default curve.
template <class Operation>
class CurveRunner : public OperationRunner<Operation>
{
public:
    explicit CurveRunner(const Messages& messages = {}, Operation operation = Operation())
        : OperationRunner<Operation>(3, std::move(operation))
    {
        this->shareInput();
        for (const NodeMessage& message : messages)
            EXPECT_EQ(this->send(message.name, message.value).returnType, MsgReturnType::MsgHandled) << message.name;
    }
    // Runs a whole frame for one entry. Index 1000 is read in row 3, column 232, since 3 * 256 +
    // 232 = 1000. The index must lie between 0 and 65535.
    int entry(int index) { return this->run(allSamples()).plane(0).rowAddress(index / 256)[index % 256]; }
};

// Expects the messages to be taken and the frame to be refused with the given text. A run that
// succeeds fails the test as well, as its message lacks that text.
template <class Operation>
void expectFailure(const Messages& messages, const std::string& text)
{
    CurveRunner<Operation> runner(messages);
    // It stays a failure until a message mends it.
    for (int frame = 0; frame < 2; ++frame) {
        // asResult turns the exception into a result whose message can be searched. The second
        // turn of the loop would catch a node that reports a fault once and then goes on with an
        // old or half-made table.
        const std::string message = asResult([&] { runner.entry(0); }).message();
        EXPECT_NE(message.find("Processing failed in node"), std::string::npos);
        EXPECT_NE(message.find(text), std::string::npos) << message;
    }
}

// Each expected pair is an input sample and the output it must give. The operation is a parameter
// because QLut needs its direction when it is constructed, which no message sets here.
template <class Operation>
void expectCurve(const char* name, const Messages& messages, const Entries& expected, Operation operation = Operation())
{
    CurveRunner<Operation> runner(messages, std::move(operation));
    for (const auto& [index, value] : expected)
        EXPECT_EQ(runner.entry(index), value) << name << " [" << index << "]";
}

// A std::string and not a literal: a message value keeps the exact type it was given, and a
// literal would arrive as a char pointer.
const std::string free = "free";
const std::string zarn = "Zarn1";

TEST(Curves, GiveTheKnownEntries)
{
    // The list reaches from the dark end to the bright one, so a change in just one section of the
    // curve is noticed too.
    expectCurve<Nolic>("Nolic", {},
                       {{0, 0}, {1, 4}, {100, 400}, {200, 2247}, {256, 7950}, {16384, 48365}, {32768, 53471}});
    expectCurve<Nolic>("Nolic Zarn", {{"preset", zarn}, {"Asa", 200.0}}, {{256, 7122}, {1000, 21576}, {65535, 57316}});
    expectCurve<Nolic>("Nolic 3200", {{"Asa", 3200.0}}, {{65535, 65535}});
    expectCurve<Nolicv3>("Nolicv3", {}, {{0, 0}, {256, 6075}, {1000, 26497}, {16384, 48578}, {65535, 58774}});
    // An Asa of -5 gives 26497 at 1000, the same entry as the curve without any message above.
    expectCurve<Nolicv3>("Nolicv3 0", {{"Asa", -5.0}}, {{1000, 26497}});
    expectCurve<Nolicv3>("Nolicv3 1600", {{"Asa", 1600.0}}, {{256, 6061}, {16384, 56398}, {65535, 65535}});
    expectCurve<InvertedNolicv3>("InvertedNolicv3", {{"Asa", 400.0}}, {{0, 195}, {6085, 256}, {65535, 65535}});

    expectCurve<ToneMapCurve>("ToneMapCurve", {},
                              {{1000, 372}, {16777, 11140}, {25625, 26215}, {39715, 54395}, {50000, 63586}});
    expectCurve<ToneMapCurve>("ToneMapCurve 2.2", {{"preset", free}, {"gamma", 2.2}},
                              {{16777, 1328}, {32768, 24054}, {65535, 65535}});
    expectCurve<Camera2VideoCurve>("Camera2VideoCurve", {},
                                   {{0, 0}, {256, 1020}, {1000, 26543}, {4096, 51296}, {32768, 64943}, {65535, 65535}});
    expectCurve<Camera2VideoCurve>("Camera2VideoCurve Zarn", {{"preset", zarn}, {"Asa", 200.0}},
                                   {{256, 1022}, {1000, 16791}, {16384, 61319}});
    // Both indices are four times those with the same results in the default curve: 1024 gives
    // what 256 gave, and 16384 what 4096 gave. With a depth of 14 the curve is thus read at a
    // quarter of the sample.
    expectCurve<Camera2VideoCurve>("Camera2VideoCurve 14", {{"lutBitDepth", 14}}, {{1024, 1020}, {16384, 51296}});

    expectCurve<ToneMapCurveV3>(
        "ToneMapCurveV3", {},
        {{0, 0}, {6085, 80}, {16384, 1182}, {32768, 19836}, {50000, 60386}, {58774, 65535}, {65535, 65535}});
    // maxValue scales the output and leaves the input axis alone: 80 * 4095 / 65535 is 5, and
    // 19836 * 4095 / 65535 is 1239.
    expectCurve<ToneMapCurveV3>("ToneMapCurveV3 12", {{"maxValue", 4095}}, {{6085, 5}, {32768, 1239}, {65535, 4095}});
    // Without the preset "free", knee and shoulder have no effect here: 32768 still gives 19836 as
    // in the default curve. The next case sends the same two values with "free" and gets 19503.
    expectCurve<ToneMapCurveV3>("ToneMapCurveV3 preset", {{"knee", 0.2}, {"shoulder", 0.7}}, {{32768, 19836}});
    expectCurve<ToneMapCurveV3>("ToneMapCurveV3 low knee", {{"preset", free}, {"knee", 0.2}, {"shoulder", 0.7}},
                                {{12000, 248}, {21000, 2301}, {32768, 19503}, {38000, 30324}, {50000, 55036}});
    expectCurve<ToneMapCurveV3>("ToneMapCurveV3 high knee", {{"preset", free}, {"knee", 0.9}, {"shoulder", 0.3}},
                                {{12000, 1519}, {21000, 4876}, {32768, 24276}, {38000, 42817}, {50000, 62428}});
    expectCurve<ToneMapCurveV3>("ToneMapCurveV3 no shoulder", {{"preset", free}, {"knee", 0.7}, {"shoulder", 0.0}},
                                {{12000, 869}, {21000, 3626}, {32768, 31425}, {38000, 60691}, {50000, 65535}});
    // The other tone mapping leaves the dark entry at 80 and lowers the middle one from 19836 to
    // 16504, so the second entry is the one that tells the two apart.
    expectCurve<ToneMapCurveV3>("ToneMapCurveV3 LCC", {{"toneMapping", std::string("LCC")}},
                                {{6085, 80}, {32768, 16504}});
    expectCurve<GammaCurveV3>("ITU709", {},
                              {{0, 0}, {100, 1201}, {306, 3674}, {1000, 9134}, {16384, 36869}, {32768, 49389}});
    expectCurve<GammaCurveV3>("P3", {{"colorSpace", std::string("P3")}}, {{100, 1624}, {16384, 38569}, {65535, 65535}});
    // The free colour space doubles the sample here. 40000 would become 80000, which 16 bits
    // cannot hold, so the entry stops at 65535 and does not wrap around.
    expectCurve<GammaCurveV3>("Gamma free", {{"colorSpace", free}}, {{1000, 2000}, {40000, 65535}});

    // Samples up to 1023 keep their value. From 1024 on two samples share a code, so 1026 gives
    // 1024 + 2 / 2 = 1025, and from 2048 on four do, so 4095 gives 1536 + 2047 / 4 = 2047.
    expectCurve<QLut>("QLut16to12", {},
                      {{1023, 1023}, {1026, 1025}, {2047, 1535}, {4095, 2047}, {4096, 2048}, {65535, 4095}});
    // The way back gives a sample from inside the step that a code stands for: 1536 stands for
    // 2048 to 2051 and gives 2049. The last code is 4095, and the entry after it is 0.
    expectCurve<QLut>("QLut12to16", {}, {{1024, 1024}, {1025, 1026}, {1536, 2049}, {4095, 65503}, {4096, 0}},
                      QLut(QLutDirection::Expand));
    // A blank before a number and empty items between commas are skipped, so the points are 1023
    // and 2047. Behind the first point three samples share a code, and 2047 gives 1023 + 1024 / 3
    // = 1364. 2048 lies beyond the last point and gives 0.
    expectCurve<QLut>(
        "QLut levels",
        {{"setQuantizationPoints", std::string(" 1023,,2047,")}, {"setQuantizationLevels", std::string("1,3")}},
        {{1024, 1024}, {1027, 1024}, {1028, 1025}, {2047, 1364}, {2048, 0}});
    expectCurve<DebayerLuts>("PQX-In", {}, {{254, 254}, {256, 355}, {1000, 21745}, {40000, 60548}, {65535, 65535}});
    // With 12 bits of input the curve reaches full white at 4095, and the entry right behind that
    // range is 0, not white.
    expectCurve<DebayerLuts>("PQX-In 12", {{"inBitDepth", 12}}, {{4095, 65535}, {4096, 0}});
    expectCurve<DebayerLuts>("PQX-Out", {{"lutDirection", std::string("PQX-Out")}},
                             {{256, 255}, {1000, 263}, {10000, 418}, {40000, 5333}, {65535, 65535}});

    // This curve is asked of its generator directly, so the entries come from the table and not
    // from a processed frame.
    Camera2VideoCurveV3Generator video;
    const SKlut<std::uint16_t>& lut = video.lutFor(defaultNolicv3Parameters, 400);
    for (const auto& [index, value] : Entries{{0, 0}, {256, 1021}, {1000, 27150}, {16384, 62561}, {65535, 65535}})
        EXPECT_EQ(lut.channel(0)[index], value) << "Camera2VideoCurveV3 [" << index << "]";
}

TEST(Curves, RefuseWhatTheyCannotUse)
{
    const auto text = [](const char* value) { return std::string(value); };
    expectFailure<Nolic>({{"preset", text("orvel")}}, "invalid preset orvel");
    expectFailure<Nolic>({{"preset", free}, {"nominalSpeed", 0.0}}, "invalid nominal speed");
    expectFailure<Nolicv3>({{"maxValue", 0}}, "invalid maxValue 0");
    expectFailure<Nolicv3>({{"preset", free}, {"nominalSpeed", 0.5}}, "invalid nominal speed");
    expectFailure<GammaCurveV3>({{"maxValue", -1}}, "invalid maxValue -1");
    expectFailure<Camera2VideoCurve>({{"lutBitDepth", 17}}, "invalid lut bit depth 17");
    expectFailure<GammaCurveV3>({{"colorSpace", text("itu709")}}, "invalid colour space itu709");
    expectFailure<DebayerLuts>({{"lutDirection", text("")}}, "Direction of DebayeringLUT not supported!");
    expectFailure<DebayerLuts>({{"outBitDepth", 8}}, "unsupported bit depth 8");
    expectFailure<QLut>({{"setQuantizationLevels", text("1,0")}}, "level 0");
    // The whole item must be a decimal integer. A blank behind the number is refused, although one
    // in front of it is accepted in the "QLut levels" case above.
    for (const char* points : {"12 ", "0x1", "1.5"})
        expectFailure<QLut>({{"setQuantizationPoints", text(points)}}, "is not an integer");
    // One step outside on either side. 65535 itself is a valid point and is used as the last one
    // further down.
    for (const char* points : {"65536", "-1"})
        expectFailure<QLut>({{"setQuantizationPoints", text(points)}}, "out of bounds");
}

// Expanding and then compressing must lose nothing: code 1025 becomes 1026 and then 1025 again.
// The other order cannot hold, since several samples share one code.
TEST(Curves, ExpandedCodesCompressToThemselves)
{
    CurveRunner<QLut> expand({}, QLut(QLutDirection::Expand));
    CurveRunner<QLut> compress;
    const Image expanded = expand.run(allSamples());
    const Image compressed = compress.run(expanded);
    // Just the first 4096 samples are 12-bit codes. Those behind them do not come back, as 4096
    // already expands to 0.
    for (int code = 0; code < 4096; ++code)
        ASSERT_EQ(compressed.plane(0).rowAddress(code / 256)[code % 256], code);
}

// The picture has 219 * 301 = 65919 samples, more than there are 16-bit values, and counts up by
// one from sample to sample, so each entry is looked up at least once. The second plane is shifted
// by 7 to tell it from the first.
TEST(Curves, QuantisationFollowsItsTableForEverySample)
{
    // Rows with a rest behind the last whole block.
    const Image samples = makeImage(2, 219, 301, [](int plane, int y, int x) { return 301 * y + x + 7 * plane; });
    for (const QLutDirection direction : {QLutDirection::Expand, QLutDirection::Compress}) {
        // One runner serves all four settings, so a table kept from the setting before would show
        // as a wrong checksum.
        CurveRunner<QLut> runner({}, QLut(direction));
        // The last setting repeats the first. Going back to earlier parameters must give the
        // earlier table again.
        for (const auto& [points, levels] : {std::pair<std::string, std::string>(defaultQuantizationPoints, ""),
                                             {defaultQuantizationPoints, "2"},
                                             {"511,65535", ""},
                                             {defaultQuantizationPoints, ""}})
        {
            runner.send("setQuantizationPoints", points);
            runner.send("setQuantizationLevels", levels);
            // A new generator for each setting, so the expected table cannot depend on what was
            // asked before. The expected picture is then looked up sample by sample, which any
            // faster form in the node has to equal.
            QLutGenerator generator;
            const std::uint16_t* entries = generator.lutForTexts(points, levels, direction).channel(0);
            const Image expected = makeImage(2, samples.rows(), samples.cols(), [&](int plane, int y, int x) {
                return entries[samples.plane(plane).rowAddress(y)[x]];
            });
            EXPECT_EQ(crcsOf(runner.run(samples)), crcsOf(expected)) << points << " / " << levels;
        }
    }
}

// The last two points are made from the remainder and the quotient of the process id by 4096,
// which together identify it. Id 5000 gives 2048 + 904 = 2952 and 8192 + 1 = 8193. The points stay
// in ascending order, because the third is at most 6143 and the fourth at least 8192.
TEST(Curves, QuantisationDumpsItsTableOnRequest)
{
    // The points name the file, so two of them tell this process from others.
    const std::string own = formatString("1023,2047,%d,%d", 2048 + getpid() % 4096, 8192 + getpid() / 4096);
    // The word "dump" asks for the file, at the end of the points or as the levels. In the points
    // it becomes part of the file name as well. The third case has no such word and must leave no
    // file.
    const struct
    {
        QLutDirection direction;
        std::string points;
        std::string levels;
        const char* ending;
        const char* line; ///< null where nothing is written
    } cases[] = {
        {QLutDirection::Compress, own + ",dump", "", "-16to12.lut", "\n1026 1025\n"},
        {QLutDirection::Expand, own, "dump", "-12to16.lut", "\n1025 1026\n"},
        {QLutDirection::Compress, own, "", "-16to12.lut", nullptr},
    };
    for (const auto& c : cases) {
        // The runner is a temporary. Processing one frame makes the table, and the runner is gone
        // before the file is looked for.
        CurveRunner<QLut>({{"setQuantizationPoints", c.points}, {"setQuantizationLevels", c.levels}}, QLut(c.direction))
            .entry(0);
        const std::string path = "/tmp/" + c.points + c.ending;
        ASSERT_EQ(std::filesystem::exists(path), c.line != nullptr) << path;
        if (c.line) {
            // The line breaks on both sides make sure that a whole line is found and not the tail
            // of a longer number.
            EXPECT_NE(readFile(path, 1 << 20).find(c.line), std::string::npos) << path;
        }
        // Removing a file that does not exist is no error, so the third case needs no exception
        // here.
        std::filesystem::remove(path);
    }
}

// The generator takes its fill function as a template argument, which leaves no room for state of
// its own, so the count is kept outside.
int timesFilled = 0;
void countFills(std::uint16_t* entries, int value)
{
    ++timesFilled;
    // Entry 0 carries the parameter, which lets the test see whose table it was handed.
    entries[0] = static_cast<std::uint16_t>(value);
}

TEST(Curves, TablesAreMadeOnlyForNewParameters)
{
    CurveGenerator<countFills> generator;
    // Before the first lutFor there are no parameters to make a table from, so generate throws. It
    // does not fill anything either, or the count below would be 3.
    EXPECT_THROW(generator.generate(), ErrorValue);
    // The second 5 must be answered from the table that is already there, and 6 needs a new one.
    // That makes two fills for three requests.
    for (const int value : {5, 5, 6})
        EXPECT_EQ(generator.lutFor(value).channel(0)[0], value);
    EXPECT_EQ(timesFilled, 2);
}

TEST(Curves, LogTheirPresetOncePerTable)
{
    CurveRunner<InvertedNolicv3> inverted;
    CurveRunner<Camera2VideoCurve> video({{"preset", zarn}, {"lutBitDepth", 12}});
    // Starts after both nodes are set up, so the captured text holds what processing writes and
    // nothing from the messages.
    const LogCapture log;
    inverted.entry(0);
    // The second frame uses the same table and must not add the lines again.
    inverted.entry(0);
    video.entry(0);
    const std::string text = log.text();
    for (const char* line :
         {"InvertedNolicv3NodeBase::generateLut: Using preset 'Orvel' with 1600.000000 ASA",
          "Camera2VideoCurveNodeBase::generateLut: Using preset 'Zarn1/Zarn2'", "Lut bit depth is other: '12'"})
    {
        EXPECT_NE(text.find(line), std::string::npos) << line;
        // First and last place are the same when the line occurs once. They would also be equal if
        // it were missing, which the line before rules out.
        EXPECT_EQ(text.find(line), text.rfind(line)) << line;
    }
}

// Makes a straight line of one channel. A slope of 1 runs from 0 to depth - 1 and so covers the
// full range of its own resolution, while a slope of 0 gives a table of zeros.
SKlut<std::uint16_t> lookLut(std::uint32_t depth, int slope)
{
    SKlut<std::uint16_t> lut(1, depth);
    for (std::uint32_t i = 0; i < depth; ++i)
        lut.channel(0)[i] = static_cast<std::uint16_t>(slope * static_cast<int>(i));
    return lut;
}

TEST(ToneMapCurveV3, TakesLookLutsOfAnyLength)
{
    const std::string look = "Look";
    // A straight line in 12 bits, whatever the resolution it came in.
    CurveRunner<ToneMapCurveV3> reference({{"toneMapping", look}, {"lookLutData", lookLut(4096, 1)}});
    for (const std::uint32_t depth : {1024u, 65536u}) {
        CurveRunner<ToneMapCurveV3> runner({{"toneMapping", look}, {"lookLutData", lookLut(depth, 1)}});
        // The steps of a table of 1024 entries lie 65536 / 1024 = 64 apart in 16 bits, which is
        // also the difference allowed to the reference.
        for (const int index : {6085, 20000, 40000, 58000})
            EXPECT_NEAR(runner.entry(index), reference.entry(index), 64) << depth;
    }

    const TemporaryDirectory directory;
    const std::string file = directory.write("look.lut", "0 0\n1 1\n");
    // The file has one "index value" pair per line and holds the same two entries as lookLut(2,
    // 1). Exact equality is asked for, since both ways start from equal tables.
    CurveRunner<ToneMapCurveV3> fromFile({{"toneMapping", look}, {"lookLut", file}});
    CurveRunner<ToneMapCurveV3> fromMessage({{"toneMapping", look}, {"lookLutData", lookLut(2, 1)}});
    for (const int index : {20000, 40000})
        EXPECT_EQ(fromFile.entry(index), fromMessage.entry(index));

    // Names of tone mappings are case-sensitive: "Look" is known and "look" is not.
    expectFailure<ToneMapCurveV3>({{"toneMapping", std::string("look")}}, "invalid tonemapping look");
    expectFailure<ToneMapCurveV3>({{"toneMapping", look}}, "insufficient data to generate lut");
    EXPECT_EQ(asResult([&] { CurveRunner<ToneMapCurveV3>({{"toneMapping", look}}).entry(0); }).code(), 1);
    // One entry is too few to draw a line through. Two are enough, as shown above.
    expectFailure<ToneMapCurveV3>({{"toneMapping", look}, {"lookLutData", lookLut(1, 1)}}, "luts with 1 values");
    expectFailure<ToneMapCurveV3>({{"toneMapping", look}, {"lookLutData", lookLut(4096, 0)}}, "flat");
    expectFailure<ToneMapCurveV3>({{"toneMapping", look}, {"lookLut", directory.file("none.lut")}}, "none.lut");
}

// The first text has two good lines before the faulty one, so a reader that stored them as it went
// would leave traces. The second is well-formed but too short.
TEST(ToneMapCurveV3, KeepsNothingOfAFaultyLookFile)
{
    const TemporaryDirectory directory;
    for (const char* text : {"0 0\n1 3\n2 x\n3 3\n", "0 0\n"})
        for (const bool hasData : {false, true}) {
            CurveRunner<ToneMapCurveV3> runner({{"toneMapping", std::string("Look")}});
            if (hasData)
                runner.send("lookLutData", lookLut(4096, 1));
            // Keeps the error and the entry together. Without look data the state to come back to
            // is itself an error, and entry then stays 0.
            const auto outcome = [&] {
                int entry = 0;
                const std::string error = asResult([&] { entry = runner.entry(30000); }).message();
                return std::pair(error, entry);
            };
            const auto before = outcome();
            // The number of files so far serves as the name, so each round writes a new file.
            runner.send("lookLut", directory.write(std::to_string(directory.fileCount()), text));
            // The faulty file is an error even when good look data was sent before. The node does
            // not fall back to it.
            EXPECT_THROW(runner.entry(0), ErrorValue) << text;
            // An empty name takes the file away again. The data sent before must then count as if
            // there had been no file.
            runner.send("lookLut", std::string());
            EXPECT_EQ(outcome(), before) << text;
        }
}

TEST(ToneMapCurveV3, PublishesItsDisplayTable)
{
    // The hub is declared before the channel that points to it and the channel before the runner
    // whose node uses it, so they are destroyed in the reverse, safe order.
    NodeComHub hub;
    NodeComChannel channel(&hub);
    CurveRunner<ToneMapCurveV3> runner;
    runner.node().setComChannel(&channel);
    hub.subscribe(runner.node().getId(), "lutForDisplay", 1);
    std::vector<SKlut<std::uint16_t>> published;
    hub.notification().connect([&](const ElementIdHashedString&, int, const std::vector<NodeMessage>& messages) {
        // The any_cast throws if the value is of another type than the table expected here.
        published.push_back(boost::any_cast<SKlut<std::uint16_t>>(messages.at(0).value));
    });

    runner.entry(0);
    // The same table again, so nothing new is published and the count stays at 1.
    runner.entry(0);
    ASSERT_EQ(published.size(), 1U);
    // The display table is smaller than the curve itself: 4096 entries with values up to 4095.
    ASSERT_EQ(published[0].depth(), 4096U);
    for (const auto& [index, value] : Entries{{0, 0}, {1024, 668}, {2048, 2488}, {3072, 3909}, {4095, 4095}})
        EXPECT_EQ(published[0].channel(0)[index], value);

    runner.send("preset", std::string("none"));
    EXPECT_THROW(runner.entry(0), ErrorValue);
    // A failure is published too, as an empty table, so that a subscriber does not go on showing
    // the old one.
    EXPECT_TRUE(published.at(1).isEmpty());
    runner.send("preset", free);
    runner.entry(0);
    EXPECT_EQ(published.at(2).depth(), 4096U);
}

// The position of a name in this list is the number of its LutType, so reordering the enumeration
// breaks the test.
TEST(LutGenerator, IsMadeByName)
{
    const char* names[] = {"qLut 12->16 bit", "qLut 16->12 bit", "ToneMapCurveV3", "GammaCurveV3", "Nolicv3"};
    for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(LutGenerator::typeFromName(names[i]), LutType(i));
        EXPECT_NE(LutGenerator::create(LutType(i)), nullptr);
    }
    EXPECT_NE(dynamic_cast<Nolicv3Generator*>(LutGenerator::create(LutType::Nolicv3).get()), nullptr);
    // Case matters in the names. An unknown one gives LutType::None, and for that create returns
    // null, which a caller has to check.
    EXPECT_EQ(LutGenerator::typeFromName("nolicv3"), LutType::None);
    EXPECT_EQ(LutGenerator::create(LutType::None), nullptr);
}

TEST(CameraLutsPlugin, TypesTakeWhatTheyDeclare)
{
    const auto plugin = makeCameraLutsPlugin();
    EXPECT_EQ(plugin->getNodeTypes().size(), 12U);
    // The list must match exactly. A further default that its own node refuses fails the test, and
    // so does one of these three once it is accepted.
    EXPECT_EQ(refusedDefaults(*plugin),
              (std::vector<std::string>{"Camera2VideoCurveV3.shoulder", "Camera2VideoCurveV3.encodingBlack",
                                        "Camera2VideoCurveV3.cutPoint"}));
    EXPECT_EQ(plugin->find("InvertedNolicv3")->findParameter("Asa")->defaultText, "1600.000000");
    EXPECT_EQ(plugin->find("Nolicv3")->findParameter("blackSignal")->defaultText, "0.003907");
    EXPECT_EQ(plugin->find("ToneMapCurveV3")->findParameter("Asa")->type, ValueType::Int);

    // The text is compared as a whole, spelling included. The name differs from the known one only
    // in its first letter.
    EXPECT_EQ(plugin->setPluginValue("tableLuts", std::string("x")).message(), "unkown attribute 'tableLuts'");
    EXPECT_FALSE(plugin->setPluginValue("TableLuts", std::string()).isError());
    EXPECT_TRUE(plugin->setPluginValue("TableLuts", 1).isError());
}

TEST(CameraLutsPlugin, WritesTablesUntilOneFails)
{
    const TemporaryDirectory directory;
    // The value of TableLuts is a prefix that is put in front of each file name. Each call takes a
    // new plugin.
    const auto expectFailureAt = [&](const std::string& prefix, const std::string& file) {
        const std::string message =
            makeCameraLutsPlugin()->setPluginValue("TableLuts", directory.file(prefix)).message();
        EXPECT_NE(message.find("failed to write lut file '" + directory.file(file) + "'"), std::string::npos)
            << message;
    };
    // The prefix names a folder that does not exist, so already the first table, the one for 50
    // ASA, cannot be written.
    expectFailureAt("none/", "none/Nolicv3_0050_asa.lut");
    // All would be 1895 files. The second name is taken, by a folder.
    std::filesystem::create_directory(directory.file("Nolicv3_0055_asa.lut"));
    expectFailureAt("", "Nolicv3_0055_asa.lut");
    // One table file and the folder that blocks the second name. A higher count would mean that
    // writing went on after the failure.
    EXPECT_EQ(directory.fileCount(), 2);

    // The file must agree with what the node does to a picture at the same speed, with one line
    // "sample result" for each of the 65536 samples.
    CurveRunner<Nolicv3> curve({{"Asa", 50.0}});
    const Image& applied = curve.run(allSamples());
    std::string expected;
    for (int i = 0; i < 65536; ++i)
        expected += formatString("%d %d\n", i, applied.plane(0).rowAddress(i / 256)[i % 256]);
    // Compared inside EXPECT_TRUE, so a mismatch does not print two texts of 65536 lines each.
    EXPECT_TRUE(readFile(directory.file("Nolicv3_0050_asa.lut"), expected.size()) == expected);
}

}
