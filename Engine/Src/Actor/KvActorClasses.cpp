// Registers the classes of the folder Actor, and declares their members to script.

#include "Actor/KvActor.h"
#include "Actor/KvBrush.h"
#include "Actor/KvDecoration.h"
#include "Actor/KvInfo.h"
#include "Actor/KvInventory.h"
#include "Actor/KvKeypoint.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"

// Registers the classes with one macro call each, then declares script members for those that have
// them. In between, the compiler builds the text of key names that GetNames hands out. Each block
// further down sets KV_CLASS and KV_MEMBERS and then includes KvDeclareClass.h, so the same header
// is expanded once per class with different input. Each class with a block is also registered
// here, but some registered classes, such as ALight and ASkyZoneInfo, have no block.
KV_IMPLEMENT_CLASS(AActor)
KV_IMPLEMENT_CLASS(AAnimChannel)
KV_IMPLEMENT_CLASS(ABrush)
KV_IMPLEMENT_CLASS(AMover)
KV_IMPLEMENT_CLASS(ADecoration)
KV_IMPLEMENT_CLASS(ACarcass)
KV_IMPLEMENT_CLASS(AProjectile)
KV_IMPLEMENT_CLASS(ALight)
KV_IMPLEMENT_CLASS(ATriggers)
KV_IMPLEMENT_CLASS(ATrigger)
KV_IMPLEMENT_CLASS(ASpawnNotify)
KV_IMPLEMENT_CLASS(AHUD)
KV_IMPLEMENT_CLASS(AMenu)
KV_IMPLEMENT_CLASS(AInfo)
KV_IMPLEMENT_CLASS(AInternetInfo)
KV_IMPLEMENT_CLASS(AMutator)
KV_IMPLEMENT_CLASS(ASavedMove)
KV_IMPLEMENT_CLASS(AReplicationInfo)
KV_IMPLEMENT_CLASS(AGameReplicationInfo)
KV_IMPLEMENT_CLASS(APlayerReplicationInfo)
KV_IMPLEMENT_CLASS(AGameInfo)
KV_IMPLEMENT_CLASS(AInventory)
KV_IMPLEMENT_CLASS(APickup)
KV_IMPLEMENT_CLASS(AAmmo)
KV_IMPLEMENT_CLASS(AWeapon)
KV_IMPLEMENT_CLASS(AKeypoint)
KV_IMPLEMENT_CLASS(AClipMarker)
KV_IMPLEMENT_CLASS(ALocationID)
KV_IMPLEMENT_CLASS(AInterpolationPoint)
KV_IMPLEMENT_CLASS(AInterpolationManager)
KV_IMPLEMENT_CLASS(APawn)
KV_IMPLEMENT_CLASS(AScout)
KV_IMPLEMENT_CLASS(APlayerPawn)
KV_IMPLEMENT_CLASS(ACamera)
KV_IMPLEMENT_CLASS(AZoneInfo)
KV_IMPLEMENT_CLASS(ASkyZoneInfo)
KV_IMPLEMENT_CLASS(AWarpZoneInfo)
KV_IMPLEMENT_CLASS(ALevelInfo)

// A text that lists the names of all keys for script, separated by commas. The position of a name in the list
// is the key's number. Numbers that belong to no key have the name None.
struct FKeyNames
{
    // The constructor is consteval, so it runs in the compiler. A key number outside Names, or a
    // text too long for the array, therefore stops the build instead of overwriting memory at run
    // time.
    consteval FKeyNames()
    {
        // All entries start as null, which later marks the numbers that belong to no key.
        const TCHAR* Names[IK_MAX] = {};
// Turns each entry of the key list into an assignment. For example, KV_KEY(65, A) would store
// "IK_A" at index 65, so the order of entries in the list doesn't matter.
#define KV_KEY(Number, Name) Names[Number] = TEXT("IK_" #Name);
#include "Input/KvInputKeys.h"
        // End is the place for the next character and moves on through both loops.
        TCHAR* End = Text;
        for (const TCHAR* Name : Names)
        {
            // A number without a key still adds a name. If it were skipped, all later names would
            // move to lower positions and stand for the wrong keys. Null, IK_A, null gives
            // "None,IK_A,None,".
            for (const TCHAR* Char = Name ? Name : TEXT("None"); *Char; Char++)
                *End++ = *Char;
            *End++ = ',';
        }
        // Replaces the comma after the last name with the terminating zero, so that the list
        // doesn't end in an empty name.
        End[-1] = 0;
    }
    // Must hold all names plus one character per name for the comma or the final zero. The
    // initializer is needed because a constexpr object may not contain characters without a value.
    TCHAR Text[3000] = {};
};
static constexpr FKeyNames KeyNames;
// The argument's value is ignored. Only its type matters, to select this function for EInputKey.
static constexpr const TCHAR* GetNames(EInputKey)
{
    // KeyNames is static, so the pointer stays valid for the whole run.
    return KeyNames.Text;
}

// Both macros must be set before the include. The blocks define them again with other values and
// without #undef, which relies on KvDeclareClass.h to undefine them.
#define KV_CLASS AActor
// The quotes belong to the value, which gives it the form that an #include directive accepts.
#define KV_MEMBERS "Members/KvActorMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ABrush
#define KV_MEMBERS "Members/KvBrushMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AMover
#define KV_MEMBERS "Members/KvMoverMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ADecoration
#define KV_MEMBERS "Members/KvDecorationMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ACarcass
#define KV_MEMBERS "Members/KvCarcassMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AProjectile
#define KV_MEMBERS "Members/KvProjectileMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ATrigger
#define KV_MEMBERS "Members/KvTriggerMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ASpawnNotify
#define KV_MEMBERS "Members/KvSpawnNotifyMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AHUD
#define KV_MEMBERS "Members/KvHUDMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AMenu
#define KV_MEMBERS "Members/KvMenuMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AMutator
#define KV_MEMBERS "Members/KvMutatorMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ASavedMove
#define KV_MEMBERS "Members/KvSavedMoveMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AGameReplicationInfo
#define KV_MEMBERS "Members/KvGameReplicationInfoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS APlayerReplicationInfo
#define KV_MEMBERS "Members/KvPlayerReplicationInfoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AGameInfo
#define KV_MEMBERS "Members/KvGameInfoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AInventory
#define KV_MEMBERS "Members/KvInventoryMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS APickup
#define KV_MEMBERS "Members/KvPickupMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AAmmo
#define KV_MEMBERS "Members/KvAmmoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AWeapon
#define KV_MEMBERS "Members/KvWeaponMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ALocationID
#define KV_MEMBERS "Members/KvLocationIDMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AInterpolationPoint
#define KV_MEMBERS "Members/KvInterpolationPointMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AInterpolationManager
#define KV_MEMBERS "Members/KvInterpolationManagerMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS APawn
#define KV_MEMBERS "Members/KvPawnMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS APlayerPawn
#define KV_MEMBERS "Members/KvPlayerPawnMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AZoneInfo
#define KV_MEMBERS "Members/KvZoneInfoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS AWarpZoneInfo
#define KV_MEMBERS "Members/KvWarpZoneInfoMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ALevelInfo
#define KV_MEMBERS "Members/KvLevelInfoMembers.h"
#include "Members/KvDeclareClass.h"
