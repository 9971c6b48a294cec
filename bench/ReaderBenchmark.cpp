#include "io/readers/ImgReadOpDpx.h"
#include "support/ImageFiles.h"
#include "support/TemporaryDirectory.h"

#include <benchmark/benchmark.h>

#include <random>

namespace
{

/// A 2K film scan from the page cache, as a player reads a sequence: a new reader for each frame, one image for all.
/// The time to beat is that of `ffmpeg -benchmark -threads 1 -loop 1 -i F.dpx -frames:v 100 -f null -`.
void readDpx(benchmark::State& state)
{
    constexpr int width = 2048;
    constexpr int height = 1556;
    std::vector<std::uint32_t> words(width * height);
    std::generate(words.begin(), words.end(), std::mt19937());
    const Kova::TemporaryDirectory directory;
    const std::string path = directory.write("frame.dpx", Kova::test::dpx(width, height, 10, 50).add(4, words).bytes);

    Kova::Image image(3, height, width, {}, Kova::Memory::StandardMemAllocator());
    for (auto _ : state) {
        Kova::ImgReadOpDpx reader(path);
        Kova::MetaDataMap metaData;
        reader.open().throwIfError();
        reader.readHeader(metaData).throwIfError();
        reader.selectLut().throwIfError();
        reader.readImageToImage(metaData, image).throwIfError();
    }
}

}

void registerReaderBenchmarks()
{
    Kova::BasicLogger::instance().disableAll();
    benchmark::RegisterBenchmark("ReadDpx/2048x1556/10bit", readDpx)->Unit(benchmark::kMillisecond);
}
