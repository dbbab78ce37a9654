#include "KvOpenPackages.h"
#include "KvUsers.h"

void UEditorEngine::RenameObject(UObject* Object, const TCHAR* Name)
{
    guard(UEditorEngine::RenameObject);
    for (const UObject* User : FindUsers(*this, Object))
        if (EditLevel && GetTopPackage(User) == GetTopPackage(EditLevel))
            UndoTracker->MarkChanged();
        else
            NotePackageChange(GetTopPackage(User));
    NotePackageChange(GetTopPackage(Object));
    Object->Rename(Name);
    unguard;
}
