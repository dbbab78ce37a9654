#pragma once
// Changes of default values in the editor.

#include "KvLevelLight.h"
#include "Object/KvClassDefaults.h"

// Updates the level after a change of a class's default values: its actors get the new ones, it is lit again where lights
// have changed, and the map counts as changed. Before you change the values, call NotePackageChange for the package of the
// class, and create this object. Call Finish afterwards, outside of undo steps: undo doesn't restore default values.
class FDefaultsEdit
{
public:
    FDefaultsEdit(UEditorEngine& InEditor, UClass* InClass)
        : Editor(InEditor)
        , Class(InClass)
        , Change(InClass)
        , Light(InEditor)
    {
    }
    void Finish()
    {
        Change.Finish();
        Light.Finish();
        for (const AActor* Actor : Editor.EditLevel->Actors)
            if (Actor && Actor->IsA(Class))
                return Editor.UndoTracker->MarkChanged();
    }

private:
    UEditorEngine& Editor;
    UClass* const Class;
    FDefaultsChange Change;
    FDefaultsRelight Light;
};
