/*
 * Checks a node that applies an input table, a colour matrix and an output table in one pass. Its
 * result must equal that of a chain of single nodes, each set up with its own messages, for all
 * combinations of the stages listed. Other tests pin the result to fixed checksums, change one
 * setting after another on a running node, and list the settings it refuses.
 */
#include "nodes/curves/OrvelLuMaLu.h"

#include "nodes/color/matrix/ColorMatrix.h"
#include "nodes/curves/GammaCurveV3.h"
#include "nodes/curves/ToneMapCurveV3.h"

#include "support/ColorReference.h"

namespace Kova
{
using namespace test;

namespace
{

// Wraps the literal in a std::string, because the message value keeps the type it is given.
NodeMessage text(const char* name, const char* value)
{
    return {name, std::string(value)};
}

/// What a node of its own does for one of the three stages, and what tells the combined node to do the same.
struct Stage
{
    // Sent to the combined node. With no function given, apply hands the picture on unchanged,
    // which is how a stage that is left out is described.
    Messages values;
    std::function<Image(const Image&)> apply = [](const Image& image) { return image; };
};

// The first list is kept for the combined node, and the second goes at once to a runner for the
// single node, whose parameters may have other names. The arguments are for the constructor of the
// operation, such as the direction of QLut.
template <class Operation, class... Arguments>
Stage stage(const Messages& combined, const Messages& own, Arguments... arguments)
{
    // The function in the Stage shares the runner, so it lives as long as any copy of the Stage. A
    // std::function needs something that can be copied, which a shared pointer is.
    const auto runner = std::make_shared<OperationRunner<Operation>>(1, Operation(arguments...));
    runner->shareInput();
    for (const NodeMessage& message : own)
        runner->send(message.name, message.value);
    return {combined, [runner](const Image& image) { return runner->run(image); }};
}

}

TEST(OrvelLuMaLu, GivesTheReferencePicture)
{
    expectReference<OrvelLuMaLu>(referenceMatrix({text("inputLut", "ToneMapCurveV3"),
                                                  text("outputLut", "GammaCurveV3"),
                                                  {"asa", 800.0},
                                                  {"dataOffset", 256},
                                                  {"underscan", 2}}),
                                 {0xc249afa9, 0x9a5a712e, 0x3546050d, 0x6b829eab});
}

// Three inputs, two matrices and four outputs make 24 combinations, each compared plane by plane
// through checksums.
TEST(OrvelLuMaLu, EqualsTheChainOfItsThreeNodes)
{
    const NodeMessage maxValue{"maxValue", 60000};
    // An unknown table name switches the stage off, and its quantisation points are then not even
    // read. The tone curve gets 1600 where the combined node gets 1600.9, so the fraction has to
    // be dropped for this stage.
    const Stage inputs[] = {
        {{text("inputLut", "no such table"), text("setQuantizationPointsInputLut", "not looked at")}},
        stage<ToneMapCurveV3>({text("inputLut", "ToneMapCurveV3")}, {{"Asa", 1600}, maxValue}),
        stage<QLut>({text("inputLut", "qLut 12->16 bit"), text("setQuantizationLevelsInputLut", "1,1,1,1,1,1,2")},
                    {text("setQuantizationLevels", "1,1,1,1,1,1,2")}, QLutDirection::Expand),
    };
    // The same offset is called dataOffset in the combined node and setImageDataOffsetValue in the
    // single one.
    const Stage matrices[] = {
        {},
        stage<ColorMatrix>(referenceMatrix({{"dataOffset", 256}, {"underscan", 3}}),
                           referenceMatrix({{"setImageDataOffsetValue", 256}, {"underscan", 3}})),
    };
    // Here the speed keeps its fraction: Nolicv3 is given 1600.9, unlike the tone curve among the
    // inputs. In the first entry the colour space is set without an output table and must have no
    // effect.
    const Stage outputs[] = {
        {{text("colorSpace", "not looked at")}},
        stage<Nolicv3>({text("outputLut", "Nolicv3")}, {{"Asa", 1600.9}, maxValue}),
        stage<GammaCurveV3>({text("outputLut", "GammaCurveV3"), text("colorSpace", "P3")},
                            {text("colorSpace", "P3"), maxValue}),
        stage<QLut>({text("outputLut", "qLut 16->12 bit"), text("setQuantizationPointsOutputLut", "99,65535")},
                    {text("setQuantizationPoints", "99,65535")}, QLutDirection::Compress),
    };
    constexpr int planes = 10;
    for (const Stage& input : inputs)
        for (const Stage& matrix : matrices)
            for (const Stage& output : outputs) {
                // The pointer differences are the indices into the three lists. "stages 1 0 2"
                // means ToneMapCurveV3, no matrix and GammaCurveV3.
                SCOPED_TRACE(formatString("stages %d %d %d", &input - inputs, &matrix - matrices, &output - outputs));
                Messages values{{"asa", 1600.9}, maxValue};
                Image image = referenceColors(planes);
                // One walk does both jobs: it collects the messages for the combined node and
                // takes the picture through the single nodes. The order matters, since tables and
                // matrix cannot be exchanged.
                for (const Stage* each : {&input, &matrix, &output}) {
                    values.insert(values.end(), each->values.begin(), each->values.end());
                    image = each->apply(image);
                }
                expectPlanes<OrvelLuMaLu>(values, planes, crcsOf(image));
            }
}

TEST(OrvelLuMaLu, MakesItsTablesAnewAfterEveryChange)
{
    // The order is part of the test. Each change builds on those before it, and the quantisation
    // lists come after the tables that use them have been chosen.
    const Messages changes{text("inputLut", "ToneMapCurveV3"),
                           text("outputLut", "Nolicv3"),
                           {"asa", 1e10},
                           {"asa", 200.0},
                           {"maxValue", 30000},
                           text("outputLut", "GammaCurveV3"),
                           text("colorSpace", "P3"),
                           text("inputLut", "qLut 16->12 bit"),
                           text("outputLut", "qLut 12->16 bit"),
                           text("setQuantizationPointsInputLut", "999,65535"),
                           text("setQuantizationLevelsInputLut", "1,32"),
                           text("setQuantizationPointsOutputLut", "999,65535"),
                           text("setQuantizationLevelsOutputLut", "1,32"),
                           text("inputLut", "None")};
    OperationRunner<OrvelLuMaLu> running;
    Messages sent;
    for (const NodeMessage& change : changes) {
        running.send(change.name, change.value);
        sent.push_back(change);
        // The fresh node gets all messages so far and the running one just the latest. A table
        // that was not made anew after its setting changed shows as a difference, reported with
        // the name of that message.
        OperationRunner<OrvelLuMaLu> fresh;
        configure(fresh, sent);
        EXPECT_EQ(crcsOf(running.run(referenceColors())), crcsOf(fresh.run(referenceColors()))) << change.name;
    }
}

TEST(OrvelLuMaLu, RefusesWhatItCannotUse)
{
    // The text that results when a table is chosen for which this stage supplies no parameters.
    // The names below are valid ones, but GammaCurveV3 is no input table here and ToneMapCurveV3
    // no output table.
    const std::string unset = "internal error: No parameters supplied";
    expectRefusal<OrvelLuMaLu>({}, 2, "Minimum 3 color channels required (input image has only 2)");
    expectRefusal<OrvelLuMaLu>({{"underscan", 20}}, 3, "underscan 20 does not fit");
    expectRefusal<OrvelLuMaLu>({text("inputLut", "GammaCurveV3")}, 3, unset);
    expectRefusal<OrvelLuMaLu>({text("outputLut", "ToneMapCurveV3")}, 3, unset);
    // The colour space "free" is refused here as well, although the single GammaCurveV3 node
    // accepts it.
    expectRefusal<OrvelLuMaLu>({text("outputLut", "GammaCurveV3"), text("colorSpace", "free")}, 3, unset);
    expectRefusal<OrvelLuMaLu>({text("outputLut", "Nolicv3"), {"maxValue", 0}}, 3, "invalid maxValue 0");
    expectRefusal<OrvelLuMaLu>({text("inputLut", "qLut 12->16 bit"), text("setQuantizationLevelsInputLut", "0")}, 3,
                               "level 0");
}

}
