// The members of class Subsystem. KvMembers.h tells what the rows mean.

KV_SECOND_BASE(40, FExec)
