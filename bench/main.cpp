#include <benchmark/benchmark.h>

void registerDecodeBenchmarks();
void registerNodeBenchmarks();

int main(int argc, char** argv)
{
    registerDecodeBenchmarks();
    registerNodeBenchmarks();
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
