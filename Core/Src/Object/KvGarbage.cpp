// The garbage collector: destroys unreachable objects and deletes unused names.

#include <algorithm>
#include "Core.h"

INT GObjRefsSeen = 0;
FRunningFunction* FRunningFunction::Innermost = nullptr;

static void ClearReference(UObject*& Reference)
{
    std::memset(&Reference, 0, sizeof(UObject*));
}

// ---- Reference traversal -----------------------------------------------------------------------------------

void FArchiveWalk::Enter(UObject* Object)
{
    constexpr INT MaxNesting = 256;
    const FWalkEntry Entry{Object, Depth + 1};
    if (Nesting == MaxNesting)
    {
        PendingEntries.AddItem(Entry);
        return;
    }
    Follow(Entry);
    while (Nesting == 0 && PendingEntries.Num())
        Follow(PendingEntries.Pop());
}

void FArchiveWalk::Follow(FWalkEntry Entry)
{
    const FWalkEntry Previous{Context, Depth};
    Context = Entry.Object;
    Depth = Entry.Depth;
    Nesting++;
    Visit(Entry.Object);
    Nesting--;
    Context = Previous.Object;
    Depth = Previous.Depth;
}

// ---- Marking used objects and names ------------------------------------------------------------------------

FArchiveTagUsed::FArchiveTagUsed(UObject* InTarget) : Target(InTarget)
{
    GObjRefsSeen = 0;
    for (FObjectCursor It; It; ++It)
        It->SetFlags(RF_Unreached | RF_CollectTag);
    for (INT i = 0; i < FName::GetMaxNames(); i++)
        if (FNameEntry* Entry = FName::GetEntry(i))
            Entry->Flags |= RF_Unreached;
}

FArchive& FArchiveTagUsed::operator<<(UObject*& Reference)
{
    GObjRefsSeen++;
    UObject* Object = LoadReference(Reference);
    if (!Object)
        return *this;
    if (Object->GetFlags() & RF_DropRefs)
    {
        ClearReference(Reference);
        return *this;
    }
    if (!(Object->GetFlags() & RF_Unreached))
        return *this;

    Object->ClearFlags(RF_Unreached | RF_SerializeRouted);
    if (Object->GetFlags() & RF_CollectTag)
    {
        Enter(Object);
        return *this;
    }
    GNull->Logf(TEXT("%s is referenced by %s"), Object->GetFullName(), Context->GetFullName());
    if (Object == Target && Context)
        Target = Context;
    return *this;
}

FArchive& FArchiveTagUsed::operator<<(FName& Name)
{
    FName Used(NAME_None);
    std::memcpy(static_cast<void*>(&Used), static_cast<void*>(&Name), sizeof(Used));
    Used.ClearFlags(RF_Unreached);
    return *this;
}

void FArchiveTagUsed::Visit(UObject* Object)
{
    Object->Serialize(*this);
    if (!(Object->GetFlags() & RF_SerializeRouted))
        GError->Logf(TEXT("%s failed to route Serialize"), Object->GetFullName());
}

// ---- Root set ----------------------------------------------------------------------------------------------

void UObject::AddToRoot()
{
    GObjRoot.AddItem(this);
}

void UObject::RemoveFromRoot()
{
    GObjRoot.RemoveItem(this);
}

void FRunningFunction::SerializeAll(FArchive& Ar)
{
    for (const FRunningFunction* Running = Innermost; Running; Running = Running->Caller)
    {
        // Reports the running function and its object to the garbage collector, which then keeps both, and
        // everything to which they refer. The object alone isn't enough. A static function can run on the
        // default object of its class, and the garbage collector ignores the references of default objects.
        // It would then free the class while the function is running. The function's own references prevent
        // this, because they lead to the class.
        UObject* Object = Running->Stack.Object;
        UObject* Function = Running->Stack.Node;
        // The flag RF_DropRefs marks an object that is about to be freed: the garbage collector sets every
        // reference to it to null. But the running function still needs its object. So this code removes the
        // flag before it passes the object to the garbage collector, which is the archive Ar, and sets the
        // flag again afterwards.
        const DWORD DropFlag = Object->GetFlags() & RF_DropRefs;
        Object->ClearFlags(DropFlag);
        Ar << Object << Function;
        if (Running->Stack.Locals)
            Running->Stack.Node->SerializeBin(Ar, Running->Stack.Locals);
        Object->SetFlags(DropFlag);
    }
}

// Passes the root set to the archive Ar. These are the objects that the garbage collector must keep even if
// no other object refers to them. Native objects belong to the root set because they are never freed: the
// objects to which they refer must not be freed, either.
void UObject::SerializeRootSet(FArchive& Ar, DWORD KeepFlags, DWORD RequiredFlags)
{
    guard(UObject::SerializeRootSet);
    Ar << GObjRoot;
    for (FObjectCursor It; It; ++It)
        if ((It->ObjectFlags & (KeepFlags | RF_Native)) && (It->ObjectFlags & RequiredFlags) == RequiredFlags)
        {
            UObject* Object = *It;
            Ar << Object;
        }
    FRunningFunction::SerializeAll(Ar);
    unguard;
}

// ---- Garbage collection ------------------------------------------------------------------------------------

void UObject::CollectGarbage(DWORD KeepFlags)
{
    guard(UObject::CollectGarbage);
    GLog->Log(TEXT("Collecting garbage"));
    FArchiveTagUsed Ar;
    SerializeRootSet(Ar, KeepFlags, RF_CollectTag);
    PurgeGarbage();
    unguard;
}

// Calls Destroy on all unreachable objects before any memory is freed. Returns the number of objects before
// and after.
static std::pair<INT, INT> DispatchDestroys()
{
    INT Before = 0, Purged = 0;
    guard(DispatchDestroys);
    for (INT i = UObject::GObjObjects.Num() - 1; i >= 0; i--)
    {
        UObject* Object = UObject::GObjObjects(i);
        if (!Object)
            continue;
        Before++;
        if (!(Object->GetFlags() & RF_Unreached) ||
            ((Object->GetFlags() & RF_Native) && !UObject::GObjPurgeNatives))
            continue;
        guard(DispatchDestroy);
        if (!GNull->IsDiscarding())
            GNull->Logf(NAME_DevGarbage, TEXT("Garbage collected object %i: %s"), i, Object->GetFullName());
        Object->ConditionalDestroy();
        Purged++;
        unguardf((TEXT("(%i: %s)"), i, Object->GetFullName()));
    }
    unguard;
    return {Before, Before - Purged};
}

static void DeleteGarbage()
{
    FName Current(NAME_None);
    guard(DeleteGarbage);
    for (INT i = UObject::GObjObjects.Num() - 1; i >= 0; i--)
    {
        UObject* Object = UObject::GObjObjects(i);
        if (!Object || (Object->GetFlags() & (RF_Unreached | RF_Native)) != RF_Unreached)
            continue;
        Current = Object->GetFName();
        guard(DeleteObject);
        delete Object;
        unguardf((TEXT("(%i)"), i));
    }
    unguardf((TEXT("(%s)"), *Current));
}

static void DeleteNames()
{
    guard(Names);
    for (INT i = 0; i < FName::GetMaxNames(); i++)
    {
        const FNameEntry* Entry = FName::GetEntry(i);
        if (!Entry || (Entry->Flags & (RF_Unreached | RF_Native)) != RF_Unreached)
            continue;
        GNull->Logf(NAME_DevGarbage, TEXT("Garbage collected name %i: %s"), i, Entry->Name);
        FName::DeleteEntry(i);
    }
    unguard;
}

void UObject::PurgeGarbage()
{
    guard(UObject::PurgeGarbage);
    if (GObjNoPurge)
    {
        GLog->Log(TEXT("Not purging garbage"));
        return;
    }
    GLog->Log(TEXT("Purging garbage"));
    const auto [Before, After] = DispatchDestroys();
    DeleteGarbage();
    DeleteNames();
    GLog->Logf(TEXT("Garbage: objects: %i->%i; refs: %i"), Before, After, GObjRefsSeen);
    unguard;
}

// ---- Reference checks for single objects -------------------------------------------------------------------

UBOOL UObject::IsReferenced(UObject*& Obj, DWORD KeepFlags, UBOOL IgnoreReference)
{
    guard(UObject::IsReferenced);
    UObject* const Object = Obj;
    if (IgnoreReference)
        Obj = nullptr;

    // Searches for references to Object. References in Object itself must not count, because they can lead
    // back to Object through other objects. So the flag RF_CollectTag is removed from Object. The search then
    // doesn't start at Object, and doesn't continue through it. When the search finds a reference to Object,
    // it only clears the flag RF_Unreached, which is checked below.
    FArchiveTagUsed Ar(Object);
    Object->ClearFlags(RF_CollectTag);
    SerializeRootSet(Ar, KeepFlags, RF_CollectTag);

    Obj = IgnoreReference ? Object : Ar.Target;
    return !(Object->ObjectFlags & RF_Unreached);
    unguard;
}

UBOOL UObject::AttemptDelete(UObject*& Obj, DWORD KeepFlags, UBOOL IgnoreReference)
{
    guard(UObject::AttemptDelete);
    if ((Obj->ObjectFlags & RF_Native) || IsReferenced(Obj, KeepFlags, IgnoreReference))
        return 0;
    PurgeGarbage();
    return 1;
    unguard;
}

// ---- Reference paths from root objects ---------------------------------------------------------------------

FArchive& FArchiveTraceRoute::operator<<(UObject*& Reference)
{
    UObject* Object = LoadReference(Reference);
    if (!Object)
        return *this;
    const FRootPathEntry* Known = Routes.Find(Object);
    if (!Known || Depth < Known->Depth)
        Routes.Set(Object, {Depth, Context});
    if (Object->GetFlags() & RF_ExportMark)
    {
        Object->ClearFlags(RF_ExportMark);
        Enter(Object);
    }
    return *this;
}

TArray<UObject*> FArchiveTraceRoute::FindShortestRootPath(UObject* Object)
{
    guard(FArchiveTraceRoute::FindShortestRootPath);
    TMap<UObject*, FRootPathEntry> Routes;
    FArchiveTraceRoute Ar(Routes);
    for (FObjectCursor It; It; ++It)
        It->SetFlags(RF_ExportMark);
    UObject::SerializeRootSet(Ar, RF_Native, 0);
    for (FObjectCursor It; It; ++It)
        It->ClearFlags(RF_ExportMark);

    TArray<UObject*> Path;
    for (const FRootPathEntry* Entry; Object && (Entry = Routes.Find(Object)); Object = Entry->Referencer)
        Path.AddItem(Object);
    std::reverse(Path.begin(), Path.end());
    return Path;
    unguard;
}
