// Declares the members of class Exporter for both C++ and script. KvMembers.h explains the macros.

KV_OPAQUE(40, UClass*, SupportedClass)
KV_AT(44, TArrayNoInit<FString>, Formats, "") // extensions of the exported files; "*" stands for all
KV_UNSHARED()
