// Commands that load and save package files: OBJ LOAD and OBJ SAVEPACKAGE.

#include "../Resource/KvResources.h"
#include "KvEditorCommand.h"

static void LoadPackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    // Messages go to the log: if the package is open already, its browser shows it anyway.
    Editor.Packages->Open(GetFile(Parms), *GLog);
}

static void SavePackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("PACKAGE="));
    if (!Editor.Packages->Find(Name) && IsSongFile(Name))
        appThrowf(TEXT("The song %s is a file already"), *Name);
    Editor.Packages->Save(Editor.Packages->Get(Name), GetValue(Parms, TEXT("FILE=")));
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("OBJ LOAD"), LoadPackage, COMMAND_Reads, nullptr},
    {TEXT("OBJ SAVEPACKAGE"), SavePackage, 0, nullptr},
};
static const FEditorTables Tables(Commands);
