// The tool "kvcc makemap": builds a map from its text.

#include "KvToolEngine.h"
#include "KvMapText.h"
#include "Package/KvPackageVersions.h"
#include "Path/KvNavigationPoint.h"

KV_MAKER(UMakeMapCommandlet, "Makes a map from its text", "makemap FILE [PACKAGE ...]")

// Warns if there is no player's start, or if a start or a monster doesn't fit where it was placed.
static void WarnOfBadPlaces(ULevel* Level)
{
    UBOOL HasStart = 0;
    for (AActor* Actor : Level->Actors)
    {
        // A null entry gives 0 here and fails the cast below as well, so the loop passes over it.
        const UBOOL IsStart = Actor && Actor->IsA(APlayerStart::StaticClass());
        if (!IsStart && !Cast<APawn>(Actor))
            continue;
        // Set before the place is tested, so a start in solid rock brings the warning about its
        // place but not the one about a missing start.
        HasStart |= IsStart;
        // FindSpot gets a copy, so the actor stays where the text put it whatever the search does
        // to the vector.
        FVector Location = Actor->Location;
        if (!Level->FindSpot(Actor->GetCylinderExtent(), Location, 0, 1))
            GWarn->Logf(TEXT("%s %s lies in solid rock: move it into a room"),
                        IsStart ? TEXT("The player's start") : TEXT("The monster"), Actor->GetName());
    }
    if (!HasStart)
        GWarn->Log(
            TEXT("The map can't be played without a player's start: add a line with Class=PlayerStart"));
}

INT UMakeMapCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeMapCommandlet::Main);
    const FString TextFile = appStartPath(*ParseToken(Parms, 0));
    const FString ShownFile = appToDisplayPath(TextFile);
    FString Text, Name;
    if (!appLoadFileToString(Text, *TextFile))
    {
        GWarn->Logf(TEXT("%s can't be read"), *ShownFile);
        return 1;
    }
    if (!Text)
    {
        GWarn->Logf(TEXT("%s is empty"), *ShownFile);
        return 1;
    }
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    // ParseToken has moved Parms past FILE, so anything left names packages. The loop below uses
    // Parms up, so this must be read first.
    const UBOOL HasPackages = *Parms != 0;
    // The packages must be loaded before ImportMap, because a texture or class named without its
    // package is looked up only among the objects in memory.
    while (ParseToken(Parms, Name, 0))
        if (!LoadPackage(nullptr, *Name, LOAD_NoWarnDevice)) // logs why the package can't load
            return 1;

    UEngine* Engine = new (GetTransientPackage()) UToolEngine;
    Engine->Init();
    FString MapName = appGetFilePart(*TextFile);
    // Cuts at the last dot only: Castle.txt gives Castle, but Castle.v2.txt gives Castle.v2, which
    // the next check refuses.
    if (const INT Dot = MapName.InStr(TEXT("."), 1); Dot != INDEX_NONE)
        MapName = MapName.Left(Dot);
    if (std::u16string_view(*MapName).find_first_of(TEXT(".#?")) != std::u16string_view::npos)
    {
        GWarn->Logf(TEXT("%s: the game takes a name with a dot, # or ? for an address: rename the text"),
                    *ShownFile);
        return 1;
    }
    const FString MapFile = FString::Printf(TEXT("..\\Maps\\%s.kvnr"), *MapName);
    if (const FString Other = appFindNamesake(MapName, MapFile))
    {
        GWarn->Logf(TEXT("%s: there is a %s already, and a map can't have the same name: rename the text"),
                    *ShownFile, appGetFilePart(*Other));
        return 1;
    }
    UPackage* Package = CreatePackage(nullptr, *MapName);
    TArray<FMapMistake> Mistakes;
    ULevel* Level = ImportMap(Package, Text, Mistakes);
    UBOOL LacksObject = 0; // a texture or class wasn't found
    for (const FMapMistake& Mistake : Mistakes)
    {
        GWarn->Logf(TEXT("%s:%i:%i: %s"), *ShownFile, Mistake.Line, Mistake.Column, *Mistake.Text);
        // Position 0 means that the message begins with these words, as in FindActorClass.
        // Rewording such messages in the importer would silence the hint below.
        LacksObject |= Mistake.Text.InStr(TEXT("there is no")) == 0;
    }
    if (LacksObject && !HasPackages)
        GWarn->Log(
            TEXT("Packages that the map takes textures, classes and sounds from are named after the file"));
    // A single mistake keeps the map from being saved, but only after all of them have been
    // logged. The warnings about places, in contrast, don't stop the save.
    if (Mistakes.Num())
        return 1;
    WarnOfBadPlaces(Level);
    return !appSaveToolPackage(Package, Level, 0, MapFile);
    unguard;
}
