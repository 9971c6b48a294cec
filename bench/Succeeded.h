#pragma once

#include "KovaRaw/ErrorValue.h"

#include <benchmark/benchmark.h>

/// A call that fails is quick, and must not be timed: the benchmark then shows the error in place of a figure.
inline bool succeeded(benchmark::State& state, const KovaRaw::ErrorValue& result)
{
    if (result.isError())
        state.SkipWithError(result.getMsg());
    return !result.isError();
}
