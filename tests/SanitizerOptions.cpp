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

// Mesa's software renderer is called swrast_dri.so, in newer releases libgallium.

/// The renderer doesn't free all that it allocates.
KOVARAW_OPTIONS __lsan_default_suppressions()
{
    return "leak:libgallium\n";
}
/// The renderer is not instrumented, so the sanitizer can't see how its threads wait for each other.
KOVARAW_OPTIONS __tsan_default_suppressions()
{
    return "race:swrast_dri.so\nmutex:swrast_dri.so\nrace:libgallium\nmutex:libgallium\n";
}
