// Lists of replicated properties, and the actors' update frequencies. For native classes, these lists replace
// the replication conditions of their scripts and must say the same. They exist for speed, as a server
// compares properties for every actor and player all the time.

#include "Engine.h"
#include "Package/KvCoreNet.h"

// ---- Finding changed properties ----------------------------------------------------------------------------

// Returns whether a replicated property has changed since it was last sent. An object that the other end
// can't know yet counts as null. A text in which only the letter case differs counts as unchanged.
template<class T>
static UBOOL IsChanged(const T& Now, const T& Sent, UPackageMap* Map)
{
    if constexpr (std::is_pointer_v<T>)
        return Sent != (Now && Map->CanSerializeObject(Now) ? Now : nullptr);
    else if constexpr (std::is_base_of_v<FString, T>)
        return appStricmp(*Now, *Sent) != 0;
    else
        return std::memcmp(static_cast<const void*>(&Now), static_cast<const void*>(&Sent), sizeof(T)) != 0;
}

// Returns a property's index among the replicated properties of the class, or INDEX_NONE if the class's
// script doesn't replicate it.
static INT FindRepIndex(UClass* Class, const TCHAR* Name)
{
    const UProperty* Property = FindField(Class, Name);
    if (!Property)
        GError->Logf(TEXT("%s has no member %s"), Class->GetFullName(), Name);
    return Property->PropertyFlags & PROP_Replicated ? Property->RepIndex : INDEX_NONE;
}

// KV_LIST finds out which of the actor's properties must be sent. Its arguments are the names of properties,
// for example KV_LIST(Location, Rotation). It compares each of them with the value that was last sent, and
// appends the indices of the changed ones to a list. The function that uses the macro must have these
// variables:
// - Sent: a copy of the actor with the values that were last sent
// - Out: the end of the list
// - Map: the connection's package map
#define KV_PARENS ()
#define KV_RESCAN1(...) __VA_ARGS__
#define KV_RESCAN2(...) KV_RESCAN1(KV_RESCAN1(KV_RESCAN1(KV_RESCAN1(__VA_ARGS__))))
#define KV_RESCAN(...) KV_RESCAN2(KV_RESCAN2(KV_RESCAN2(KV_RESCAN2(KV_RESCAN2(KV_RESCAN2(__VA_ARGS__))))))
#define KV_LIST_NEXT() KV_LIST_FIRST
#define KV_LIST_FIRST(Member, ...)                                                                           \
    if (IsChanged(Member, Sent->Member, Map))                                                                \
    {                                                                                                        \
        static const INT Number = FindRepIndex(StaticClass(), TEXT(#Member));                                \
        if (Number != INDEX_NONE)                                                                            \
            *Out++ = Number;                                                                                 \
    }                                                                                                        \
    __VA_OPT__(KV_LIST_NEXT KV_PARENS(__VA_ARGS__))
#define KV_LIST(...)                                                                                         \
    do                                                                                                       \
    {                                                                                                        \
        KV_RESCAN(KV_LIST_FIRST(__VA_ARGS__))                                                                \
    } while (0)

static UBOOL HasNativeList(const UClass* Class)
{
    return (Class->ClassFlags & CLASS_NativeReplication) != 0;
}

// ---- Actors and movers -------------------------------------------------------------------------------------

INT* AActor::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    if (!HasNativeList(StaticClass()) || Role != ROLE_Authority)
        return Out;
    const AActor* Sent = reinterpret_cast<const AActor*>(Recent);
    const UBOOL IsAnimatedByClient = bNetOwner && bOwnerAnimates;

    KV_LIST(Owner, Role, RemoteRole, bCollideActors, bCollideWorld, LightType, bHidden, bOnlyOwnerSee,
            Texture, DrawScale, DrawType, Style);
    if (bNetOwner)
        KV_LIST(bNetOwner, Inventory);
    if (bReplicateInstigator && RemoteRole > ROLE_PlainProxy)
        KV_LIST(Instigator);
    if (!IsAnimatedByClient)
    {
        KV_LIST(AmbientSound);
        if (AmbientSound)
            KV_LIST(SoundRadius, SoundVolume, SoundPitch, SoundOcclusion);
    }
    if (bCollideActors || bCollideWorld)
        KV_LIST(bProjTarget, bBlockActors, bBlockPlayers, CollisionRadius, CollisionHeight);
    if (!bCarried && (bNetFirstUpdate || bNetSimulatedPawn || RemoteRole < ROLE_Simulated))
    {
        KV_LIST(Location);
        if (DrawType == DT_Mesh || DrawType == DT_Brush || DrawType == DT_Particles)
            KV_LIST(Rotation);
    }

    if (DrawType == DT_Mesh)
    {
        KV_LIST(AmbientGlow, ScaleGlow, bUnlit, Fatness, Wideness, PrePivot, Mesh, bMeshEnviroMap, Skin);
        static const INT FirstSkin = FindRepIndex(StaticClass(), TEXT("MultiSkins"));
        for (INT i = 0; i < INT(std::size(MultiSkins)) && FirstSkin != INDEX_NONE; i++)
            if (IsChanged(MultiSkins[i], Sent->MultiSkins[i], Map))
                *Out++ = FirstSkin + i;
        if ((RemoteRole <= ROLE_Simulated && !IsAnimatedByClient) || bNetDemoRecording)
            KV_LIST(AnimSequence, SimAnim, AnimMinRate, bAnimNotify);
    }
    else if (DrawType == DT_Sprite && !bHidden && (!bOnlyOwnerSee || bNetOwner))
        KV_LIST(Sprite);
    else if (DrawType == DT_Brush)
        KV_LIST(PrePivot, Brush);
    if (LightType != LT_None)
        KV_LIST(LightEffect, LightBrightness, LightHue, LightSaturation, bDarkLight, LightRadius,
                LightRadiusInner, LightPeriod, LightPhase, VolumeBrightness, VolumeRadius, bSpecialLit);

    if (RemoteRole == ROLE_Simulated)
    {
        KV_LIST(Base);
        if (bNetFirstUpdate && !bNetSimulatedPawn)
            KV_LIST(Physics, Acceleration, bBounce);
        if (bNetFirstUpdate && Physics == PHYS_Rotating)
            KV_LIST(bFixedRotationDir, bRotateToDesired, RotationRate, DesiredRotation);
    }
    else if (bSimulateFalling)
        KV_LIST(Physics, Acceleration, bBounce);
    if (bSimulateFalling || bAlwaysReplicateVelocity ||
        (RemoteRole == ROLE_Simulated && (bNetFirstUpdate || bNetSimulatedPawn)))
        KV_LIST(Velocity);
    return Out;
}

INT* AMover::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    if (!HasNativeList(StaticClass()) || Role != ROLE_Authority)
        return Out;
    const AMover* Sent = reinterpret_cast<const AMover*>(Recent);
    // Sends the current progress of the mover's move in the first update, because the client may have missed
    // the start of the move.
    if (bNetFirstUpdate && SimInterpolate.Y != 0)
        SimInterpolate.X = 100 * MoveAlpha;
    KV_LIST(SimOldPos, SimOldRotPitch, SimOldRotYaw, SimOldRotRoll, SimInterpolate, RealPosition,
            RealRotation);
    return Out;
}

// ---- Pawns -------------------------------------------------------------------------------------------------

// Pawns change constantly. To save time, four of five updates to clients that don't own the pawn compare only
// its visible state, such as position and animation.
INT* APawn::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    if (!HasNativeList(StaticClass()))
        return Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    const APawn* Sent = reinterpret_cast<const APawn*>(Recent);
    const UBOOL IsServer = Role == ROLE_Authority;
    if (bNetFirstUpdate || bNetOwner || Count % 5 == 0)
    {
        Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
        if (IsServer)
            KV_LIST(PlayerReplicationInfo, Health);
        if (IsServer && bNetOwner)
            KV_LIST(bIsPlayer, carriedDecoration, MoveTarget, SelectedItem, GroundSpeed, WaterSpeed, AirSpeed,
                    AccelRate, JumpZ, AirControl, bBehindView);
    }
    else if (IsServer)
    {
        KV_LIST(bHidden);
        if (RemoteRole <= ROLE_Simulated)
        {
            KV_LIST(Location);
            if (DrawType == DT_Mesh || DrawType == DT_Brush)
                KV_LIST(Rotation);
        }
        if (DrawType == DT_Mesh && (RemoteRole <= ROLE_Simulated || bNetDemoRecording))
            KV_LIST(AnimSequence, SimAnim, AnimMinRate, bAnimNotify);
        else if (DrawType == DT_Sprite && !bHidden && !bOnlyOwnerSee)
            KV_LIST(Sprite);
        if (RemoteRole == ROLE_Simulated)
            KV_LIST(Base, Velocity);
        else if (bSimulateFalling)
            KV_LIST(Physics, Acceleration, bBounce, Velocity);
    }
    if (IsServer)
        KV_LIST(Weapon, bCanFly);
    if ((bNetFirstUpdate && bNetOwner && bIsPlayer) || bNetDemoRecording)
        KV_LIST(ViewRotation);
    if (bNetDemoRecording)
        KV_LIST(EyeHeight);
    return Out;
}

INT* APlayerPawn::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    if (!HasNativeList(StaticClass()))
        return Out;
    const APlayerPawn* Sent = reinterpret_cast<const APlayerPawn*>(Recent);
    if (Role != ROLE_Authority)
    {
        KV_LIST(Password, bReadyToPlay);
        return Out;
    }
    if (bNetOwner)
        KV_LIST(ViewTarget, ScoringType, HUDType, GameReplicationInfo, bFixedCamera, bNeverAutoSwitch,
                bCheatsEnabled, TargetViewRotation, TargetEyeHeight, TargetWeaponViewOffset);
    if (bNetDemoRecording)
        KV_LIST(DemoViewPitch, DemoViewYaw);
    return Out;
}

// ---- Zone, level, player and game info ---------------------------------------------------------------------

INT* AZoneInfo::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    if (bNetFirstUpdate)
        Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    if (!HasNativeList(StaticClass()) || Role != ROLE_Authority)
        return Out;
    const AZoneInfo* Sent = reinterpret_cast<const AZoneInfo*>(Recent);
    KV_LIST(ZoneGravity, ZoneVelocity, AmbientBrightness, AmbientHue, AmbientSaturation, TexUPanSpeed,
            TexVPanSpeed, bReverbZone, FogColor, Role, RemoteRole);
    if (!bNetOwner || !bOwnerAnimates)
    {
        KV_LIST(AmbientSound);
        if (AmbientSound)
            KV_LIST(SoundRadius, SoundVolume, SoundPitch);
    }
    return Out;
}

INT* ALevelInfo::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    const ALevelInfo* Sent = reinterpret_cast<const ALevelInfo*>(Recent);
    if (HasNativeList(StaticClass()) && Role == ROLE_Authority)
        KV_LIST(Pauser, TimeDilation, bNoCheating, bAllowFOV);
    return Out;
}

INT* APlayerReplicationInfo::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map,
                                                 INT Count)
{
    if (bNetFirstUpdate)
        Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    const APlayerReplicationInfo* Sent = reinterpret_cast<const APlayerReplicationInfo*>(Recent);
    // Also compares Owner in each update, which the base class does only in the first one. The client may not
    // have known the owner at that time, and has then received None instead. Once the client knows the owner,
    // it is sent again.
    if (HasNativeList(StaticClass()) && Role == ROLE_Authority)
        KV_LIST(Owner, PlayerName, OldName, PlayerID, TeamName, Team, TeamID, Score, Deaths, VoiceType,
                HasFlag, Ping, PacketLoss, bIsFemale, bIsABot, bFeigningDeath, bIsSpectator, bWaitingPlayer,
                bAdmin, TalkTexture, PlayerZone, PlayerLocation, StartTime);
    return Out;
}

INT* AGameReplicationInfo::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map,
                                               INT Count)
{
    if (bNetFirstUpdate)
        Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    if (!HasNativeList(StaticClass()) || Role != ROLE_Authority)
        return Out;
    const AGameReplicationInfo* Sent = reinterpret_cast<const AGameReplicationInfo*>(Recent);
    KV_LIST(RemainingMinute, bStopCountDown, GameEndedComments, NumPlayers);
    if (bNetFirstUpdate)
        KV_LIST(GameName, GameClass, bTeamGame, RemainingTime, ElapsedTime, ServerName, ShortName, AdminName,
                AdminEmail, MOTDLine1, MOTDLine2, MOTDLine3, MOTDLine4);
    return Out;
}

// ---- Inventory items ---------------------------------------------------------------------------------------

INT* AInventory::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)
{
    const AInventory* Sent = reinterpret_cast<const AInventory*>(Recent);
    if (bReplicateOnChangeOnly && !bNetFirstUpdate)
    {
        KV_LIST(bHidden);
        return Out;
    }
    if (!HasNativeList(StaticClass()))
        return Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
    const UBOOL IsServer = Role == ROLE_Authority;
    if (bNetFirstUpdate || Count % 5 == 0)
    {
        Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);
        if (bNetOwner)
            KV_LIST(bIsAnArmor, Charge, bActivatable, bActive, PlayerViewOffset, PlayerViewMesh,
                    PlayerViewScale);
    }
    else if (IsServer)
    {
        KV_LIST(LightType, bCollideWorld, bHidden);
        if (bNetOwner)
            KV_LIST(Inventory);
        if (!bCarried && RemoteRole < ROLE_Simulated)
        {
            KV_LIST(Location);
            if (DrawType == DT_Mesh || DrawType == DT_Brush)
                KV_LIST(Rotation);
        }
        if (DrawType == DT_Mesh)
        {
            KV_LIST(bUnlit);
            if ((RemoteRole <= ROLE_Simulated && !(bNetOwner && bOwnerAnimates)) || bNetDemoRecording)
                KV_LIST(AnimSequence, SimAnim, AnimMinRate, bAnimNotify);
        }
        else if (DrawType == DT_Sprite && !bHidden && (!bOnlyOwnerSee || bNetOwner))
            KV_LIST(Sprite);
        if (LightType != LT_None)
            KV_LIST(LightEffect, LightBrightness, LightHue, LightSaturation, LightRadius);
        if (RemoteRole == ROLE_Simulated)
            KV_LIST(Base);
        else if (bSimulateFalling)
            KV_LIST(Physics, Acceleration, bBounce, Velocity);
        if (bNetOwner && Instigator && Instigator->Weapon == this)
            KV_LIST(PlayerViewOffset, PlayerViewMesh, PlayerViewScale);
    }
    if (IsServer)
    {
        if (!bNetOwner && RemoteRole == ROLE_Simulated && AmbientSound)
            KV_LIST(Location);
        KV_LIST(FlashCount, bSteadyFlash3rd, ThirdPersonMesh, ThirdPersonScale);
    }
    return Out;
}

// Defines GetOptimizedRepList, which lists the properties to send, for a class of inventory items. The
// arguments after the class are properties that are sent only to the player who owns the item.
#define KV_ITEM_LIST(TClass, ...)                                                                            \
    INT* TClass::GetOptimizedRepList(BYTE* Recent, void* Retirement, INT* Out, UPackageMap* Map, INT Count)  \
    {                                                                                                        \
        Out = Super::GetOptimizedRepList(Recent, Retirement, Out, Map, Count);                               \
        const TClass* Sent = reinterpret_cast<const TClass*>(Recent);                                        \
        const UBOOL IsDone = bReplicateOnChangeOnly && !bNetFirstUpdate;                                     \
        if (!IsDone && HasNativeList(StaticClass()) && bNetOwner && Role == ROLE_Authority)                  \
            KV_LIST(__VA_ARGS__);                                                                            \
        return Out;                                                                                          \
    }
KV_ITEM_LIST(APickup, NumCopies)
KV_ITEM_LIST(AAmmo, AmmoAmount)
KV_ITEM_LIST(AWeapon, AmmoType, bLockedOn, bHideWeapon)

// ---- Update frequency and priority -------------------------------------------------------------------------

// Returns how often per second the server checks whether this actor must be sent to a viewer. An actor with
// bNetTemp is sent only once, so the rate only decides how soon that happens. Such an actor gets a lower rate
// if it is far away or behind the viewer, and still hasn't been sent after 0.2 seconds. The viewer hardly
// notices then that it appears a little late.
FLOAT AActor::UpdateFrequency(AActor* Viewer, FVector& ViewDir, FVector& ViewLocation)
{
    constexpr FLOAT FarAway = 1000;
    if (!bNetTemp || bNetDelayFirstSend || GetClass()->GetDefaultActor()->TimeToLive - 0.2f <= TimeToLive)
        return NetUpdateRate;
    const FVector Offset = Location - ViewLocation;
    return Offset.SizeSquared() > FarAway * FarAway || (Offset | ViewDir) < 0 ? Min(NetUpdateRate, 8.f)
                                                                              : NetUpdateRate;
}

FLOAT AInventory::UpdateFrequency(AActor* Viewer, FVector& ViewDir, FVector& ViewLocation)
{
    const APawn* Pawn = bHidden ? Cast<APawn>(Owner) : nullptr;
    if (!Pawn || (Pawn->Weapon == this && Pawn == Viewer))
        return NetUpdateRate;
    return Min(NetUpdateRate, Pawn->Weapon == this ? 10.f : 4.f);
}

FLOAT ACarcass::UpdateFrequency(AActor* Viewer, FVector& ViewDir, FVector& ViewLocation)
{
    return Physics == PHYS_None && !IsAnimating() ? Min(NetUpdateRate, 4.f) : NetUpdateRate;
}

FLOAT AActor::GetNetPriority(AActor* Sent, FLOAT Time, FLOAT Lag)
{
    return Time * NetPriority * (bReplicateOnChangeOnly ? Min(NetUpdateRate * 0.1f, 1.f) : 1.f);
}
