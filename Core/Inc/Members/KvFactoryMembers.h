// Declares the members of class Factory for both C++ and script. KvMembers.h explains the macros.

KV_OPAQUE(40, UClass*, SupportedClass)
KV_OPAQUE(44, UClass*, ContextClass)
KV_AT(48, FStringNoInit, Description, "")
KV_AT(60, FStringNoInit, InContextCommand, "")
KV_AT(72, FStringNoInit, OutOfContextCommand, "")
// The file types that can be imported, as "extension;description". The import itself ignores this list.
KV_AT(84, TArrayNoInit<FString>, Formats, "")
KV_UNSHARED()
