// The words OFFSET, BIT, EVENT_PARM and NATIVE_PARM in this member table are macros. The test compiles the
// table several times, and each time gives one of them a wrong value. The compiler must report each mistake.

KV_AT(OFFSET, INT, Count, "")
KV_BIT(44, BIT, bReady, "")
KV_NATIVE(3200, Find, "int(string Text)")
KV_EVENT(Told, void(EVENT_PARM), "void(int Times)")
