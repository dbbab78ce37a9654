// OBJ LOAD, OBJ SAVEPACKAGE: package files.

#include "../Command/KvEditorCommand.h"
#include "../Level/KvAutoCopy.h"
#include "KvOpenPackages.h"

static FString GetValue(const TCHAR* Parms, const TCHAR* Key)
{
    FString Value;
    if (!Parse(Parms, Key, Value) || !Value)
        appThrowf(TEXT("%s is missing"), Key);
    return Value;
}

static void LoadPackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.AutoCopy->Save(); // damage in a file can end the program
    Editor.Packages->Open(GetValue(Parms, TEXT("FILE=")), Ar);
}

static void SavePackage(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FString File;
    Parse(Parms, TEXT("FILE="), File);
    Editor.Packages->Save(Editor.Packages->Get(GetValue(Parms, TEXT("PACKAGE="))), File);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("OBJ LOAD"), LoadPackage, 0, nullptr},
    {TEXT("OBJ SAVEPACKAGE"), SavePackage, 0, nullptr},
};
static const FEditorTables Tables(Commands);
