/// Memory that can't be had is an error to the library, not the end of a test.
#define KOVARAW_OPTIONS extern "C" __attribute__((visibility("default"))) const char*

KOVARAW_OPTIONS __asan_default_options()
{
    return "allocator_may_return_null=1";
}
KOVARAW_OPTIONS __tsan_default_options()
{
    return "allocator_may_return_null=1";
}

// The software renderer is swrast_dri.so or, in newer releases, libgallium.

/// The newer one doesn't free all that it allocates.
KOVARAW_OPTIONS __lsan_default_suppressions()
{
    return "leak:libgallium\n";
}
/// It is not instrumented, so the sanitizer can't see how its threads wait for each other.
KOVARAW_OPTIONS __tsan_default_suppressions()
{
    return "race:swrast_dri.so\nmutex:swrast_dri.so\nrace:libgallium\nmutex:libgallium\n";
}
