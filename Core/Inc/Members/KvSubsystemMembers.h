// Declares the members of class Subsystem for both C++ and script. KvMembers.h explains the macros.

KV_SECOND_BASE(40, FExec)
