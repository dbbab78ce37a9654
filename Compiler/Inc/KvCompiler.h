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

// Compiles the classes into the package, which may already contain native classes. The texts can use all
// classes in memory, and packages from the folder of the code modules. OtherCompiledPackages are packages that the same
// run compiles: their old files, this package's old file, and all files that depend on these are ignored.
//
// Messages are sorted by file and position, but those about class headers ("class Hero expands Pawn;") come
// first. If there is any error, the classes are unusable and the package must not be saved.
//
// PresetDefaults can set default values of a class before those in its text are applied.
TArray<FCompilerMessage> CompileClasses(UPackage* Package, const TArray<FClassSource>& Sources,
                                        std::span<UPackage* const> OtherCompiledPackages = {},
                                        const std::function<void(UClass*)>& PresetDefaults = {});

UBOOL HasErrors(const TArray<FCompilerMessage>& Messages);

// Converts all line ends to "\n", the form in which classes store their text.
FString WithLineEnds(const FString& Source);

// Inserts lines at the start of the block of default values in a class's source text. Adds the block if there
// is none.
FString AddDefaults(const FString& Text, const FString& Lines);

// Returns the script package that declares a class, struct or enumeration of this name, or NAME_None.
// Searches the package files in the folder of the code modules.
FName FindPackageOfType(FName Type);
