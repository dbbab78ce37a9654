// The member table of class Sleeper, which tests latent functions in state code. KvMembers.h explains the
// rows.

KV_AT(40, FLOAT, TimeLeft, "")
KV_LATENT(256, Sleep, "void(float Seconds)")
KV_POLL(384, PollSleep)
