#include "Save/KvSaveInfo.h"

// Replaces the title and the player count by localised texts. A map's localisation file is named after its
// package.
void ULevelSummary::PostLoad()
{
    guard(ULevelSummary::PostLoad);
    UObject::PostLoad();
    const auto Take = [&](FString& Text, const TCHAR* Key)
    {
        FString Local;
        if (FindLocalized(Local, TEXT("LevelInfo0"), Key, GetOuter()->GetName()) && Local)
            Text = Local;
    };
    Take(Title, TEXT("Title"));
    Take(IdealPlayerCount, TEXT("IdealPlayerCount"));
    unguard;
}
