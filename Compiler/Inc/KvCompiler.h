#pragma once
// Compiles the script texts of a package's classes.

#include <functional>
#include <span>
#include "Core.h"

// The source text of one class
struct FClassSource
{
    FString File; // the source file's name, for the compiler's messages
    FString Text;
    FName Class = NAME_None; // the class that the text must declare; NAME_None allows any class
};

struct FCompilerMessage
{
    FString File;
    INT Line;
    INT Column;
    FString Text;
    UBOOL IsWarning;      // a warning doesn't stop the class from being compiled
    UBOOL IsInHeader = 0; // the error is in a class header, and may cause errors in other class texts
};

// Compiles the source texts of classes, adds the classes to Package, and returns the errors and warnings.
// Package may already contain native classes.
//
// The source texts can use all classes in memory. If a class isn't in memory, the compiler looks for it in
// the package files beside the program's shared libraries (appBaseDir).
//
// OtherCompiledPackages are the packages that are compiled together with this one. The files of all these
// packages still contain the old classes, so the compiler doesn't load them. It also doesn't load files that
// depend on them; KvUsablePackages.h describes an exception.
//
// The returned messages are sorted by file and position. Messages about class headers, such as "class Hero
// expands Pawn;", come first, because an error there can cause errors in other texts. If there is any error,
// the classes are unusable and the package must not be saved.
//
// PresetDefaults is called for each class before the default values in its source text are applied. It can
// set other default values, such as those that the class had before it was recompiled.
TArray<FCompilerMessage> CompileClasses(UPackage* Package, const TArray<FClassSource>& Sources,
                                        std::span<UPackage* const> OtherCompiledPackages = {},
                                        const std::function<void(UClass*)>& PresetDefaults = {});

UBOOL HasErrors(const TArray<FCompilerMessage>& Messages);

// Converts all line ends to "\n", the form in which classes store their text.
FString WithLineEnds(const FString& Source);

// Inserts lines at the start of the block of default values in a class's source text. Adds the block if there
// is none.
FString AddDefaults(const FString& Text, const FString& Lines);

// Returns the script package that declares a class of this name, or NAME_None. Searches the package files in
// the folder of the code modules.
FName FindPackageOfClass(FName Class);
