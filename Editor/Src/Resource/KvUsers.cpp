#include "KvUsers.h"
#include "KvReferences.h"

// Follows references, and notes which objects lead to one, or to what lies inside it. What the editor and its views show
// doesn't count: they let go.
class FUserSearch final : public FArchiveWalk
{
public:
    explicit FUserSearch(const UObject* InTarget) : Target(InTarget)
    {
        Seen.AddZeroed(UObject::GObjObjects.Num());
    }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Reference) override
    {
        UObject* Object = LoadReference(Reference);
        if (!Object)
            return *this;
        if (Object == Target || Object->IsIn(Target))
        {
            if (!Context ||
                (Context != GEditor && Context != GWindowManager && !Context->IsA(UViewport::StaticClass())))
                Users.AddUnique(Context);
        }
        else if (Object->GetIndex() != INDEX_NONE && !std::exchange(Seen(Object->GetIndex()), 1))
            Enter(Object); // defaults have no number: their class leads to what they refer to
        return *this;
    }

    TArray<UObject*> Users; // null: a root

private:
    const UObject* Target;
    TArray<BYTE> Seen;
};

TArray<UObject*> FindUsers(UEditorEngine& Editor, const UObject* Object)
{
    const TScopedValue<FUndoTracker*> WithoutUndo(Editor.UndoTracker, nullptr);
    FUserSearch Search(Object);
    UObject::SerializeRootSet(Search, RF_Native | RF_KeepUnref, 0);
    Search.Users.RemoveItem(nullptr); // it is a root itself, so that it stays
    return Search.Users;
}

UBOOL IsInUndo(UEditorEngine& Editor, const UObject* Object)
{
    FUserSearch Search(Object);
    Editor.UndoTracker->Serialize(Search);
    return Search.Users.Num() > 0;
}
