// kvcc makemap: makes a map of its text.

#include "KvToolEngine.h"
#include "KvMapText.h"

KV_MAKER(UMakeMapCommandlet, "Makes a map of its text", "makemap FILE [PACKAGE ...]")

INT UMakeMapCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeMapCommandlet::Main);
    const FString TextFile = ParseToken(Parms, 0);
    FString Text, Name;
    if (!appLoadFileToString(Text, *TextFile))
    {
        GWarn->Logf(TEXT("%s can't be read"), *TextFile);
        return 1;
    }
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    const UBOOL HasPackages = *Parms != 0;
    while (ParseToken(Parms, Name, 0))
        LoadPackage(nullptr, *Name, LOAD_Fatal);

    UEngine* Engine = new (GetTransientPackage()) UToolEngine;
    Engine->Init();
    const INT Folder = Max(TextFile.InStr(TEXT("\\"), 1), TextFile.InStr(TEXT("/"), 1));
    const FString File = TextFile.Mid(Folder + 1), MapName = File.Left(File.InStr(TEXT("."), 1));
    UPackage* Package = CreatePackage(nullptr, *MapName);
    TArray<FMapMistake> Mistakes;
    ULevel* Level = ImportMap(Package, Text, Mistakes);
    for (const FMapMistake& Mistake : Mistakes)
        GWarn->Logf(TEXT("%s:%i:%i: %s"), *TextFile, Mistake.Line, Mistake.Column, *Mistake.Text);
    if (Mistakes.Num())
    {
        if (!HasPackages)
            GWarn->Log(TEXT(
                "Packages that the map takes textures, classes and sounds from are named after the file"));
        return 1;
    }
    const FString MapFile = FString::Printf(TEXT("..\\Maps\\%s.kvnr"), *MapName);
    return !SavePackage(Package, Level, 0, *MapFile, GWarn, nullptr, 1);
    unguard;
}
