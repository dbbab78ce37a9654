// Computes the layout of structs, and links the chains of properties that construction, destruction, settings
// and reference clean-up need to visit.

#include "../Script/KvDecodedScript.h"
#include "../Script/KvFunctionCache.h"

// ---- Memory layout -----------------------------------------------------------------------------------------

// Sets the offsets of the properties that the struct adds to its super struct, each behind the previous one.
static void LayOut(UStruct* Struct, FArchive& Ar)
{
    Struct->PropertiesSize = 0;
    Struct->MinAlignment = 4;
    if (UStruct* Super = Struct->GetInheritanceSuper())
    {
        // The super struct must be loaded first, because this struct's size starts from its final
        // size.
        Ar.Preload(Super);
        Struct->PropertiesSize = Super->PropertiesSize;
        Struct->MinAlignment = Super->MinAlignment;
    }

    UProperty* Prev = nullptr;
    for (UField* Field = Struct->Children; Field; Field = Field->Next)
    {
        // Next is read from the package, so the field must be loaded before the loop follows it.
        Ar.Preload(Field);
        if (Field->GetOuter() != Struct)
            break;
        UProperty* Property = Cast<UProperty>(Field);
        if (!Property)
            continue;
        Property->Link(Ar, Prev);
        // Calculates in 64 bits, so that a huge array can't wrap around and pass the limit: 65536
        // elements of 65536 bytes would give 0 in 32 bits.
        const SQWORD End = Property->Offset + SQWORD(Property->ElementSize) * Property->ArrayDim;
        if (Property->ArrayDim < 1 || End > MAX_STRUCT_SIZE)
            appThrowf(TEXT("%s is too large"), Property->GetFullName());
        Struct->PropertiesSize = INT(End);
        Prev = Property;
    }
    // Pads the end to the alignment: 13 bytes with an alignment of 4 become 16.
    Struct->PropertiesSize = Align(Struct->PropertiesSize, Struct->MinAlignment);
}

// Links the properties of a native class, but keeps the offsets that native code has set.
static void KeepLayout(UStruct* Struct, FArchive& Ar)
{
    UProperty* Prev = nullptr;
    for (UField* Field = Struct->Children; Field && Field->GetOuter() == Struct; Field = Field->Next)
    {
        UProperty* Property = Cast<UProperty>(Field);
        if (!Property)
            continue;
        UBoolProperty* Bool = Cast<UBoolProperty>(Property);
        // Link computes these values anew, so they are saved and put back. Bools that share a
        // DWORD have the same offset and differ only in BitMask, so both values are needed.
        const INT Offset = Property->Offset;
        const DWORD BitMask = Bool ? Bool->BitMask : 0;
        Property->Link(Ar, Prev);
        Property->Offset = Offset;
        if (Bool)
            Bool->BitMask = BitMask;
        Prev = Property;
    }
}

// ---- Linking structs, functions, states and classes --------------------------------------------------------

// Builds a singly linked list of properties. The destructor writes the null pointer that marks the end of the
// list.
template<class T>
class TPropertyChain
{
public:
    // End is the place for the next pointer: first the head of the list, then the Next member of
    // the last property. So an empty list needs no special case. Until the destructor has run, the
    // last pointer may be left over from an earlier Link.
    TPropertyChain(T*& First, T* T::*InNext) : End(&First), Next(InNext) {}
    ~TPropertyChain() { *End = nullptr; }
    void Append(T* Property)
    {
        *End = Property;
        End = &(Property->*Next);
    }

private:
    T** End;
    // A property has one such member per chain, shared by its struct and all derived structs. This
    // works because a struct's own properties come before the inherited ones, so the chain of the
    // super struct forms the tail.
    T* T::*Next;
};

// Returns whether values of the property can contain object references.
static UBOOL HoldsReferences(const UProperty* Property)
{
    if (const UArrayProperty* Dynamic = Cast<UArrayProperty>(Property))
        return HoldsReferences(Dynamic->Inner);
    if (const UFixedArrayProperty* Fixed = Cast<UFixedArrayProperty>(Property))
        return HoldsReferences(Fixed->Inner);
    const UStructProperty* Struct = Cast<UStructProperty>(Property);
    if (!Struct)
        return Property->IsA(UObjectProperty::StaticClass());
    // Relies on the inner struct being linked already. ArrayLink contains only arrays with
    // references, so it is enough that it isn't empty.
    if (Struct->Struct->RefLink || Struct->Struct->ArrayLink)
        return 1;
    for (const UStructProperty* P = Struct->Struct->StructLink; P; P = P->NextStruct)
        if (HoldsReferences(P))
            return 1;
    return 0;
}

// A property with a fixed ArrayDim doesn't count as an array here. If it holds plain object
// references, it is in RefLink.
static UBOOL IsArrayOfReferences(const UProperty* Property)
{
    return (Property->IsA(UArrayProperty::StaticClass()) ||
            Property->IsA(UFixedArrayProperty::StaticClass())) &&
           HoldsReferences(Property);
}

void UStruct::Link(FArchive& Ar, UBOOL Props)
{
    guard(UStruct::Link);
    guard(LinkProperties);
    if (Props)
        LayOut(this, Ar);
    else
        KeepLayout(this, Ar);
    unguard;

    guard(LinkRefs);
    TPropertyChain<UObjectProperty> Refs(RefLink, &UObjectProperty::NextReference);
    for (TFieldCursor<UObjectProperty> It(this); It; ++It)
        Refs.Append(*It);
    unguard;

    guard(LinkStructs);
    TPropertyChain<UStructProperty> Structs(StructLink, &UStructProperty::NextStruct);
    for (TFieldCursor<UStructProperty> It(this); It; ++It)
        Structs.Append(*It);
    unguard;

    guard(LinkCleanup);
    if (!GIsEditor)
        LinkReplicationOwners();
    TPropertyChain<UProperty> All(PropertyLink, &UProperty::PropertyLinkNext);
    TPropertyChain<UProperty> Arrays(ArrayLink, &UProperty::ArrayLinkNext);
    TPropertyChain<UProperty> Configured(ConfigLink, &UProperty::ConfigLinkNext);
    TPropertyChain<UProperty> Constructed(ConstructorLink, &UProperty::ConstructorLinkNext);
    // One pass fills all four chains, and a property can be in several of them.
    for (TFieldCursor<UProperty> It(this); It; ++It)
    {
        if (It->PropertyFlags & PROP_NeedsDestruction)
            Constructed.Append(*It);
        if (It->PropertyFlags & PROP_Config)
            Configured.Append(*It);
        if (IsArrayOfReferences(*It))
            Arrays.Append(*It);
        All.Append(*It);
    }
    unguard;
    unguard;
}

// Needs the offsets from UStruct::Link. For example, two 4-byte parameters and a 4-byte return
// value at offset 8 give NumParms 3, ParmsSize 12 and ReturnValueOffset 8, but only two entries in
// Parms.
void UFunction::LinkParameters()
{
    constexpr INT MaxSize = 0xFFFF; // largest size of a function's parameters, as ParmsSize has 16 bits
    NumParms = 0;
    ParmsSize = 0;
    // Means that there is no return value. A real offset can't reach 0xFFFF, because the value's
    // end must not exceed it.
    ReturnValueOffset = 0xFFFF;
    Parms.Empty();
    ReturnProperty = nullptr;
    HasCheckedParms = 0;
    // Stops at the first property that isn't a parameter, so parameters must come before local
    // variables.
    for (TFieldCursor<UProperty> It(this); It && (It->PropertyFlags & PROP_Parm); ++It)
    {
        const INT End = It->Offset + It->GetSize();
        if (End > MaxSize)
            appThrowf(TEXT("The parameters of %s are too large"), GetFullName());
        NumParms++;
        ParmsSize = _WORD(End);
        if (It->PropertyFlags & PROP_ReturnParm)
        {
            ReturnProperty = *It;
            ReturnValueOffset = _WORD(It->Offset);
        }
        else
            Parms.AddItem(*It);
    }
}

void UState::Link(FArchive& Ar, UBOOL Props)
{
    guard(UState::Link);
    // Linking changes which fields a name leads to, so cached results are dropped first.
    FFunctionCache::Clear();
    FDecodedScript::ForgetAll();
    UStruct::Link(Ar, Props);
    // Starts with the super state's lists, so that state must be linked first. Own fields are put
    // in front, so a search meets an overriding function before the overridden one. The super
    // state's lists stay unchanged.
    for (INT i = 0; i < 256; i++)
        VfHash[i] = GetSuperState() ? GetSuperState()->VfHash[i] : nullptr;
    for (TFieldCursor<UStruct> It(this); It && It->GetOuter() == this; ++It)
    {
        if (It->UObject::GetClass() == UStruct::StaticClass())
            continue; // a struct must not hide a function or state of its name
        // Names whose indices differ only above the low 8 bits share a list, such as 0x105 and
        // 0x205.
        UField*& First = VfHash[It->GetFName().GetIndex() & 0xFF];
        It->HashNext = First;
        First = *It;
    }
    unguard;
}

void UClass::Link(FArchive& Ar, UBOOL Props)
{
    guard(UClass::Link);
    UState::Link(Ar, Props);
    // LinkReplication starts from the super class's ReplicatedElements, so the super class must be
    // linked before this one.
    if (!GIsEditor)
        LinkReplication();
    unguard;
}
