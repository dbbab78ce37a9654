#include "KvContextMenus.h"
#include "Actor/KvBrush.h"
#include "KvEditorFiles.h"
#include "KvEditorFrame.h"
#include "KvFavorites.h"
#include "KvFrameCommands.h"
#include "KvSelectionInfo.h"
#include "Main/KvCommandIds.h"

static FString GetMenuName(const UObject* Object)
{
    return ToMenuText(Object->GetName());
}

// Completes a menu row such as "Add Light here" with the name of the current class. Removes the row if there
// is no current class.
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
    Menu->SetText(CMD_SurfaceProperties,
                  *FString::Printf(TEXT("Surface &Properties (%i Selected)\tF5"), Count));
    NameCurrentClass(*Menu, CMD_AddClassOnSurface, TEXT("&Add %s Here"));
    if (GEditor->CurrentTexture)
        Menu->SetText(CMD_ApplyTexture,
                      *FString::Printf(TEXT("&Apply Texture : %s"), *GetMenuName(GEditor->CurrentTexture)));
    NameFavorites(*Menu, CMD_AddFavoriteOnSurface);
    FMenu::OpenContextMenu(std::move(Menu), *GEditorFrame);
    unguard;
}

// Puts check marks at the key frames to which the selected movers are moved. A door that is left at its open
// key frame is open when the game starts, so the user must see this.
static void MarkKeys(FMenu& Menu)
{
    for (const AActor* Actor : GEditor->EditLevel->Actors)
        if (Actor && Actor->bSelected && Actor->IsMovingBrush())
            Menu.Check(CMD_MoverKey0 + static_cast<const AMover*>(Actor)->TargetKey, 1);
}

void ShowActorMenu()
{
    guard(ShowActorMenu);
    auto Menu = std::make_unique<FMenu>(107);
    const FSelectionInfo Info =
        GetInfo(GEditor->EditLevel, InfoSelectedActorCount | InfoSelectedClassName | InfoSelectedClass);
    const FString Name = ToMenuText(Info.ClassName);
    Menu->SetText(CMD_ActorProperties,
                  *FString::Printf(TEXT("%s &Properties (%i Selected)"), *Name, Info.Count));
    Menu->Enable(CMD_ActorSetAsDefault, Info.Count == 1);
    Menu->SetText(CMD_ActorSetAsDefault, *FString::Printf(TEXT("Set as %s Defaults"), *Name));
    Menu->SetText(CMD_SelectAllOfClass, *FString::Printf(TEXT("&Select All %s"), *Name));
    Menu->Enable(CMD_ActorEditScript, Info.Class != nullptr);
    Menu->Enable(CMD_ActorMakeClassCurrent, Info.Class != nullptr);
    MarkKeys(*Menu);
    FMenu::OpenContextMenu(std::move(Menu), *GEditorFrame);
    unguard;
}

void ShowLevelMenu()
{
    guard(ShowLevelMenu);
    auto Menu = std::make_unique<FMenu>(106);
    NameCurrentClass(*Menu, CMD_AddClassAtPoint, TEXT("&Add %s here"));
    NameFavorites(*Menu, CMD_AddFavorite);
    FMenu::OpenContextMenu(std::move(Menu), *GEditorFrame);
    unguard;
}
