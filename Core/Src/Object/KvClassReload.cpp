// Loads a class again, for example because its package has changed. If the class has objects, its members
// must be the same as before, because existing objects can't get another memory layout. Changed members are
// then a fatal error. If the class has no objects, its members can change.
//
// Subclasses are adapted to the new members, and keep their default values. Some objects may be running state
// code of the class, which is script that can continue over many frames. They go on at the same position of
// the new script, if a statement begins there.

#include "KvClassReload.h"
#include "Object/KvClassDefaults.h"

// ---- Stopping and continuing state code --------------------------------------------------------------------

// Where an object's state code continues after its script was reloaded
struct FStoppedCode
{
    INT Object; // the object's index in the object table
    INT Position;
};
static TArray<FStoppedCode> StoppedCode;

void StopStateCode(UClass* Class)
{
    if (!Class->LoadedLayout)
        return;
    for (FObjectCursor It(Class); It; ++It)
    {
        FStateFrame* Frame = It->GetStateFrame();
        if (!Frame || !Frame->Code || Frame->Node->GetOwnerClass() != Class)
            continue;
        StoppedCode.AddItem({It->GetIndex(), Frame->GetPosition()});
        Frame->Continue(Frame->Node, nullptr);
    }
}

static void ContinueStateCode(const UClass* Class)
{
    for (INT i = StoppedCode.Num() - 1; i >= 0; i--)
    {
        const FStoppedCode Stopped = StoppedCode(i);
        const UObject* Object = UObject::GetIndexedObject(Stopped.Object);
        FStateFrame* Frame = Object ? Object->GetStateFrame() : nullptr;
        UStruct* Node = Frame ? Frame->Node : nullptr;
        if (Node && Node->GetOwnerClass() != Class)
            continue;
        StoppedCode.Remove(i);
        if (Node && !Frame->Code && Node->FindStatement(Stopped.Position) == Stopped.Position)
            Frame->Continue(Node, Node->Script.GetData() + Stopped.Position);
    }
}

// ---- Updating members and subclasses -----------------------------------------------------------------------

// Returns whether Class inherits from Super, and the data of Class and of all classes between them was
// already read. Such a class must be linked again after Super was reloaded, because Super's members can have
// changed. A subclass whose data wasn't read yet is linked anyway when it is read.
static UBOOL IsLoadedBelow(const UClass* Class, const UClass* Super)
{
    for (; Class && Class != Super; Class = Class->GetSuperClass())
        if (Class->GetFlags() & RF_NeedLoad)
            return 0;
    return Class == Super;
}

// Returns the loaded subclasses, super classes first. Leaves out subclasses that exist only in native code:
// they are linked again when the reloaded class is complete.
static TArray<UClass*> FindSubclassesFromPackages(const UClass* Super)
{
    return appFindClasses(
        [&](const UClass* Class)
        {
            const UBOOL IsNativeOnly = (Class->GetFlags() & RF_Native) && !Class->LoadedLayout;
            return Class != Super && !IsNativeOnly && IsLoadedBelow(Class, Super);
        });
}

void UClass::SaveSubclassDefaults()
{
    if (!LoadedLayout)
        return;
    const TArray<UClass*> Classes = FindSubclassesFromPackages(this);
    for (UClass* Class : Classes)
    {
        if (!Class->Defaults.Num()) // an earlier call has already moved the default values to SavedDefaults
            continue;
        const FPackageValues Own(Class), Inherited(Class->GetSuperClass());
        FDefaultsWriter Writer(Class->SavedDefaults);
        Class->SerializeTaggedProperties(Writer, Class->Defaults.GetData(), Class->GetSuperClass());
    }
    for (UClass* Class : Classes)
        Class->DropDefaults();
}

static DWORD GetLayout(UClass* Class)
{
    DWORD Layout = Class->GetPropertiesSize();
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        const INT Member[] = {It->GetFName().GetIndex(), It->Offset, It->GetSize(), It->GetID()};
        Layout = appMemCrc(Member, sizeof(Member), Layout);
    }
    return Layout ? Layout : 1;
}

// Sets the value kind of removed properties to VALUE_None. Old script code may still refer to these
// properties, and the script machine then refuses to access them.
static void UnlinkRemovedMembers(UClass* Class)
{
    TArray<UObject*> Members;
    for (UField* Field = Class->Children; Field; Field = Field->Next)
        Members.AddItem(Field);
    for (FObjectCursor It(UProperty::StaticClass()); It; ++It)
        if (It->GetOuter() == Class && Members.IndexOf(*It) == INDEX_NONE)
            static_cast<UProperty*>(*It)->ValueKind = VALUE_None;
}

void UClass::FinishReload()
{
    const DWORD OldLayout = std::exchange(LoadedLayout, GetLayout(this));
    if (!OldLayout)
        return;
    if (OldLayout != LoadedLayout && FObjectCursor(this))
        GError->Logf(TEXT("%s was loaded again with other members than its objects have"), GetFullName());
    UnlinkRemovedMembers(this);
    for (UClass* Class : FindSubclassesFromPackages(this))
    {
        if (!Class->SavedDefaults.Num()) // the class is being compiled, and has no default values yet
            continue;
        FArchive Ar;
        Class->Link(Ar, 1);
        const TArray<BYTE> Values = std::move(Class->SavedDefaults);
        FDefaultsReader Reader(Values);
        Class->LoadDefaults(Reader);
        Class->LoadedLayout = GetLayout(Class);
    }
    ContinueStateCode(this);
}
