// Saved games, and the stack of levels to which players can return.
//
// A saved game consists of several files in the slot's folder: the level's package, the levels below it on
// the stack, and the persistent actors of all other levels. They are replaced in one transaction.

#include <memory>
#include <vector>
#include "Base/KvFileChanges.h"
#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "KvSaveGame.h"
#include "Package/KvLinker.h"
#include "World/KvBrushTracker.h"

// Maximum numbers of saved games, and of stored levels to which the player can return. Both are counted from
// 0. File names contain these numbers without a separator: Save12 is level 2 of saved game 1. So each number
// must have a single digit.
constexpr INT MAX_SAVES = 10, MAX_DEPTH = 10;

static FString GetFileName(const TCHAR* Kind, INT Number, INT Depth = INDEX_NONE)
{
    return Depth == INDEX_NONE ? FString::Printf(TEXT("%s%i.kvsa"), Kind, Number)
                               : FString::Printf(TEXT("%s%i%i.kvsa"), Kind, Number, Depth);
}

FString UGameEngine::GetSaveName(INT Slot)
{
    return FString(appSaveSlotDir()) * GetFileName(TEXT("Save"), Slot);
}

FString UGameEngine::GetStackName(INT Depth)
{
    return FString(appSaveSlotDir()) * GetFileName(TEXT("Game"), Depth);
}

static UBOOL HasContent(const FString& Folder, const FString& Name)
{
    return GFileManager->FileSize(*(Folder * Name)) > 0;
}

// Copies the files of the level stack, which contain the saved levels to which the player can return. The
// copies get other names. For example, saving game 1 copies Game0.kvsa to Save10.kvsa, and Game1.kvsa to
// Save11.kvsa.
//
// Depth is the number of levels on the stack. From and To are functions that take the number of a level: From
// returns the name of its file, and To returns the name of the copy. Existing files with the names of the
// copies are replaced. If they belong to a stack with more levels, the files of the additional levels are
// deleted. Returns 0 if a file can't be copied.
template<class TFrom, class TTo>
static UBOOL CopyStack(FFileChanges& Changes, const FString& Folder, INT Depth, TFrom From, TTo To)
{
    for (INT i = 0; i < Depth; i++)
        if (!GFileManager->Copy(*Changes.Replace(To(i)), *(Folder * From(i)), 1, 1, 0, nullptr))
            return 0;
    for (INT i = Depth; i < MAX_DEPTH && HasContent(Folder, To(i)); i++)
        Changes.Delete(To(i));
    return 1;
}

// ---- Saving ------------------------------------------------------------------------------------------------

static void CreateSlotFolder()
{
    GFileManager->MakeDirectory(*GSys->SavePath, 0);
    GFileManager->MakeDirectory(appSaveSlotDir(), 0);
}

// Removes the moving-brush tracker while the level is saved. The tracker has added BSP nodes for doors and
// other movers to the level. These nodes must not be stored, because a loaded game creates its own tracker,
// which adds them again.
class FSavingLevel
{
public:
    explicit FSavingLevel(ULevel* InLevel) : Level(InLevel)
    {
        Level->CleanupDestroyed(1);
        for (INT i = 0; Level->BrushTracker && i < Level->Model->Surfs.Num(); i++)
            if (const FBspSurf& Surf = Level->Model->Surfs(i);
                Surf.Decals.Num() && Level->BrushTracker->IsMovingSurf(i))
            {
                Marks.push_back({i, Surf.Actor, Surf.iBrushPoly, Surf.Decals});
                PlaceDecals(Level, i);
            }
        delete std::exchange(Level->BrushTracker, nullptr);
    }
    ~FSavingLevel()
    {
        for (INT i = 0; i < Level->Actors.Num(); i++)
            if (AMover* Mover = Cast<AMover>(Level->Actors(i)))
                Mover->SavedPos = FVector(-1, -1, -1);
        Level->BrushTracker = GNewBrushTracker(Level);
        for (const FMarks& Each : Marks)
            if (Level->Model->Surfs.IsValidIndex(Each.iSurf))
                Restore(Each, Level->Model->Surfs(Each.iSurf));
    }
    FSavingLevel(const FSavingLevel&) = delete;
    FSavingLevel& operator=(const FSavingLevel&) = delete;

private:
    // The decals on a mover's surface, such as scorch marks. They vanish with the old tracker's surfaces.
    struct FMarks
    {
        INT iSurf;
        const ABrush* Mover;
        INT iPoly;
        TArray<FDecal> Decals;
    };

    // Places the actors of decals in front of a mover's surface, which may have moved since they were spawned. The saved
    // game contains only these actors, and when it is loaded, each decal is attached to the surface behind its actor.
    static void PlaceDecals(ULevel* Level, INT iSurf)
    {
        constexpr FLOAT Distance = 8;
        const FBspSurf& Surf = Level->Model->Surfs(iSurf);
        const FVector Normal = Level->Model->Vectors(Surf.iNormal).SafeNormal();
        for (const FDecal& Decal : Surf.Decals)
            if (Decal.Actor && Decal.Actor->SurfList.Num() && Decal.Actor->SurfList(0) == iSurf)
                Level->PlaceActor(Decal.Actor,
                                  (Decal.Vertices[0] + Decal.Vertices[2]) * 0.5f + Normal * Distance,
                                  Normal.Rotation());
    }

    // The new tracker gives its surfaces the same numbers, unless a mover was destroyed since the old one was created.
    static void Restore(const FMarks& Marks, FBspSurf& Surf)
    {
        if (Surf.Actor != Marks.Mover || Surf.iBrushPoly != Marks.iPoly)
            return;
        Surf.Decals = Marks.Decals;
        for (FDecal& Decal : Surf.Decals)
            Decal.Nodes = Surf.Nodes;
    }

    ULevel* Level;
    std::vector<FMarks> Marks;
};

// Returns the reason why the game can't be saved now, or null.
static const TCHAR* FindSaveError(const ULevel* Level, const ULevel* Entry, ALevelInfo* Info, INT Slot)
{
    if (!Level || Level == Entry)
        return TEXT("SaveNoLevel");
    // A level from a server can't be saved, also if the player plays it alone. Its script is restricted, because
    // it came from a server. In a saved game, it would count as the player's own script and could do anything.
    if (!Level->IsOwn())
        return TEXT("SaveClient");
    if (Slot < 0 || Slot >= MAX_SAVES || Info->HubStackDepth > MAX_DEPTH)
        return TEXT("SaveNumber");
    return appOwnsSaveSlot() ? nullptr : TEXT("SlotInUse");
}

// The files of saved games that couldn't be loaded
static TArray<FString> GRefusedSaves;

// Copies the files of the save slot to a folder beside it, if the saved game with this file couldn't be loaded.
// The player has gone on without it and now saves over it. But it may only lack a package, for example. Returns 0
// if a file can't be copied.
static UBOOL KeepRefusedSave(const FString& Filename)
{
    if (GRefusedSaves.IndexOf(Filename) == INDEX_NONE)
        return 1;
    const FString Folder = appSaveSlotDir();
    FString Copy = Folder + TEXT(".kept");
    for (INT i = 2; appFileExists(*Copy); i++)
        Copy = FString::Printf(TEXT("%s.kept%i"), *Folder, i);
    GFileManager->MakeDirectory(*Copy, 0);
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*.*")), 1, 0))
        if (HasContent(Folder, Name) &&
            !GFileManager->Copy(*(Copy * Name), *(Folder * Name), 1, 1, 0, nullptr))
        {
            GFileManager->DeleteDirectory(*Copy, 0, 1); // or each attempt would fill the disk further
            return 0;
        }
    GLog->Logf(TEXT("The saved game that couldn't be loaded is kept in %s"), *Copy);
    GRefusedSaves.Empty(); // the copy has all saved games of the slot
    return 1;
}

static UBOOL WriteSave(ULevel* Level, INT Slot)
{
    const FString Folder = appSaveSlotDir();
    if (!KeepRefusedSave(Folder * GetFileName(TEXT("Save"), Slot)))
        return 0;
    FFileChanges Changes(Folder);
    return UObject::SavePackage(Level->GetOuter(), Level, 0,
                                *Changes.Replace(GetFileName(TEXT("Save"), Slot)), GLog, nullptr, 1) &&
           CopyStack(
               Changes, Folder, Level->GetLevelInfo()->HubStackDepth,
               [](INT Depth) { return GetFileName(TEXT("Game"), Depth); },
               [&](INT Depth) { return GetFileName(TEXT("Save"), Slot, Depth); }) &&
           AddPersistentActorCache(Changes) && Changes.Commit();
}

// Saves the picture that the game's menu shows beside a saved game: the player's view without texts.
void UGameEngine::SavePicture(INT Slot)
{
    UViewport* Viewport = GetFirstViewport();
    if (!Viewport || !Viewport->Actor)
        return;
    const TScopedValue<AHUD*> NoDisplay(Viewport->Actor->HudDisplay, nullptr);
    const TScopedValue<UConsole*> NoConsole(Viewport->Console, nullptr);
    Draw(Viewport, 0);
    Viewport->Exec(TEXT("THUMBNAIL"));
    Viewport->Exec(*FString::Printf(TEXT("SAVETHUMBNAIL Save%i.bmp"), Slot));
}

void UGameEngine::SaveGame(INT Slot)
{
    guard(UGameEngine::SaveGame);
    if (GLevel)
        CreateSlotFolder();
    ALevelInfo* Info = GLevel ? GLevel->GetLevelInfo() : nullptr;
    if (const TCHAR* ErrorKey = FindSaveError(GLevel, GEntry, Info, Slot))
    {
        SetProgress(LocalizeError(ErrorKey, TEXT("Engine")), TEXT(""), 6.f);
        return;
    }
    GLog->Logf(NAME_Log, TEXT("Saving game... filename: %s"), *GetSaveName(Slot));
    Info->ProgressAction = PROGRESS_Saving;
    PaintProgress();
    UBOOL WasSaved;
    {
        const FSlowTask Task(LocalizeProgress(TEXT("Saving"), TEXT("Engine")));
        const FSavingLevel Saving(GLevel);
        WasSaved = WriteSave(GLevel, Slot);
    }
    Info->ProgressAction = 0;
    GCache.Flush();
    if (!WasSaved)
    {
        SetProgress(LocalizeError(TEXT("SaveFailed"), TEXT("Engine")), TEXT(""), 6.f);
        return;
    }
    SavePicture(Slot);
    SetProgress(LocalizeProgress(TEXT("Saved"), TEXT("Engine")), TEXT(""), 3.f);
    unguard;
}

// ---- Loading -----------------------------------------------------------------------------------------------

// Requests the travel to a saved game, which replaces the level in the next tick. The URL begins with an empty host,
// because the last URL can name a server that the player has visited.
void UGameEngine::RequestLoad(INT Slot)
{
    if (!GLevel)
        return;
    CancelPending(); // the player no longer wants to join the server to which he is being connected
    GLog->Logf(NAME_Log, TEXT("Loading game... filename: %s"), *GetSaveName(Slot));
    const FString URL = FString::Printf(TEXT("//?load=%i"), Slot);
    if (GLevel->IsServer())
        GLevel->GetLevelInfo()->eventServerTravel(URL, 0);
    else // the player leaves the server or the demo alone
        SetClientTravel(GetFirstViewport(), *URL, 0, TRAVEL_Absolute);
}

UBOOL UGameEngine::LoadGame(INT Slot)
{
    guard(LoadGame);
    const FMallocTag Tag(TEXT("LoadGame"));
    const FString Folder = appSaveSlotDir();
    if (appOwnsSaveSlot())
        FFileChanges::ApplyJournal(Folder);
    FString Error;
    if (!LoadMap(FURL(&LastBrowseURL, *(GetSaveName(Slot) + TEXT("?load")), TRAVEL_Partial), nullptr, nullptr,
                 Error))
    {
        if (HasContent(Folder, GetFileName(TEXT("Save"), Slot)))
            GRefusedSaves.AddUnique(GetSaveName(Slot));
        return 0;
    }
    GRefusedSaves.RemoveItem(GetSaveName(Slot)); // the player may have installed a missing package
    if (appOwnsSaveSlot())
    {
        FFileChanges Changes(Folder);
        if (CopyStack(
                Changes, Folder, GLevel->GetLevelInfo()->HubStackDepth,
                [&](INT Depth) { return GetFileName(TEXT("Save"), Slot, Depth); },
                [](INT Depth) { return GetFileName(TEXT("Game"), Depth); }))
            Changes.Commit();
        LoadPersistentActorCache();
    }
    return 1;
    unguard;
}

UBOOL IsSavedLevel(const FURL& URL)
{
    return URL.Map.Right(FURL::DefaultSaveExt.Len()) == FURL::DefaultSaveExt;
}

// Checks the file of a saved level for damage, before the old level is destroyed.
void CheckSavedLevel(const TCHAR* Filename)
{
    FGuid Guid = {};
    if (const std::unique_ptr<FArchive> File(GFileManager->CreateFileReader(Filename, 0, GNull)); File)
    {
        if (File->TotalSize() < PACKAGE_GUID_OFFSET + INT(sizeof(FGuid)))
            appThrowf(LocalizeError(TEXT("SaveDamaged"), TEXT("Engine")));
        File->Seek(PACKAGE_GUID_OFFSET);
        *File << Guid;
    }
    else
        appThrowf(LocalizeError(TEXT("SaveMissing"), TEXT("Engine")));
    if (!(Guid == appGetContentGuid(Filename)))
        appThrowf(LocalizeError(TEXT("SaveDamaged"), TEXT("Engine")));
}

// Resets values that were saved with the level but no longer hold: the pause, the progress display, the player's way to
// the next level, a message and open menus.
void ResetLoadedLevel(ULevel* Level)
{
    ALevelInfo* Info = Level->GetLevelInfo();
    Info->Pauser.Empty();
    Info->NextURL.Empty();
    Info->ProgressAction = 0;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (APlayerPawn* Player = Cast<APlayerPawn>(Level->Actors(i)))
        {
            Player->bMenuShown = 0;
            Player->ProgressExpiry = 0;
        }
}

// ---- Level stack -------------------------------------------------------------------------------------------

UBOOL UGameEngine::SaveStackLevel(INT Depth, FString& Error)
{
    guard(SaveStackLevel);
    if (Depth < MAX_DEPTH && appOwnsSaveSlot())
    {
        CreateSlotFolder();
        const FSavingLevel Saving(GLevel);
        if (SavePackage(GLevel->GetOuter(), GLevel, 0, *GetStackName(Depth), GLog, nullptr, 1))
            return 1;
    }
    Error = LocalizeError(appOwnsSaveSlot() ? TEXT("SaveFailed") : TEXT("SlotInUse"), TEXT("Engine"));
    return 0;
    unguard;
}
