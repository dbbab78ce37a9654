#pragma once
// Things that pawns carry.

#include "Actor/KvActor.h"

// An item that a pawn can carry.
class ENGINE_API KV_RECORD AInventory : public AActor
{
    KV_OBJECT_CLASS(AInventory, AActor, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvInventoryMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
    UBOOL ShouldDoScriptReplication() override
    {
        return bNetFirstUpdate || bNetOwner;
    }
    UBOOL NoVariablesToReplicate(AActor* Recent) override
    {
        return bHidden == Recent->bHidden;
    }
    FLOAT UpdateFrequency(AActor* Viewer, FVector& ViewDir, FVector& ViewLocation) override;
    UBOOL CheckRecentChanges() override
    {
        return 1;
    }
};
static_assert(sizeof(AInventory) == 900);

// The base class of all items that aren't weapons, such as ammunition.
class ENGINE_API KV_RECORD APickup : public AInventory
{
    KV_OBJECT_CLASS(APickup, AInventory, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvPickupMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
};
static_assert(sizeof(APickup) == 928);

// An item that contains ammunition for weapons.
class ENGINE_API KV_RECORD AAmmo : public APickup
{
    KV_OBJECT_CLASS(AAmmo, APickup, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvAmmoMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
};
static_assert(sizeof(AAmmo) == 956);

// A weapon that a pawn can carry.
class ENGINE_API KV_RECORD AWeapon : public AInventory
{
    KV_OBJECT_CLASS(AWeapon, AInventory, CLASS_NativeReplication)
public:
#define KV_MEMBERS "Members/KvWeaponMembers.h"
#include "Members/KvMembers.h"

    INT* GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count) override;
};
static_assert(sizeof(AWeapon) == 1108);
