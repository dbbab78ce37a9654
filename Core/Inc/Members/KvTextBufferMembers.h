// The members of class TextBuffer, which it stores itself. KvMembers.h tells what the rows mean.

KV_SECOND_BASE(40, FOutputDevice)
KV_AT(44, INT, Pos, "native const") // selection and first visible line, for a script editor
KV_AT(48, INT, Top, "native const")
KV_AT(52, FString, Text, "native const")
