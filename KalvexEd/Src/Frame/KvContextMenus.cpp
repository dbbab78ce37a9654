#include "KvContextMenus.h"
#include "Actor/KvBrush.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFavorites.h"
#include "KvFrameCommands.h"
#include "KvSelectionInfo.h"

static FString GetMenuName(const UObject* Object)
{
    return ToMenuText(Object->GetName());
}

// Completes a row such as "Add Light here" with the current class. Removes the row if there is no current
// class.
static void NameCurrentClass(FMenu& Menu, INT Id, const TCHAR* Text)
{
    if (GEditor->CurrentClass)
        Menu.SetText(Id, *FString::Printf(Text, *GetMenuName(GEditor->CurrentClass)));
    else
        Menu.Remove(Id);
}

static void NameFavorites(FMenu& Menu, INT FirstId)
{
    for (INT i = 0; i < FavoriteCount; i++)
        if (const FString Name = GetFavoriteName(i))
            Menu.SetText(FirstId + i, *FString::Printf(TEXT("Add %s here"), *ToMenuText(Name)));
        else
            Menu.Remove(FirstId + i);
}

void ShowSurfaceMenu()
{
    guard(ShowSurfaceMenu);
    auto Menu = std::make_unique<FMenu>(108);
    const INT Count = GetInfo(GEditor->EditLevel, InfoSelectedSurfaceCount).Count;
    Menu->SetText(40130, *FString::Printf(TEXT("Surface &Properties (%i Selected)\tF5"), Count));
    NameCurrentClass(*Menu, 40131, TEXT("&Add %s Here"));
    if (GEditor->CurrentTexture)
        Menu->SetText(40142,
                      *FString::Printf(TEXT("&Apply Texture : %s"), *GetMenuName(GEditor->CurrentTexture)));
    NameFavorites(*Menu, 40395);
    FMenu::Track(std::move(Menu), *GEditorFrame);
    unguard;
}

// Checks the key frame that each selected mover is moved to. A door left at its open key starts the game
// open, so the user must see this.
static void MarkKeys(FMenu& Menu)
{
    for (const AActor* Actor : GEditor->EditLevel->Actors)
        if (Actor && Actor->bSelected && Actor->IsMovingBrush())
            Menu.Check(40095 + static_cast<const AMover*>(Actor)->TargetKey, 1);
}

void ShowActorMenu()
{
    guard(ShowActorMenu);
    auto Menu = std::make_unique<FMenu>(107);
    const FSelectionInfo Info =
        GetInfo(GEditor->EditLevel, InfoSelectedActorCount | InfoSelectedClassName | InfoSelectedClass);
    const FString Name = ToMenuText(Info.ClassName);
    Menu->SetText(40093, *FString::Printf(TEXT("%s &Properties (%i Selected)"), *Name, Info.Count));
    Menu->Enable(40094, Info.Count == 1);
    Menu->SetText(40094, *FString::Printf(TEXT("Set as %s Defaults"), *Name));
    Menu->SetText(40120, *FString::Printf(TEXT("&Select All %s"), *Name));
    Menu->Enable(40129, Info.Class != nullptr);
    Menu->Enable(40276, Info.Class != nullptr);
    MarkKeys(*Menu);
    FMenu::Track(std::move(Menu), *GEditorFrame);
    unguard;
}

void ShowLevelMenu()
{
    guard(ShowLevelMenu);
    auto Menu = std::make_unique<FMenu>(106);
    NameCurrentClass(*Menu, 40075, TEXT("&Add %s here"));
    NameFavorites(*Menu, 40389);
    FMenu::Track(std::move(Menu), *GEditorFrame);
    unguard;
}
