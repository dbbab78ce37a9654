#pragma once
// Lists of classes and other texts that windows take apart.

#include "Engine.h"

// Answers two questions about the classes in memory, with names between commas and at most 1024 of them:
//     QUERY PARENT=NAME                         those directly below it, each behind "C" if it has classes below it, else "_"
//     GETCHILDREN CLASS=NAME CONCRETE=BOOLEAN   it and all classes below it, sorted; if CONCRETE, without abstract ones
// A parent that doesn't exist stands for those that have none.
void Query(ULevel* Level, const TCHAR* Item, FString* Output);

INT ClassNameCompare(const UClass* A, const UClass* B);

// Adds the pieces between the delimiters to the array. An empty piece ends this: the rest becomes the last one, with its
// delimiters.
void ParseStringToArray(const TCHAR* Delimiter, FString Text, TArray<FString>* Array);

// Lists of names: an empty text has none.
TArray<FString> SplitNames(const FString& Text, const TCHAR* Between = TEXT(","));
void AddName(FString& List, const FString& Name, const TCHAR* Between = TEXT(","));

// Without folders, and without anything from its first dot on
FString GetFilenameOnly(FString Path);
