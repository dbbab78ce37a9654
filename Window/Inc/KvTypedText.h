#pragma once
// Converts between the texts that users see and type, and the text form of property values, which is made for
// programs: there, blanks matter, and a backslash in quotes begins an escape sequence.

#include "KvWindow.h"

// Returns the number that a text begins with. Accepts a decimal comma.
WINDOW_API FLOAT ReadTypedNumber(const FString& Typed);

// Returns typed text in the form that Property.ImportText reads, or an empty text if it can't be a value.
// Lists and structs contain texts in quotes, as in ("..\Maps","the ""old"" door").
WINDOW_API FString ReadTypedValue(const UProperty& Property, const FString& Typed);

// Returns a value as the user sees it, and as ReadTypedValue accepts it.
WINDOW_API FString ShowValue(const UProperty& Property, BYTE* Value);
