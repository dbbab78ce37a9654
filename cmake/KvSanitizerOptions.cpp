// How the address sanitizer runs in this project's programs.

// Memory that the core keeps for the life of its process is no leak. Freed memory is held back for a while: little of
// it, as an emulator leaves a sanitized program only some 100 MB.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options()
{
    return "detect_leaks=0:quarantine_size_mb=16";
}
