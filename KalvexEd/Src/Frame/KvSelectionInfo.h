#pragma once
// What is selected in a level.

#include "Engine.h"

// What to find out
enum ESelectionInfo : DWORD
{
    InfoSelectedActorCount = 1,
    InfoSelectedClassName = 2,
    InfoSelectedSurfaceCount = 4,
    InfoSelectedClass = 8,
};

struct FSelectionInfo
{
    INT Count = 0;     // of actors; of surfaces, if these were asked for, too
    FString ClassName; // "Actor" if they have none in common
    UClass* Class = nullptr;
};

FSelectionInfo GetInfo(const ULevel* Level, DWORD Item);
