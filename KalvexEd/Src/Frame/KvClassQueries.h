#pragma once
// Queries about classes, and functions that split lists of names.

#include "Engine.h"

// Answers two queries about the classes in memory. The answer has up to 1024 names, separated by commas:
//     QUERY PARENT=NAME                         direct subclasses, with the prefix "C" if they have subclasses, else "_"
//     GETCHILDREN CLASS=NAME CONCRETE=BOOLEAN   the class and all its subclasses, sorted; if CONCRETE, no abstract classes
// If the parent doesn't exist, the first query lists the classes without a base class.
void Query(ULevel* Level, const TCHAR* Item, FString* Output);

INT ClassNameCompare(const UClass* A, const UClass* B);

// Splits Text at the delimiter, a single character, and adds the pieces to Array. At an empty piece, stops
// splitting and adds the whole rest of the text as the last piece.
void ParseStringToArray(const TCHAR* Delimiter, const FString& Text, TArray<FString>* Array);

// Splits a list of names, without the blanks that people type between them. An empty text gives an empty array.
TArray<FString> SplitNames(const FString& Text, const TCHAR* Separator = TEXT(","));
void AddName(FString& List, const FString& Name, const TCHAR* Separator = TEXT(","));

// Returns the name without its folders and without everything from the first dot on.
FString GetFilenameOnly(FString Path);
