#include "KvMapFile.h"
#include "../View/KvViewMouse.h"
#include "KvAutoCopy.h"
#include <exception>
#include <unistd.h>

void WriteMap(ULevel* Level, const FString& File)
{
    guard(WriteMap);
    Level->CleanupDestroyed(1);
    const FSelection Selection = GetSelection(Level);
    SetSelection(Level, {});
    FStringOutputDevice Reason;
    const UBOOL bSaved = UObject::SavePackage(Level->GetOuter(), Level, 0, *File, &Reason);
    SetSelection(Level, Selection);
    if (!bSaved)
        appThrowf(TEXT("%s can't be written. %s"), *appToDisplayPath(File), *Reason);
    unguardf((TEXT("(%s)"), *File));
}

ULevel* ReadMap(const FString& File, const FString& Package)
{
    guard(ReadMap);
    UObject* Map = UObject::LoadPackage(Package.Len() ? UObject::CreatePackage(nullptr, *Package) : nullptr,
                                        *File, LOAD_NoWarnDevice | LOAD_Tolerant | LOAD_AnyVersion);
    if (!Map)
        return nullptr;
    UObject::ResetLoaders(Map, 1, 1);
    return FindObject<ULevel>(Map, TEXT("MyLevel"));
    unguardf((TEXT("(%s)"), *File));
}

FString GetCopyFile(const UEditorEngine& Editor, const TCHAR* Folder, const FString& Suffix)
{
    const FString Path = FString(appUserDir()) + Folder, File = appGetFilePart(*Editor.MapFile);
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

// A selection stored by names, to restore it after its objects were destroyed and reloaded
struct FSelectionNames
{
    explicit FSelectionNames(const FSelection& Selection)
    {
        for (const AActor* Actor : Selection.Actors)
            Actors.AddItem(Actor->GetName());
        for (const ABrush* Brush : Selection.Brushes)
            Brushes.AddItem(Brush->GetName());
        Polys = Selection.Polys;
    }

    FSelection Find(ULevel* Level) const
    {
        FSelection Selection;
        for (const FString& Name : Actors)
            if (AActor* Actor = FindObject<AActor>(Level->GetOuter(), *Name))
                Selection.Actors.AddItem(Actor);
        for (INT i = 0; i < Brushes.Num(); i++)
            if (ABrush* Brush = FindObject<ABrush>(Level->GetOuter(), *Brushes(i)))
            {
                Selection.Brushes.AddItem(Brush);
                Selection.Polys.AddItem(Polys(i));
            }
        return Selection;
    }

private:
    TArray<FString> Actors, Brushes;
    TArray<INT> Polys;
};

// Camera locations, rotations and zoom of the views. Stored separately, because reloading a level doesn't restore
// them.
struct FViewPlaces
{
    explicit FViewPlaces(const UClient* InClient) : Client(InClient)
    {
        if (Client)
            for (const UViewport* Viewport : Client->Viewports)
                if (Viewport->Actor)
                    Places.AddItem({Viewport, Viewport->Actor->Location, Viewport->Actor->Rotation,
                                    Viewport->Actor->ViewZoom});
    }

    void Restore() const
    {
        for (const FPlace& Place : Places)
            // Searches for the view among those that exist now. It may have been closed while the level was
            // unloaded.
            for (const UViewport* Viewport : Client->Viewports)
                if (Viewport == Place.Viewport && Viewport->Actor)
                {
                    Viewport->Actor->Location = Place.Location;
                    Viewport->Actor->Rotation = Place.Rotation;
                    Viewport->Actor->ViewZoom = Place.Zoom;
                }
    }

private:
    struct FPlace
    {
        const UViewport* Viewport;
        FVector Location;
        FRotator Rotation;
        FLOAT Zoom;
    };
    const UClient* Client;
    TArray<FPlace> Places;
};

void UEditorEngine::RunWithoutLevel(const std::function<void()>& Work)
{
    guard(UEditorEngine::RunWithoutLevel);
    Windows->RefreshProperties(); // stores values that the user is still typing in a property window
    AutoCopy->Save();             // also saves changed packages, which the temporary map file won't contain
    const FString File = GetCopyFile(*this, TEXT("Meanwhile"), FString::Printf(TEXT("-%i"), getpid()));
    const FString Package = EditLevel->GetOuter()->GetName(), OwnFile = MapFile;
    const FSelectionNames Selection(GetSelection(EditLevel)), Stored(UndoTracker->StoredSurfaces);
    const FViewPlaces Views(Client);
    const UBOOL bChanged = UndoTracker->IsChanged();
    const FBuildOptions Options = BuildOptions;
    const FString Shape = *ShapeClass; // as text, because an FName that no object uses may be freed
    const FVector Clicked = ClickLocation, Normal = ClickNormal;
    FVector Pivot;
    const UBOOL bPivot = Mouse->Pivot.IsPlaced() && Mouse->Pivot.Get(Pivot);
    WriteMap(EditLevel, File);
    SetLevel(nullptr);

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
        Exec(TEXT("MAP NEW"));
        appThrowf(TEXT("The level doesn't fit what has changed meanwhile. It lies in %s"),
                  *appToDisplayPath(File));
    }
    SetLevel(Level, bChanged);
    MapFile = OwnFile;
    BuildOptions = Options;
    ShapeClass = FName(*Shape);
    ClickLocation = Clicked;
    ClickNormal = Normal;
    SetSelection(Level, Selection.Find(Level));
    ReportSelection(); // forgets the pivot of the previous selection
    if (bPivot)
        Mouse->Pivot.Place(Pivot);
    UndoTracker->StoredSurfaces = Stored.Find(Level);
    Views.Restore();
    RedrawViews(Level);
    GFileManager->Delete(*File);
    if (Error)
        std::rethrow_exception(Error);
    unguard;
}
