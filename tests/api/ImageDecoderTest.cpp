/*
 * Runs the image decoder and the file reader on synthetic frames and checks pictures, error codes,
 * memory use and the state kept between calls. Most tests build settings with quickSettings(),
 * read a frame into an image and reduce it with sumsOf() to one checksum per channel, so that two
 * pictures can be compared whatever their memory layout. Several tests reuse one decoder on
 * purpose: a setup, a refused frame or a failed read must leave no trace in the pictures that
 * follow. The geometry tests instead measure a white square in the decoded picture.
 */
#include "KovaRaw/KovaRaw.h"
#include "api/settings/DownscaleModes.h"
#include "foundation/memory/MemoryManager.h"
#include "support/EnvironmentVariable.h"
#include "support/RawFrames.h"
#include "support/TemporaryDirectory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <functional>
#include <future>
#include <limits>
#include <vector>

#include <dlfcn.h>
#include <malloc.h>
#include <zlib.h>

using Kova::test::greyFrame;
using Kova::test::RecordedFrame;
using namespace KovaRaw;

namespace
{

using Image = RgbImageDataTpl<unsigned short>;
using Change = std::function<void(KovaRawDecoderSettings&)>;

// Made at the first call and then shared by the tests, hence const. A test that needs other header
// values changes a copy.
const RecordedFrame& referenceFrame()
{
    static const RecordedFrame frame(2880, 1620);
    return frame;
}

KovaRawDecoderSettings quickSettings(const Change& change = {})
{
    KovaRawDecoderSettings settings;
    settings.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
    // Calling an empty std::function would throw, and the default argument is empty.
    if (change)
        change(settings);
    return settings;
}

/// A white square in the middle of a grey picture, recorded through a lens that squeezes.
RecordedFrame squareFrame(KovaRawPrivate::PictureSize size, double squeeze)
{
    // The square is narrowed by the squeeze, so that stretching the picture by the same factor
    // makes it square again. In a 2880 x 1620 frame with a squeeze of 2.0 it is 486 rows high and
    // 243 columns wide, from row 567 up to row 1052.
    RecordedFrame frame = greyFrame(size.width, size.height, {1500});
    const int height = size.height * 3 / 10;
    const int width = static_cast<int>(height / squeeze);
    for (int y = (size.height - height) / 2; y < (size.height + height) / 2; ++y)
        std::fill_n(frame.samples() + y * size.width + (size.width - width) / 2, width, 3500);
    return frame;
}

/// The length of a white stretch, or 0 where it isn't in the middle.
template <class Sample>
double middleStretch(int length, const Sample& sample)
{
    // The ends move inwards until each meets a sample of at least 50000. Without any such sample
    // first runs up to length, so the margins differ by the whole length and the result is 0.
    int first = 0, end = length;
    while (first < end && sample(first) < 50000)
        ++first;
    while (first < end && sample(end - 1) < 50000)
        --end;
    // The margins on both sides may differ by 3 samples, which leaves room for rounding in the
    // scaling. The 0 for a stretch off the middle spoils the ratio that the caller checks, so a
    // shifted square fails there.
    return std::abs(first - (length - end)) <= 3 ? end - first : 0;
}

/// The largest difference within a channel in the upper and the lower quarter, leaving out some columns on either side.
int spreadOf(const Image& image, int margin)
{
    int spread = 0;
    for (const int channel : {0, 1, 2}) {
        // Starts inside out, so the first row sets both ends.
        std::pair<int, int> range(65535, 0);
        for (int y = 0; y < image.height(); ++y) {
            // Jumps over the middle half, where the white square lies. With 1152 rows, row 287 is
            // followed by row 864.
            if (y == image.height() / 4)
                y = image.height() * 3 / 4;
            // The row is walked as plain neighbouring samples of one channel, so the image has to
            // be planar.
            const unsigned short* row = &image.channelData(channel).pix(y, 0);
            const auto [least, most] = std::minmax_element(row + margin, row + image.width() - margin);
            range = {std::min<int>(range.first, *least), std::max<int>(range.second, *most)};
        }
        spread = std::max(spread, range.second - range.first);
    }
    return spread;
}

// Gives one checksum per channel. The samples are fetched through pix() into a row of their own,
// so a planar and an interleaved image with the same picture have the same sums. Width and height
// don't enter the sums.
template <class T>
std::array<unsigned long, 3> sumsOf(RgbImageDataTpl<T>& image)
{
    std::array<unsigned long, 3> sums{};
    std::vector<T> row(static_cast<std::size_t>(image.width()));
    for (int channel = 0; channel < 3; ++channel)
        for (int y = 0; y < image.height(); ++y) {
            for (int x = 0; x < image.width(); ++x)
                row[static_cast<std::size_t>(x)] = image.pix(channel, y, x);
            unsigned long& sum = sums[static_cast<std::size_t>(channel)];
            // crc32() carries on from the sum of the rows before, so the order of the rows counts.
            sum = crc32(sum, reinterpret_cast<const Bytef*>(row.data()), static_cast<uInt>(row.size() * sizeof(T)));
        }
    return sums;
}

// One case of RecordedShape: the size of the recorded frame, and whether it is decoded as a proxy.
struct Shape
{
    bool isProxy;
    KovaRawPrivate::PictureSize recorded;
};

// GoogleTest finds this by the namespace of Shape and uses it for the test names, which may hold
// only letters, digits and underscores, as in FullSizeFrom2880x1620.
void PrintTo(const Shape& shape, std::ostream* stream)
{
    *stream << (shape.isProxy ? "Proxy" : "FullSize") << "From" << shape.recorded.width << "x" << shape.recorded.height;
}

}

class RecordedShape : public testing::TestWithParam<Shape>
{
protected:
    /// Each setup here gives its memory back. Without new pages for the next one the tests run five times as fast.
    static void SetUpTestSuite()
    {
        mallopt(M_MMAP_THRESHOLD, 1 << 30);
        // Freed memory at the top of the heap stays with the process. mallopt() acts on the whole
        // process, so this also holds for suites that run later.
        mallopt(M_TRIM_THRESHOLD, std::numeric_limits<int>::max());
    }
};

INSTANTIATE_TEST_SUITE_P(ImageDecoder, RecordedShape,
                         testing::Values(Shape{false, {2880, 1620}}, Shape{false, {2880, 2160}},
                                         Shape{false, {3424, 2202}}, Shape{true, {2880, 1620}},
                                         Shape{true, {2880, 2160}}, Shape{true, {3424, 2202}}),
                         testing::PrintToStringParamName());

// Decodes a frame with a white square in each downscale mode that fits the recorded size, with
// three squeezes. The grey around the square must stay even, and the square must come out square
// and in the middle. One decoder serves all the setups, so switching between modes is tested too.
TEST_P(RecordedShape, StaysRightInEveryMode)
{
    const auto [isProxy, recorded] = GetParam();
    KovaRawImageDecoder decoder;
    decoder.setNumCpus(4);
    for (const double squeeze : {1.0, 1.3, 2.0}) {
        const RecordedFrame frame = squareFrame(recorded, squeeze);
        for (int mode = 0; mode <= QUAD_HD_FROM_2880PX; ++mode) {
            KovaRawDecoderSettings settings = quickSettings();
            settings.setColorSpace(KOVARAW_CS_NOLIC_CAMERA_NATIVE);
            settings.setDownscaleMode(DownscaleMode(mode));
            settings.setAnamorphFactor(squeeze);
            // Of the recorded sizes only 2880 x 2160 is four by three.
            settings.setFourByThree(recorded.height == 2160);
            settings.setProxyMode(isProxy);
            const auto* rules = KovaRawPrivate::downscaleModeRules(DownscaleMode(mode));
            // Open gate modes belong to the frames 3424 wide and the other modes to those 2880
            // wide. Combinations that the settings themselves refuse are passed over too.
            if (rules->openGate != (recorded.width == 3424) || settings.validate().isError())
                continue;
            SCOPED_TRACE(testing::Message() << rules->text << ", squeeze " << squeeze);
            int cols = 0, rows = 0;
            ASSERT_STREQ(decoder.setup(settings).getMsg(), "");
            ASSERT_STREQ(decoder.getFinalDimensions(recorded.width, recorded.height, cols, rows).getMsg(), "");
            Image image;
            // spreadOf() needs the channels in separate planes.
            image.allocPlanarImage(rows, cols, 0);
            ASSERT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");

            // The method of the proxies rounds down several times, and leaves the outermost columns black where it
            // enlarges.
            EXPECT_LE(spreadOf(image, isProxy && cols > recorded.width / 2), isProxy ? 8 : 0);
            // The proxies of these modes have one size for all footage.
            if (isProxy && (mode == TWO_K_1_78_FROM_2868PX || mode == TWO_K_2_39_FROM_2880PX))
                continue;
            // Measured in the green channel along the middle row and the middle column, both of
            // which cross the square.
            const double width = middleStretch(cols, [&](int x) { return image.pix(1, rows / 2, x); });
            const double height = middleStretch(rows, [&](int y) { return image.pix(1, y, cols / 2); });
            // Some modes hand on a squeeze of 1.3 instead of undoing it. There the square stays
            // narrow, with a ratio of 1 / 1.3, about 0.77.
            const bool staysSqueezed = squeeze == 1.3 && rules->squeeze == KovaRawPrivate::Squeeze::Keeps1_3;
            EXPECT_NEAR(width / height, staysSqueezed ? 1 / 1.3 : 1.0, 0.04);
        }
    }
}

// Pins three pictures to fixed checksums, one for each channel. A single changed bit in a channel
// changes its sum, so whoever alters the processing on purpose has to replace these numbers as
// well.
TEST(ImageDecoder, MakesTheReferencePictures)
{
    using Sums = std::array<unsigned long, 3>;
    const RecordedFrame& frame = referenceFrame();
    // The image is taken by value, so each call fills a container of its own, and its sample type
    // has to suit the colour space that the change sets.
    const auto picture = [&](auto image, const Change& change) {
        KovaRawDecoderSettings settings;
        change(settings);
        KovaRawImageDecoder decoder(settings);
        decoder.setNumCpus(3);
        EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
        return sumsOf(image);
    };
    EXPECT_EQ(picture(Image(), [](auto&) {}), (Sums{0xe130c403, 0x116f112e, 0x72c815e7}));
    EXPECT_EQ(picture(Image(),
                      [](auto& s) {
                          s.setProcessingSettingsVersion(1.0);
                          s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_1_HW);
                      }),
              (Sums{0xb54ae58a, 0xe9000ba3, 0x9142617a}));
    EXPECT_EQ(picture(RgbImageDataTpl<half>(),
                      [](auto& s) {
                          s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES);
                          s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_3_SW);
                      }),
              (Sums{0xc6e786ce, 0xeff0945c, 0x8f5074e8}));
}

TEST(ImageDecoder, LoadsNoOpenGl)
{
    const RecordedFrame& frame = referenceFrame();
    Image image;
    EXPECT_STREQ(KovaRawImageDecoder(quickSettings()).read(image, frame.data(), frame.size()).getMsg(), "");
    // With RTLD_NOLOAD dlopen() loads nothing and gives a handle only for a library that is
    // already in the process. A null pointer therefore shows that decoding hasn't brought it in.
    for (const char* library : {"libGL.so.1", "libOpenGL.so.0", "libEGL.so.1"})
        EXPECT_EQ(dlopen(library, RTLD_LAZY | RTLD_NOLOAD), nullptr) << library;
}

// Puts one decoder through a series of setups, good and bad, and returns to the settings a again
// and again. The picture has to be that of the first decode each time, so nothing of the setups
// between may stick.
TEST(ImageDecoder, FollowsItsLastSetup)
{
    const RecordedFrame& frame = referenceFrame();
    const auto small = [](KovaRawDecoderSettings& s) { s.setDownscaleMode(SD_FROM_2880PX); };
    const KovaRawDecoderSettings a = quickSettings(small);
    const KovaRawDecoderSettings warm = quickSettings([&](auto& s) {
        small(s);
        s.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, 3200, 0, false);
    });
    const KovaRawDecoderSettings nolic = quickSettings([&](auto& s) {
        small(s);
        s.setColorSpace(KOVARAW_CS_NOLIC_WIDE_GAMUT);
    });
    const KovaRawDecoderSettings graded = quickSettings([&](auto& s) {
        small(s);
        unsigned short lut[4096];
        for (int i = 0; i < 4096; ++i)
            lut[i] = static_cast<unsigned short>(i);
        s.setLookLut(lut, 4096, 1);
        s.applyLookLUT(true);
        s.applyLook(true);
        s.setLookMode(KOVARAW_LOOK_ORVEL_VIDEO);
    });
    // The same look, but with a table said to have one entry instead of 4096. setup() accepts
    // these settings, and the error shows only in read().
    const KovaRawDecoderSettings badlyGraded = [&] {
        KovaRawDecoderSettings settings = graded;
        settings.setLookLut(graded.getLookLut(), 1, 1);
        return settings;
    }();
    const KovaRawDecoderSettings invalid = quickSettings([&](auto& s) {
        small(s);
        s.setISO(1);
    });

    KovaRawImageDecoder decoder;
    const auto pictureWith = [&](const KovaRawDecoderSettings& settings) {
        EXPECT_STREQ(decoder.setup(settings).getMsg(), "");
        Image image;
        EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
        return sumsOf(image);
    };
    const auto first = pictureWith(a);
    EXPECT_NE(pictureWith(warm), first);
    EXPECT_EQ(pictureWith(a), first);
    EXPECT_NE(pictureWith(nolic), first);
    EXPECT_NE(pictureWith(graded), first);
    EXPECT_EQ(pictureWith(a), first);

    Image image;
    EXPECT_STREQ(decoder.setup(badlyGraded).getMsg(), "");
    EXPECT_TRUE(decoder.read(image, frame.data(), frame.size()).isError());
    EXPECT_EQ(pictureWith(a), first);
    // The second round matters: the same refused settings must not pass as unchanged when they are
    // given again.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(decoder.setup(invalid).getErrorCode(), 3700);
    // After a refused setup read() reports the same error and doesn't fall back on the last good
    // settings.
    EXPECT_EQ(decoder.read(image, frame.data(), frame.size()).getErrorCode(), 3700);
    KovaRawDecoderSettings stored;
    // getSetup() reports the error too, yet still hands over the refused settings.
    EXPECT_EQ(decoder.getSetup(stored).getErrorCode(), 3700);
    EXPECT_TRUE(stored == invalid);
    EXPECT_EQ(pictureWith(a), first);

    decoder.setRenderMode(KovaRawDecoder::KOVARAW_RENDER_GPU);
    // Choosing the GPU is no error in itself; the setup that follows is refused. Back on the CPU a
    // new setup, which pictureWith() makes, is enough to go on.
    EXPECT_EQ(decoder.setup(a).getErrorCode(), 1400);
    decoder.setRenderMode(KovaRawDecoder::KOVARAW_RENDER_CPU);
    EXPECT_EQ(pictureWith(a), first);

    decoder.setNumCpus(7);
    // A count of 0 is ignored, so the 7 stays.
    decoder.setNumCpus(0);
    EXPECT_EQ(decoder.getNumCpus(), 7);
    EXPECT_EQ(pictureWith(warm), pictureWith(warm));
    EXPECT_EQ(pictureWith(a), first);

    // The copy is read from without a setup of its own, so it has to bring the settings along.
    KovaRawImageDecoder copy(decoder);
    EXPECT_STREQ(copy.read(image, frame.data(), frame.size()).getMsg(), "");
    EXPECT_EQ(sumsOf(image), first);
}

// Runs eight decoders at the same time, each with two threads and its own image, on one shared
// frame. Different debayering, versions and looks are mixed, so that state shared between decoders
// would show in the sums.
TEST(ImageDecoder, WorksBesideOthers)
{
    const RecordedFrame frame(2880, 40);
    const Change changes[] = {
        [](auto&) {},
        [](auto& s) { s.setDeBayeringMode(KOVARAW_DEBAYER_QEN_3_SW); },
        [](auto& s) { s.setProcessingSettingsVersion(1.0); },
        [](auto& s) {
            s.applyLook(true);
            s.setLookMode(KOVARAW_LOOK_CDL_VIDEO);
        },
    };
    const auto sums = [&](const Change& change) {
        KovaRawImageDecoder decoder(quickSettings(change));
        decoder.setNumCpus(2);
        Image image;
        EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
        return sumsOf(image);
    };
    // std::launch::async is needed for the overlap: by default a task may wait for get() and then
    // run in the calling thread.
    std::vector<std::future<std::array<unsigned long, 3>>> results;
    for (int round = 0; round < 2; ++round)
        for (const Change& change : changes)
            results.push_back(std::async(std::launch::async, sums, change));
    // The results stand round by round, so number 5 belongs to change 5 % 4 = 1. That change is
    // decoded once more for the comparison.
    for (std::size_t i = 0; i < results.size(); ++i)
        EXPECT_EQ(results[i].get(), sums(changes[i % std::size(changes)])) << i;
}

TEST(ImageDecoder, KeepsNoMemoryForSizesOfThePast)
{
    RecordedFrame frame(2880, 100);
    KovaRawImageDecoder decoder(quickSettings());
    std::uint64_t firstBytes = 0;
    for (std::uint32_t height = 80; height <= 100; height += 2) {
        // Only the header is changed. The frame keeps the samples of 100 rows, so there is enough
        // data for each height from 80 to 100.
        frame.header().imageDataInfo.Height = height;
        Image image;
        ASSERT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
        const std::uint64_t bytes = Kova::Memory::MemoryManager::instance().totalBytes();
        // The first height sets the measure. Eleven heights are tried, so buffers kept for each of
        // them would soon exceed three times the first total.
        firstBytes = firstBytes ? firstBytes : bytes;
        EXPECT_LT(bytes, 3 * firstBytes) << height;
    }
}

TEST(ImageDecoder, TakesMemoryFromTheHostAndGivesItBack)
{
    // Atomic, because the decoder may ask for memory from several threads. The host functions get
    // its address as their last argument.
    std::atomic<std::uint64_t> lent = 0;
    const KovaRawMemoryAllocator host{[](void*& memory, std::uint64_t size, void* bytes) {
                                          memory = std::malloc(size);
                                          *static_cast<decltype(lent)*>(bytes) += size;
                                          return ErrorValue();
                                      },
                                      [](void*& memory, std::uint64_t size, void* bytes) {
                                          std::free(memory);
                                          *static_cast<decltype(lent)*>(bytes) -= size;
                                          return ErrorValue();
                                      },
                                      &lent};
    {
        // The decoder and the image live in this block, so they are destroyed before the count is
        // checked below.
        const RecordedFrame frame(2880, 16);
        KovaRawImageDecoder decoder;
        // An allocator without a function to free memory is refused, and the decoder can still
        // take a complete one afterwards.
        EXPECT_EQ(decoder.setAllocator({host.allocateFunction, nullptr, nullptr}).getErrorCode(), 2600);
        EXPECT_STREQ(decoder.setAllocator(host).getMsg(), "");
        Image image;
        ASSERT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
        // At least one picture of the recorded size with three channels must have come from the
        // host: 2880 * 16 * 3 * 2 = 276480 bytes.
        EXPECT_GE(lent, 2880u * 16 * 3 * sizeof(unsigned short));
    }
    // Zero also means that the sizes given back add up to those asked for.
    EXPECT_EQ(lent, 0u);
}

// Uses a decoder without any setup(), which takes its settings from the first frame that it can
// decode. Frames that fail before that must not count as the first.
TEST(ImageDecoder, TakesSettingsFromItsFirstFrame)
{
    RecordedFrame frame = referenceFrame();
    frame.header().imageContentInfo.ExposureIndex = 800;
    RecordedFrame damaged = frame;
    // An index of 1 makes settings that are refused, just as setISO(1) does in
    // FollowsItsLastSetup.
    damaged.header().imageContentInfo.ExposureIndex = 1;
    RecordedFrame sharper = frame;
    sharper.header().imageContentInfo.Sharpness = 200;
    const KovaRawDecoderSettings defaults;

    KovaRawImageDecoder decoder;
    KovaRawDecoderSettings stored;
    Image image;
    EXPECT_EQ(decoder.read(image, damaged.data(), damaged.size()).getErrorCode(), 3700);
    EXPECT_EQ(decoder.read(image, frame.data(), frame.size() - 1).getErrorCode(), 2100);
    // Neither the refused settings nor the frame that is one byte short have left anything behind:
    // the decoder still has its defaults.
    decoder.getSetup(stored);
    EXPECT_TRUE(stored == defaults);

    EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
    decoder.getSetup(stored);
    EXPECT_EQ(stored.getISO(), 800);

    // From now on the settings of a frame are kept, but the picture doesn't follow them before a setup().
    const auto before = sumsOf(image);
    RawImageMetadata metadata;
    EXPECT_STREQ(decoder.read(metadata, image, sharper.data(), sharper.size()).getMsg(), "");
    EXPECT_EQ(sumsOf(image), before);
    decoder.getSetup(stored);
    EXPECT_EQ(stored.getSharpness(), 200);
    // Passing the stored settings back in is what makes the picture follow the new sharpness.
    EXPECT_STREQ(decoder.setup(stored).getMsg(), "");
    EXPECT_STREQ(decoder.read(image, sharper.data(), sharper.size()).getMsg(), "");
    EXPECT_NE(sumsOf(image), before);
}

// Hands one decoder a row of damaged frames and checks the error code and the start of the
// message. At the end the decoder must still read an intact frame.
TEST(ImageDecoder, RefusesDamagedFrames)
{
    using Damage = std::function<void(RecordedFrame&)>;
    // Some numbers are chosen at a limit. Data type 1 takes 12 bits a pixel, so 2880 * 1620 * 12 /
    // 8 + 4096 = 7002496 bytes are just enough and one fewer is refused. The huge heights and the
    // offset catch sizes worked out in 32 bits: 0x80000000 * 2880 would wrap round to 0 and seem
    // to fit.
    const struct
    {
        Damage damage;
        // How many bytes to take off the size that the decoder is told. The buffer itself stays
        // whole.
        std::size_t missing;
        int code;
        const char* message;
    } cases[] = {
        {{}, 1, 2100, "Input file is too small, expected 2880 * 1620 x 16 bpp + 4096 + "},
        {{},
         referenceFrame().size() - 4095,
         2100,
         "Input file is too small, please check your input data!. (file size is 4095 bytes"},
        {[](auto& f) { f.header().imageDataInfo.DataType = 1; }, 9335296 - 7002495, 2100, "Input file is too small"},
        {[](auto& f) { f.header().imageDataInfo.DataType = 1; }, 9335296 - 7002496, 0, ""},
        {[](auto& f) { f.header().imageDataInfo.DataOffset = 0xFFFFFFF0; }, 0, 2100, "Input file is too small"},
        {[](auto& f) { f.header().imageDataInfo.Height = 0x80000000; }, 0, 2100, "Input file is too small"},
        {[](auto& f) { f.header().imageDataInfo.Height = 0x7FFFFFFF; }, 0, 2100, "Input file is too small"},
        {[](auto& f) { f.header().imageDataInfo.Height = 0; }, 0, 2100, "Input file is too small"},
        {[](auto& f) { f.header().imageDataInfo.DataType = 4; }, 0, 3500, "KOVA_IT_BAYER16BIT not implemented yet !"},
        {[](auto& f) { f.header().imageDataInfo.DataType = 9; }, 0, 3500, "Unknown data type 9!"},
        {[](auto& f) { f.header().imageDataInfo.Width = 3424; }, 0, 3600,
         "Scaling mode 2K from 2880px not available for input image size 3424 x 1620 "},
    };
    KovaRawImageDecoder decoder(quickSettings());
    Image image;
    for (const auto& test : cases) {
        RecordedFrame frame = referenceFrame();
        if (test.damage)
            test.damage(frame);
        const ErrorValue error = decoder.read(image, frame.data(), frame.size() - test.missing);
        EXPECT_EQ(error.getErrorCode(), test.code) << error.getMsg();
        // Position 0 means that the message begins with the expected text. An empty text fits any
        // message, so for the frame that passes it is the code that counts.
        EXPECT_EQ(std::string(error.getMsg()).find(test.message), 0u) << error.getMsg();
    }
    RgbImageDataTpl<half> halfImage;
    const RecordedFrame& frame = referenceFrame();
    // The settings give a video encoding, for which there is no output in half. This error must
    // not disturb the decoder either, as the next read shows.
    EXPECT_STREQ(decoder.read(halfImage, frame.data(), frame.size()).getMsg(),
                 "Output type half not available for current settings.");
    EXPECT_STREQ(decoder.read(image, frame.data(), frame.size()).getMsg(), "");
}

TEST(ImageDecoder, FillsContainersOfEveryLayout)
{
    const RecordedFrame& frame = referenceFrame();
    KovaRawImageDecoder decoder(quickSettings([](auto& s) { s.setDownscaleMode(SD_FROM_2880PX); }));
    Image planar, interleaved;
    // This container is allocated beforehand in the size of the SD picture, while planar and
    // linear are left for the decoder to allocate.
    interleaved.allocInterleavedImage(432, 768, "BGR", 6);
    EXPECT_STREQ(decoder.read(planar, frame.data(), frame.size()).getMsg(), "");
    EXPECT_STREQ(decoder.read(interleaved, frame.data(), frame.size()).getMsg(), "");
    EXPECT_EQ(sumsOf(planar), sumsOf(interleaved));

    KovaRawImageDecoder linearDecoder(quickSettings([](auto& s) {
        s.setDownscaleMode(SD_FROM_2880PX);
        s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES);
    }));
    RgbImageDataTpl<half> linear;
    EXPECT_STREQ(linearDecoder.read(linear, frame.data(), frame.size()).getMsg(), "");
    EXPECT_EQ(std::pair(linear.width(), linear.height()), std::pair(768, 432));
}

TEST(ImageDecoder, RendersOnTheCpuInEveryUnknownRenderMode)
{
    // Both values lie outside the known modes. Unlike the GPU mode, which setup() refuses with
    // 1400, they must work.
    for (const int mode : {-1, 2}) {
        KovaRawImageDecoder decoder;
        decoder.setRenderMode(KovaRawDecoder::RenderMode(mode));
        EXPECT_STREQ(decoder.setup({}).getMsg(), "") << mode;
    }
}

TEST(ImageDecoder, GivesThePictureOfTheNodeThatTheEnvironmentNames)
{
    const RecordedFrame frame(2880, 16);
    // Sums up a decode as its width or its error. The width tells which picture came out: that of
    // the named node is 2880 wide like the recording, the usual one 2048.
    const auto outcome = [&](auto image, const Change& change) {
        const ErrorValue error = KovaRawImageDecoder(quickSettings(change)).read(image, frame.data(), frame.size());
        return error.isError() ? Kova::formatString("%d %s", error.getErrorCode(), error.getMsg())
                               : Kova::formatString("%d wide", image.width());
    };
    const std::string noTarget = "1100 KovaInternalImageHandler::process Error processing image: ";
    // With these two variables the decoder gives the picture of a node within its graph instead of
    // the final one.
    const Kova::test::EnvironmentVariable type("KOVARAW_SPECIAL_RENDERTARGET_TYPE", "Nolicv3");
    const Kova::test::EnvironmentVariable name("KOVARAW_SPECIAL_RENDERTARGET_NAME", "Nolicv3");
    EXPECT_EQ(outcome(Image(), {}), "2880 wide");
    EXPECT_EQ(outcome(RgbImageDataTpl<half>(), [](auto& s) { s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES); }),
              noTarget + "The out port is invalid.");

    // The first processing version has neither that node nor one for scene-linear output.
    EXPECT_EQ(outcome(Image(), [](auto& s) { s.setProcessingSettingsVersion(1.0); }), "2048 wide");
    // setup() has no objection to these settings; the error arises only when the picture is
    // processed.
    EXPECT_EQ(outcome(RgbImageDataTpl<half>(),
                      [](auto& s) {
                          s.setProcessingSettingsVersion(1.0);
                          s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES);
                      }),
              noTarget + "Cannot find render target Node for scene linear output");
}

TEST(ImageReader, ReadsFramesFromFiles)
{
    const Kova::TemporaryDirectory directory;
    const RecordedFrame& frame = referenceFrame();
    const std::string path = directory.write("frame.raw", std::string(frame.data(), frame.size()));
    const std::string empty = directory.write("empty.raw", "");
    const std::string missing = directory.file("missing.raw");

    KovaRawImageReader reader;
    RawImageMetadata metadata;
    Image image;
    // Reading only the picture starts with the file size, while the variants with metadata open
    // the file first. Hence the two messages for the same missing file.
    EXPECT_EQ(reader.read(image, missing.c_str()).getMsg(), "Error determining file size for file " + missing);
    EXPECT_EQ(reader.read(metadata, image, missing.c_str()).getMsg(), "Failed to open file " + missing);
    EXPECT_EQ(reader.read(metadata, missing.c_str()).getMsg(), "Failed to open file " + missing);
    EXPECT_EQ(reader.read(image, empty.c_str()).getMsg(),
              "Error reading image data in file " + empty + " (read result = 0)");
    EXPECT_EQ(reader.read(metadata, empty.c_str()).getErrorCode(), 1200);

    EXPECT_STREQ(reader.read(metadata, path.c_str()).getMsg(), "");
    EXPECT_EQ(metadata.kovaFileHeader().imageDataInfo.Height, 1620u);
    EXPECT_STREQ(reader.read(metadata, image, path.c_str()).getMsg(), "");
    EXPECT_STREQ(reader.read(image, path.c_str()).getMsg(), "");
    EXPECT_EQ(std::pair(image.width(), image.height()), std::pair(2048, 1152));

    int texture = 0;
    // The overload that takes an int as its target is refused with 4000, the same code that
    // setOpenGLContext() gives.
    EXPECT_EQ(reader.read(texture, path.c_str()).getErrorCode(), 4000);
}

// Reads a file that changes its size and checks that the reader holds on to no more memory than
// the latest size calls for.
TEST(ImageReader, KeepsTheMemoryOfOneFile)
{
    const Kova::TemporaryDirectory directory;
    const RecordedFrame frame(2880, 16);
    const std::string path = directory.write("frame.raw", std::string(frame.data(), frame.size()));
    // Large blocks may come from the heap or from mappings of their own, so both counts are added.
    const auto heap = [] { return mallinfo2().uordblks + mallinfo2().hblkhd; };
    KovaRawImageReader reader;
    Image image;
    ASSERT_STREQ(reader.read(image, path.c_str()).getMsg(), "");
    const std::size_t before = heap();
    constexpr std::size_t mebibyte = 1 << 20;
    // The recorded data takes 2880 * 16 * 2 + 4096 = 96256 bytes, so even 1 MiB only adds zeros at
    // the end and the picture can still be read. The last size is the smallest, to see that a
    // large buffer isn't kept for a small file.
    for (const std::size_t size : {3, 4, 5, 6, 1}) {
        std::filesystem::resize_file(path, size * mebibyte);
        ASSERT_STREQ(reader.read(image, path.c_str()).getMsg(), "");
        // Allows the file and 1 MiB more. Buffers of 3 and 4 MiB kept side by side would already
        // break the limit of 5.
        EXPECT_LT(heap(), before + (size + 1) * mebibyte) << size;
    }
}

// Pins three more pictures by their checksums. The first two differ in nothing but the filter, and
// the third combines version 1.0 with another camera type.
TEST(ImageDecoder, ChoosesColorDataByCameraVersionAndFilter)
{
    using Sums = std::array<unsigned long, 3>;
    const auto sums = [](double version, int camera, int mode, unsigned short filter) {
        KovaRawDecoderSettings settings;
        settings.setProcessingSettingsVersion(version);
        settings.setCameraType(CameraType(camera));
        settings.setDeBayeringMode(DeBayeringMode(mode));
        settings.setNDFilter(filter);
        KovaRawImageDecoder decoder(settings);
        decoder.setNumCpus(4);
        Image image;
        EXPECT_STREQ(decoder.read(image, referenceFrame().data(), referenceFrame().size()).getMsg(), "");
        return sumsOf(image);
    };
    EXPECT_EQ(sums(3.0, 2, 2, 0), (Sums{0x4449c75f, 0xc30e5eef, 0x4a13ab59}));
    EXPECT_EQ(sums(3.0, 2, 2, 1), (Sums{0x85cbfe31, 0xcf852152, 0x648077e3}));
    EXPECT_EQ(sums(1.0, 3, 0, 0), (Sums{0x68d98676, 0x3ac62654, 0xbbd02eef}));
}

TEST(ImageDecoder, RefusesUnknownDebayeringModesWhereTheyCount)
{
    const RecordedFrame frame(2880, 16);
    // The settings are taken by value, so turning on the proxy mode doesn't reach those of the
    // caller.
    const auto proxySums = [&](KovaRawDecoderSettings settings) {
        settings.setProxyMode(true);
        Image image;
        EXPECT_STREQ(KovaRawImageDecoder(settings).read(image, frame.data(), frame.size()).getMsg(), "");
        return sumsOf(image);
    };
    KovaRawImageDecoder decoder;
    KovaRawDecoderSettings settings;
    for (const int mode : {5, 6, -1}) {
        settings.setDeBayeringMode(DeBayeringMode(mode));
        const ErrorValue error = decoder.setup(settings);
        EXPECT_EQ(error.getErrorCode(), 3100);
        EXPECT_EQ(error.getMsg(), "Invalid debayer mode " + std::to_string(mode));
        // A proxy is made without the debayering mode, so even an unknown one gives the same
        // picture as a valid one.
        EXPECT_EQ(proxySums(settings), proxySums(quickSettings()));
    }
    settings.setDeBayeringMode(DeBayeringMode(4));
    EXPECT_STREQ(decoder.setup(settings).getMsg(), "");
    EXPECT_EQ(decoder.setOpenGLContext(KovaRawOpenGLContext_Windows()).getErrorCode(), 4000);
}

// A decoder can hold two sets of settings: those that its pictures follow and those stored from
// the last frame read with metadata. Copies have to take over both.
TEST(ImageDecoder, IsCopiedWithTheSettingsOfItsGraph)
{
    const RecordedFrame frame(2880, 16);
    KovaRawImageDecoder source(quickSettings([](auto& s) { s.setISO(1600); }));
    RawImageMetadata metadata;
    Image image, copied;
    // This read stores the settings of the frame, while the picture is still made with the ISO of
    // 1600 from the setup.
    ASSERT_STREQ(source.read(metadata, image, frame.data(), frame.size()).getMsg(), "");

    // Copied twice with no decode in between, so the settings must also survive in a decoder that
    // has never made a picture.
    const KovaRawImageDecoder unused(source);
    KovaRawImageDecoder copy(unused);
    ASSERT_STREQ(copy.read(copied, frame.data(), frame.size()).getMsg(), "");
    EXPECT_EQ(sumsOf(copied), sumsOf(image));
    KovaRawDecoderSettings stored;
    copy.getSetup(stored);
    // The stored value is that of the frame, not the 1600 that the picture was made with.
    EXPECT_EQ(stored.getISO(), 400);

    KovaRawImageReader reader, assigned;
    ASSERT_STREQ(reader.setup(quickSettings([](auto& s) { s.setISO(1600); })).getMsg(), "");
    reader.setNumCpus(2);
    ASSERT_STREQ(assigned.setup(quickSettings()).getMsg(), "");
    // The target has a setup of its own, which the assignment must replace together with the
    // number of threads.
    assigned = reader;
    EXPECT_EQ(assigned.getNumCpus(), 2);
    ASSERT_STREQ(assigned.read(copied, frame.data(), frame.size()).getMsg(), "");
    EXPECT_EQ(sumsOf(copied), sumsOf(image));
}
