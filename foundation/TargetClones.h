#pragma once

/// Before the definition of a kernel that matters: compiled for newer instruction sets as well, chosen when the library
/// is loaded. Results are the same with each. What it calls is inlined. Off under the thread sanitizer, which is not
/// ready that early.
#if defined(KOVARAW_NO_TARGET_CLONES) || !defined(__x86_64__) || !defined(__GNUC__) || defined(__clang__)
#define KOVARAW_CLONES
#else
// The order matters: gcc 16 forgets the clones of all but one instance of a template where `flatten` comes last.
#define KOVARAW_CLONES __attribute__((flatten, target_clones("default", "avx2", "arch=x86-64-v4")))
#endif

/// Before a loop in which no round touches what another writes, where `__restrict` can't say so because the output may
/// be the input itself.
#if defined(__clang__)
#define KOVARAW_INDEPENDENT_ITERATIONS
#else
#define KOVARAW_INDEPENDENT_ITERATIONS _Pragma("GCC ivdep")
#endif
