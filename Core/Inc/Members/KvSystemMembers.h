// Declares the members of class System for both C++ and script. KvMembers.h explains the macros.

// days after which files are deleted from the download cache; 0: never
KV_AT(44, INT, PurgeCacheDays, "config(Options)")
KV_AT(48, FStringNoInit, SavePath, "config(Options)")
KV_OPAQUE(60, FString, SaveSlotPath)
KV_OPAQUE(72, FString, MapPath)
KV_AT(84, FStringNoInit, CachePath, "config(Options)")
KV_AT(96, FStringNoInit, CacheExt, "config(Options)")
// search paths for packages, such as ..\Maps\*.kvnr
KV_AT(108, TArrayNoInit<FString>, Paths, "config(Options)")
// categories of log lines, such as DevLoad, that the log leaves out
KV_AT(120, TArrayNoInit<FName>, Suppress, "config(Options)")
KV_UNSHARED()
