/// Damaged input asks for huge pictures: memory that can't be had is an error to the library, not the end of the run.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options()
{
    return "allocator_may_return_null=1:max_allocation_size_mb=200";
}
