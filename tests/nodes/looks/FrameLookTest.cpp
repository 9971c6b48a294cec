/*
 * Tests three look nodes on small frames: one that puts a look from an XML file into the metadata,
 * one that applies and exports the packed LUT found there, and one that applies a tone curve from
 * the camera generator or from a file. Each test sends parameters to a FrameRunner, runs frames
 * and checks pixels, metadata or error texts. The runner also acts as the hub's subscriber and
 * storage, so that published LUTs and saved settings can be counted.
 */
#include "nodes/looks/KovaLookLutDecoder.h"
#include "nodes/looks/KovaLookModifier.h"
#include "nodes/looks/OrvelLookToneMapLut.h"

#include "foundation/metadata/FileHeader.h"
#include "graph/messages/NodeComHub.h"
#include "support/OperationRunner.h"
#include "support/TemporaryDirectory.h"
#include "support/TestImages.h"

#include <gtest/gtest.h>

#include <cstring>

namespace Kova
{
using namespace test;

using Lut = SKlut<std::uint16_t>;

const std::string overwrite = "overwrite";
const std::string remove = "remove";

std::string lookWithLut(int rows, int columns, int factor = 1)
{
    std::string numbers;
    // The modulo keeps the numbers within 16 bits: with factor 17, entry 3855 is 65535 and entry
    // 3856 starts again at 16.
    for (int i = 0; i < rows * columns; ++i)
        numbers += formatString("%d ", i * factor % 65536);
    return formatString("<kovacam><ToneMapLut rows='%d' cols='%d'>%s</ToneMapLut><Saturation>0.5</Saturation>"
                        "<PrinterLight>0.1 0.2 0.3</PrinterLight><SOPNode><Power>1 2 3</Power></SOPNode></kovacam>",
                        rows, columns, numbers);
}

PackedLookLut packedLut(const std::function<int(int)>& formula)
{
    std::vector<std::uint16_t> entries(lookLutEntries);
    // The cast wraps at 65536 as the modulo in lookWithLut does. For i * 17 the last entry is
    // 69615 - 65536 = 4079 in both, so the two can be compared.
    for (std::size_t i = 0; i < entries.size(); ++i)
        entries[i] = static_cast<std::uint16_t>(formula(static_cast<int>(i)));
    const auto packed = packLookLut(entries);
    return {packed.begin(), packed.end()};
}

template <class Operation>
class FrameRunner : public OperationRunner<Operation>, private NodeComStorage
{
public:
    FrameRunner()
    {
        this->node().setComChannel(&m_channel);
        m_hub.subscribe(this->node().getId(), "*", 1);
        // Takes the first message of each post and expects a Lut in it; any other type makes
        // any_cast throw.
        m_hub.notification().connect([this](const ElementIdHashedString&, int, const std::vector<NodeMessage>& posted) {
            published.push_back(boost::any_cast<Lut>(posted.at(0).value));
        });
    }
    /// What the node makes of one sample.
    int sample(int value)
    {
        // Reads the last pixel of the last plane, so a node that stops short of the end of a row,
        // or after the first plane, is noticed.
        return this->run(makeImage(2, 5, 40, [=](int, int, int) { return value; })).plane(1).rowAddress(4)[39];
    }
    std::string failure()
    {
        // Turns what the frame throws into a text to search. A frame that succeeds has no such
        // text, so the searches in the tests fail.
        return asResult([&] { sample(0); }).message();
    }
    const MetaDataMap& result() { return this->node().getOutPort("out").getMetaData(); }

    std::vector<Lut> published;
    std::vector<std::string> saved;

private:
    ErrorValue save(const ElementIdHashedString&, const NodeMessage& value) override
    {
        // Only the name is kept. The empty ErrorValue reports success to the hub.
        saved.push_back(value.name);
        return {};
    }

    // The hub gets this object as its storage and the channel gets the hub, so the hub must be
    // declared before the channel.
    NodeComHub m_hub{this};
    NodeComChannel m_channel{&m_hub};
};

TEST(KovaLookModifier, NamesTheLookAfterItsFile)
{
    const TemporaryDirectory directory;
    // A trailing dot is cut off like an extension, and a file name of a single letter gives an
    // empty look name.
    for (const auto& [file, name] : {std::pair{"warm.", "warm"}, {"warm", "warm"}, {"w", ""}}) {
        FrameRunner<KovaLookModifier> runner;
        runner.send("lookFileName", directory.write(file, lookWithLut(4096, 1, 17)));
        runner.run(noiseImage(3, 4, 4));
        EXPECT_STREQ(findFileHeader(runner.result())->imageContentInfo.Look.Name, name) << file;
    }
}

TEST(KovaLookModifier, ReplacesTheLookOfAFrame)
{
    const TemporaryDirectory directory;
    const std::string name = "a.name.that.has.more.than.32.characters";
    directory.write(name + ".xml", lookWithLut(4096, 1, 17));
    FrameRunner<KovaLookModifier> runner;
    const Image input = noiseImage(3, 4, 4);
    runner.shareInput();

    runner.run(input);
    EXPECT_EQ(runner.result().count(fileHeaderEntry), 0U); // no look file yet

    runner.send("lookFileName", directory.path() + "\\" + name + ".xml");
    runner.send("lookFileName", directory.file(name + ".xml"));
    // The node touches only metadata, so the output must still share the pixels of the input.
    EXPECT_TRUE(runner.run(input).plane(0).sharesPixelsWith(input.plane(0)));
    // The input came without a header, so the node has to make one before it can store the look.
    SharedFileHeader header = findFileHeader(runner.result());
    ASSERT_TRUE(header);
    EXPECT_EQ(header->Version, 3U);
    EXPECT_EQ(header->imageContentInfo.ColorProcessingVersion, 4U);
    const KovaRawMeta::LookInfo& look = header->imageContentInfo.Look;
    // The 39 characters are cut to 32, which fill the field and leave no room for a terminating
    // zero; hence the explicit size.
    EXPECT_EQ(std::string(look.Name, sizeof look.Name), name.substr(0, 32));
    EXPECT_EQ(look.LutPresent, 1U);
    // 4096 entries of 12 bits take 4096 * 12 / 8 = 6144 bytes.
    EXPECT_EQ(look.LutSize, 6144U);
    EXPECT_EQ(look.Saturation, 0.5F);
    // The XML gives a power but no slope, so the slope must be the neutral 1.
    EXPECT_EQ(look.Slope[1], 1.0F);
    EXPECT_EQ(look.Power[2], 3.0F);
    EXPECT_EQ(look.PrinterLights[0], 0.1F);
    EXPECT_EQ(look.Mode, KovaRawMeta::unsetField);
    EXPECT_EQ(runner.result().get<PackedLookLut>(lookLutEntry), packedLut([](int i) { return i * 17; }));

    // What came before the node keeps the look that it had.
    runner.metaData() = runner.result();
    runner.send("mode", remove);
    runner.run(input);
    EXPECT_EQ(runner.result().count(lookLutEntry), 0U);
    const KovaRawMeta::LookInfo removed = findFileHeader(runner.result())->imageContentInfo.Look;
    EXPECT_EQ(std::string(removed.Name, sizeof removed.Name), std::string(32, '\0'));
    EXPECT_EQ(removed.LutPresent, 0U);
    // Removing clears the name and the LUT flag, but the grading values stay.
    EXPECT_EQ(removed.Saturation, 0.5F);
    // This still refers to the header of the earlier frame, which shows that the node changed a
    // copy and not the shared header.
    EXPECT_EQ(look.LutPresent, 1U);

    // Removing a look must not create a header where there was none.
    runner.metaData().erase(fileHeaderEntry);
    runner.run(input);
    EXPECT_EQ(runner.result().count(fileHeaderEntry), 0U);
}

TEST(KovaLookModifier, RefusesOtherLuts)
{
    const TemporaryDirectory directory;
    FrameRunner<KovaLookModifier> runner;
    EXPECT_EQ(runner.send("mode", std::string("Remove")).returnType, MsgReturnType::MsgInvalid);
    const struct
    {
        // A look without any LUT gets the same refusal as one with 1024 entries. The third case
        // has the right number of rows, so it reaches the check for channels.
        std::string content;
        const char* message;
    } cases[] = {{"<kovacam/>", "Only 12 bit LUTs are supported"},
                 {lookWithLut(1024, 1), "Only 12 bit LUTs are supported"},
                 {lookWithLut(4096, 3), "Only single channel LUTs are supported"},
                 {"<look/>", "Malformed XML: No <kovacam> element found"}};
    for (const auto& c : cases) {
        // The count of files grows with each write, so every case has a path that the node has not
        // seen before.
        runner.send("lookFileName", directory.write(formatString("%d.xml", directory.fileCount()), c.content));
        // The second frame must fail like the first: a file that was refused once may not count as
        // loaded.
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_NE(runner.failure().find(c.message), std::string::npos) << c.message;
    }
    runner.send("lookFileName", std::string());
    EXPECT_NE(runner.failure().find("Error reading XML file"), std::string::npos);
}

TEST(KovaLookLutDecoder, AppliesPublishesAndWrites)
{
    const TemporaryDirectory directory;
    FrameRunner<KovaLookLutDecoder> runner;
    // The entry holds an int, which does no harm while applyLut is off. Once it is on, the wrong
    // type and then the wrong size are errors, while a missing entry leaves the samples alone.
    runner.metaData().set(lookLutEntry, 1); // of no interest yet
    EXPECT_EQ(runner.sample(1234), 1234);
    runner.send("applyLut", true);
    EXPECT_NE(runner.failure().find("boost::bad_any_cast"), std::string::npos);
    runner.metaData().set(lookLutEntry, PackedLookLut(1));
    EXPECT_NE(runner.failure().find("1 bytes"), std::string::npos);
    runner.metaData().erase(lookLutEntry);
    EXPECT_EQ(runner.sample(1234), 1234);

    runner.send("displayLut", true);
    runner.send("outputFile", directory.file("look.rawlut"));
    EXPECT_EQ(runner.sample(1234), 1234);
    ASSERT_EQ(runner.published.size(), 1U);
    // Without a LUT in the metadata an empty one is published, and no file is written.
    EXPECT_TRUE(runner.published[0].isEmpty());
    EXPECT_TRUE(runner.saved.empty());
    EXPECT_EQ(directory.fileCount(), 0);

    runner.metaData().set(lookLutEntry, packedLut([](int i) { return i; }));
    // One entry spans 65535 / 4095, about 16.004 codes, so entry 2048 begins at 32775.5. Sample
    // 32775 still falls into entry 2047, which scales back to 32759; sample 32776 takes entry
    // 2048, which gives 32776.
    for (const auto& [in, out] : {std::pair(0, 0), {32775, 32759}, {32776, 32776}, {65535, 65535}})
        EXPECT_EQ(runner.sample(in), out);
    // The published LUT keeps its 12 bit codes; only the pixels are scaled to 16 bits.
    EXPECT_EQ(runner.published.back().channel(0)[4095], 4095);
    // The file has two bytes for each of the 4096 entries, not the packed 6144 bytes.
    EXPECT_EQ(readFile(directory.file("look.rawlut"), 9999).size(), 8192U);

    runner.metaData().set(lookLutEntry, packedLut([](int i) { return 4095 - i; }));
    std::filesystem::remove(directory.file("look.rawlut"));
    EXPECT_EQ(runner.sample(65535), 0);
    EXPECT_EQ(directory.fileCount(), 0); // one file for each name
    runner.send("outputFile", directory.file("no/such/directory"));
    for (int frame = 0; frame < 2; ++frame)
        EXPECT_NE(runner.failure().find("Could not write Look LUT to file"), std::string::npos);
}

TEST(OrvelLookToneMapLut, AppliesTheCameraCurveOrAFile)
{
    FrameRunner<OrvelLookToneMapLut> runner;
    ToneMapCurveV3Generator camera;
    for (const int asa : {800, 200}) {
        runner.send("Asa", asa);
        const Lut& curve = camera.lutFor(0.5, 0.5, asa, defaultNolicv3Parameters, 65535, {});
        for (const int sample : {6085, 32768, 50000})
            EXPECT_EQ(runner.sample(sample), curve.channel(0)[sample]);
    }
    // Six frames ran, but a curve is published only when it changes, here once for each Asa value.
    EXPECT_EQ(runner.published.size(), 2U);

    runner.send("mode", std::string("File"));
    EXPECT_NE(runner.failure().find("not lut file specified"), std::string::npos);
    const TemporaryDirectory directory;
    const auto read = [&](int depth, int slope) {
        Lut lut(1, static_cast<std::uint32_t>(depth));
        for (int i = 0; i < depth; ++i)
            lut.channel(0)[i] = static_cast<std::uint16_t>(i * slope);
        const std::string path = directory.file(formatString("%d.lut", depth));
        lut.writeFile(path, LutWriteMode::Text).throwIfError();
        runner.send("LutFile", path);
    };
    read(4096, 1);
    EXPECT_EQ(runner.sample(65535), 65535);
    EXPECT_EQ(runner.sample(0), 0);
    // A shorter LUT is expanded to an entry for each 16 bit code before it is published.
    EXPECT_EQ(runner.published.back().depth(), 65536U);
    EXPECT_EQ(runner.saved.size(), runner.published.size());
    // The last entry is 1023 * 2 = 2046, beyond the 1023 that stands for full scale at this depth.
    // The result must stop at 65535 and not wrap.
    read(1024, 2);
    EXPECT_EQ(runner.sample(65535), 65535);
    read(65536, 1);
    EXPECT_EQ(runner.sample(777), 777);
    for (const int depth : {1, 65537}) {
        read(depth, 1);
        for (int frame = 0; frame < 2; ++frame)
            EXPECT_NE(runner.failure().find(formatString("luts with %d values are not supported", depth)),
                      std::string::npos);
    }
    runner.send("mode", std::string("camera"));
    EXPECT_NE(runner.failure().find("invalid preset camera"), std::string::npos);
}

}
