#include "KvClassSwap.h"

#include <algorithm>
#include "Object/KvClassDefaults.h"
#include "Script/KvClassTable.h"

// ---- Memory layout checksums -------------------------------------------------------------------------------

static DWORD GetLayout(UStruct* Struct);

static DWORD AddMember(const UProperty* Property, DWORD Layout)
{
    const INT Position[] = {Property->GetFName().GetIndex(), Property->Offset, Property->GetSize(),
                            Property->GetClass()->GetFName().GetIndex()};
    Layout = appMemCrc(Position, sizeof(Position), Layout);
    if (const UArrayProperty* Array = Cast<UArrayProperty>(Property))
        return AddMember(Array->Inner, Layout);
    INT Type = 0;
    if (const UClassProperty* Reference = Cast<UClassProperty>(Property))
        Type = Reference->MetaClass->GetIndex();
    else if (const UObjectProperty* Reference = Cast<UObjectProperty>(Property))
        Type = Reference->PropertyClass->GetIndex();
    else if (const UStructProperty* Inner = Cast<UStructProperty>(Property))
        Type = INT(GetLayout(Inner->Struct));
    return appMemCrc(&Type, sizeof(Type), Layout);
}

// Returns a checksum of a struct's memory layout. Objects stay valid if their class's checksum doesn't
// change.
static DWORD GetLayout(UStruct* Struct)
{
    DWORD Layout = Struct->PropertiesSize;
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
        Layout = AddMember(*It, Layout);
    return Layout;
}

// ---- Detaching and restoring old classes -------------------------------------------------------------------

// Returns whether the class will be recompiled. It must belong to one of the packages. A class that exists
// only in script also needs a source text. A native class doesn't need one, because its members are declared
// in C++.
static UBOOL IsRecompiled(const UClass* Class, const TArray<UPackage*>& Packages)
{
    return Packages.IndexOf(Class->GetOuterUPackage()) != INDEX_NONE && !(Class->GetFlags() & RF_Transient) &&
           (Class->NativeSize || Class->ScriptText);
}

static TArray<BYTE> GetValues(UClass* Class)
{
    TArray<BYTE> Values;
    const FPackageValues Own(Class), Inherited(Class->GetSuperClass());
    FDefaultsWriter Writer(Values);
    Class->SerializeTaggedProperties(Writer, Class->Defaults.GetData(), Class->GetSuperClass());
    return Values;
}

FClassSwap::FClassSwap(const TArray<UPackage*>& InPackages) : Packages(InPackages)
{
    guard(FClassSwap::FClassSwap);
    TMap<UClass*, INT> Touched;
    for (UClass* Class : appFindClasses([](const UClass*) { return 1; }))
    {
        const UBOOL WasRecompiled = IsRecompiled(Class, Packages);
        if (!WasRecompiled && !Touched.Find(Class->GetSuperClass()))
            continue;
        Touched.Set(Class, 1);
        if (WasRecompiled)
            EntryIndices.Set(Class, INT(Entries.size()));
        (WasRecompiled ? Entries : Subclasses).push_back({Class, GetValues(Class), GetLayout(Class)});
    }
    DetachOldClasses();
    unguard;
}

// Moves the contents of a class, such as its members and its code, into a new temporary class, and returns
// the temporary class. The compiler can then fill the original class again. If the compile fails, the old
// contents are moved back. The original class stays at its address, so pointers to it remain valid. It also
// keeps what C++ code has set, such as the constructor.
static UClass* MoveContents(UClass* Class)
{
    UClass* Old = new (UObject::GetTransientPackage()) UClass(nullptr);
    Class->SwapContents(Old);
    Class->SuperField = Old->SuperField;
    Class->FriendlyName = Old->FriendlyName;
    Class->PropertiesSize = Old->PropertiesSize;
    Class->ClassFlags = Old->ClassFlags;
    Class->ClassWithin = Old->ClassWithin;
    Class->ClassConfigName = Old->ClassConfigName;
    Class->NativeSize = Old->NativeSize;
    Class->ClassConstructor = Old->ClassConstructor;
    Class->ClassStaticConstructor = Old->ClassStaticConstructor;
    return Old;
}

// Renames a member of an old class, so that searches by name no longer find it.
static void Hide(UObject* Object)
{
    Object->Rename(TEXT("-"));
}

void FClassSwap::DetachOldClasses()
{
    for (FObjectCursor It; It; ++It)
        if (UClass* Owner = Cast<UClass>(It->GetOuter()); Owner && EntryIndices.Find(Owner))
            OldMembers.Set(*It, It->GetFName());
    for (const auto& Member : OldMembers)
        Hide(Member.Key);
    for (FEntry& Entry : Entries)
    {
        Entry.Old = MoveContents(Entry.Class);
        EntryIndices.Set(Entry.Old, *EntryIndices.Find(Entry.Class));
    }
}

void FClassSwap::RestoreOldClasses()
{
    for (FObjectCursor It; It; ++It)
        if (UClass* Owner = Cast<UClass>(It->GetOuter());
            Owner && EntryIndices.Find(Owner) && !OldMembers.Find(*It))
            Hide(*It);
    for (const FEntry& Entry : Entries)
        Entry.Class->SwapContents(Entry.Old);
    for (const auto& Member : OldMembers)
        Member.Key->Rename(*Member.Value);
    FArchive Ar;
    for (const FEntry& Entry : Subclasses)
        Entry.Class->Link(Ar, 0);
}

FClassSwap::~FClassSwap()
{
    if (!IsCommitted)
        RestoreOldClasses();
}

// ---- Compiling ---------------------------------------------------------------------------------------------

void FClassSwap::LoadOldDefaults(UClass* Class)
{
    const INT* Index = EntryIndices.Find(Class);
    if (!Index)
        return;
    FDefaultsReader Reader(Entries[*Index].Values);
    Class->SerializeTaggedProperties(Reader, Class->Defaults.GetData(), Class->GetSuperClass());
    for (TFieldCursor<UProperty> It(Class); It; ++It)
        LoadChangedValues(Class, *It);
}

static UStruct* GetValueStruct(const UProperty* Property)
{
    const UArrayProperty* Array = Cast<UArrayProperty>(Property);
    const UStructProperty* Struct = Cast<UStructProperty>(Array ? Array->Inner : Property);
    return Struct ? Struct->Struct : nullptr;
}

UBOOL IsPlainNumber(const UProperty* Property)
{
    const UByteProperty* Byte = Cast<UByteProperty>(Property);
    return (Byte && !Byte->Enum) || Property->IsA(UIntProperty::StaticClass()) ||
           Property->IsA(UFloatProperty::StaticClass());
}

void ImportOldValue(const UProperty* Property, const FString& Text, BYTE* Value)
{
    const UBOOL IsWhole = IsPlainNumber(Property) && !Property->IsA(UFloatProperty::StaticClass());
    const UBOOL IsFraction = Text.InStr(TEXT(".")) >= 0 || Text.InStr(TEXT("e")) >= 0;
    Property->ImportText(IsWhole && IsFraction ? *FString::Printf(TEXT("%i"), appTrunc(appAtof(*Text)))
                                               : *Text,
                         Value, PORT_Delimited);
}

// Returns whether the old values of a property can be read only as text: if it has another type of number now, or
// a struct with other members. The stored value of a struct doesn't contain the names of its members.
static UBOOL NeedsText(const UProperty* Old, const UProperty* New)
{
    if (Old->GetClass() != New->GetClass())
        return IsPlainNumber(Old) && IsPlainNumber(New);
    UStruct *OldStruct = GetValueStruct(Old), *NewStruct = GetValueStruct(New);
    return OldStruct && NewStruct && GetLayout(OldStruct) != GetLayout(NewStruct);
}

UProperty* FClassSwap::FindOldProperty(UProperty* Property) const
{
    const INT* Index = EntryIndices.Find(Property->GetOwnerClass());
    for (UField* Field = Index ? Entries[*Index].Old->Children : nullptr; Field; Field = Field->Next)
        if (const FName* Name = OldMembers.Find(Field); Name && *Name == Property->GetFName())
            return Cast<UProperty>(Field);
    return nullptr;
}

BYTE* FClassSwap::GetOldDefaults(UClass* Class) const
{
    const INT* Index = EntryIndices.Find(Class);
    return (Index ? Entries[*Index].Old : Class)->Defaults.GetData();
}

// Reads the old values of a property from text if its type has changed.
void FClassSwap::LoadChangedValues(UClass* Class, UProperty* Property)
{
    const UProperty* Old = FindOldProperty(Property);
    if (!Old || !NeedsText(Old, Property))
        return;

    UClass* Super = Property->GetOwnerClass() == Class ? nullptr : Class->GetSuperClass();
    BYTE* Values = Class->Defaults.GetData() + Property->Offset;
    Property->DestroyValue(Values);
    appMemzero(Values, Property->GetSize());
    if (Super)
        Property->CopyCompleteValue(Values, Super->Defaults.GetData() + Property->Offset);
    for (INT i = 0; i < Min(Property->ArrayDim, Old->ArrayDim); i++)
    {
        FString Text;
        if (Old->ExportText(i, Text, GetOldDefaults(Class), Super ? GetOldDefaults(Super) : nullptr,
                            PORT_Delimited | PORT_Exact))
            ImportOldValue(Property, Text, Values + i * Property->ElementSize);
    }
}

TArray<FCompilerMessage> FClassSwap::Compile()
{
    guard(FClassSwap::Compile);
    TArray<FCompilerMessage> All;
    for (UPackage* Package : Packages)
    {
        DeclareNativeClasses(Package);
        TArray<FClassSource> Sources;
        for (const FEntry& Entry : Entries)
        {
            if (Entry.Class->GetOuter() != Package)
                continue;
            // Gives native classes their default values before any source text is compiled. A source text can
            // name a texture, which the compiler then loads. The new texture object starts with the default
            // values of its native class, so these must exist by then.
            if (Entry.Class->NativeSize)
            {
                Entry.Class->InitDefaults();
                LoadOldDefaults(Entry.Class);
            }
            if (const UTextBuffer* Text = Entry.Old->ScriptText)
                Sources.AddItem({Entry.Class->GetName(), Text->Text, Entry.Class->GetFName()});
        }
        std::ranges::sort(Sources, {}, &FClassSource::File);
        for (FCompilerMessage& Message :
             CompileClasses(Package, Sources, {Packages.GetData(), size_t(Packages.Num())},
                            [this](UClass* Class) { LoadOldDefaults(Class); }))
            All.AddItem(std::move(Message));
        if (HasErrors(All))
            break;
    }
    return All;
    unguard;
}

// ---- References to old members -----------------------------------------------------------------------------

UBOOL FClassSwap::IsOld(const UObject* Object) const
{
    while (Object->GetOuter() && Object->GetOuter()->GetClass() != UClass::StaticClass())
        Object = Object->GetOuter();
    return OldMembers.Find(const_cast<UObject*>(Object)) != nullptr;
}

UObject* FClassSwap::FindSuccessor(UObject* Object) const
{
    UObject* Outer = Object->GetOuter();
    const FName* Name = OldMembers.Find(Object);
    if (!Name)
        // Object isn't a class member itself, but lies inside one: for example, it is a parameter of a
        // function. First finds the new version of that function. The parameter is then looked up in it by
        // name.
        Outer = FindSuccessor(Outer);
    return Outer ? UObject::StaticFindObject(Object->GetClass(), Outer, Name ? **Name : Object->GetName(), 1)
                 : nullptr;
}

// Calls Replace for each reference to a member of an old class, and stores the result in its place.
class FOldReferences final : public FArchive
{
public:
    using FReplace = std::function<UObject*(UObject* Old)>;
    FOldReferences(const FClassSwap& InSwap, FReplace InReplace) : Swap(InSwap), Replace(std::move(InReplace))
    {
    }

    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Reference) override
    {
        UObject* Object = LoadReference(Reference);
        if (Object && Swap.IsOld(Object))
        {
            Object = Replace(Object);
            std::memcpy(static_cast<void*>(&Reference), &Object, sizeof(Object));
        }
        return *this;
    }

private:
    const FClassSwap& Swap;
    const FReplace Replace;
};

// Finds references to old members, which are the members that a class had before it was recompiled. Searches
// all classes that aren't recompiled themselves. Calls Replace for each reference, and stores the result in
// place of the old member. User is the function or other class member that contains the reference.
void FClassSwap::ForEachReference(const std::function<UObject*(UObject* User, UObject* Old)>& Replace)
{
    for (FObjectCursor It(UField::StaticClass()); It; ++It)
    {
        UField* Field = static_cast<UField*>(*It);
        UClass* Owner = Field->GetOwnerClass();
        if (!Owner || EntryIndices.Find(Owner) || Owner->GetOuter() == UObject::GetTransientPackage())
            continue;
        FOldReferences Ar(*this, [&](UObject* Old) { return Replace(Field, Old); });
        if (Field != Owner)
            Field->Serialize(Ar);
        else
            for (INT iCode = 0; iCode < Owner->Script.Num();)
                Owner->SerializeExpr(iCode, Ar);
    }
}

FClassSwap::FConflict FClassSwap::FindConflict()
{
    guard(FClassSwap::FindConflict);
    // classes whose memory layout has changed; the value is the recompiled class that caused the change
    TMap<UClass*, UClass*> Changed;
    for (const FEntry& Entry : Entries)
        if (GetLayout(Entry.Class) != Entry.Layout)
            Changed.Set(Entry.Class, Entry.Class);
    for (const FEntry& Entry : Subclasses)
        if (UClass* const* Cause = Changed.Find(Entry.Class->GetSuperClass()))
        {
            UClass* First = *Cause; // a copy of the map's value, because Set may reallocate the map
            Changed.Set(Entry.Class, First);
        }
    if (Changed.Num())
        for (FObjectCursor It; It; ++It)
            if (UClass* const* Cause = Changed.Find(It->GetClass()))
                return {*Cause, *It};

    FConflict Conflict;
    ForEachReference(
        [&](UObject* User, UObject* Old)
        {
            if (!FindSuccessor(Old))
                Conflict = {static_cast<UField*>(Old)->GetOwnerClass(), User};
            return Old;
        });
    return Conflict;
    unguard;
}

// ---- Replacing the old classes -----------------------------------------------------------------------------

// Moves objects of recompiled classes from their old states to the new states of the same names. If a new
// class has no state of that name, its objects are in no state afterwards. In both cases, the state code that
// the objects were running stops, because its position in the old bytecode doesn't fit the new bytecode.
void FClassSwap::MoveStateFrames()
{
    const auto FindNewState = [this](UObject* Object, UStruct* Node)
    {
        UObject* Found = IsOld(Node) ? FindSuccessor(Node) : Node;
        return static_cast<UState*>(Found ? Found : Object->GetClass());
    };
    for (FObjectCursor It; It; ++It)
    {
        FStateFrame* Frame = It->GetStateFrame();
        if (!Frame || !Frame->Node || !EntryIndices.Find(Frame->Node->GetOwnerClass()))
            continue;
        Frame->Continue(FindNewState(*It, Frame->Node), nullptr);
        Frame->StateNode = FindNewState(*It, Frame->StateNode);
    }
}

// Redirects references to members of the old classes, so that they lead to the members of the same name in
// the recompiled classes. Members are properties, functions, enumerations and the like. ForEachReference
// handles the references between members, and this function those in all other objects. For example, the
// object that handles input refers to the enumeration of key names.
void FClassSwap::MoveMembers()
{
    FOldReferences Ar(*this,
                      [this](UObject* Old)
                      {
                          UObject* Found = FindSuccessor(Old);
                          return Found ? Found : Old;
                      });
    for (FObjectCursor It; It; ++It)
        if (!It->IsA(UField::StaticClass()))
            It->Serialize(Ar);
}

void FClassSwap::Commit()
{
    guard(FClassSwap::Commit);
    IsCommitted = 1;
    ForEachReference([this](UObject*, UObject* Old) { return FindSuccessor(Old); });
    MoveStateFrames();
    MoveMembers();
    FArchive Ar;
    for (FEntry& Entry : Subclasses)
        if (Entry.Class->NativeSize)
            Entry.Class->Link(Ar, 0);
        else
        {
            Entry.Class->DropDefaults();
            Entry.Class->Link(Ar, 1);
            FDefaultsReader Reader(Entry.Values);
            Entry.Class->LoadDefaults(Reader);
        }
    for (const FEntry& Entry : Entries)
    {
        UClass *Class = Entry.Class, *Old = Entry.Old;
        Class->UniqueNameCounter = Old->UniqueNameCounter;
        Class->FinishReload();
        // Copies the caret and the scroll position from the old source text, so that the script editor shows
        // the same lines as before the compile.
        if (Class->ScriptText && Old->ScriptText)
        {
            Class->ScriptText->Pos = Old->ScriptText->Pos;
            Class->ScriptText->Top = Old->ScriptText->Top;
        }
        if (GetLayout(Class) == Entry.Layout)
            PropagateDefaults(Class, Old->Defaults, Old->PackageConfig, EntryIndices);
    }
    unguard;
}
