/*
 * Times single nodes of the decoding graph. For one and for eight threads, a Chain decodes a frame
 * during registration, and its statistics supply the node names to register. Each iteration then
 * decodes the whole frame but reports only the seconds of its own node. The benchmarks of a thread
 * count share their Chain, kept alive by the lambdas.
 */
#include "SceneFrame.h"
#include "Succeeded.h"

#include "api/KovaInternalImageHandler.h"

#include <benchmark/benchmark.h>

#include <memory>
#include <stdexcept>

using KovaRawPrivate::KovaInternalImageHandler;

namespace
{

/// A decode with default settings, of which single nodes can be timed.
struct Chain
{
    Kova::test::RecordedFrame frame = sceneFrame(2880, 1620);
    KovaInternalImageHandler handler;
    KovaRaw::RgbImageDataTpl<unsigned short> image;

    // Failure throws, since during registration there is no benchmark::State to take the error.
    explicit Chain(int threads)
    {
        handler.applyRenderMode(KovaRaw::KovaRawDecoder::KOVARAW_RENDER_CPU);
        handler.setNumThreads(threads);
        KovaRaw::ErrorValue result = handler.parameterize(KovaRaw::KovaRawDecoderSettings());
        if (!result.isError())
            result = decode();
        if (result.isError())
            throw std::runtime_error(result.getMsg());
    }

    KovaRaw::ErrorValue decode()
    {
        // The recorded frame begins with its file header; the handler wants the samples behind it.
        const auto* samples = reinterpret_cast<const unsigned char*>(frame.data()) + sizeof(Kova::KovaFileHeaderV3);
        return handler.decode({samples, 2880, 1620, true}, image);
    }
    Kova::GraphStatistics statistics() { return handler.renderManager().statistics(); }
};

}

void registerNodeBenchmarks()
{
    for (const int threads : {1, 8}) {
        const auto chain = std::make_shared<Chain>(threads);
        const Kova::GraphStatistics statistics = chain->statistics();
        for (std::size_t i = 0; i < statistics.nodeTimings.size(); ++i)
            benchmark::RegisterBenchmark(
                Kova::formatString("%s/threads:%d", statistics.nodeTimings[i].node, threads).c_str(),
                [chain, i](benchmark::State& state) {
                    for (auto _ : state) {
                        if (!succeeded(state, chain->decode()))
                            break;
                        // The index stems from the first decode, so the nodes must keep their
                        // order from frame to frame.
                        state.SetIterationTime(chain->statistics().nodeTimings[i].seconds);
                    }
                })
                ->Unit(benchmark::kMillisecond)
                ->Iterations(20)
                ->UseManualTime();
    }
}
