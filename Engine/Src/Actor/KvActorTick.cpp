// An actor's part of a frame. Any event may destroy the actor, and its tick ends there.

#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvPlayer.h"
#include "Level/KvLevel.h"
#include "Mesh/KvAnimSeq.h"
#include "Mesh/KvMesh.h"
#include "Net/KvNetDriver.h"
#include "World/KvPrimitive.h"

// ---- Animation ---------------------------------------------------------------------------------------------

// A frame of animation may end one sequence, begin the next and pass several notifies; this many steps are enough.
constexpr INT MAX_ANIM_STEPS = 4;

// Whoever's channel it is hears of a temporary channel's animation.
static AActor* GetAnimator(AActor* Actor)
{
    return Actor->ChannelBone && Actor->bChannelTemporary && Actor->Owner ? Actor->Owner : Actor;
}

static void EndAnim(AActor* Actor)
{
    AActor* Animator = GetAnimator(Actor);
    if (!Animator->bNetSimulatedPawn)
        Animator->eventAnimEnd();
}

static void TickTween(AActor* Actor, FLOAT Seconds, FLOAT Done)
{
    if (Actor->TweenSpeed <= 0)
        return;
    Actor->InstantTween += Seconds * Actor->TweenSpeed;
    if (Actor->InstantTween < 1)
        return;
    Actor->InstantTween = Done;
    Actor->TweenSpeed = 0;
    if (Actor->AnimSpeed == 0)
    {
        Actor->bAnimDone = 1;
        EndAnim(Actor);
    }
}

static UBOOL IsWaitingForAnim(const AActor* Actor)
{
    return Actor->GetStateFrame() && Actor->GetStateFrame()->LatentAction == AActor::NATIVE_PollFinishAnim;
}

// The first notify between two positions
static const FMeshAnimNotify* FindNotify(AActor* Actor, FLOAT Old, FLOAT New)
{
    const FMeshAnimSeq* Seq =
        Actor->bAnimNotify && Actor->Mesh ? Actor->GetAnim(Actor->AnimSequence) : nullptr;
    const FMeshAnimNotify* Best = nullptr;
    if (Seq)
        for (const FMeshAnimNotify& Notify : Seq->Notifies)
            if (Old < Notify.Time && Notify.Time <= New && (!Best || Notify.Time < Best->Time))
                Best = &Notify;
    return Best;
}

// One step. Seconds becomes what is left of the frame.
static void TickSequence(AActor* Actor, FLOAT& Seconds, UBOOL IsSimulatedPawn)
{
    const FLOAT Old = Actor->AnimPosition;
    const FLOAT Speed = Actor->AnimSpeed > 0 ? Actor->AnimSpeed
                                             : Max(Actor->AnimMinRate,
                                                   GetAnimator(Actor)->Velocity.Size() * -Actor->AnimSpeed);
    const FLOAT New = Actor->AnimPosition = Old + Seconds * Speed;
    const auto LeaveAt = [&](FLOAT Position)
    {
        Seconds *= (New - Position) / (New - Old);
        Actor->AnimPosition = Position;
    };

    if (const FMeshAnimNotify* Notify = FindNotify(Actor, Old, New))
    {
        LeaveAt(Notify->Time);
        AActor* Animator = GetAnimator(Actor);
        if (UFunction* Function = Animator->FindFunction(Notify->Function))
            Animator->ProcessEvent(Function, nullptr);
    }
    else if (New < Actor->AnimEndPosition)
        Seconds = 0;
    else if (Actor->bAnimLooping)
    {
        if (New < 1)
            Seconds = 0;
        else
        {
            LeaveAt(1);
            Actor->AnimPosition = 0;
        }
        if (Old >= Actor->AnimEndPosition)
            return;
        if (IsWaitingForAnim(Actor))
            Actor->bAnimDone = 1;
        if (!IsSimulatedPawn)
            Actor->eventAnimEnd();
    }
    else
    {
        LeaveAt(Actor->AnimEndPosition);
        Actor->bAnimDone = 1;
        Actor->AnimSpeed = 0;
        EndAnim(Actor);
        if (Actor->RemoteRole < ROLE_Simulated && !Actor->IsA(AWeapon::StaticClass()))
        {
            Actor->SimAnim.X = Actor->AnimPosition * 10000;
            Actor->SimAnim.Y = Min(Actor->AnimSpeed * 5000, 32767.f);
        }
    }
}

static void TickAnimation(AActor* Actor, FLOAT DeltaSeconds, UBOOL IsSimulatedPawn)
{
    if (GIsEditor)
        return TickTween(Actor, DeltaSeconds, 0);
    FLOAT Seconds = DeltaSeconds;
    for (INT Step = 0; Step < MAX_ANIM_STEPS && Seconds > 0 && Actor->IsAnimating() && !Actor->bDeleteMe;
         Step++)
    {
        // The first step's tween took the whole frame; only one that has just begun still has time to come.
        if (!Step || Actor->InstantTween == 0)
            TickTween(Actor, Seconds, 1);
        if (Actor->AnimSpeed == 0 || Actor->bDeleteMe)
            return;
        TickSequence(Actor, Seconds, IsSimulatedPawn);
    }
}

// ---- Players -----------------------------------------------------------------------------------------------

// A camera's viewport moves it, unless this flag of the view gives the camera to its player.
constexpr INT SHOW_PlayerCtrl = 0x800;

// Keys and axes, then the script that turns them into wishes
static void ReadInput(APlayerPawn* Pawn, FLOAT DeltaSeconds)
{
    Pawn->Player->ReadInput(DeltaSeconds);
    Pawn->eventPlayerInput(DeltaSeconds);
}

static void FinishInput(APlayerPawn* Pawn)
{
    if (Pawn->Player) // script may have handed the pawn over
        Pawn->Player->ReadInput(-1);
}

// A player who watches another pawn sees what that one sees.
static void CopyTargetView(APlayerPawn* Pawn)
{
    const APawn* Target = Cast<APawn>(Pawn->ViewTarget);
    if (!Target)
        return;
    Pawn->TargetViewRotation = Target->ViewRotation;
    Pawn->TargetEyeHeight = Target->EyeHeight;
    if (Target->Weapon)
        Pawn->TargetWeaponViewOffset = Target->Weapon->WeaponViewOffset;
}

// ---- Timers ------------------------------------------------------------------------------------------------

// However many intervals went by, a timer fires once a tick; the rest counts for the next one.
static void TickTimer(AActor* Actor, FLOAT DeltaSeconds)
{
    if (Actor->TimerInterval <= 0)
        return;
    Actor->TimerCounter += DeltaSeconds;
    if (Actor->TimerCounter < Actor->TimerInterval)
        return;
    Actor->TimerCounter = std::remainder(Actor->TimerCounter, Actor->TimerInterval);
    if (!Actor->bLoopTimer)
        Actor->TimerInterval = 0;
    Actor->eventTimer();
}

static void TickLife(AActor* Actor, FLOAT DeltaSeconds)
{
    if (Actor->TimeToLive == 0)
        return;
    Actor->TimeToLive -= DeltaSeconds;
    if (Actor->TimeToLive > 0.0001f)
        return;
    Actor->eventExpired();
    Actor->XLevel->DestroyActor(Actor);
}

// ---- What an actor does ------------------------------------------------------------------------------------

// A pawn that another machine moves goes on as it did, and falls when there is no floor.
static void PredictMove(APawn* Pawn, FLOAT DeltaSeconds)
{
    if (Pawn->bIsPlayer && !Pawn->bCanFly && !Pawn->Region.Zone->bLiquidZone)
    {
        FCheckResult Hit;
        Pawn->XLevel->SingleLineCheck(Hit, Pawn, Pawn->Location - FVector(0, 0, 6), Pawn->Location,
                                      TRACE_Movers | TRACE_Level, Pawn->GetCylinderExtent());
        if (Hit.Time == 1 || Hit.Normal.Z < 0.7f)
        {
            if (Pawn->Velocity.Z == 0)
                Pawn->Velocity.Z = -120;
            Pawn->Velocity += Pawn->Region.Zone->ZoneGravity * (0.5f * DeltaSeconds);
        }
    }
    Pawn->moveSmooth(Pawn->Velocity * DeltaSeconds);
    if (!Pawn->bDeleteMe && Pawn->IsProbing(ENGINE_Tick))
        Pawn->eventTick(DeltaSeconds);
}

// Input or script, state code, timers, physics. False ends the tick.
static UBOOL TickOwn(AActor* Actor, FLOAT DeltaSeconds, ELevelTick TickType)
{
    if (APlayerPawn* Pawn = Actor->GetPlayerPawn())
    {
        if (Pawn->IsA(ACamera::StaticClass()) && !(Pawn->ShowFlags & SHOW_PlayerCtrl))
            return 0;
        ReadInput(Pawn, DeltaSeconds);
        Pawn->eventPlayerTick(DeltaSeconds);
        FinishInput(Pawn);
        if (const UNetDriver* Demo = Pawn->XLevel->DemoRecDriver; Demo && !Demo->ServerConnection)
        {
            Pawn->DemoViewPitch = Pawn->ViewRotation.Pitch;
            Pawn->DemoViewYaw = Pawn->ViewRotation.Yaw;
        }
    }
    else if (TickType == LEVELTICK_ViewportsOnly)
        return 0;
    else if (Actor->IsProbing(ENGINE_Tick))
        Actor->eventTick(DeltaSeconds);

    Actor->ProcessState(DeltaSeconds);
    if (!Actor->bDeleteMe)
        TickTimer(Actor, DeltaSeconds);
    if (!Actor->bDeleteMe)
        TickLife(Actor, DeltaSeconds);
    if (!Actor->bDeleteMe && Actor->Physics != PHYS_None && Actor->Role != ROLE_Autonomous)
        Actor->performPhysics(DeltaSeconds);
    return 1;
}

static UBOOL TickByRole(AActor* Actor, FLOAT DeltaSeconds, ELevelTick TickType)
{
    if (Actor->RemoteRole == ROLE_Autonomous) // its player's machine moves it
    {
        if (Actor->Role != ROLE_Authority)
            return 1;
        if (APlayerPawn* Pawn = Cast<APlayerPawn>(Actor))
            CopyTargetView(Pawn);
        TickTimer(Actor, DeltaSeconds);
        return 1;
    }
    if (Actor->Role >= ROLE_Simulated)
        return TickOwn(Actor, DeltaSeconds, TickType);
    if (Actor->Physics == PHYS_Falling)
        Actor->performPhysics(DeltaSeconds);
    return 1;
}

// ---- What a pawn does --------------------------------------------------------------------------------------

static void TickSenses(APawn* Pawn, FLOAT DeltaSeconds)
{
    if (Pawn->SightCountdown < 0)
        Pawn->SightCountdown += 0.2f;
    Pawn->SightCountdown -= DeltaSeconds;
    if (Pawn->bIsPlayer && !Pawn->bHidden)
        Pawn->ShowSelf();
    if (!Pawn->bDeleteMe && Pawn->SightCountdown < 0 && Pawn->IsProbing(ENGINE_EnemyNotVisible))
    {
        Pawn->CheckEnemyVisible();
        Pawn->SightCountdown = 0.1f;
    }
}

static UBOOL CountDown(FLOAT& Countdown, FLOAT DeltaSeconds)
{
    if (Countdown <= 0)
        return 0;
    Countdown -= DeltaSeconds;
    if (Countdown >= 0.001f)
        return 0;
    Countdown = 0;
    return 1;
}

static void TickPawn(APawn* Pawn, FLOAT DeltaSeconds, ELevelTick TickType)
{
    const UNetDriver* Demo = Pawn->XLevel->DemoRecDriver;
    if (Demo && Demo->ServerConnection && Pawn->Role == ROLE_Authority && !Pawn->bBehindView)
        if (APlayerPawn* Player = Cast<APlayerPawn>(Pawn))
            CopyTargetView(Player);
    if (!Pawn->bIsPlayer || Pawn->Role < ROLE_Autonomous)
        Pawn->ViewRotation = Pawn->Rotation;
    else if (Pawn->bScriptEyeHeight)
        Pawn->eventUpdateEyeHeight(DeltaSeconds);
    if (Pawn->Weapon && !Pawn->bDeleteMe)
        Pawn->XLevel->FarMoveActor(Pawn->Weapon, Pawn->Location);

    if (Pawn->Role == ROLE_Authority && TickType == LEVELTICK_All)
    {
        TickSenses(Pawn, DeltaSeconds);
        if (CountDown(Pawn->PainCountdown, DeltaSeconds))
            Pawn->eventPainTimer();
        if (CountDown(Pawn->SpeechCountdown, DeltaSeconds))
            Pawn->eventSpeechTimer();
        if (Pawn->bWantsTactics)
            Pawn->eventUpdateTactics(DeltaSeconds);
    }
}

// ---- Walking by animation ----------------------------------------------------------------------------------

static void MoveByRoot(AActor* Actor)
{
    if (!Actor->bRootMotion || Actor->Role != ROLE_Authority || !Actor->Mesh)
        return;
    UMesh* Mesh = Actor->Mesh;
    FVector Rest = Mesh->GetRootMovement(Actor);
    if (Rest.IsZero())
        return;
    FCheckResult Hit;
    Actor->XLevel->MoveActor(Actor, Rest, Actor->Rotation, Hit);
    Rest *= 1 - Hit.Time;
    if (Hit.Time < 1 && !Actor->bDeleteMe)
    {
        const FVector Slide = Rest - Hit.Normal * (Rest | Hit.Normal);
        Actor->XLevel->MoveActor(Actor, Slide, Actor->Rotation, Hit);
        Rest -= Slide * Hit.Time;
    }
    if (!Actor->bDeleteMe)
        Mesh->AdjustRootMovement(Actor, Rest);
}

// ---- The tick ----------------------------------------------------------------------------------------------

// In a frozen level players may still open menus.
static UBOOL IsFrozen(AActor* Actor, FLOAT DeltaSeconds)
{
    Actor->bFrozenTick = 0;
    if (!Actor->XLevel->bFreezeActors)
        return 0;
    if (APlayerPawn* Pawn = Actor->GetPlayerPawn())
    {
        ReadInput(Pawn, DeltaSeconds);
        FinishInput(Pawn);
    }
    Actor->bFrozenTick = Actor->bTickWhenFrozen;
    return !Actor->bTickWhenFrozen;
}

// Where nobody has looked for five seconds, an actor may rest.
static UBOOL IsResting(const AActor* Actor)
{
    if (!Actor->bCullTickUnseen || Actor->Level->NetMode != NET_Alone)
        return 0;
    if (!Actor->bCullTickMoving && Actor->Physics != PHYS_None && Actor->Physics != PHYS_Rotating)
        return 0;
    const ULevel* Level = Actor->XLevel;
    return (Level->TimeSeconds -
            Level->ZoneDrawTimes[Actor->Region.ZoneNumber % std::size(Level->ZoneDrawTimes)])
               .GetFloat() > 5;
}

// Actors that it depends on tick first. The mark is set before, so that no ring of actors ticks forever.
INT AActor::Tick(FLOAT DeltaSeconds, ELevelTick TickType)
{
    guard(AActor::Tick);
    if (bTickMark == XLevel->TickMark)
        return 1;
    bTickMark = XLevel->TickMark;
    if (AnimChannel1)
        AnimChannel1->Tick(DeltaSeconds, TickType);
    if (AnimChannel2)
        AnimChannel2->Tick(DeltaSeconds, TickType);
    if (Owner && Owner->AnimChannel1 != this && Owner->AnimChannel2 != this)
        Owner->Tick(DeltaSeconds, TickType);
    if (bDeleteMe || IsFrozen(this, DeltaSeconds) || bDeleteMe || IsResting(this))
        return 1;

    APawn* Pawn = bPawnActor ? Cast<APawn>(this) : nullptr;
    const UBOOL IsSimulatedPawn = Pawn && Role == ROLE_Simulated;
    TickAnimation(this, DeltaSeconds, IsSimulatedPawn);
    if (bDeleteMe)
        return 1;
    if (IsSimulatedPawn)
        PredictMove(Pawn, DeltaSeconds);
    else if (!TickByRole(this, DeltaSeconds, TickType))
        return 1;
    if (Pawn && !bDeleteMe)
        TickPawn(Pawn, DeltaSeconds, TickType);
    if (!bDeleteMe)
        MoveByRoot(this);
    return 1;
    unguard;
}
