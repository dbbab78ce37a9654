// Property values in package files. A tag with the property's name, type and size precedes each value, so
// that a class that has changed since can load matching values and skip the others. Values that equal the
// defaults aren't stored, except in objects whose defaults the user has changed without saving them.

#include "Core.h"
#include "Object/KvClassDefaults.h"

// ---- Property tags -----------------------------------------------------------------------------------------

constexpr BYTE TAG_TypeMask = 0x0F;
constexpr BYTE TAG_SizeMask = 0x70;
constexpr BYTE TAG_Array = 0x80; // flag in a tag: an array index follows; for booleans, this bit is the value

// The size codes 0 to 4 in a property's tag stand for these value sizes. With the other codes, the size
// follows as a number of 1, 2 or 4 bytes.
constexpr INT CodedSizes[] = {1, 2, 4, 12, 16};
constexpr BYTE TAG_SizeByte = 0x50;
constexpr BYTE TAG_SizeWord = 0x60;
constexpr BYTE TAG_SizeInt = 0x70;

static BYTE SizeCode(INT Size)
{
    for (INT i = 0; i < INT(std::size(CodedSizes)); i++)
        if (Size == CodedSizes[i])
            return BYTE(i << 4);
    return Size <= 0xFF ? TAG_SizeByte : Size <= 0xFFFF ? TAG_SizeWord : TAG_SizeInt;
}

// Serialises a number in fewer bytes than it takes in memory.
template<class T>
static void SerializeAs(FArchive& Ar, INT& Value)
{
    T Stored = T(Value);
    Ar << Stored;
    Value = INT(Stored);
}

static void SerializeSize(FArchive& Ar, FPropertyTag& Tag)
{
    switch (const BYTE Code = Tag.Info & TAG_SizeMask)
    {
    case TAG_SizeByte: return SerializeAs<BYTE>(Ar, Tag.Size);
    case TAG_SizeWord: return SerializeAs<_WORD>(Ar, Tag.Size);
    case TAG_SizeInt: return SerializeAs<DWORD>(Ar, Tag.Size);
    default: Tag.Size = CodedSizes[Code >> 4];
    }
}

// Serialises an array index: in one byte if it is below 128, in two if it is below 16384, else in four. The
// highest bits of the first byte contain the number of bytes.
static void SerializeArrayIndex(FArchive& Ar, INT& Index)
{
    if (Ar.IsLoading())
    {
        BYTE Bytes[4] = {};
        Ar << Bytes[0];
        if (Bytes[0] < 0x80)
            Index = Bytes[0];
        else if (Bytes[0] < 0xC0)
        {
            Ar << Bytes[1];
            Index = (Bytes[0] & 0x3F) << 8 | Bytes[1];
        }
        else
        {
            Ar.Serialize(Bytes + 1, 3);
            Index = (Bytes[0] & 0x3F) << 24 | Bytes[1] << 16 | Bytes[2] << 8 | Bytes[3];
        }
        return;
    }
    BYTE Bytes[4] = {BYTE(0xC0 | Index >> 24), BYTE(Index >> 16), BYTE(Index >> 8), BYTE(Index)};
    if (Index < 0x4000)
        Bytes[2] |= 0x80;
    const INT Count = Index < 0x80 ? 1 : Index < 0x4000 ? 2 : 4;
    Ar.Serialize(Bytes + 4 - Count, Count);
}

FArchive& operator<<(FArchive& Ar, FPropertyTag& Tag)
{
    static TCHAR Last[NAME_SIZE];
    guardtext("FPropertyTag<<");
    guard(TagName);
    Ar << Tag.Name;
    unguard;
    if (Tag.Name == NAME_None)
        return Ar;
    appStrcpy(Last, *Tag.Name);

    Ar << Tag.Info;
    Tag.Type = Tag.Info & TAG_TypeMask;
    if (Tag.Type == NAME_StructProperty)
        Ar << Tag.StructName;
    SerializeSize(Ar, Tag);
    if ((Tag.Info & TAG_Array) && Tag.Type != NAME_BoolProperty)
        SerializeArrayIndex(Ar, Tag.ArrayIndex);
    else
        Tag.ArrayIndex = 0;
    return Ar;
    unguardf((TEXT("(After %s)"), Last));
}

void FPropertyTag::SerializeTaggedProperty(FArchive& Ar, UProperty* Property, BYTE* Value)
{
    if (Property->GetClass() != UBoolProperty::StaticClass())
    {
        Property->SerializeItem(Ar, Value);
        return;
    }
    const UBoolProperty* Bool = static_cast<UBoolProperty*>(Property);
    checktext(Bool->BitMask != 0, "Bool->BitMask!=0");
    if (!Ar.IsLoading())
        return;
    DWORD& Word = *reinterpret_cast<DWORD*>(Value);
    Word = Info & TAG_Array ? Word | Bool->BitMask : Word & ~Bool->BitMask;
}

// ---- Writing property values -------------------------------------------------------------------------------

// Counts how many bytes a value will take in the archive Target, without writing it. The size is stored in
// front of the value, so it must be known before the value is written.
class FArchiveCountSize final : public FArchive
{
public:
    explicit FArchiveCountSize(FArchive& Target) : Target(Target)
    {
        ArIsSaving = Target.IsSaving();
        ArIsPersistent = Target.IsPersistent();
    }
    void Serialize(void* V, INT Length) override { Size += Length; }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Object) override { return CountIndex(Target.MapObject(Object)); }
    FArchive& operator<<(FName& Name) override { return CountIndex(Target.MapName(&Name)); }

    INT Size = 0;

private:
    FArchive& CountIndex(INT Index) { return *this << AR_INDEX(Index); }

    FArchive& Target;
};

// The property and array element being serialised. Error messages name them.
struct FTagPosition
{
    const TCHAR* Name = TEXT("None");
    INT Index = 0;
};

static void WriteValue(FArchive& Ar, FPropertyTag Tag, UProperty* Property, BYTE* Value)
{
    const BYTE Info = Tag.Info;
    auto Write = [&](INT Size)
    {
        Tag.Size = Size;
        Tag.Info = Info | SizeCode(Size);
        Ar << Tag;
        const INT Start = Ar.Tell();
        Tag.SerializeTaggedProperty(Ar, Property, Value);
        return Ar.Tell() - Start;
    };

    FArchiveCountSize Counter(Ar);
    Tag.SerializeTaggedProperty(Counter, Property, Value);
    const INT Position = Ar.Tell();
    const INT Written = Write(Counter.Size);
    if (Written == Counter.Size || Position == INDEX_NONE)
        return;
    // The value takes another number of bytes than was measured, for example because the archive stores names
    // as text. Writes the tag and the value again, with the real size.
    Ar.Seek(Position);
    Write(Written);
}

static UBOOL HasArrayOfReferences(const UStruct* Struct)
{
    if (Struct->ArrayLink)
        return 1;
    for (const UStructProperty* Member = Struct->StructLink; Member; Member = Member->NextStruct)
        if (HasArrayOfReferences(Member->Struct))
            return 1;
    return 0;
}

// Returns whether the property is left out when a persistent actor is saved. When the player leaves a map,
// the values of its persistent actors are saved to a separate file. When the player returns, the actors are
// loaded from the map, and the saved values then replace those from the map.
//
// The separate file can't store references to objects, so an array of references would be loaded full of
// None. If the array is left out, the actor keeps the one from the map. The same applies to a struct with such
// an array. A property with the name AuxAnims is left out whatever its type. No class of this project has one,
// but classes of other packages can.
static UBOOL IsNotPersistent(const UStruct* Struct, const UProperty* Property)
{
    for (const UProperty* Array = Struct->ArrayLink; Array; Array = Array->ArrayLinkNext)
        if (Array == Property)
            return 1;
    if (const UStructProperty* Member = Cast<UStructProperty>(Property);
        Member && HasArrayOfReferences(Member->Struct))
        return 1;
    return appStricmp(Property->GetName(), TEXT("AuxAnims")) == 0;
}

static void SaveStream(UStruct* Struct, FArchive& Ar, BYTE* Data, UClass* DefaultsClass, UBOOL Persistence,
                       FTagPosition& Current)
{
    guard(SaveStream);
    BYTE* Defaults = DefaultsClass ? DefaultsClass->Defaults.GetData() : nullptr;
    const INT DefaultsSize = DefaultsClass ? DefaultsClass->Defaults.Num() : 0;
    // Only objects store values that equal unsaved defaults. DefaultsClass is the class of an object, but the super
    // class of a class.
    const DWORD AlwaysStored =
        Struct == DefaultsClass && HasUnsavedDefaults(DefaultsClass) ? DWORD(RF_UnsavedDefault) : 0;
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
    {
        if (!It->ShouldSerializeValue(Ar))
            continue;
        if (Persistence && IsNotPersistent(Struct, *It))
            continue;
        Current.Name = It->GetName();
        const UBoolProperty* Bool = Cast<UBoolProperty>(*It);
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            Current.Index = i;
            const INT Position = It->Offset + i * It->ElementSize;
            BYTE* Default = Position + It->ElementSize <= DefaultsSize ? Defaults + Position : nullptr;
            if (!Persistence && !(It->GetFlags() & AlwaysStored) &&
                IsSameValue(*It, Data + Position, Default))
                continue;
            // Only the first element of an array of booleans can be saved, because the tag of a boolean has
            // no room for an array index.
            if (Bool && i > 0)
            {
                GLog->Logf(NAME_Warning, TEXT("Element %i of %s is not saved"), i, It->GetFullName());
                continue;
            }

            FPropertyTag Tag{};
            Tag.Name = It->GetFName();
            Tag.Type = Tag.Info = It->GetID();
            if (const UStructProperty* StructProperty = Cast<UStructProperty>(*It))
                Tag.StructName = StructProperty->Struct->GetFName();
            Tag.ArrayIndex = i;
            if (i > 0 || (Bool && (*reinterpret_cast<DWORD*>(Data + Position) & Bool->BitMask)))
                Tag.Info |= TAG_Array;
            WriteValue(Ar, Tag, *It, Data + Position);
        }
    }
    FName End = NAME_None;
    Ar << End;
    unguard;
}

// ---- Reading property values -------------------------------------------------------------------------------

// Limits reading to the bytes of one value. If a struct has gained members after the value was saved, these
// members keep their defaults.
class FValueReader final : public FArchive
{
public:
    // Linker is null if Source isn't a package file.
    FValueReader(FArchive& Source, INT End, ULinkerLoad* Linker)
        : FArchive(Source)
        , Source(Source)
        , Linker(Linker)
        , End(End)
    {
    }

    void Serialize(void* V, INT Length) override
    {
        if (CanRead(Length))
            Source.Serialize(V, Length);
    }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Object) override
    {
        if (!Linker)
            return Forward(Object);
        const INT Index = ReadIndex();
        const UBOOL IsValid = Index > 0 ? Linker->ExportMap.IsValidIndex(Index - 1)
                                        : !Index || Linker->ImportMap.IsValidIndex(-1 - Index);
        ArIsError |= !IsValid;
        Object = ArIsError ? nullptr : Linker->IndexToObject(Index);
        return *this;
    }
    FArchive& operator<<(FName& Name) override
    {
        if (!Linker)
            return Forward(Name);
        const INT Index = ReadIndex();
        ArIsError |= !Linker->NameMap.IsValidIndex(Index);
        Name = ArIsError ? FName(NAME_None) : Linker->NameMap(Index);
        return *this;
    }
    void Preload(UObject* Object) override { Source.Preload(Object); }
    INT Tell() override { return Source.Tell(); }
    INT TotalSize() override { return End; }
    UBOOL AtEnd() override
    {
        const UBOOL IsAtEnd = FArchive::AtEnd();
        LacksMembers |= IsAtEnd;
        return IsAtEnd;
    }

    UBOOL LacksMembers = 0; // whether a struct has more members than the stored value

private:
    UBOOL CanRead(INT Length)
    {
        if (Length > End - Source.Tell())
            ArIsError = 1;
        return !ArIsError;
    }
    // Reads a reference's index in the tables of the package file. If a struct's members have changed since the
    // value was saved, the index can be any number. The linker would end the program then.
    INT ReadIndex()
    {
        INT Index = 0;
        *this << AR_INDEX(Index);
        return Index;
    }
    // Reads an object reference or a name from the archive Source. This archive decides how many bytes a
    // reference takes. So this function can't know beforehand whether all of these bytes still belong to the
    // value that is being read. It only checks that at least one byte of the value is left. Afterwards,
    // ReadValue compares the number of bytes that were read with the size of the value.
    template<class T>
    FArchive& Forward(T& Reference)
    {
        if (CanRead(1))
            Source << Reference;
        return *this;
    }

    FArchive& Source;
    ULinkerLoad* Linker;
    INT End;
};

static void WarnOfSize(const FPropertyTag& Tag, const UProperty* Property, INT Read)
{
    GLog->Logf(NAME_Warning, TEXT("Size mismatch in %s: file %i, class %i"), Property->GetFullName(),
               Tag.Size, Read);
}

// Reads a struct or an array. If the members of the struct have changed since the value was saved, their stored
// values can be unreadable. The property then keeps the value that it had.
static void ReadMembers(FArchive& Ar, FPropertyTag& Tag, UProperty* Property, BYTE* Value)
{
    const INT Start = Ar.Tell(), End = Start + Tag.Size;
    FValueReader Reader(Ar, End, dynamic_cast<ULinkerLoad*>(&Ar));
    FValueCopy Old(Property, Value);
    Tag.SerializeTaggedProperty(Reader, Property, Value);
    // A struct may have gained or lost members at its end. In an array, that would mix up the elements.
    const UBOOL HasOtherSize = Ar.Tell() != End;
    const UBOOL IsMixedUp = Tag.Type != NAME_StructProperty && (HasOtherSize || Reader.LacksMembers);
    if (Reader.IsError() || IsMixedUp)
        Property->CopySingleValue(Value, Old.Get());
    else if (!HasOtherSize)
        return;
    WarnOfSize(Tag, Property, Ar.Tell() - Start);
    Ar.Seek(End);
}

static void ReadValue(FArchive& Ar, FPropertyTag& Tag, UProperty* Property, BYTE* Value)
{
    // If the file contains no bytes for the value, the property stays unchanged. This happens because some
    // archives store nothing for an object reference. Booleans are an exception: they never have bytes,
    // because the tag contains their value, so they must always be read.
    if (!Tag.Size && Tag.Type != NAME_BoolProperty)
        return;
    const INT Start = Ar.Tell();
    const UBOOL HasMembers = Tag.Type == NAME_StructProperty || Tag.Type == NAME_ArrayProperty ||
                             Tag.Type == NAME_FixedArrayProperty;
    if (HasMembers && Start != INDEX_NONE)
        return ReadMembers(Ar, Tag, Property, Value);
    FValueReader Reader(Ar, Start + Tag.Size, nullptr);
    Tag.SerializeTaggedProperty(Reader, Property, Value);
    if (Start == INDEX_NONE || (Ar.Tell() == Start + Tag.Size && !Reader.IsError()))
        return;
    WarnOfSize(Tag, Property, Ar.Tell() - Start);
    Ar.Seek(Start + Tag.Size);
}

// Returns whether a stored value is a string in the old format, a terminated 8-bit text.
static UBOOL IsOldString(const FPropertyTag& Tag, const UProperty* Property)
{
    return Tag.Type == NAME_StringProperty && Property->GetID() == NAME_StrProperty;
}

static void ReadOldString(FArchive& Ar, INT Size, FString& Text)
{
    const INT Start = Ar.Tell();
    const INT MaxLength = Size ? Size : 254;
    Text.Empty();
    for (INT i = 0; i < MaxLength; i++)
    {
        BYTE Character = 0;
        Ar << Character;
        if (!Character)
            break;
        Text += FString::Chr(Character);
    }
    if (Size)
        Ar.Seek(Start + Size);
}

// Returns whether a stored value is ignored without a warning. This applies to an actor's reference to its
// level, which old files store although loading the level sets it.
static UBOOL IsSkippedSilently(const FPropertyTag& Tag)
{
    return appStricmp(*Tag.Name, TEXT("XLevel")) == 0;
}

// Returns whether the stored value can be read into the property; logs the reason if not.
static UBOOL Fits(UStruct* Struct, FArchive& Ar, const FPropertyTag& Tag, UProperty* Property)
{
    const TCHAR* Name = *Tag.Name;
    if (!Property)
    {
        GLog->Logf(NAME_Warning, TEXT("Property %s of %s not found"), Name, Struct->GetFullName());
        return 0;
    }
    if (Tag.Type != Property->GetID() && !IsOldString(Tag, Property))
    {
        GLog->Logf(NAME_Warning, TEXT("Type mismatch in %s of %s: file %i, class %i"), Name,
                   Struct->GetName(), Tag.Type, Property->GetID());
        return 0;
    }
    if (Tag.ArrayIndex >= Property->ArrayDim)
    {
        GLog->Logf(NAME_Warning, TEXT("Array bounds in %s of %s: %i/%i"), Name, Struct->GetName(),
                   Tag.ArrayIndex, Property->ArrayDim);
        return 0;
    }
    if (IsOldString(Tag, Property))
        return 1;
    if (Tag.Type == NAME_StructProperty)
    {
        const FName Expected = CastChecked<UStructProperty>(Property)->Struct->GetFName();
        if (Tag.StructName != Expected)
        {
            GLog->Logf(NAME_Warning, TEXT("Property %s of %s struct type mismatch %s/%s"), Name,
                       Struct->GetName(), *Tag.StructName, *Expected);
            return 0;
        }
    }
    if (!Property->ShouldSerializeValue(Ar))
    {
        if (!IsSkippedSilently(Tag))
            GLog->Logf(NAME_Warning, TEXT("Property %s of %s is not serialiable"), Name, Struct->GetName());
        return 0;
    }
    return 1;
}

static void SkipValue(FArchive& Ar, const FPropertyTag& Tag)
{
    if (!IsSkippedSilently(Tag))
        GLog->Logf(NAME_Warning, TEXT("Skipping %i bytes of type %i"), Tag.Size, Tag.Type);
    BYTE Discarded[256];
    for (INT Left = Tag.Size; Left > 0; Left -= sizeof(Discarded))
        Ar.Serialize(Discarded, Min(Left, INT(sizeof(Discarded))));
}

static void LoadStream(UStruct* Struct, FArchive& Ar, BYTE* Data, FTagPosition& Current)
{
    guard(LoadStream);
    for (;;)
    {
        FPropertyTag Tag{};
        Ar << Tag;
        if (Tag.Name == NAME_None)
            return;
        Current = {*Tag.Name, Tag.ArrayIndex};
        if (Ar.IsError() || !Ar.CheckCount(Tag.Size))
        {
            GLog->Logf(NAME_Warning, TEXT("Property %s of %s is damaged"), *Tag.Name, Struct->GetFullName());
            return;
        }

        UProperty* Property = Struct->PropertyLink;
        while (Property && Property->GetFName() != Tag.Name)
            Property = Property->PropertyLinkNext;
        if (!Fits(Struct, Ar, Tag, Property))
        {
            SkipValue(Ar, Tag);
            continue;
        }
        BYTE* Value = Data + Property->Offset + Tag.ArrayIndex * Property->ElementSize;
        if (IsOldString(Tag, Property))
            ReadOldString(Ar, Tag.Size, *reinterpret_cast<FString*>(Value));
        else
            ReadValue(Ar, Tag, Property, Value);
    }
    unguard;
}

// ---- Serialisation entry points ----------------------------------------------------------------------------

static void SerializeTags(UStruct* Struct, FArchive& Ar, BYTE* Data, UClass* DefaultsClass, UBOOL Persistence)
{
    FTagPosition Current;
    guard(UStruct::SerializeTaggedProperties);
    checktext(Ar.IsLoading() || Ar.IsSaving(), "Ar.IsLoading() || Ar.IsSaving()");
    if (Ar.IsLoading())
        LoadStream(Struct, Ar, Data, Current);
    else
        SaveStream(Struct, Ar, Data, DefaultsClass, Persistence, Current);
    unguardf((TEXT("(%s[%i])"), Current.Name, Current.Index));
}

void UStruct::SerializeTaggedProperties(FArchive& Ar, BYTE* Data, UClass* DefaultsClass)
{
    SerializeTags(this, Ar, Data, DefaultsClass, 0);
}

// Also stores values that equal the defaults. The object that loads them can already contain other values,
// which they must replace.
void UStruct::SerializeTaggedPersistentProperties(FArchive& Ar, BYTE* Data, UClass* DefaultsClass)
{
    SerializeTags(this, Ar, Data, DefaultsClass, 1);
}
