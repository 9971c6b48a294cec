/*
 * Registers the three groups of benchmarks, then runs those that the command line selects.
 */
#include <benchmark/benchmark.h>

void registerDecodeBenchmarks();
void registerNodeBenchmarks();
void registerReaderBenchmarks();

int main(int argc, char** argv)
{
    registerDecodeBenchmarks();
    registerNodeBenchmarks();
    registerReaderBenchmarks();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
