/*
 * Saves a level to a map file, loads it again, and uses both to take the level out of memory while
 * other work runs. RunWithoutLevel writes a temporary copy, runs the work with no level set,
 * reloads the copy and puts back what a map file doesn't hold: selection, edit state, cameras and
 * pivot. Pointers to old actors are dead after that, so they are translated through actor names.
 */
#include "KvMapFile.h"
#include "../View/KvViewMouse.h"
#include "KvAutoCopy.h"
#include "Script/KvVisit.h"
#include <exception>
#include <map>
#include <unistd.h>

void WriteMap(ULevel* Level, const FString& File)
{
    guard(WriteMap);
    Level->CleanupDestroyed(1);
    const FSelection Selection = GetSelection(Level);
    SetSelection(Level, {});
    FStringOutputDevice Reason;
    const UBOOL WasSaved = UObject::SavePackage(Level->GetOuter(), Level, 0, *File, &Reason);
    // Comes before the check for failure, so that the user keeps the selection even if the file
    // couldn't be written.
    SetSelection(Level, Selection);
    if (!WasSaved)
        appThrowf(TEXT("%s can't be written. %s"), *appToDisplayPath(File), *Reason);
    unguardf((TEXT("(%s)"), *File));
}

ULevel* ReadMap(const FString& File, const FString& Package)
{
    guard(ReadMap);
    UObject* Map = nullptr;
    FVisit::Begin(); // so that an error in a damaged map ends only the loading, as for maps of a server
    FVisit::RunLevel(
        [&]
        {
            Map = UObject::LoadPackage(Package.Len() ? UObject::CreatePackage(nullptr, *Package) : nullptr,
                                       *File, LOAD_NoWarnDevice | LOAD_Tolerant | LOAD_AnyVersion);
        });
    // An error counts as failure even if LoadPackage returned a package, because a damaged map may
    // be loaded only in part.
    const UBOOL HasFailed = *FVisit::GetError() != 0;
    FVisit::End();
    if (!Map || HasFailed)
        return nullptr;
    // Detaches the package from its file, which RunWithoutLevel deletes later.
    UObject::ResetLoaders(Map, 1, 1);
    return FindObject<ULevel>(Map, TEXT("MyLevel"));
    unguardf((TEXT("(%s)"), *File));
}

FString GetCopyFile(const UEditorEngine& Editor, const TCHAR* Folder, const FString& Suffix)
{
    const FString Path = FString(appUserDir()) + Folder, File = appGetFilePart(*Editor.MapFile);
    // A name without a dot, or with its only dot in front, is kept whole. For example,
    // "Castle#2.unr" with the suffix "-71" becomes "Castle_2-71" plus the editor's map extension.
    const INT Dot = File.InStr(TEXT("."), 1);
    FString Name = File.Len() ? File.Left(Dot > 0 ? Dot : File.Len()) : FString(TEXT("Untitled"));
    // Replaces the characters that begin the options of a URL. Otherwise, the game wouldn't find the copy.
    for (TCHAR& Character : Name.GetCharArray())
        if (Character == '#' || Character == '?')
            Character = '_';
    GFileManager->MakeDirectory(*Path, 1);
    return Path * (Name + Suffix + TEXT(".") + Editor.MapExtension);
}

// ---- Temporarily unloading the level -----------------------------------------------------------------------

void UEditorEngine::RunWithoutLevel(const std::function<void()>& Work)
{
    guard(UEditorEngine::RunWithoutLevel);
    Windows->RefreshProperties(); // stores values that the user is still typing in a property window
    AutoCopy->Save();             // also saves changed packages, which the temporary map file won't contain
    // The process number keeps two running editors from overwriting each other's temporary file.
    const FString File = GetCopyFile(*this, TEXT("Meanwhile"), FString::Printf(TEXT("-%i"), getpid()));
    const FString Package = EditLevel->GetOuter()->GetName(), OwnFile = MapFile;

    // Keeps what the temporary file won't contain.
    const UBOOL HasChanges = UndoTracker->IsChanged();
    FSelection Selection = GetSelection(EditLevel);
    FEditState OldState = EditState;
    // Must be filled while the old actors still exist. Later their addresses serve only as keys
    // and are never followed.
    std::map<const AActor*, FString> Names;
    for (const AActor* Actor : EditLevel->Actors)
        if (Actor)
            Names[Actor] = Actor->GetName();
    std::map<const UViewport*, std::pair<FVector, FRotator>> Cameras;
    if (Client)
        for (const UViewport* Viewport : Client->Viewports)
            if (Viewport->Actor)
                Cameras[Viewport] = {Viewport->Actor->Location, Viewport->Actor->Rotation};
    FVector Pivot;
    const UBOOL HasPivot = Mouse->Pivot.IsPlaced() && Mouse->Pivot.Get(Pivot);

    WriteMap(EditLevel, File);
    SetLevel(nullptr);
    // An error of the work is held back until the level is restored, and thrown again at the very
    // end.
    std::exception_ptr Error;
    try
    {
        Work();
    }
    catch (...)
    {
        Error = std::current_exception();
    }
    ULevel* Level = ReadMap(File, Package);
    if (!Level)
    {
        // Leaves the editor with an empty level instead of none. The temporary file isn't deleted
        // on this path, as it holds the user's level.
        Exec(TEXT("MAP NEW"));
        appThrowf(TEXT("The level doesn't fit what has changed meanwhile. It lies in %s"),
                  *appToDisplayPath(File));
    }
    SetLevel(Level, HasChanges);
    MapFile = OwnFile;

    for (FSelection* Each : {&Selection, &OldState.StoredSurfaces})
    {
        // The reloaded actors have the names of the old ones.
        for (AActor*& Actor : Each->Actors)
            Actor = FindObject<AActor>(Level->GetOuter(), *Names[Actor]);
        for (ABrush*& Brush : Each->Brushes)
            Brush = FindObject<ABrush>(Level->GetOuter(), *Names[Brush]);
    }
    for (FBrushCorner& Corner : OldState.Corners)
        Corner.Brush = FindObject<ABrush>(Level->GetOuter(), *Names[Corner.Brush]);
    SetSelection(Level, Selection);
    EditState = OldState;
    if (Client)
        for (const UViewport* Viewport : Client->Viewports)
            if (const auto It = Cameras.find(Viewport); It != Cameras.end() && Viewport->Actor)
                std::tie(Viewport->Actor->Location, Viewport->Actor->Rotation) = It->second;
    ReportSelection(); // forgets the pivot of the previous selection
    if (HasPivot)
        Mouse->Pivot.Place(Pivot);

    RedrawViews(Level);
    GFileManager->Delete(*File);
    if (Error)
        std::rethrow_exception(Error);
    unguard;
}
