#pragma once

/// Before the definition of a kernel that matters: compiled for newer instruction sets as well, chosen when the library
/// is loaded. Results are the same with each. What it calls is inlined. Off under the thread sanitizer, which is not
/// ready that early.
#if defined(KOVARAW_NO_TARGET_CLONES) || !defined(__x86_64__) || !defined(__GNUC__) || defined(__clang__)
#define KOVARAW_CLONES
#else
#define KOVARAW_CLONES __attribute__((target_clones("default", "avx2"), flatten))
#endif
