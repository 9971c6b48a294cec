/*
 * Times whole decodes of a synthetic frame for a table of settings, each with 1 to 8 threads, and
 * separately a new setup after a change of white balance. A decode run builds its own frame and
 * settings, applies the change of its table entry and takes the sample type from the resulting
 * colour encoding. Setup and a first read come before the timed loop, and if one of them fails,
 * succeeded() marks the run with the error.
 */
#include "SceneFrame.h"
#include "Succeeded.h"

#include "KovaRaw/KovaRaw.h"

#include <benchmark/benchmark.h>

#include <functional>

using namespace KovaRaw;

namespace
{

struct Case
{
    const char* name;
    int width;
    int height;
    std::function<void(KovaRawDecoderSettings&)> change;
};

/// What hosts ask for most.
const Case cases[] = {
    {"2K video", 2880, 1620, [](KovaRawDecoderSettings&) {}},
    {"2K log", 2880, 1620, [](KovaRawDecoderSettings& s) { s.setColorSpace(KOVARAW_CS_NOLIC_WIDE_GAMUT); }},
    {"2K ACES", 2880, 1620, [](KovaRawDecoderSettings& s) { s.setColorSpace(KOVARAW_CS_SCENE_LINEAR_ACES); }},
    {"native", 2880, 1620, [](KovaRawDecoderSettings& s) { s.setDownscaleMode(NATIVE_2880PX); }},
    {"proxy", 2880, 1620, [](KovaRawDecoderSettings& s) { s.setProxyMode(true); }},
    {"4K open gate", 3424, 2202, [](KovaRawDecoderSettings& s) { s.setDownscaleMode(FOUR_K_DCI_1_78_FROM_3414PX); }},
};

template <class Sample>
void decodeFrames(benchmark::State& state, const Kova::test::RecordedFrame& frame,
                  const KovaRawDecoderSettings& settings)
{
    KovaRawImageDecoder decoder;
    decoder.setNumCpus(static_cast<int>(state.range(0)));
    RgbImageDataTpl<Sample> image;
    const auto read = [&] { return succeeded(state, decoder.read(image, frame.data(), frame.size())); };
    // This first read is left out of the timing, as it also has to size the empty image.
    if (!succeeded(state, decoder.setup(settings)) || !read())
        return;
    for (auto _ : state)
        if (!read())
            break;
    // A rate is divided by the elapsed time: 50 frames in 2 seconds show as 25 fps.
    state.counters["fps"] = benchmark::Counter(static_cast<double>(state.iterations()), benchmark::Counter::kIsRate);
}

void decodeCase(benchmark::State& state, const Case& c)
{
    const Kova::test::RecordedFrame frame = sceneFrame(c.width, c.height);
    KovaRawDecoderSettings settings;
    c.change(settings);
    if (settings.getColorEncoding() == KOVARAW_ENCODING_SCENE_LINEAR)
        decodeFrames<half>(state, frame, settings);
    else
        decodeFrames<unsigned short>(state, frame, settings);
}

void changeWhiteBalance(benchmark::State& state)
{
    const Kova::test::RecordedFrame frame = sceneFrame(2880, 1620);
    KovaRawImageDecoder decoder;
    KovaRawDecoderSettings settings;
    RgbImageDataTpl<unsigned short> image;
    if (!succeeded(state, decoder.setup(settings)) ||
        !succeeded(state, decoder.read(image, frame.data(), frame.size())))
        return;
    double temperature = 3200;
    for (auto _ : state) {
        // Alternates 5600, 3200, 5600 and so on, so that no setup repeats the white balance of the
        // one before.
        temperature = temperature == 3200 ? 5600 : 3200;
        settings.setAdoptedWhite(KOVARAW_ILLUMINATION_PLANCK, temperature, 0.0, true);
        if (!succeeded(state, decoder.setup(settings)))
            break;
    }
}

}

void registerDecodeBenchmarks()
{
    // The lambda may hold a reference, because the table is static and outlives the registered
    // benchmarks.
    for (const Case& c : cases)
        benchmark::RegisterBenchmark(c.name, [&c](benchmark::State& state) { decodeCase(state, c); })
            ->ArgName("threads")
            ->DenseRange(1, 8)
            ->Unit(benchmark::kMillisecond)
            ->UseRealTime();
    benchmark::RegisterBenchmark("setup with another white balance", changeWhiteBalance)
        ->Unit(benchmark::kMillisecond)
        ->UseRealTime();
}
