// The address sanitizer's options for this project's programs.

// Leaks aren't reported, as the core keeps some memory until the process ends. The quarantine for freed
// memory is small: in an emulator, a sanitized program has only about 100 MB.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options()
{
    return "detect_leaks=0:quarantine_size_mb=16";
}
