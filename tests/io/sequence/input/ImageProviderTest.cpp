/*
 * Checks image providers: which calls a read makes, how errors are worded, what the test pattern
 * draws, how fast its frames come and how they reach a texture. Frame is a buffer element of
 * 16-bit samples that a provider fills and rowText turns into characters. ScriptedProvider reveals
 * the order of calls, while patternFrom builds a provider that draws a chosen number on its first
 * read.
 */
#include "io/sequence/input/ScriptedProvider.h"
#include "io/sequence/input/TestPatternProvider.h"
#include "ostra/ImageCopies.h"
#include "support/EglContextManager.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cstring>

namespace Kova
{
using namespace test;

namespace
{

struct Frame : BufferElement
{
    Frame(std::uint32_t columns, std::uint32_t rows) : Frame(columns, rows, columns * rows * 2) {}
    Frame(std::uint32_t columns, std::uint32_t rows, std::uint64_t bytes) : BufferElement(bytes)
    {
        width = columns;
        height = rows;
    }
    const std::uint16_t* row(int y) const { return static_cast<const std::uint16_t*>(data()) + y * int(width); }
    std::string rowText(int y) const
    {
        std::string text;
        for (std::uint32_t x = 0; x < width; ++x)
            text += row(y)[x] == 65000 ? '#' : row(y)[x] == 0 ? '.' : '?';
        return text;
    }
};

// A read draws the number after the stored one, so number - 1 makes the first frame show number:
// for 7, the provider starts from 6.
TestPatternProvider patternFrom(std::uint32_t number, int margin = 10, ostra::Gpu* gpu = nullptr)
{
    return TestPatternProvider({number - 1, margin, 0.0, 0.05, gpu});
}

}

TEST(ImageProvider, KeepsOneSourceOpenAndNamesWhatFailed)
{
    ScriptedProvider provider;
    std::string calls, failing;
    provider.onCall = [&](const std::string& call) {
        calls += call + ", ";
        return call == failing ? ErrorValue("no %s", call) : ErrorValue();
    };
    // Both are refused before the provider is called: the string compared below starts with the
    // later open of a, and empty keeps its provider name undefined.
    Frame flat(2, 0, 4), empty(2, 1, 0), frame(2, 1);
    EXPECT_EQ(provider.read("a", flat).message(), "Image size is invalid.");
    EXPECT_EQ(provider.read("a", empty).message(), "Element buffer size is invalid.");
    EXPECT_EQ(empty.providerName, "undefined");

    for (const char* source : {"a", "a", "b"})
        EXPECT_EQ(provider.read(source, frame).message(), "");
    EXPECT_EQ(calls, "open a, read, read, close, open b, read, ");
    EXPECT_EQ(frame.providerName + "," + frame.sourceName + "," + frame.note, "Scripted,b,");

    // Each pass lets the step that failed before succeed, so the read of c gets one step further:
    // close, then open, then read.
    for (const char* call : {"close", "open c", "read"}) {
        failing = call;
        EXPECT_EQ(provider.read("c", frame).message(), "Scripted failed\n  - no " + failing);
    }
    // The failed read left c open, so stop still has a source to close and reports the error of
    // that close.
    failing = "close";
    EXPECT_EQ(provider.stop().message(), "Error destroying image provider.\n  - no close");
}

TEST(TestPattern, DrawsItsNumberInBlocks)
{
    Frame frame(320, 200);
    // Bytes of 1 make each sample 257, which rowText shows as '?', so a pixel that the provider
    // leaves unwritten fails the comparison.
    std::memset(frame.data(), 1, frame.size());
    ASSERT_EQ(patternFrom(7).read("", frame).message(), "");
    const auto inkAt = [](std::size_t left, std::size_t length) {
        return std::string(320, '.').replace(left, length, length, '#');
    };
    // The 7 covers rows 16 to 183 and columns 118 to 201, which leaves 16 rows free above and
    // below it and 118 columns on either side.
    EXPECT_EQ(frame.rowText(15), inkAt(0, 0));
    EXPECT_EQ(frame.rowText(16), inkAt(118, 84));
    EXPECT_EQ(frame.rowText(39), inkAt(118, 84));
    EXPECT_EQ(frame.rowText(40), inkAt(178, 24));
    EXPECT_EQ(frame.rowText(183), inkAt(118, 24));
    EXPECT_EQ(frame.rowText(184), inkAt(0, 0));
    EXPECT_EQ(frame.metaData.get<std::string>("test"), "test metadata");

    // Beyond the largest signed number, in a frame that has no room for it.
    Frame wide(81, 14), tiny(5, 3);
    ASSERT_EQ(patternFrom(4123567890, 1).read("", wide).message(), "");
    EXPECT_EQ(wide.rowText(4), ".##.##....##..##..##..##......##.######..##.##.......##..##...##.##...##..##..##.");
    ASSERT_EQ(patternFrom(10, 1).read("", tiny).message(), "");
    EXPECT_EQ(tiny.rowText(0), "##..#");
}

TEST(TestPattern, RefusesAnElementThatIsTooSmall)
{
    // The first is one byte short. For the second, columns * rows * 2 wraps to 0 in 32 bits, so a
    // size check without wider arithmetic would accept its 16 bytes.
    Frame small(320, 200, 320 * 200 * 2 - 1), wrapping(0x80000000, 0x80000000, 16);
    for (Frame* frame : {&small, &wrapping})
        EXPECT_EQ(patternFrom(1).read("", *frame).message(),
                  "Test Pattern failed\n  - Element buffer size is invalid.");
}

TEST(TestPattern, KeepsItsPaceAndTellsItToTheMonitor)
{
    PerformanceMonitor monitor;
    TestPatternProvider pattern;
    pattern.setPerformanceMonitor(&monitor);
    pattern.createSensor();
    PerformanceSensor& sensor = *monitor.sensors().at(0);
    EXPECT_EQ(sensor.name(), "Test Pattern");
    // A disabled sensor drops its updates, so it must be on before the first read. That read has
    // no earlier frame to measure from and leaves 0.
    sensor.setEnabled(true);

    Frame frame(32, 20);
    pattern.read("", frame);
    EXPECT_EQ(sensor.reading().value, 0.0);
    pattern.read("", frame);
    EXPECT_GT(sensor.reading().value, 0.0);
    // The sleep is in whole milliseconds, so a frame may take 39 of the 40.
    EXPECT_LE(sensor.reading().value, 1000.0 / 39.0);
    pattern.stop();
    EXPECT_EQ(sensor.reading().value, 0.0);
}

TEST(ImageProvider, UploadsFramesIntoOneTexturePerSize)
{
    TestGpu host;
    TestPatternProvider pattern = patternFrom(1, 1, &host.gpu);
    std::vector<int> ids;
    // The first two passes have the same size and must share storage; the third is narrower and
    // must not.
    for (const std::uint32_t width : {33u, 33u, 21u}) {
        Frame frame(width, 17);
        ostra::Texture texture(nullptr);
        ASSERT_EQ(pattern.read("", frame).message(), "");
        ASSERT_EQ(pattern.provideTexture(frame, texture).message(), "");
        ids.push_back(texture.storageId());
        Image image(1, 17, int(width), {}, Memory::StandardMemAllocator());
        ASSERT_EQ(ostra::textureToImage(texture, image).message(), "");
        // The address of row y + 1 serves as the end of row y, since the rows lie in memory
        // without gaps.
        for (int y = 0; y < 17; ++y)
            EXPECT_TRUE(std::equal(frame.row(y), frame.row(y + 1), image.plane(0).rowAddress(y))) << y;
    }
    EXPECT_EQ(ids[0], ids[1]);
    EXPECT_NE(ids[1], ids[2]);

    ostra::Texture texture(nullptr);
    EXPECT_EQ(pattern.provideTexture(Frame(0, 2, 8), texture).message(), "Image size is invalid.");
    const std::string withoutGpu = patternFrom(1).provideTexture(Frame(2, 2), texture).message();
    EXPECT_EQ(withoutGpu.find("Failed providing texture for buffer.\n"), 0u) << withoutGpu;
}

}
