/*
 * Lets memory run out at ever later allocations and checks that the engine and the decoder survive
 * it. A test usually hands `tryShortages` an attempt, which prepares with memory available, runs
 * one operation inside `runDuring`, and answers whether the shortage was met. An operation may
 * fail or succeed, but a success must be right and later work with enough memory must not suffer.
 * Pictures, settings and texts made without a shortage serve as the reference.
 */
#include "shortage/MemoryShortage.h"

#include "KovaRaw/KovaRaw.h"
#include "support/ArithmeticNodes.h"
#include "support/GraphRunner.h"
#include "support/RawFrames.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <optional>

// Null without a leak sanitizer.
extern "C" __attribute__((weak, visibility("default"))) void __lsan_disable();
extern "C" __attribute__((weak, visibility("default"))) void __lsan_enable();

namespace Kova::test
{
namespace
{

using KovaRaw::KovaRawDecoderSettings;
using HostImage = KovaRaw::RgbImageDataTpl<unsigned short>;

/// Begins the shortage ever later, once and for good, until the attempt answers that it has not met it.
void tryShortages(long interval, const std::function<bool(MemoryShortage)>& attempt)
{
    // With `first` = 2, two allocations succeed and the third fails; a single failure lets the
    // fourth succeed again. A failed check ends both loops, which otherwise might never reach an
    // attempt without a shortage.
    for (const bool isLasting : {false, true})
        for (long first = 0; !testing::Test::HasFailure(); first += interval) {
            SCOPED_TRACE(formatString("allocation %d fails %s", first, isLasting ? "for good" : "once"));
            if (!attempt({first, isLasting})) {
                // Work that allocates nothing would prove nothing.
                EXPECT_GT(first, 0);
                break;
            }
        }
}

/// TinyXML loses the element that it is reading or cloning when an allocation throws.
struct XmlLeaksIgnored
{
    XmlLeaksIgnored()
    {
        if (__lsan_disable)
            __lsan_disable();
    }
    ~XmlLeaksIgnored()
    {
        if (__lsan_enable)
            __lsan_enable();
    }
};

struct PublishingAdder : Adder
{
    void prepare(Frame& frame, const ImageShape&) override { frame.node.publish({{"gain", gain}}); }
};

/// A decoder with two threads, and two camera looks that have a LUT each.
class DecoderShortage : public testing::Test
{
protected:
    DecoderShortage()
    {
        for (int i = 0; i < 2; ++i) {
            KovaRawDecoderSettings& settings = looks[i].settings;
            settings.setDownscaleMode(KovaRaw::SD_FROM_2880PX);
            settings.setDeBayeringMode(KovaRaw::KOVARAW_DEBAYER_QEN_1_HW);
            settings.setLookMode(KovaRaw::KOVARAW_LOOK_ORVEL_VIDEO);
            settings.applyLook(true);
            std::vector<unsigned short> lut(4096);
            // The first table keeps each code and the second halves it, 1000 to 500, so that the
            // two pictures differ.
            for (std::size_t code = 0; code < lut.size(); ++code)
                lut[code] = static_cast<unsigned short>(code >> i);
            settings.setLookLut(lut.data(), 4096, 1);
            settings.applyLookLUT(true);
            decoder.setup(settings);
            looks[i].picture = read();
        }
        // Without a difference, a read with stale settings would go unnoticed.
        EXPECT_NE(looks[0].picture, looks[1].picture);
        decoder.setNumCpus(2);
    }

    struct Look
    {
        KovaRawDecoderSettings settings;
        std::vector<std::uint32_t> picture;
    };
    // The constructor leaves the decoder with the second look and `turn` begins with the first, so
    // each call brings a real change of settings.
    const Look& otherLook() { return looks[turn++ % 2]; }

    static std::vector<std::uint32_t> pictureOf(HostImage& image)
    {
        return crcsOf(makeImage(3, image.height(), image.width(),
                                [&](int plane, int y, int x) { return image.pix(plane, y, x); }));
    }
    // Uses whatever settings the decoder was last given. It returns a value and serves the
    // constructor, where gtest allows no ASSERT macros, so an error is only recorded.
    std::vector<std::uint32_t> read()
    {
        HostImage image;
        EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
        return pictureOf(image);
    }

    const RecordedFrame frame{2880, 16};
    KovaRaw::KovaRawImageDecoderExtended decoder;
    Look looks[2];
    int turn = 0;
};

}

/// Small enough to fail every allocation. The input stays the same, so only the change makes the nodes run.
TEST(EngineShortage, LosesNoChange)
{
    // The input 100 passes through `a`, which adds its gain, and `b`, which adds 1.
    GraphRunner graph(
        {imageNodeType<PublishingAdder>("Publishing", {1, 0, 0, 0}), imageNodeType<Adder>("Adder", {1, 0, 0, 0})});
    graph.engine
        .setXmlData("<ipgraph><node id='ImageInput' type='ImageInput'/>"
                    "<node id='a' type='Publishing'><connection parent='ImageInput'/></node>"
                    "<node id='b' type='Adder'><connection parent='a'/></node></ipgraph>")
        .throwIfError();
    graph.engine.setRenderTarget({"b"}).throwIfError();
    Image input = makeImage(1, 1, 1, [](int, int, int) { return 100; });
    graph.setInput(input);
    ASSERT_EQ(graph.run(), "");

    const auto pixel = [&] { return std::get<Image>(graph.last.outputs.at(0).value).plane(0).rowAddress(0)[0]; };
    const auto expectChange = [&](MemoryShortage shortage, int expected) {
        ErrorValue result;
        const bool wasShort = runDuring(shortage, [&] { result = asResult([&] { return graph.engine.process({}); }); });
        // The shortage may cost the run but not make it report success with an old pixel.
        EXPECT_TRUE(result.isError() || pixel() == expected);
        // The input has not changed, so the new pixel appears only if the failed run kept the
        // change pending.
        EXPECT_EQ(graph.run(), "");
        EXPECT_EQ(pixel(), expected);
        return wasShort;
    };
    int gain = 1;
    tryShortages(1, [&](MemoryShortage shortage) {
        // A new gain each time, as an unchanged node would not run. The first attempt sets 2 and
        // expects 103.
        graph.set("Publishing", "a", "gain", ++gain);
        return expectChange(shortage, 101 + gain);
    });
    bool isDisabled = false;
    tryShortages(1, [&](MemoryShortage shortage) {
        // Flips on each attempt: disabled, `a` passes 100 on and `b` makes it 101; enabled, the
        // last gain counts again.
        isDisabled = !isDisabled;
        graph.set("Publishing", "*", "disable", isDisabled);
        return expectChange(shortage, isDisabled ? 101 : 101 + gain);
    });
}

TEST(EngineShortage, ThreadsThatHaveStartedAreJoined)
{
    ThreadPool pool;
    ParallelProcessor processor;
    processor.setThreadPool(&pool);
    processor.setThreadingModel(ThreadingModel::Native);
    tryShortages(1, [&](MemoryShortage shortage) {
        ErrorValue result;
        const bool wasShort =
            runDuring(shortage, [&] { result = asResult([&] { return processor.run(3, [](int) {}); }); });
        // No failure may be swallowed: there is an error exactly when an allocation failed. Pool
        // and processor are then used again by the next attempt.
        EXPECT_EQ(result.isError(), wasShort);
        return wasShort;
    });
}

TEST(EngineShortage, AnErrorThatCannotBeCopiedIsStillAnError)
{
    // Long enough that a copy has to allocate. If that fails while throwing, another exception
    // takes its place, and the result must still be an error.
    const ErrorValue error(7, "a text that is too long to be kept inside of a string");
    tryShortages(1, [&](MemoryShortage shortage) {
        ErrorValue result;
        const bool wasShort = runDuring(shortage, [&] { result = asResult([&] { error.throwIfError(); }); });
        EXPECT_TRUE(result.isError());
        return wasShort;
    });
}

TEST_F(DecoderShortage, AReadFailsOrIsRightAndTheNextIsRight)
{
    tryShortages(47, [&](MemoryShortage shortage) {
        const Look& look = otherLook();
        EXPECT_STREQ(decoder.setup(look.settings).getMsg(), "");
        HostImage image;
        KovaRaw::ErrorValue result;
        const bool wasShort = runDuring(shortage, [&] { result = decoder.read(image, frame.data(), frame.size()); });
        EXPECT_TRUE(result.isError() ? result.getErrorCode() != 0 : pictureOf(image) == look.picture);
        // No setup in between: the failed read must leave the decoder usable with its settings.
        EXPECT_EQ(read(), look.picture);
        return wasShort;
    });
}

TEST_F(DecoderShortage, AFailedSetupLeavesNoOldSettingsToReadWith)
{
    tryShortages(211, [&](MemoryShortage shortage) {
        const Look& look = otherLook();
        KovaRaw::ErrorValue result;
        const bool wasShort = runDuring(shortage, [&] { result = decoder.setup(look.settings); });
        HostImage image;
        // After a failed setup the read must give the same error rather than a picture with the
        // previous look; after a good one both codes are 0.
        EXPECT_EQ(decoder.read(image, frame.data(), frame.size()).getErrorCode(), result.getErrorCode());
        EXPECT_STREQ(decoder.setup(look.settings).getMsg(), "");
        EXPECT_EQ(read(), look.picture);
        return wasShort;
    });
}

/// A copy and a reader that was never set up build their graphs within their first read.
TEST_F(DecoderShortage, AFirstReadThatFailsSpoilsNoLaterOne)
{
    const XmlLeaksIgnored leaksIgnored;
    const TemporaryDirectory directory;
    const std::string path = directory.write("frame", std::string(frame.data(), frame.size()));
    KovaRaw::KovaRawImageReader setUp;
    setUp.setup(looks[0].settings);
    // The reference and each attempt read through fresh copies, so `source` never builds a graph
    // and each first read has to.
    for (const KovaRaw::KovaRawImageReader& source : {setUp, KovaRaw::KovaRawImageReader()}) {
        HostImage expected;
        ASSERT_STREQ(KovaRaw::KovaRawImageReader(source).read(expected, path.c_str()).getMsg(), "");
        tryShortages(2003, [&](MemoryShortage shortage) {
            KovaRaw::KovaRawImageReader reader(source);
            HostImage image;
            const bool wasShort = runDuring(shortage, [&] { reader.read(image, path.c_str()); });
            EXPECT_STREQ(reader.read(image, path.c_str()).getMsg(), "");
            EXPECT_EQ(pictureOf(image), pictureOf(expected));
            return wasShort;
        });
    }
}

/// It would take over the frame's settings if it succeeded.
TEST_F(DecoderShortage, AFailedReadWithMetadataKeepsTheSettings)
{
    tryShortages(23, [&](MemoryShortage shortage) {
        // Needed for each attempt, since a successful read replaces these settings by those of the
        // frame.
        decoder.setup(looks[1].settings);
        KovaRaw::RawImageMetadata metadata;
        HostImage image;
        KovaRaw::ErrorValue result;
        const bool wasShort =
            runDuring(shortage, [&] { result = decoder.read(metadata, image, frame.data(), frame.size()); });
        KovaRawDecoderSettings settings;
        decoder.getSetup(settings);
        // Equal exactly when the read failed. This relies on the frame's settings differing from
        // the second look.
        EXPECT_EQ(settings == looks[1].settings, result.isError());
        return wasShort;
    });
}

TEST_F(DecoderShortage, ADecoderEndsWithoutNeedingMemory)
{
    std::optional<KovaRaw::KovaRawImageDecoder> used(decoder);
    HostImage image;
    ASSERT_STREQ(used->read(image, frame.data(), frame.size()).getMsg(), "");
    // Even the first allocation would fail, and false means that none was tried.
    EXPECT_FALSE(runDuring({0, true}, [&] { used.reset(); }));
}

TEST_F(DecoderShortage, AnExportFailsOrIsRight)
{
    const XmlLeaksIgnored leaksIgnored;
    // The buffer passes to the caller, who has to release it with `free`; a null one reads as
    // empty text.
    const auto takeText = [](void* output) {
        const std::string text = output ? static_cast<const char*>(output) : "";
        std::free(output);
        return text;
    };
    for (const int mode : {0, 2 + (1 << 16)}) {
        void* whole = nullptr;
        ASSERT_EQ(decoder.init(mode, whole), 0);
        const std::string expected = takeText(whole);
        tryShortages(53, [&](MemoryShortage shortage) {
            void* output = nullptr;
            int answer = 0;
            const bool wasShort = runDuring(shortage, [&] { answer = decoder.init(mode, output); });
            // Either the whole text with answer 0, or 666 and no text; a partial text fails the
            // check.
            EXPECT_EQ(std::pair(answer, takeText(output)),
                      answer == 0 ? std::pair(0, expected) : std::pair(666, std::string()));
            return wasShort;
        });
    }
}

TEST_F(DecoderShortage, ALookFileIsTakenWholeOrNotAtAll)
{
    const XmlLeaksIgnored leaksIgnored;
    const TemporaryDirectory directory;
    const std::string path = directory.write("look.xml", "<kovacam><ToneMapLut rows='2' cols='1'>5 6</ToneMapLut>"
                                                         "<Saturation>0.5</Saturation></kovacam>");
    tryShortages(1, [&](MemoryShortage shortage) {
        KovaRawDecoderSettings settings = looks[0].settings;
        KovaRaw::ErrorValue result;
        const bool wasShort = runDuring(shortage, [&] { result = settings.loadLookParameterFile(path.c_str()); });
        // Both values are old or both come from the file; a mixture would mean a half-loaded look.
        EXPECT_EQ(std::pair(settings.getLookLutDepth(), settings.getCDLSaturationParameter()),
                  result.isError() ? std::pair(4096, 1.0) : std::pair(2, 0.5));
        return wasShort;
    });
}

}
