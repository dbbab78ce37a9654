#pragma once
// Reads the values that people type: in property windows, at the console, in settings, in map texts and in the default
// blocks of classes. The same text means the same value everywhere:
//
//     -12    0.5 or 0,5    True    LT_Steady    Door    'Old door'    "He said \"run\""    Sound'VSounds.Step'
//     (X=1, Y = 2)    (1,2,0)    ("Ann","Bob")
//
// It also reads what ExportText writes. UProperty::ImportText is for texts that programs write and read: it takes as
// much of a text as it can, and ignores the rest.

#include <functional>
#include "Object/KvProperty.h"

// Finds the object of a typed reference, or sets Object to null for none. Returns false if the reference is wrong.
using FFindTypedObject = std::function<UBOOL(UClass* Class, const FString& Path, UObject*& Object)>;

// Finds objects in memory. A path such as Castle.Tale never leads to the Tale of another package.
CORE_API UBOOL appFindTypedObject(UClass* Class, const FString& Path, UObject*& Object);
// Does the same, and loads the object if necessary.
CORE_API UBOOL appLoadTypedObject(UClass* Class, const FString& Path, UObject*& Object);

// Sets Value to the typed text. Returns an empty text, or why the text isn't a value of the property, such as
// "Brightness can't be '300': it takes 0 to 255". Value then stays unchanged. Texts stand in quotes only in lists and
// structs, or with PORT_Delimited.
CORE_API FString appReadTypedValue(const UProperty* Property, const FString& Typed, void* Value,
                                   INT PortFlags = 0, const FFindTypedObject& Find = appFindTypedObject);

// Returns the end of the value at the beginning of a text: the first of the characters Ends that isn't in quotes or
// parentheses, or the end of the text. In quotes, a backslash escapes the next character.
CORE_API const TCHAR* appFindValueEnd(const TCHAR* Text, const TCHAR* Ends);
