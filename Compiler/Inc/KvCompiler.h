#pragma once
// Compiles the texts of a package's classes.

#include <span>
#include "Core.h"

// One class, one file.
struct FClassSource
{
    FString File; // as messages name it
    FString Text;
};

struct FCompilerMessage
{
    FString File;
    INT Line;
    INT Column;
    FString Text;
    UBOOL IsWarning; // a default names an object that nobody has made yet, and stays None
};

// Makes the classes in the package, beside the native ones that it has. Texts may use all classes in memory, and those of
// the packages that lie beside the code modules. The files of other packages that are made in the same run are out of
// date, as is this one's own, and so are those built on them.
//
// The messages are sorted by place. With anything worse than a warning among them, the classes are of no use: the package
// may not be saved.
TArray<FCompilerMessage> CompileClasses(UPackage* Package, const TArray<FClassSource>& Sources,
                                        std::span<UPackage* const> OthersMade = {});

UBOOL HasErrors(const TArray<FCompilerMessage>& Messages);
