// Collects a class's replicated fields and their conditions.

#include <algorithm>
#include <span>
#include "Core.h"

// ---- Replication conditions --------------------------------------------------------------------------------

// A replication condition: the bytecode of one expression in the class's script
using FCondition = std::span<const BYTE>;

// Returns the bytecode of a property's replication condition, which decides when the property is sent over
// the network. The condition is part of the script of the property's class. Returns an empty condition if the
// script doesn't contain it. This happens if the script of a native class isn't loaded yet, or if a package
// is damaged.
static FCondition GetCondition(UProperty* Property)
{
    UClass* Class = Property->GetOwnerClass();
    const INT Start = Property->RepOffset;
    if (Start >= Class->Script.Num())
        return {};
    FArchive Ar;
    INT End = Start;
    Class->SerializeExpr(End, Ar);
    return {&Class->Script(Start), size_t(End - Start)};
}

// Finds the properties that have the same replication condition, so that it is evaluated only once for all of
// them. The last of these properties represents them all: RepOwner of each property is set to it.
void UStruct::LinkReplicationOwners()
{
    if (GetClass() != UClass::StaticClass())
        return;
    TArray<UProperty*> Properties;
    for (TFieldCursor<UProperty> It(this); It; ++It)
        if (It->PropertyFlags & PROP_Replicated)
            Properties.AddItem(*It);

    struct FOwner
    {
        FCondition Condition;
        UProperty* Property;
    };
    TArray<FOwner> Owners;
    for (INT i = Properties.Num() - 1; i >= 0; i--)
    {
        const FCondition Condition = GetCondition(Properties(i));
        FOwner* Owner = std::ranges::find_if(Owners, [&](const FOwner& Known)
                                             { return std::ranges::equal(Known.Condition, Condition); });
        if (Owner == Owners.end())
            Owner = &Owners(Owners.AddItem({Condition, Properties(i)}));
        Properties(i)->RepOwner = Owner->Property;
    }
}

// ---- Replicated fields -------------------------------------------------------------------------------------

static void AddElements(UProperty* Property, TArray<FRepElement>& Elements)
{
    constexpr INT MaxElements = 0x10000; // limit of replicated elements per class, as RepIndex has 16 bits
    if (Property->ArrayDim > MaxElements - Elements.Num())
        appThrowf(TEXT("%s is more than a class can replicate"), Property->GetFullName());
    Property->RepIndex = _WORD(Elements.Num());
    for (INT i = 0; i < Property->ArrayDim; i++)
        Elements.AddItem({Property, i});
}

// Collects the replicated fields that the class adds. Leaves out functions that override others, because they
// share the index of the overridden function.
void UClass::LinkReplication()
{
    ReplicatedFields.Empty();
    ReplicatedElements = GetSuperClass() ? GetSuperClass()->ReplicatedElements : TArray<FRepElement>();
    for (UField* Field = Children; Field && Field->GetOuter() == this; Field = Field->Next)
    {
        UProperty* Property = Cast<UProperty>(Field);
        const UFunction* Function = Cast<UFunction>(Field);
        if (Property && (Property->PropertyFlags & PROP_Replicated))
            AddElements(Property, ReplicatedElements);
        else if (!Function || !(Function->FunctionFlags & FUNC_Net) || Function->SuperField)
            continue;
        ReplicatedFields.AddItem(Field);
    }
    ReplicatedFields.Shrink();
    // Sorts the replicated fields by their position in the package file. Both ends of a connection number the
    // fields in this order, even if one end has a newer version of the package. A newer version keeps the
    // positions of the old fields, and its additional fields follow behind them. So the old fields have the
    // same order at both ends.
    std::ranges::stable_sort(ReplicatedFields, {}, &UObject::GetLinkerIndex);
}
