/*
 * Converts doubles to halfs by way of float, four at a time where the processor allows it and
 * singly for the rest. Both ways must round alike, because one array can pass through both.
 */
#include "Portabel/CordalIP/HalfConversion.h"

#if defined(__x86_64__) && defined(__GNUC__)
#include <immintrin.h>
#endif

namespace Tobrik
{
namespace
{

void convertEach(const double* values, half* halfs, int count)
{
    for (int i = 0; i < count; ++i)
        halfs[i] = half(static_cast<float>(values[i]));
}

#if defined(__x86_64__) && defined(__GNUC__)
// The attribute lets this one function use AVX and F16C in a build without these options, so
// hasHalfInstructions must be asked before the call.
__attribute__((target("avx,f16c"))) int convertByFours(const double* values, half* halfs, int count)
{
    int i = 0;
    for (; i + 4 <= count; i += 4) {
        const __m128i packed = _mm_cvtps_ph(_mm256_cvtpd_ps(_mm256_loadu_pd(values + i)), _MM_FROUND_TO_NEAREST_INT);
        _mm_storel_epi64(reinterpret_cast<__m128i*>(halfs + i), packed);
    }
    return i;
}

bool hasHalfInstructions()
{
    // Every processor with AVX2 has F16C, which not every compiler can ask for.
    static const bool supported = __builtin_cpu_supports("avx2");
    return supported;
}
#else
int convertByFours(const double*, half*, int)
{
    return 0;
}

bool hasHalfInstructions()
{
    return false;
}
#endif

}

void convertToHalf(const double* values, half* halfs, int count)
{
    // With 10 values the vectors convert 8 and convertEach the last 2; without them done is 0 and
    // convertEach takes all.
    const int done = hasHalfInstructions() ? convertByFours(values, halfs, count) : 0;
    convertEach(values + done, halfs + done, count - done);
}

}
