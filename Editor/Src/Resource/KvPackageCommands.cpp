// OBJ LOAD, OBJ SAVEPACKAGE: package files.

#include "../Command/KvEditorCommand.h"
#include "../Level/KvAutoCopy.h"
#include "KvResources.h"

static void LoadPackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.AutoCopy->Save(); // damage in a file can end the program
    Editor.Packages->Open(GetFile(Parms), Ar);
}

static void SavePackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("PACKAGE="));
    // An open package is saved even if a song has the same name. For a song that isn't open as a
    // package, this message replaces the one that Get would throw.
    if (!Editor.Packages->Find(Name) && IsSongFile(Name))
        appThrowf(TEXT("The song %s is a file already"), *Name);
    // If the file name is empty, Save writes to the package's own file. Otherwise it writes a
    // copy.
    Editor.Packages->Save(Editor.Packages->Get(Name), GetValue(Parms, TEXT("FILE=")));
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("OBJ LOAD"), LoadPackage, 0, nullptr},
    {TEXT("OBJ SAVEPACKAGE"), SavePackage, 0, nullptr},
};
static const FEditorTables Tables(Commands);
