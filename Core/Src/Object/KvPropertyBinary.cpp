// Serialises property values for files, memory streams and network packets.

#include "Core.h"
#include "Package/KvCoreNet.h"

// ---- Files and memory streams ------------------------------------------------------------------------------

void UByteProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    Ar << *static_cast<BYTE*>(Value);
}

void UIntProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    Ar << *static_cast<INT*>(Value);
}

void UFloatProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    Ar << *static_cast<FLOAT*>(Value);
}

void UNameProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    Ar << *static_cast<FName*>(Value);
}

void UStrProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    Ar << *static_cast<FString*>(Value);
}

static void SetBit(void* Word, DWORD BitMask, UBOOL On)
{
    DWORD& Bits = *static_cast<DWORD*>(Word);
    Bits = On ? Bits | BitMask : Bits & ~BitMask;
}

void UBoolProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    BYTE On = (*static_cast<DWORD*>(Value) & BitMask) != 0;
    Ar << On;
    if (Ar.IsLoading())
        SetBit(Value, BitMask, On);
}

UBOOL UObjectProperty::MayReferTo(UObject* Object) const
{
    if (!Object)
        return 1;
    if (!Object->IsA(PropertyClass))
        return 0;
    const UClassProperty* ClassProperty = Cast<UClassProperty>(this);
    if (!ClassProperty)
        return 1;
    const UClass* Class = Cast<UClass>(Object);
    return Class && Class->IsChildOf(ClassProperty->MetaClass);
}

void UObjectProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    UObject*& Object = *static_cast<UObject**>(Value);
    Ar << Object;
    if (!Ar.IsLoading() || MayReferTo(Object))
        return;
    GLog->Logf(NAME_Warning, TEXT("%s can't refer to %s"), GetFullName(), Object->GetFullName());
    Object = nullptr;
}

static void SerializeElements(const UProperty* Inner, FArchive& Ar, void* Data, INT Count)
{
    for (INT i = 0; i < Count; i++)
        Inner->SerializeItem(Ar, static_cast<BYTE*>(Data) + i * Inner->ElementSize);
}

void UFixedArrayProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    SerializeElements(Inner, Ar, Value, Count);
}

void UArrayProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    guard(UArrayProperty::SerializeItem);
    FArray& Array = *static_cast<FArray*>(Value);
    INT Num = Array.Num();
    Ar << AR_INDEX(Num);
    if (Ar.IsLoading())
    {
        Empty(Array);
        // Some archives store nothing for an object reference. An array of references then consists only of
        // its element count. CheckCount would refuse such an array, because it compares the count with the
        // size of the remaining data. So the count is compared with this limit instead: in a damaged file, it
        // could be any number.
        constexpr INT MaxNullReferences = 65536;
        const UBOOL HasOnlyCount =
            Num > 0 && Num <= MaxNullReferences && Inner->IsA(UObjectProperty::StaticClass()) && Ar.AtEnd();
        if (!HasOnlyCount && !Ar.CheckCount(Num))
            return;
        if (Num < 0 || SQWORD(Num) * Inner->ElementSize > MAX_ARRAY_SIZE)
        {
            Ar.SetError();
            return;
        }
        Array.AddZeroed(Num, Inner->ElementSize);
        if (HasOnlyCount)
            return;
    }
    SerializeElements(Inner, Ar, Array.GetData(), Num);
    unguardf((TEXT("(%s)"), GetFullName()));
}

// Does nothing. The value of a map property is a table of keys and values (TMap), and such values are never
// stored.
void UMapProperty::SerializeItem(FArchive& Ar, void* Value) const {}

void UStructProperty::SerializeItem(FArchive& Ar, void* Value) const
{
    Ar.Preload(Struct);
    Struct->SerializeBin(Ar, static_cast<BYTE*>(Value));
}

// ---- Network packets ---------------------------------------------------------------------------------------

UBOOL UProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    SerializeItem(Ar, Data);
    return 1;
}

UBOOL UByteProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    Ar.SerializeBits(Data, Enum ? Min<INT>(appCeilLogTwo(Enum->Names.Num()), 8) : 8);
    return 1;
}

UBOOL UIntProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    Ar.Serialize(Data, sizeof(INT));
    return 1;
}

UBOOL UFloatProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    Ar.Serialize(Data, sizeof(FLOAT));
    return 1;
}

UBOOL UBoolProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    BYTE On = (*static_cast<DWORD*>(Data) & BitMask) != 0;
    Ar.SerializeBits(&On, 1);
    if (Ar.IsLoading())
        SetBit(Data, BitMask, On);
    return 1;
}

UBOOL UObjectProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    UObject*& Object = *static_cast<UObject**>(Data);
    const UBOOL Result = Map->SerializeObject(Ar, PropertyClass, Object);
    // The package map has checked only that the object is of the class PropertyClass. If the property refers
    // to a class, that class must also inherit from MetaClass. A reference that isn't allowed becomes None.
    if (Ar.IsLoading() && !MayReferTo(Object))
        Object = nullptr;
    return Result;
}

// Does nothing, because arrays and maps can't be replicated.
UBOOL UFixedArrayProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    return 1;
}

UBOOL UArrayProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    return 1;
}

UBOOL UMapProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    return 1;
}

// Serialises a vector for network packets: its rounded components, all with as many bits as the largest one
// needs.
static void NetSerializeVector(FArchive& Ar, void* Value)
{
    FLOAT* Components = static_cast<FLOAT*>(Value);
    INT Rounded[3];
    DWORD Largest = 0;
    for (INT i = 0; i < 3; i++)
    {
        Rounded[i] = appRound(Components[i]);
        Largest = Max(Largest, Rounded[i] < 0 ? 0 - DWORD(Rounded[i]) : DWORD(Rounded[i]));
    }

    DWORD Width = Clamp<DWORD>(appCeilLogTwo(1 + Largest), 1, 16) - 1;
    Ar.SerializeInt(Width, 16);
    const DWORD Bias = 2 << Width;
    for (INT i = 0; i < 3; i++)
    {
        DWORD Sent = Rounded[i] + Bias;
        Ar.SerializeInt(Sent, 2 * Bias);
        if (Ar.IsLoading())
            Components[i] = FLOAT(INT(Sent - Bias));
    }
}

// Serialises a rotator for network packets: its angles in steps of 1/256 turn.
static void NetSerializeRotator(FArchive& Ar, void* Value)
{
    INT* Angles = static_cast<INT*>(Value);
    for (INT i = 0; i < 3; i++)
    {
        BYTE Step = BYTE(Angles[i] >> 8);
        BYTE IsTurned = Step != 0;
        Ar.SerializeBits(&IsTurned, 1);
        if (IsTurned)
            Ar << Step;
        if (Ar.IsLoading())
            Angles[i] = IsTurned ? Step << 8 : 0;
    }
}

// Serialises a plane for network packets: its components as 16-bit integers.
static void NetSerializePlane(FArchive& Ar, void* Value)
{
    FLOAT* Components = static_cast<FLOAT*>(Value);
    for (INT i = 0; i < 4; i++)
    {
        SWORD Sent = SWORD(appRound(Components[i]));
        Ar << Sent;
        if (Ar.IsLoading())
            Components[i] = Sent;
    }
}

// Structs that have their own format in network packets
static const struct
{
    EName Name;
    INT Size;
    void (*Serialize)(FArchive& Ar, void* Value);
} CompactStructs[] = {
    {NAME_Vector, sizeof(FVector), NetSerializeVector},
    {NAME_Rotator, sizeof(FRotator), NetSerializeRotator},
    {NAME_Plane, sizeof(FPlane), NetSerializePlane},
};

UBOOL UStructProperty::NetSerializeItem(FArchive& Ar, UPackageMap* Map, void* Data) const
{
    for (const auto& Compact : CompactStructs)
        if (Struct->GetFName() == Compact.Name && Struct->PropertiesSize >= Compact.Size)
        {
            Compact.Serialize(Ar, Data);
            return 1;
        }
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
    {
        if (Map->ObjectToIndex(*It) == INDEX_NONE)
            continue;
        for (INT i = 0; i < It->ArrayDim; i++)
            It->NetSerializeItem(Ar, Map, static_cast<BYTE*>(Data) + It->Offset + i * It->ElementSize);
    }
    return 1;
}
