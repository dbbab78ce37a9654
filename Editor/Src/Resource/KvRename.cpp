/*
 * Marks the packages of an object and its users as changed, through UndoTracker for the level's
 * package, then renames the object.
 */
#include "KvOpenPackages.h"
#include "KvUsers.h"

void UEditorEngine::RenameObject(UObject* Object, const TCHAR* Name)
{
    guard(UEditorEngine::RenameObject);
    TArray<UObject*> Changed = FindUsers(*this, Object);
    // The object's own package changes even if nothing uses the object.
    Changed.AddItem(Object);
    for (const UObject* Each : Changed)
        if (EditLevel && GetTopPackage(Each) == GetTopPackage(EditLevel))
            UndoTracker->MarkChanged();
        else
            NotePackageChange(GetTopPackage(Each));
    Object->Rename(Name);
    unguard;
}
