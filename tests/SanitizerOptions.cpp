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

/// The software renderer is not instrumented, so the sanitizer can't see how its threads wait for each other.
KOVARAW_OPTIONS __tsan_default_suppressions()
{
    return "race:swrast_dri.so\nmutex:swrast_dri.so\n";
}
