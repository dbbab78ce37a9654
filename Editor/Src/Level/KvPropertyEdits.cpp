// Handles edits and requests of the property windows.

#include <memory>
#include <vector>
#include "KvDefaultsEdit.h"
#include "KvLevelActors.h"
#include "KvEditorCommand.h"
#include "../Resource/KvOpenPackages.h"

void UEditorEngine::NotifyDestroy(void* Src)
{
    if (Src == ActorPropertiesWindow)
        ActorPropertiesWindow = nullptr;
    if (Src == LevelPropertiesWindow)
        LevelPropertiesWindow = nullptr;
}

// ---- Property changes --------------------------------------------------------------------------------------

template<class T>
static void ForEachEditedActor(const UEditorEngine& Editor, void* Window, const T& Visit)
{
    for (UObject* Object : Editor.Windows->GetEditedObjects(Window))
        if (AActor* Actor = Cast<AActor>(Object); Actor && Actor->GetLevel() == Editor.EditLevel)
            Visit(Actor);
}

static UBOOL IsDefaults(const UObject* Object)
{
    return Object->GetIndex() == INDEX_NONE;
}

// Marks the package of an edited object as unsaved. If the package can't be saved, only warns the user,
// because the window makes the edit in any case.
static void NotePackage(UEditorEngine& Editor, const UObject* Object)
{
    try
    {
        Editor.NotePackageChange(GetTopPackage(Object));
    }
    catch (const TCHAR* Message)
    {
        GWarn->Logf(NAME_UserPrompt, TEXT("This change can't be saved: %s"), Message);
    }
}

// Classes whose default values are being edited
static std::vector<std::unique_ptr<FDefaultsEdit>> EditedClasses;

// Actors that are being edited, with their values from before the edit
static std::vector<std::pair<AActor*, FBuildInputs>> EditedActors;

// Called before a property window changes its objects. Editing several objects at once is one undo step.
// Edits of objects in packages can't be undone. Geometry and light are rebuilt where edited actors need it.
void UEditorEngine::NotifyPreChange(void* Src)
{
    guard(UEditorEngine::NotifyPreChange);
    for (UObject* Object : Windows->GetEditedObjects(Src))
    {
        NotePackage(*this, IsDefaults(Object) ? Object->GetClass() : Object);
        if (IsDefaults(Object))
            EditedClasses.push_back(std::make_unique<FDefaultsEdit>(*this, Object->GetClass()));
    }
    UndoTracker->BeginChange(TEXT("Edit Properties"));
    EditedActors.clear();
    ForEachEditedActor(*this, Src,
                       [&](AActor* Actor) { EditedActors.emplace_back(Actor, FBuildInputs(Actor)); });
    unguard;
}

void UEditorEngine::NotifyPostChange(void* Src)
{
    guard(UEditorEngine::NotifyPostChange);
    for (const auto& [Actor, Before] : std::exchange(EditedActors, {}))
    {
        NoteActorChange(*this, Actor, Before);
        if (Actor->IsMovingBrush() && Actor->Brush->Polys) // rebuilds the mover's own BSP model
            BuildMover(static_cast<ABrush*>(Actor));
    }
    UndoTracker->EndChange();
    for (const auto& Class : std::exchange(EditedClasses, {}))
        Class->Finish();
    RedrawViews();
    ReportChanges();
    unguard;
}

// ---- Choosing objects for properties -----------------------------------------------------------------------

// Handles two buttons of the property window. They belong to each property that refers to an object, such as
// a texture. The first button opens a browser, where the user can choose an object. The second one assigns
// the object that is selected in the browser. When the user presses a button, the property window calls this
// function. For a texture, Cmd is then "BROWSECLASS CLASS=Texture" or "USECURRENT CLASS=Texture".
void UEditorEngine::NotifyExec(void* Src, const TCHAR* Cmd)
{
    guard(UEditorEngine::NotifyExec);
    Parse(Cmd, TEXT("CLASS="), BrowseClass);
    Windows->Report(ParseCommand(&Cmd, TEXT("BROWSECLASS")) ? REPORT_Browse : REPORT_UseCurrent);
    unguardf((TEXT("(%s)"), Cmd));
}

// Returns the kind of objects among which the user can choose a property's new value, such as "Texture". In a
// property window, a property that refers to an object has a button that opens a browser with such objects.
// BrowseClass is the class of the objects that the property accepts. If no browser lists exactly this class,
// returns the closest parent class that a browser lists.
static FString GetBrowseClass(UEditorEngine& Editor, const TCHAR* Parms)
{
    const UClass* Class = FindObject<UClass>(ANY_OUTER, *Editor.BrowseClass);
    for (; Class; Class = Class->GetSuperClass())
        for (const TCHAR* Known :
             {TEXT("Texture"), TEXT("Palette"), TEXT("Sound"), TEXT("Music"), TEXT("Class"), TEXT("Mesh")})
            if (appStricmp(Class->GetName(), Known) == 0)
                return Known;
    return Editor.BrowseClass;
}

// Assigns an object to a property. In property windows, a property that refers to an object has a button that
// chooses the object selected in a browser. When the user presses it, the main window calls Set("OBJ",
// "NOTECURRENT", "CLASS=... OBJECT=..."), which calls this function. The object is assigned to the property
// whose button was pressed last.
static void AssignChosenObject(UEditorEngine& Editor, const TCHAR* Item, const TCHAR* Value)
{
    if (FString Path; appStricmp(Item, TEXT("NOTECURRENT")) == 0 && Parse(Value, TEXT("OBJECT="), Path))
        Editor.Windows->AssignChosenObject(*Path);
}

static void ShowProperties(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Windows->ShowActorProperties();
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("HOOK ACTORPROPERTIES"), ShowProperties, 0, nullptr},
};
static constexpr FEditorQuery Queries[] = {
    {TEXT("OBJ"), TEXT("BROWSECLASS"), GetBrowseClass},
};
static constexpr FEditorSetting Settings[] = {
    {TEXT("OBJ"), AssignChosenObject},
};
static const FEditorTables Tables(Commands, Queries, Settings);
