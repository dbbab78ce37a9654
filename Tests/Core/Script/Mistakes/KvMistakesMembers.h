// This member table is correct, unless the test defines one of the macros differently.

KV_AT(OFFSET, INT, Count, "")
KV_BIT(44, BIT, bReady, "")
KV_NATIVE(3200, Find, "int(string Text)")
KV_EVENT(Told, void(EVENT_PARM), "void(int Times)")
