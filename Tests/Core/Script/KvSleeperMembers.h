// The members of class Sleeper, which tests the waits of state code. KvMembers.h tells what the rows mean.

KV_AT(40, FLOAT, TimeLeft, "")
KV_LATENT(256, Sleep, "void(float Seconds)")
KV_POLL(384, PollSleep)
