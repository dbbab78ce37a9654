// Declares the members of class System for both C++ and script. KvMembers.h explains the macros.

// days after which files are deleted from the download cache; 0: never
KV_AT(44, INT, PurgeCacheDays, "config(Options)")
KV_AT(48, FStringNoInit, SavePath, "config(Options)")
KV_OPAQUE(60, FString, SaveSlotPath)
KV_OPAQUE(72, FString, MapPath)
KV_AT(84, FStringNoInit, CachePath, "config(Options)")
KV_AT(96, FStringNoInit, CacheExt, "config(Options)")
KV_AT(108, TArrayNoInit<FString>, Paths, "config(Options)")  // file patterns by which packages are found
KV_AT(120, TArrayNoInit<FName>, Suppress, "config(Options)") // event names whose lines the log leaves out
KV_UNSHARED()
