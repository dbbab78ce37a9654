// The members of class Exporter. KvMembers.h tells what the rows mean.

KV_OPAQUE(40, UClass*, SupportedClass)
KV_AT(44, TArrayNoInit<FString>, Formats, "") // extensions of the exported files; "*" stands for all
KV_UNSHARED()
