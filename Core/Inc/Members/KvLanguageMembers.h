// Declares the members of class Language for both C++ and script. KvMembers.h explains the macros.

KV_AT(40, ULanguage*, SuperLanguage, "native const")
