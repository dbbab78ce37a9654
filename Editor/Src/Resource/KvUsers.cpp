#include "KvUsers.h"
#include "KvTextureSheet.h"
#include "Object/KvReferences.h"

// Follows all references, and collects the objects that refer to Target or to an object inside it. Ignores
// references of the editor and its views, because ClearReferences clears these.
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
            Enter(Object); // objects without index are class defaults, which their class serializes
        return *this;
    }

    TArray<UObject*> Users; // objects that refer to Target; null stands for the root set

private:
    const UObject* Target;
    TArray<BYTE> Seen;
};

TArray<UObject*> FindUsers(UEditorEngine& Editor, const UObject* Object)
{
    const TScopedValue<FUndoTracker*> WithoutUndo(Editor.UndoTracker, nullptr);
    FUserSearch Search(Object);
    UObject::SerializeRootSet(Search, RF_Native | RF_KeepUnref, 0);
    // Search.Users contains the objects that refer to the given object. It can also contain null, which
    // stands for the root set: the objects that the garbage collector always keeps. Being in the root set
    // doesn't mean that an object is used, so null is removed.
    Search.Users.RemoveItem(nullptr);
    return Search.Users;
}

static UBOOL IsInUndo(UEditorEngine& Editor, const UObject* Object)
{
    FUserSearch Search(Object);
    Editor.UndoTracker->Serialize(Search);
    return Search.Users.Num() > 0;
}

void ClearReferences(UEditorEngine& Editor, UObject* Object)
{
    Editor.Windows->ForgetObject(Object);
    if (Editor.Client)
        for (UViewport* Viewport : Editor.Client->Viewports)
            if (Viewport->ShownObject == Object)
                Viewport->ShownObject = nullptr;
    Editor.Sheets->Forget(Cast<UTexture>(Object));
    if (Editor.CurrentClass == Object)
        Editor.CurrentClass = nullptr;
    if (Editor.CurrentTexture == Object)
        Editor.CurrentTexture = nullptr;
    if (IsInUndo(Editor, Object))
    {
        Editor.UndoTracker->Forget(Editor.EditLevel, Editor.UndoTracker->IsChanged());
        GLog->Logf(TEXT("Undo begins anew: it led to %s"), Object->GetFullName());
    }
}
