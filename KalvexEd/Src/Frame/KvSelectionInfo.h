#pragma once
// Counts the selected actors or surfaces of a level.

#include "Engine.h"

// Flags that choose which values about the selection GetInfo computes
enum ESelectionInfo : DWORD
{
    InfoSelectedActorCount = 1,
    InfoSelectedClassName = 2,
    InfoSelectedSurfaceCount = 4,
    InfoSelectedClass = 8,
};

struct FSelectionInfo
{
    // Number of selected surfaces if GetInfo was called with the flag InfoSelectedSurfaceCount. Otherwise the
    // number of selected actors.
    INT Count = 0;
    FString ClassName; // class of the selected actors; "Actor" if they have different classes
    UClass* Class = nullptr;
};

FSelectionInfo GetInfo(const ULevel* Level, DWORD Item);
