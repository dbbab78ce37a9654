// What property windows report while somebody types into them, and what they ask for.

#include "../Command/KvEditorCommand.h"

void UEditorEngine::NotifyDestroy(void* Src)
{
    if (Src == ActorPropertiesWindow)
        ActorPropertiesWindow = nullptr;
    if (Src == LevelPropertiesWindow)
        LevelPropertiesWindow = nullptr;
}

// ---- Edits -------------------------------------------------------------------------------------------------

// Geometry and light follow actors, both by what they were and by what they are.
static void NoteEdited(UEditorEngine& Editor, void* Window)
{
    for (UObject* Object : Editor.Windows->GetEditedObjects(Window))
        if (AActor* Actor = Cast<AActor>(Object); Actor && Actor->GetLevel() == Editor.EditLevel)
        {
            NoteActorChange(Editor, Actor);
            if (Actor->IsMovingBrush() && Actor->Brush->Polys) // it has a model of its own
                BuildMover(static_cast<ABrush*>(Actor));
        }
}

static UPackage* FindPackage(UObject* Object)
{
    if (Object->GetIndex() == INDEX_NONE) // the defaults of its class
        Object = Object->GetClass();
    while (Object->GetOuter())
        Object = Object->GetOuter();
    return Cast<UPackage>(Object);
}

// One edit is one change, however many objects it is for. Those of packages can't be undone.
void UEditorEngine::NotifyPreChange(void* Src)
{
    guard(UEditorEngine::NotifyPreChange);
    for (UObject* Object : Windows->GetEditedObjects(Src))
        if (UPackage* Package = FindPackage(Object);
            Package && Package != EditLevel->GetOuter() && Package != GetTransientPackage())
            NotePackageChange(Package);
    UndoTracker->BeginChange(TEXT("Edit Properties"));
    NoteEdited(*this, Src);
    unguard;
}

void UEditorEngine::NotifyPostChange(void* Src)
{
    guard(UEditorEngine::NotifyPostChange);
    NoteEdited(*this, Src);
    UndoTracker->EndChange();
    RedrawViews();
    unguard;
}

// ---- Choosing objects --------------------------------------------------------------------------------------

// "BROWSECLASS CLASS=Texture" or "USECURRENT CLASS=Texture"
void UEditorEngine::NotifyExec(void* Src, const TCHAR* Cmd)
{
    guard(UEditorEngine::NotifyExec);
    Parse(Cmd, TEXT("CLASS="), BrowseClass);
    Windows->Report(ParseCommand(&Cmd, TEXT("BROWSECLASS")) ? REPORT_Browse : REPORT_UseCurrent);
    unguardf((TEXT("(%s)"), Cmd));
}

// Browsers know the kinds of objects by these names, whatever class a property wants.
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

// NOTECURRENT, "CLASS=%s OBJECT=%s": the object becomes the value of the property whose button was pressed.
static void SetAskedValue(UEditorEngine& Editor, const TCHAR* Item, const TCHAR* Value)
{
    if (FString Path; appStricmp(Item, TEXT("NOTECURRENT")) == 0 && Parse(Value, TEXT("OBJECT="), Path))
        Editor.Windows->SetAskedValue(*Path);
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
    {TEXT("OBJ"), SetAskedValue},
};
static const FEditorTables Tables(Commands, Queries, Settings);
