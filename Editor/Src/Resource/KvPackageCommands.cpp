// OBJ LOAD, OBJ SAVEPACKAGE: package files.

#include "../Command/KvEditorCommand.h"
#include "../Level/KvAutoCopy.h"
#include "KvOpenPackages.h"

static void LoadPackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.AutoCopy->Save(); // damage in a file can end the program
    Editor.Packages->Open(GetFile(Parms), Ar);
}

static void SavePackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Packages->Save(Editor.Packages->Get(GetValue(Parms, TEXT("PACKAGE="))),
                          GetValue(Parms, TEXT("FILE=")));
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("OBJ LOAD"), LoadPackage, 0, nullptr},
    {TEXT("OBJ SAVEPACKAGE"), SavePackage, 0, nullptr},
};
static const FEditorTables Tables(Commands);
