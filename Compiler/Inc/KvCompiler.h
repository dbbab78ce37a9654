#pragma once
// Compiles the texts of a package's classes.

#include <functional>
#include <span>
#include "Core.h"

// One class, one file.
struct FClassSource
{
    FString File; // as messages name it
    FString Text;
    FName Class = NAME_None; // that the text must hold; none: any
};

struct FCompilerMessage
{
    FString File;
    INT Line;
    INT Column;
    FString Text;
    UBOOL IsWarning;     // the class compiles all the same
    UBOOL IsAtStart = 0; // in the first declaration of a class: may cause mistakes in other texts
};

// Makes the classes in the package, beside the native ones that it has. Texts may use all classes in memory, and those of
// the packages that lie beside the code modules. The files of other packages that are made in the same run are out of
// date, as is this one's own, and so are those built on them.
//
// The messages are sorted by place, except that those about the first declarations of classes come before all others. With
// anything worse than a warning among them, the classes are of no use: the package may not be saved.
//
// BringDefaults may give a class default values before those in its text are read.
TArray<FCompilerMessage> CompileClasses(UPackage* Package, const TArray<FClassSource>& Sources,
                                        std::span<UPackage* const> OthersMade = {},
                                        const std::function<void(UClass*)>& BringDefaults = {});

UBOOL HasErrors(const TArray<FCompilerMessage>& Messages);

// The text as a class keeps it: its lines end in "\n" alone.
FString WithLineEnds(const FString& Source);

// The text with further lines at the start of its default block, which it gets if it has none.
FString AddDefaults(const FString& Text, const FString& Lines);

// The script package whose file beside the code modules has a class, struct or enumeration of that name; None without one
FName FindPackageOfType(FName Type);
