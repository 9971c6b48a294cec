/*
 * Gives the reader tests a common fixture and a few helpers for comparing samples and errors. A
 * test hands over the bytes of a file; the fixture writes them to a temporary directory, opens a
 * new reader on them and keeps it for further calls. Reading then goes through the fixture, which
 * repeats each successful read to find samples that were left unwritten.
 */
#pragma once

#include "io/readers/SkImgReadOp.h"
#include "support/ImageFiles.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <vector>

namespace Kova::test
{

/// For each plane its samples, row by row.
using Planes = std::vector<std::vector<int>>;

// Goes by row address and copies only the visible columns, so padding between rows never gets into
// a comparison.
inline Planes planesOf(const Image& image)
{
    Planes planes(image.planeCount());
    for (int plane = 0; plane < image.planeCount(); ++plane)
        for (int y = 0; y < image.rows(); ++y)
            std::copy_n(image.plane(plane).rowAddress(y), image.cols(), std::back_inserter(planes[plane]));
    return planes;
}

/// What the default LUT makes of these samples.
inline Planes stretched(int bits, Planes planes)
{
    for (std::vector<int>& plane : planes)
        for (int& sample : plane)
            sample = static_cast<int>(sample * 65535.0 / ((1 << bits) - 1) + 0.5);
    return planes;
}

// Packs three values of 10 bits from the top down and leaves the two lowest bits 0, so fields(1,
// 2, 3) is 0x0040200C. Nothing is masked: a value above 1023 would spill into its neighbour.
inline std::uint32_t fields(std::uint32_t first, std::uint32_t second, std::uint32_t third)
{
    return first << 22 | second << 12 | third << 2;
}

// The text may be any part of the message, so a test can leave out paths and numbers.
inline testing::AssertionResult failsWith(const ErrorValue& result, const std::string& text)
{
    if (result.isError() && result.message().find(text) != std::string::npos)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << "wanted '" << text << "', got '" << result.message() << "'";
}

template <class Reader>
class ReaderTest : public testing::Test
{
protected:
    using Refusals = std::vector<std::pair<FileBytes, std::string>>;

    ReaderTest() { BasicLogger::instance().disableAll(); }

    // Replaces the reader and the file of the call before, so a reference from an earlier open()
    // must not be used any more.
    Reader& open(const FileBytes& file, const std::string& options = "", const std::string& lut = "auto")
    {
        reader = std::make_unique<Reader>(directory.write("picture", file.bytes), lut);
        EXPECT_EQ(reader->open().message(), "");
        EXPECT_EQ(reader->setLoaderOptions(options).message(), "");
        return *reader;
    }

    /// Reads twice, the second time over other samples: both must give the same.
    Planes read()
    {
        EXPECT_EQ(reader->read(metaData, false).message(), "");
        const Planes first = planesOf(reader->image());
        // The copy shares its samples with the reader's image, so the fill reaches what the second
        // read writes over. A sample that the reader skips would stay 0xABCD.
        Image view = reader->image();
        for (int plane = 0; plane < view.planeCount(); ++plane)
            view.plane(plane).fill(0xABCD);
        reader->read(metaData, false);
        EXPECT_EQ(planesOf(reader->image()), first);
        return first;
    }
    Planes read(const FileBytes& file, const std::string& options = "", const std::string& lut = "auto")
    {
        open(file, options, lut);
        return read();
    }

    // Opening and setting the options must still succeed; the error has to come from read().
    void expectRefused(const Refusals& refusals, const std::string& options = "")
    {
        for (const auto& [file, text] : refusals)
            EXPECT_TRUE(failsWith(open(file, options).read(metaData, false), text));
    }
    void expectRefusedBeforeAllocating(const Refusals& refusals)
    {
        // Goes one by one because each open() replaces the reader, whose image must be looked at
        // first.
        for (const auto& refusal : refusals) {
            expectRefused({refusal});
            EXPECT_TRUE(reader->image().isEmpty()) << refusal.second;
        }
    }

    /// The value of the line whose label begins so.
    std::string printed(const std::string& label) const
    {
        ImageInfo info;
        reader->print(info, true);
        for (const auto& line : info.lines)
            if (line.first.rfind(label, 0) == 0)
                return line.second;
        return "no such line";
    }

    TemporaryDirectory directory;
    MetaDataMap metaData;
    // Declared last and so destroyed first, before the directory that holds its file.
    std::unique_ptr<Reader> reader;
};

}
