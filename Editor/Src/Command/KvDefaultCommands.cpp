// Resets actors to the default values of their class, and changes these defaults.

#include <algorithm>
#include <span>
#include "../Level/KvDefaultsEdit.h"
#include "../Level/KvLevelActors.h"
#include "KvEditorCommand.h"

// Whether a property belongs to the individual actor: its location, its shape, and its connections with other
// actors and levels. Such values are never copied between an actor and its class.
static UBOOL IsActorSpecific(const UProperty* Property)
{
    static constexpr const TCHAR* Categories[] = {TEXT("Brush"), TEXT("Tags")};
    static constexpr const TCHAR* Names[] = {
        TEXT("Location"),  TEXT("Rotation"),   TEXT("PrePivot"),  TEXT("KeyOffsets"),
        TEXT("KeyTurns"),  TEXT("KeyCount"),   TEXT("TargetKey"), TEXT("PointNumber"),
        TEXT("InTangent"), TEXT("OutTangent"), TEXT("URL"),
    };
    // All other properties of type name, such as OtherSide of a warp zone, contain tags of other actors.
    static constexpr const TCHAR* CommonNames[] = {TEXT("InitialState"), TEXT("AnimSequence")};
    const auto IsIn = [](const TCHAR* Name, std::span<const TCHAR* const> List)
    { return std::ranges::any_of(List, [=](const TCHAR* Each) { return appStricmp(Name, Each) == 0; }); };
    return IsIn(*Property->Category, Categories) || IsIn(Property->GetName(), Names) ||
           (Property->IsA(UNameProperty::StaticClass()) && !IsIn(Property->GetName(), CommonNames));
}

template<class T>
static void ForEachProperty(UClass* Class, const T& Visit)
{
    for (TFieldCursor<UProperty> It(Class); It; ++It)
        if ((It->PropertyFlags & PROP_Edit) && !IsActorSpecific(*It))
            Visit(*It);
}

static void SetToDefault(UEditorEngine& Editor, AActor* Actor)
{
    Actor->Modify();
    const FBuildInputs Before(Actor);
    const BYTE* Defaults = Actor->GetClass()->Defaults.GetData();
    ForEachProperty(Actor->GetClass(),
                    [&](const UProperty* Property)
                    {
                        Property->CopyCompleteValue(reinterpret_cast<BYTE*>(Actor) + Property->Offset,
                                                    Defaults + Property->Offset);
                    });
    Actor->PostEditChange();
    NoteActorChange(Editor, Actor, Before);
}

static void SetSelectedToDefault(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    for (AActor* Actor : GetActorsToChange(Editor.EditLevel))
        SetToDefault(Editor, Actor);
}

static void SetClassToDefault(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const UClass* Class = GetClass(Parms);
    for (AActor* Actor : Editor.EditLevel->Actors)
        if (IsPlacedActor(Editor.EditLevel, Actor) && Actor->GetClass() == Class)
            SetToDefault(Editor, Actor);
}

// Whether a value refers to an object of the level. Such a value can't become a default value, because the
// class outlives the level.
static UBOOL RefersInto(const UProperty* Property, const BYTE* Value, const UObject* Package)
{
    for (INT i = 0; i < Property->ArrayDim && Property->IsA(UObjectProperty::StaticClass()); i++)
        if (const UObject* Object = reinterpret_cast<UObject* const*>(Value)[i];
            Object && Object->IsIn(Package))
            return 1;
    return 0;
}

static void SetAsDefault(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const TArray<AActor*> Selected = GetActorsToChange(Editor.EditLevel);
    if (Selected.Num() != 1)
        appThrowf(TEXT("One actor must be selected"));
    const BYTE* Actor = reinterpret_cast<BYTE*>(Selected(0));
    UClass* Class = Selected(0)->GetClass();
    Editor.NotePackageChange(Class->GetOuterUPackage());
    FDefaultsEdit Edit(Editor, Class);
    ForEachProperty(Class,
                    [&](const UProperty* Property)
                    {
                        if (!RefersInto(Property, Actor + Property->Offset, Editor.EditLevel->GetOuter()))
                            Property->CopyCompleteValue(Class->Defaults.GetData() + Property->Offset,
                                                        Actor + Property->Offset);
                    });
    Edit.Finish();
}

// The engine's command SET, which changes a value in the defaults of a class and in all its objects. Settings belong to the
// user and not to the package of the class.
static void SetValue(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Line = FString(TEXT("SET ")) + Parms;
    UClass* Class = FindObject<UClass>(ANY_OUTER, *ParseToken(Parms, 0));
    const UProperty* Property = Class ? FindField(Class, *ParseToken(Parms, 0)) : nullptr;
    if (!Property || (Property->PropertyFlags & PROP_Config))
    {
        Editor.UEngine::Exec(*Line, Ar);
        return;
    }
    Editor.NotePackageChange(Class->GetOuterUPackage());
    FDefaultsEdit Edit(Editor, Class);
    Editor.UEngine::Exec(*Line, Ar);
    Edit.Finish();
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("ACTOR SETASDEFAULT"), SetAsDefault, LevelCommand, nullptr},
    {TEXT("SET"), SetValue, LevelCommand, nullptr},
    {TEXT("ACTOR SETTODEFAULT"), SetSelectedToDefault, LevelCommand, TEXT("Reset to Defaults")},
    {TEXT("ACTOR SETTOCLASSDEFAULT"), SetClassToDefault, LevelCommand, TEXT("Reset to Defaults")},
};
static const FEditorTables Tables(Commands);
