// Compares and serialises the values of a struct's members, and clears their references to destroyed objects.

#include "Core.h"

UBOOL UStruct::StructCompare(const void* A, const void* B)
{
    for (TFieldCursor<UProperty> It(this); It; ++It)
        for (INT i = 0; i < It->ArrayDim; i++)
            if (!It->Matches(A, B, i))
                return 0;
    return 1;
}

void UStruct::SerializeBin(FArchive& Ar, BYTE* Data)
{
    // Old particle structs stored the random range of their first parameter twice; the second value is the
    // right one.
    const UBOOL StoresRandTwice = Ar.Ver() < 76 && (appStricmp(GetName(), TEXT("FloatParams")) == 0 ||
                                                    appStricmp(GetName(), TEXT("ColorParams")) == 0);
    const TCHAR* Current = TEXT("None");
    INT Index = 0;
    guard(UStruct::SerializeBin);
    for (UProperty* P = PropertyLink; P; P = P->PropertyLinkNext)
    {
        Current = P->GetName();
        Index = 0;
        if (StoresRandTwice && appStricmp(Current, TEXT("Rand")) == 0)
            P->SerializeItem(Ar, Data + P->Offset);
        if (!P->ShouldSerializeValue(Ar))
            continue;
        // Stops at the end of the data: the struct may have gained members after the data was saved. A member
        // that is a struct checks this for its own members, as it may have none that are stored.
        const auto IsMissing = [&]
        { return Ar.IsLoading() && P->GetClass() != UStructProperty::StaticClass() && Ar.AtEnd(); };
        for (; Index < P->ArrayDim && !IsMissing(); Index++)
            P->SerializeItem(Ar, Data + P->Offset + Index * P->ElementSize);
    }
    unguardf((TEXT("(%s %s[%i])"), GetFullName(), Current, Index));
}

// ---- Clearing references to destroyed objects --------------------------------------------------------------

// The object in which CleanupDestroyed is setting references to destroyed objects to null. In the editor,
// this object is recorded for undo before the first reference changes.
static UObject* CleanedObject = nullptr;

static inline void CleanReference(UObject*& LinkedObject)
{
    if (!LinkedObject)
        return;
    checktext(LinkedObject->IsValid(), "LinkedObjects[k]->IsValid()");
    if (!LinkedObject->IsPendingKill())
        return;
    if (GIsEditor)
        (CleanedObject ? CleanedObject : LinkedObject)->Modify();
    LinkedObject = nullptr;
}

// Clears a property's references to objects that are being destroyed. Value points to the property's first
// element.
static void CleanValue(UProperty* Property, BYTE* Value)
{
    for (INT i = 0; i < Property->ArrayDim; i++, Value += Property->ElementSize)
    {
        if (Property->IsA(UObjectProperty::StaticClass()))
            CleanReference(*reinterpret_cast<UObject**>(Value));
        else if (UStructProperty* Struct = Cast<UStructProperty>(Property))
            Struct->Struct->CleanupDestroyed(Value);
        else if (UFixedArrayProperty* Fixed = Cast<UFixedArrayProperty>(Property))
            for (INT k = 0; k < Fixed->Count; k++)
                CleanValue(Fixed->Inner, Value + k * Fixed->Inner->ElementSize);
        else if (UArrayProperty* Dynamic = Cast<UArrayProperty>(Property))
        {
            FArray* Array = reinterpret_cast<FArray*>(Value);
            for (INT k = 0; k < Array->Num(); k++)
                CleanValue(Dynamic->Inner,
                           static_cast<BYTE*>(Array->GetData()) + k * Dynamic->Inner->ElementSize);
        }
    }
}

// Clears references to objects that are being destroyed. Stops at the members of the root class, such as an
// object's outer, which come last and belong to the object system.
void UStruct::CleanupDestroyed(BYTE* Data)
{
    guard(UStruct::CleanupDestroyed);
    const TScopedValue<UObject*> Scope(CleanedObject, GetClass() == UClass::StaticClass()
                                                          ? reinterpret_cast<UObject*>(Data)
                                                          : CleanedObject);
    for (UObjectProperty* P = RefLink; P && P->GetOuter() != UObject::StaticClass(); P = P->NextReference)
        for (INT i = 0; i < P->ArrayDim; i++)
            CleanReference(reinterpret_cast<UObject**>(Data + P->Offset)[i]);
    for (UStructProperty* P = StructLink; P; P = P->NextStruct)
        for (INT i = 0; i < P->ArrayDim; i++)
            P->Struct->CleanupDestroyed(Data + P->Offset + i * P->ElementSize);
    for (UProperty* P = ArrayLink; P; P = P->ArrayLinkNext)
        CleanValue(P, Data + P->Offset);
    unguardf((TEXT("(%s)"), GetFullName()));
}
