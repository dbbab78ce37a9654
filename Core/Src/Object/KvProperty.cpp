// Properties: construction, serialisation and layout, and comparing, copying and destroying their values.

#include "Core.h"

// ---- Construction ------------------------------------------------------------------------------------------

UProperty::UProperty() : ArrayDim(1) {}

// Registers the new property with the field that contains it, which is why the outer must be a
// field. This runs before the constructors of derived classes set members such as Enum, Struct or
// BitMask, so AddCppProperty may store the pointer but must not rely on those members yet.
UProperty::UProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags)
    : ArrayDim(1)
    , PropertyFlags(InFlags)
    , Category(InCategory)
    , Offset(InOffset)
{
    GetOuterUField()->AddCppProperty(this);
}

// Serves the types that need no argument of their own. Arrays and maps start without the
// properties that describe their elements; these are attached afterwards and checked by LinkInner.
#define KV_CPP_CONSTRUCTOR(TClass)                                                                           \
    TClass::TClass(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags)                       \
        : UProperty(E_CppProperty, InOffset, InCategory, InFlags)                                            \
    {                                                                                                        \
    }
KV_CPP_CONSTRUCTOR(UIntProperty)
KV_CPP_CONSTRUCTOR(UFloatProperty)
KV_CPP_CONSTRUCTOR(UNameProperty)
KV_CPP_CONSTRUCTOR(UStrProperty)
KV_CPP_CONSTRUCTOR(UFixedArrayProperty)
KV_CPP_CONSTRUCTOR(UArrayProperty)
KV_CPP_CONSTRUCTOR(UMapProperty)
#undef KV_CPP_CONSTRUCTOR

UByteProperty::UByteProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags,
                             UEnum* InEnum)
    : UProperty(E_CppProperty, InOffset, InCategory, InFlags)
    , Enum(InEnum)
{
}

// The mask is provisional. Link replaces it once the preceding property is known.
UBoolProperty::UBoolProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags)
    : UProperty(E_CppProperty, InOffset, InCategory, InFlags)
    , BitMask(1)
{
}

UObjectProperty::UObjectProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags,
                                 UClass* InClass)
    : UProperty(E_CppProperty, InOffset, InCategory, InFlags)
    , PropertyClass(InClass)
{
}

// The values are references to classes, so PropertyClass is UClass itself, and the class passed in
// goes to MetaClass instead.
UClassProperty::UClassProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags,
                               UClass* InMetaClass)
    : UObjectProperty(E_CppProperty, InOffset, InCategory, InFlags, UClass::StaticClass())
    , MetaClass(InMetaClass)
{
}

UStructProperty::UStructProperty(ECppProperty, INT InOffset, const TCHAR* InCategory, DWORD InFlags,
                                 UStruct* InStruct)
    : UProperty(E_CppProperty, InOffset, InCategory, InFlags)
    , Struct(InStruct)
{
}

// Called by the constructor of a property whose outer is this array. An array has one element
// type, so a second property is refused.
void UArrayProperty::AddCppProperty(UProperty* Property)
{
    checkthat(!Inner);
    checkthat(Property);
    Inner = Property;
}

// Count is needed as well as the element type, since Link multiplies the two to get the size of
// the value.
void UFixedArrayProperty::AddCppProperty(UProperty* Property, INT InCount)
{
    checkthat(!Inner);
    checkthat(Property);
    checktext(InCount > 0, "InCount>0");
    Count = InCount;
    Inner = Property;
}

// ---- Serialisation -----------------------------------------------------------------------------------------

// Returns whether the member's class has native code. Only then can the member have the flag PROP_Native,
// which means that native code manages the member's memory and references. The engine leaves the memory and
// references of such a member alone.
//
// A package can contain this flag by mistake, for a member of a class without native code. Several objects
// would then share the memory of one string, and the garbage collector would miss references. So the caller
// makes the member transient if this function returns 0: packages don't store such members either.
static UBOOL BelongsToNativeCode(UProperty* Property)
{
    // A property that no class owns counts as not native, too.
    const UClass* Owner = Property->GetOwnerClass();
    return Owner && Owner->NativeSize;
}

void UProperty::Serialize(FArchive& Ar)
{
    guard(UProperty::Serialize);
    UField::Serialize(Ar);
    Ar << ArrayDim << PropertyFlags << Category;
    // RepOffset is in the file only if the flag is set, so the flags must be read first. They are
    // also corrected only after this point, because the flags as stored decide whether the value
    // follows.
    if (PropertyFlags & PROP_Replicated)
        Ar << RepOffset;
    if (Ar.Ver() <= 61)
        PropertyFlags &= ~PROP_ClearedInOldPackages;
    if (Ar.IsLoading())
    {
        if ((PropertyFlags & PROP_Native) && !BelongsToNativeCode(this))
            PropertyFlags = (PropertyFlags & ~PROP_Native) | PROP_Transient;
        // The position in memory isn't stored in packages. Link computes it anew through
        // SetLayout, as the size of the owner may differ from when the package was saved.
        Offset = 0;
        ConstructorLinkNext = nullptr;
    }
    unguard;
}

void UByteProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    Ar << Enum;
}

void UBoolProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    // Files don't contain the mask, because Link derives it from the neighbouring property. Other
    // archives do get it.
    if (!Ar.IsLoading() && !Ar.IsSaving())
        Ar << BitMask;
}

void UObjectProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    Ar << PropertyClass;
}

void UClassProperty::Serialize(FArchive& Ar)
{
    UObjectProperty::Serialize(Ar);
    Ar << MetaClass;
    checkthat(MetaClass);
}

void UFixedArrayProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    // This order is part of the package format: swapping the two would make existing packages
    // unreadable.
    Ar << Inner << Count;
}

void UArrayProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    Ar << Inner;
}

void UMapProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    Ar << Key << Value;
}

void UStructProperty::Serialize(FArchive& Ar)
{
    UProperty::Serialize(Ar);
    Ar << Struct;
}

// ---- Memory layout -----------------------------------------------------------------------------------------

void UProperty::SetLayout(EValueKind Kind, SQWORD InElementSize, INT Alignment)
{
    // The size arrives in 64 bits so that this test sees the true product of a fixed array. With
    // 4-byte elements and a count of 1073741824, it is 4294967296, which would become 0 in an INT
    // and pass.
    if (InElementSize > MAX_STRUCT_SIZE)
        appThrowf(TEXT("%s is too large"), GetFullName());
    ElementSize = INT(InElementSize);
    // Places the value after everything the owner contains so far, rounded up: with 5 bytes in use
    // and an alignment of 4, the offset is 8. So properties must be linked in order, and the
    // owner's size must grow before the next one is linked.
    Offset = Align(GetOuterUField()->GetPropertiesSize(), Alignment);
    // Code that switches on the kind must mask out VALUE_StaticArray first, as IsPlain does.
    ValueKind = BYTE(ArrayDim == 1 ? Kind : Kind | VALUE_StaticArray);
}

void UProperty::Link(FArchive& Ar, UProperty* Prev) {}

void UByteProperty::Link(FArchive& Ar, UProperty* Prev)
{
    SetLayout(VALUE_Byte, 1, 1);
}

void UIntProperty::Link(FArchive& Ar, UProperty* Prev)
{
    SetLayout(VALUE_Number, 4, 4);
}

void UFloatProperty::Link(FArchive& Ar, UProperty* Prev)
{
    SetLayout(VALUE_Number, 4, 4);
}

void UObjectProperty::Link(FArchive& Ar, UProperty* Prev)
{
    // References take 4 bytes here and are copied as a DWORD, while Identical reads a whole
    // pointer. This layout therefore holds only where pointers have 4 bytes.
    SetLayout(VALUE_Object, 4, 4);
}

void UNameProperty::Link(FArchive& Ar, UProperty* Prev)
{
    SetLayout(VALUE_Name, 4, 4);
}

// Packs consecutive single bools into one DWORD. After neighbours with the masks 1 and 2, the next
// bool gets 4 and the same offset. When the neighbour has the highest bit, the shift gives 0, so
// the 33rd bool starts a new word with mask 1. A static array on either side, or an owner whose
// MergeBools returns 0, also prevents sharing.
void UBoolProperty::Link(FArchive& Ar, UProperty* Prev)
{
    const UBoolProperty* Neighbour = Cast<UBoolProperty>(Prev);
    const UBOOL Shares = Neighbour && Neighbour->ArrayDim == 1 && ArrayDim == 1 && Neighbour->BitMask << 1 &&
                         GetOuterUField()->MergeBools();
    // SetLayout assigns a fresh offset, so the neighbour's offset must be put in place afterwards.
    SetLayout(VALUE_Bit, 4, 4);
    BitMask = Shares ? Neighbour->BitMask << 1 : 1;
    if (Shares)
        Offset = Neighbour->Offset;
}

// Marks a property whose values own memory, so that they are constructed and destroyed with their owner.
// Leaves out native members, which native code manages.
static void MarkNeedsDestruction(UProperty* Property, UBOOL Needed = 1)
{
    // The flag matters beyond destruction: copying an array and IsSameValue test it, too. Elements
    // that own memory but lack it would be copied as raw bytes, and two arrays would then point to
    // the same buffers.
    if (Needed && !(Property->PropertyFlags & PROP_Native))
        Property->PropertyFlags |= PROP_NeedsDestruction;
}

void UStrProperty::Link(FArchive& Ar, UProperty* Prev)
{
    SetLayout(VALUE_String, sizeof(FString), 4);
    MarkNeedsDestruction(this);
}

// Links the property that describes an array's elements. It must belong to this array, because linking it for
// a second owner would change its offset.
static void LinkInner(UProperty* Owner, UProperty* Inner, FArchive& Ar)
{
    // The element property may not be loaded yet, so it is loaded before its ArrayDim is tested.
    // One that belongs to another owner is refused below and needn't be loaded.
    if (Inner && Inner->GetOuter() == Owner)
        Ar.Preload(Inner);
    if (!Inner || Inner->GetOuter() != Owner || Inner->ArrayDim != 1)
        appThrowf(TEXT("%s has no proper elements"), Owner->GetFullName());
    // Gives the element its size, kind and flags, which the owner reads next. There is no previous
    // property, so a bool element always has a word to itself with mask 1. Elements are found by
    // index times ElementSize, not by the offset set here.
    Inner->Link(Ar, nullptr);
}

void UFixedArrayProperty::Link(FArchive& Ar, UProperty* Prev)
{
    guard(UFixedArrayProperty::Link);
    LinkInner(this, Inner, Ar);
    if (Count < 1)
        appThrowf(TEXT("%s has %i elements"), GetFullName(), Count);
    // The multiplication must be done in 64 bits, or an oversized array could wrap to a small size
    // before SetLayout checks it.
    SetLayout(VALUE_Other, SQWORD(Inner->ElementSize) * Count, 4);
    // The array owns memory only through its elements. LinkInner must have run before, as linking
    // the element sets this flag.
    MarkNeedsDestruction(this, Inner->PropertyFlags & PROP_NeedsDestruction);
    unguard;
}

void UArrayProperty::Link(FArchive& Ar, UProperty* Prev)
{
    guard(UArrayProperty::Link);
    LinkInner(this, Inner, Ar);
    // The value in the object is just the array's header. The elements lie in a separate
    // allocation, so even an array of numbers must be destroyed.
    SetLayout(VALUE_Array, sizeof(FArray), 4);
    MarkNeedsDestruction(this);
    unguard;
}

void UMapProperty::Link(FArchive& Ar, UProperty* Prev)
{
    guard(UMapProperty::Link);
    LinkInner(this, Key, Ar);
    LinkInner(this, Value, Ar);
    // Relies on a map object having the same size whatever its key and value types are.
    SetLayout(VALUE_Other, sizeof(TMap<INT, INT>), 4);
    MarkNeedsDestruction(this);
    unguard;
}

// Returns whether values of the struct can be copied as raw memory and contain no references.
static UBOOL IsPlain(UStruct* Struct)
{
    // Accepts only the kinds listed, so a new kind counts as not plain until it is added. Object
    // references and names end up in the default case, as do strings and arrays. The static array
    // bit is ignored, because several plain values in a row are still plain. The members must be
    // linked already, since Link sets ValueKind.
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
        switch (It->ValueKind & ~VALUE_StaticArray)
        {
        case VALUE_Byte:
        case VALUE_Number:
        case VALUE_Bit:
        case VALUE_Plain: break;
        default: return 0;
        }
    return 1;
}

void UStructProperty::Link(FArchive& Ar, UProperty* Prev)
{
    guard(UStructProperty::Link);
    if (Struct)
        Ar.Preload(Struct);
    // Loading a struct also loads the structs of its members. If the struct is still being loaded here, it
    // contains itself, directly or through another struct. Only a damaged file has such a struct, because its
    // size would be infinite.
    if (!Struct || (Struct->GetFlags() & RF_InPreload))
        appThrowf(TEXT("%s has no proper struct"), GetFullName());
    const INT Size = Struct->PropertiesSize;
    // Structs of 4 bytes or more are aligned to 4, those of 2 bytes to 2, and the rest to 1. If
    // the owner has 5 bytes so far, a struct of 3 bytes goes to offset 5, one of 2 bytes to 6 and
    // one of 12 bytes to 8.
    SetLayout(IsPlain(Struct) ? VALUE_Plain : VALUE_Struct, Size, Size == 2 ? 2 : Size < 4 ? 1 : 4);
    // ConstructorLink is the list that DestroyValue walks. If it is empty, there is nothing in the
    // struct to destroy.
    MarkNeedsDestruction(this, Struct->ConstructorLink != nullptr);
    unguard;
}

// ---- Comparing values --------------------------------------------------------------------------------------

// Returns the value at an address, or 0 for a null pointer, which stands for the type's empty value.
template<class T>
static T ValueAt(const void* Address)
{
    return Address ? *static_cast<const T*>(Address) : T(0);
}

UBOOL UByteProperty::Identical(const void* A, const void* B) const
{
    return ValueAt<BYTE>(A) == ValueAt<BYTE>(B);
}
UBOOL UIntProperty::Identical(const void* A, const void* B) const
{
    return ValueAt<INT>(A) == ValueAt<INT>(B);
}
UBOOL UObjectProperty::Identical(const void* A, const void* B) const
{
    return ValueAt<UObject*>(A) == ValueAt<UObject*>(B);
}
UBOOL UNameProperty::Identical(const void* A, const void* B) const
{
    return ValueAt<DWORD>(A) == ValueAt<DWORD>(B);
}
UBOOL UBoolProperty::Identical(const void* A, const void* B) const
{
    // Other bools may share the word, so only this property's bit may count. With mask 4, the
    // words 5 and 1 differ in bit 4 and are unequal, while 5 and 4 differ only in bit 1 and are
    // equal.
    return ((ValueAt<DWORD>(A) ^ ValueAt<DWORD>(B)) & BitMask) == 0;
}

// Returns whether two numbers are equal. NaN counts as equal to any number, as it does for the operator == in
// script.
UBOOL UFloatProperty::Identical(const void* A, const void* B) const
{
    const FLOAT First = ValueAt<FLOAT>(A), Second = ValueAt<FLOAT>(B);
    // Both comparisons are false if either number is NaN, whereas == would report a difference.
    return !(First < Second || First > Second);
}

UBOOL UStrProperty::Identical(const void* A, const void* B) const
{
    // Only B may be null; a null B equals an empty string.
    const FString& First = *static_cast<const FString*>(A);
    return B ? First == *static_cast<const FString*>(B) : First.Len() == 0;
}

// Passes a null B on to each element, which is then compared with its type's empty value. One call
// for each element is enough, since LinkInner admits only elements with an ArrayDim of 1.
static UBOOL ElementsIdentical(const UProperty* Inner, const void* A, const void* B, INT Count)
{
    for (INT i = 0; i < Count; i++)
    {
        const INT Position = i * Inner->ElementSize;
        if (!Inner->Identical(static_cast<const BYTE*>(A) + Position,
                              B ? static_cast<const BYTE*>(B) + Position : nullptr))
            return 0;
    }
    return 1;
}

UBOOL UFixedArrayProperty::Identical(const void* A, const void* B) const
{
    return ElementsIdentical(Inner, A, B, Count);
}

UBOOL UArrayProperty::Identical(const void* A, const void* B) const
{
    const FArray& First = *static_cast<const FArray*>(A);
    const FArray* Second = static_cast<const FArray*>(B);
    // A null B counts as an array without elements. Past this test both arrays have the same
    // length, so the loop can't run beyond the shorter one.
    if (First.Num() != (Second ? Second->Num() : 0))
        return 0;
    return ElementsIdentical(Inner, First.GetData(), Second ? Second->GetData() : nullptr, First.Num());
}

UBOOL UMapProperty::Identical(const void* A, const void* B) const
{
    return 1;
}

UBOOL UStructProperty::Identical(const void* A, const void* B) const
{
    return Struct->StructCompare(A, B);
}

// Unlike ElementsIdentical, this needs a B that isn't null. It calls IsSameValue for each element,
// which calls it in turn for nested arrays and structs, until the strings inside are reached.
static UBOOL AreSameElements(const UProperty* Inner, const void* A, const void* B, INT Count)
{
    for (INT i = 0; i < Count; i++)
        if (!IsSameValue(Inner, static_cast<const BYTE*>(A) + i * Inner->ElementSize,
                         static_cast<const BYTE*>(B) + i * Inner->ElementSize))
            return 0;
    return 1;
}

// Adds to Identical an exact comparison of the strings in the value, however deeply they are
// nested. It can therefore reject values that Identical accepts, but never the reverse.
UBOOL IsSameValue(const UProperty* Property, const void* A, const void* B)
{
    if (!Property->Identical(A, B))
        return 0;
    // Everything below dereferences B. For a null B, Identical has already found that A is the
    // empty value, which settles the matter.
    if (!B || !(Property->PropertyFlags & PROP_NeedsDestruction)) // the value contains no strings
        return 1;
    if (Property->IsA(UStrProperty::StaticClass()))
        return appStrcmp(**static_cast<const FString*>(A), **static_cast<const FString*>(B)) == 0;
    if (const UFixedArrayProperty* Fixed = Cast<UFixedArrayProperty>(Property))
        return AreSameElements(Fixed->Inner, A, B, Fixed->Count);
    if (const UArrayProperty* Dynamic = Cast<UArrayProperty>(Property))
    {
        // Identical has returned true, so both arrays have the same length and First.Num() holds
        // for the second, too.
        const FArray &First = *static_cast<const FArray*>(A), &Second = *static_cast<const FArray*>(B);
        return AreSameElements(Dynamic->Inner, First.GetData(), Second.GetData(), First.Num());
    }
    // For any remaining type that isn't a struct, the cursor gets no struct to walk and the result
    // is that of Identical. Each member is compared over its whole ArrayDim.
    const UStructProperty* Struct = Cast<UStructProperty>(Property);
    for (TFieldCursor<UProperty> It(Struct ? Struct->Struct : nullptr); It; ++It)
        if (!AreSameElements(*It, static_cast<const BYTE*>(A) + It->Offset,
                             static_cast<const BYTE*>(B) + It->Offset, It->ArrayDim))
            return 0;
    return 1;
}

// ---- Copying values ----------------------------------------------------------------------------------------

void UProperty::CopySingleValue(void* Dest, const void* Src) const
{
    // Copying raw bytes is right only for values that own no memory. Types that do must override
    // this, or both copies would refer to the same buffer.
    appMemcpy(Dest, Src, ElementSize);
}

// Copies a static array through the virtual function for one value, so a type that overrides only
// CopySingleValue is copied correctly here, too.
void UProperty::CopyCompleteValue(void* Dest, const void* Src) const
{
    for (INT i = 0; i < ArrayDim; i++)
        CopySingleValue(static_cast<BYTE*>(Dest) + i * ElementSize,
                        static_cast<const BYTE*>(Src) + i * ElementSize);
}

template<class T>
static void CopyPlain(void* Dest, const void* Src)
{
    *static_cast<T*>(Dest) = *static_cast<const T*>(Src);
}

// A single value, the usual case, is a plain assignment. Arrays are moved as one block, and Dest
// and Src may overlap.
template<class T>
static void CopyAllPlain(void* Dest, const void* Src, INT ArrayDim)
{
    if (ArrayDim == 1)
        CopyPlain<T>(Dest, Src);
    else
        appMemmove(Dest, Src, ArrayDim * INT(sizeof(T)));
}

// Floats and references are copied as a DWORD, so only their bits are moved and a NaN arrives
// unchanged.
#define KV_PLAIN_COPY(TClass, TValue)                                                                        \
    void TClass::CopySingleValue(void* Dest, const void* Src) const                                          \
    {                                                                                                        \
        CopyPlain<TValue>(Dest, Src);                                                                        \
    }                                                                                                        \
    void TClass::CopyCompleteValue(void* Dest, const void* Src) const                                        \
    {                                                                                                        \
        CopyAllPlain<TValue>(Dest, Src, ArrayDim);                                                           \
    }
KV_PLAIN_COPY(UByteProperty, BYTE)
KV_PLAIN_COPY(UIntProperty, DWORD)
KV_PLAIN_COPY(UFloatProperty, DWORD)
KV_PLAIN_COPY(UObjectProperty, DWORD)
KV_PLAIN_COPY(UNameProperty, DWORD)
#undef KV_PLAIN_COPY

void UBoolProperty::CopySingleValue(void* Dest, const void* Src) const
{
    // Replaces one bit and keeps the bools that share the word. With mask 2, copying from 2 to 5
    // gives 7: bits 1 and 4 of the destination remain. Copying the whole word would overwrite the
    // neighbours.
    DWORD& Word = *static_cast<DWORD*>(Dest);
    Word = (Word & ~BitMask) | (*static_cast<const DWORD*>(Src) & BitMask);
}

// Dest must already hold a valid string, or zeroed memory, because the assignment replaces what is
// there.
void UStrProperty::CopySingleValue(void* Dest, const void* Src) const
{
    *static_cast<FString*>(Dest) = *static_cast<const FString*>(Src);
}

void UFixedArrayProperty::CopySingleValue(void* Dest, const void* Src) const
{
    for (INT i = 0; i < Count; i++)
        Inner->CopyCompleteValue(static_cast<BYTE*>(Dest) + i * Inner->ElementSize,
                                 static_cast<const BYTE*>(Src) + i * Inner->ElementSize);
}

// The elements must release their own memory while the array still has its buffer. Once the buffer
// is gone, their pointers are lost.
void UArrayProperty::Empty(FArray& Array, INT Slack) const
{
    if (Inner->PropertyFlags & PROP_NeedsDestruction)
        for (INT i = 0; i < Array.Num(); i++)
            Inner->DestroyValue(static_cast<BYTE*>(Array.GetData()) + i * Inner->ElementSize);
    Array.Empty(Inner->ElementSize, Slack);
}

void UArrayProperty::CopySingleValue(void* Dest, const void* Src) const
{
    // Emptying the destination would otherwise destroy the source before it is copied.
    if (Dest == Src)
        return;
    FArray& To = *static_cast<FArray*>(Dest);
    const FArray& From = *static_cast<const FArray*>(Src);
    const INT Num = From.Num(), Size = Inner->ElementSize;
    Empty(To, Num);
    if (Num == 0)
        return;
    if (Inner->PropertyFlags & PROP_NeedsDestruction)
    {
        // The elements are assigned to below, and an assignment first deals with the old value.
        // Zeroed memory is a valid empty string or array; leftover bytes would be taken for
        // pointers.
        To.AddZeroed(Num, Size);
        for (INT i = 0; i < Num; i++)
            Inner->CopyCompleteValue(static_cast<BYTE*>(To.GetData()) + i * Size,
                                     static_cast<const BYTE*>(From.GetData()) + i * Size);
    }
    else
    {
        // These elements own nothing and are overwritten completely at once, so the new memory
        // needn't be zeroed.
        To.Add(Num, Size);
        appMemcpy(To.GetData(), From.GetData(), Num * Size);
    }
}

void UMapProperty::CopySingleValue(void* Dest, const void* Src) const {}

// Copies member by member, so that strings and arrays get copies of their own and each bool sets
// just its own bit in a shared word.
void UStructProperty::CopySingleValue(void* Dest, const void* Src) const
{
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
        It->CopyCompleteValue(static_cast<BYTE*>(Dest) + It->Offset,
                              static_cast<const BYTE*>(Src) + It->Offset);
}

// ---- Destroying values -------------------------------------------------------------------------------------

void UProperty::DestroyValue(void* Dest) const {}

// DestroyValue covers all ArrayDim elements in one call, unlike CopySingleValue, so callers must
// not loop over a static array themselves.
void UStrProperty::DestroyValue(void* Dest) const
{
    for (INT i = 0; i < ArrayDim; i++)
        static_cast<FString*>(Dest)[i].Empty();
}

void UFixedArrayProperty::DestroyValue(void* Dest) const
{
    // The values of a static array follow each other without gaps, so one loop covers them all.
    // With an ArrayDim of 2, a Count of 3 and elements of 12 bytes, it visits the offsets 0 to 60,
    // and the second value starts at 36, which is this property's ElementSize.
    for (INT i = 0; i < ArrayDim * Count; i++)
        Inner->DestroyValue(static_cast<BYTE*>(Dest) + i * Inner->ElementSize);
}

void UArrayProperty::DestroyValue(void* Dest) const
{
    for (INT i = 0; i < ArrayDim; i++)
        Empty(static_cast<FArray*>(Dest)[i]);
}

void UMapProperty::DestroyValue(void* Dest) const {}

void UStructProperty::DestroyValue(void* Dest) const
{
    // Visits only the members in the struct's destruction list. Their offsets count from the start
    // of the struct, so the position of the struct within a static array is added. Each member
    // handles its own ArrayDim.
    for (UProperty* P = Struct->ConstructorLink; P; P = P->ConstructorLinkNext)
        for (INT i = 0; i < ArrayDim; i++)
            P->DestroyValue(static_cast<BYTE*>(Dest) + i * ElementSize + P->Offset);
}

// ---- Text export filter and type numbers -------------------------------------------------------------------

UBOOL UProperty::Port() const
{
    // ExportProperties asks this for each property. Native and transient members are normally left
    // out, but one with a category is exported all the same. A property without size, or one named
    // Class, is never exported.
    return GetSize() && (Category != NAME_None || !(PropertyFlags & (PROP_Native | PROP_Transient))) &&
           GetFName() != NAME_Class;
}

BYTE UProperty::GetID() const
{
    // The number is the name index of the property's class, cut to 8 bits. Types stay distinct
    // only while these indices differ in their lowest byte, so the names of property classes need
    // low, fixed indices.
    return BYTE(GetClass()->GetFName().GetIndex());
}

BYTE UClassProperty::GetID() const
{
    // Class references share the number of object references, so code that goes by the number
    // treats both alike.
    return NAME_ObjectProperty;
}
