#pragma once
// Compiles the texts of a package's classes.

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
    FString Class; // empty where the text doesn't tell
    INT Line;
    INT Column;
    FString Text;
    UBOOL IsWarning; // a default names an object that nobody has made yet, and stays None
};

// Loads the script packages that lie beside the code modules, for texts to use their classes: all but those that are
// to be made, and those built on them.
void LoadClassPackages(const TArray<UPackage*>& ToBeMade);

// Makes the classes in the package, beside the native ones that it has. The messages are sorted by place. With
// anything worse than a warning among them, the classes are of no use: the package may not be saved.
TArray<FCompilerMessage> CompileClasses(UPackage* Package, const TArray<FClassSource>& Sources);

UBOOL HasErrors(const TArray<FCompilerMessage>& Messages);
