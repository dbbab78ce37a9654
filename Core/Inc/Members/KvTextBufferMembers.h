// The members of class TextBuffer. The class serialises them itself. KvMembers.h explains the macros.

KV_SECOND_BASE(40, FOutputDevice)
KV_AT(44, INT, Pos, "native const") // the selected text in a script editor; Top is the first visible line
KV_AT(48, INT, Top, "native const")
KV_AT(52, FString, Text, "native const")
