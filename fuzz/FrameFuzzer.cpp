/*
 * Damages good raw frames and gives them to the decoder. Up to 14 bytes at the start of the input
 * make the choices, and the rest picks one of five frames, cuts it and overwrites header fields.
 * One value in eight leads to exportLayout with a fresh decoder. The others read a picture with a
 * reader that lives on between inputs, so an outcome can depend on the inputs before.
 */
#include "KovaRaw/KovaRaw.h"
#include "foundation/lut/LookLutCodec.h"
#include "fuzz/MemoryFile.h"
#include "support/RawFrames.h"

#include <algorithm>
#include <cstdlib>

#include <fuzzer/FuzzedDataProvider.h>

using Kova::test::RecordedFrame;
using namespace KovaRaw;

namespace
{

constexpr int frameHeight = 12;

std::vector<char> makeFrame(int width, bool isPacked)
{
    RecordedFrame frame(width, frameHeight);
    if (isPacked)
        frame.pack();
    return {frame.data(), frame.data() + frame.size()};
}

// A value that doesn't fit whole into the frame is left out, as happens when the frame was cut off
// before the offset.
void setField(std::vector<char>& frame, std::size_t offset, std::uint32_t value)
{
    if (offset + sizeof value <= frame.size())
        std::memcpy(frame.data() + offset, &value, sizeof value);
}

/// A frame with the header of the first version.
std::vector<char> makeLegacyFrame()
{
    std::vector<char> frame = makeFrame(2880, true);
    // Pairs of byte offset and value. Those at 16 and 20 repeat the width and height that the
    // frame was made with.
    const std::uint32_t fields[][2] = {{8, 512}, {12, 1}, {16, 2880}, {20, frameHeight}, {64, 24}, {68, 0x01020304}};
    for (const auto& [offset, value] : fields)
        setField(frame, offset, value);
    return frame;
}

/// A frame with a grade and a tone curve, which lies behind the samples.
std::vector<char> makeFrameWithLook()
{
    RecordedFrame frame(2880, frameHeight);
    // The third value is the frame's size before the curve is appended, and so the offset of the
    // curve's first byte. The header has to be filled in before the bytes are copied out below.
    KovaRawMeta::LookInfo& look = frame.header().imageContentInfo.Look;
    look = {"Look",
            1,
            static_cast<std::uint32_t>(frame.size()),
            Kova::packedLookLutSize,
            0,
            1,
            {1, 1, 1},
            {},
            {1, 1, 1},
            {},
            KOVARAW_LOOK_ORVEL_VIDEO};
    std::vector<char> bytes(frame.data(), frame.data() + frame.size());
    // The curve gets exactly the size that the look states.
    bytes.resize(frame.size() + Kova::packedLookLutSize, 'k');
    return bytes;
}

/// A good frame, perhaps cut off, with some fields of its header overwritten.
std::vector<char> damagedFrame(FuzzedDataProvider& input)
{
    // Made once and then only copied, so the damage of one input never reaches the next.
    static const std::vector<char> frames[] = {makeFrame(2880, true), makeFrame(2880, false), makeFrame(3424, true),
                                               makeLegacyFrame(), makeFrameWithLook()};
    std::vector<char> frame = frames[input.ConsumeIntegralInRange<std::size_t>(0, std::size(frames) - 1)];
    if (input.ConsumeBool())
        frame.resize(input.ConsumeIntegralInRange<std::size_t>(0, frame.size()));
    // Each round uses up at least the offset byte, so the loop ends. A byte of 5 gives offset 20;
    // the highest offset is 1020. Half of the values stay below 256, since a random 32-bit number
    // would seldom be a plausible one.
    while (input.remaining_bytes() > 0) {
        // Behind the first kilobyte there are only texts.
        const std::size_t offset = 4 * std::size_t{input.ConsumeIntegral<std::uint8_t>()};
        setField(frame, offset,
                 input.ConsumeBool() ? input.ConsumeIntegral<std::uint32_t>() : input.ConsumeIntegral<std::uint8_t>());
    }
    // Gives up the spare capacity that a cut leaves behind. A read past the end would otherwise
    // stay inside the allocated block and go unnoticed by a memory checker.
    frame.shrink_to_fit();
    return frame;
}

/// What hosts do: they read the header first and change some of its settings.
void setUp(KovaRawImageDecoder& decoder, FuzzedDataProvider& choices, const std::vector<char>& frame)
{
    RawImageMetadata metadata;
    KovaRawDecoderSettings settings;
    decoder.read(metadata, frame.data(), frame.size());
    settings.setFromFileHeader(metadata);
    settings.setProcessingSettingsVersion(choices.PickValueInArray({4.0, 3.0, 1.0}));
    settings.setDownscaleMode(DownscaleMode(choices.ConsumeIntegralInRange(-1, 33)));
    settings.setFourByThree(choices.ConsumeBool());
    settings.setProxyMode(choices.ConsumeBool());
    if (choices.ConsumeBool())
        settings.setColorSpace(ColorSpace(choices.ConsumeIntegralInRange(-1, 10)));
    if (choices.ConsumeBool())
        settings.setDeBayeringMode(DeBayeringMode(choices.ConsumeIntegralInRange(-1, 4)));
    decoder.setup(settings);
    // The header's dimensions are taken as the damage left them.
    const KovaRawMeta::ImageDataInfo& image = metadata.kovaFileHeader().imageDataInfo;
    int width = 0;
    int height = 0;
    decoder.getFinalDimensions(static_cast<int>(image.Width), static_cast<int>(image.Height), width, height);
}

void exportLayout(FuzzedDataProvider& choices, const std::vector<char>& frame)
{
    KovaRawImageDecoderExtended decoder;
    // Chosen before setUp takes its share of the bytes. Another order of the calls would change
    // the meaning of stored inputs.
    const int mode = choices.PickValueInArray({0, 1, 2, 2 + 65536, 3});
    setUp(decoder, choices, frame);
    void* text = nullptr;
    decoder.init(mode, text);
    // The pointer starts as null, which free accepts, so this also holds where init sets nothing.
    std::free(text);
}

/// The ways in which a host gets a picture of a frame.
template <class T>
void read(KovaRawImageReader& decoder, int way, const std::vector<char>& frame)
{
    // In the last way the temporary file lives until the whole call is over, so its path stays
    // valid while the decoder reads.
    RawImageMetadata metadata;
    RgbImageDataTpl<T> image;
    if (way == 0)
        decoder.read(image, frame.data(), frame.size());
    else if (way == 1)
        decoder.read(metadata, image, frame.data(), frame.size());
    else
        decoder.read(metadata, image, Kova::MemoryFile(frame.data(), frame.size()).path().c_str());
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static KovaRawImageReader decoder;
    // Two providers keep the choices apart from the damage: a longer or shorter list of changes
    // doesn't shift the choices once there are 14 bytes.
    const std::size_t choiceBytes = std::min<std::size_t>(size, 14);
    FuzzedDataProvider choices(data, choiceBytes);
    FuzzedDataProvider changes(data + choiceBytes, size - choiceBytes);
    const std::vector<char> frame = damagedFrame(changes);

    if (choices.ConsumeIntegralInRange(0, 7) == 7) {
        exportLayout(choices, frame);
        return 0;
    }
    if (choices.ConsumeBool())
        decoder = KovaRawImageReader();
    const int way = choices.ConsumeIntegralInRange(0, 2);
    const bool toHalf = choices.ConsumeBool();
    // Without this the reader works with the settings that it already has, be they fresh or left
    // by an earlier input.
    if (choices.ConsumeBool())
        setUp(decoder, choices, frame);
    (toHalf ? read<half> : read<unsigned short>)(decoder, way, frame);
    return 0;
}
