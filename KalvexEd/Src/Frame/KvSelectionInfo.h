#pragma once
// Counts the selected actors or surfaces of a level.

#include "Engine.h"

// Flags for GetInfo that choose which values it computes
enum ESelectionInfo : DWORD
{
    InfoSelectedActorCount = 1,
    InfoSelectedClassName = 2,
    InfoSelectedSurfaceCount = 4,
    InfoSelectedClass = 8,
};

struct FSelectionInfo
{
    INT Count = 0;     // number of selected surfaces if InfoSelectedSurfaceCount is set, else of actors
    FString ClassName; // "Actor" if the selected actors have different classes
    UClass* Class = nullptr;
};

FSelectionInfo GetInfo(const ULevel* Level, DWORD Item);
