// The tick of an actor.

#include "Actor/KvInventory.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvPlayer.h"
#include "Level/KvLevel.h"
#include "Mesh/KvAnimSeq.h"
#include "Mesh/KvMesh.h"
#include "Net/KvNetDriver.h"
#include "View/KvRender.h"
#include "World/KvPrimitive.h"

// The tick of an actor is a sequence of steps. Each step can end the tick, or raise an event that destroys
// the actor; the remaining steps are skipped then.
struct FTick
{
    FLOAT Seconds;
    ELevelTick Type;
    UBOOL IsPredicted = 0; // whether another machine controls this pawn; its movement is extrapolated here
    UBOOL IsOver = 0;

    template<class TActor, class... TStep>
    void Run(TActor* Actor, TStep... Steps)
    {
        (void)(... && (!IsOver && !Actor->bDeleteMe && (Steps(Actor, *this), 1)));
    }
};

// ---- Animation ---------------------------------------------------------------------------------------------

// Maximum number of animation steps in one frame. A step ends at a notify, which calls a script function, or
// at the end of the sequence.
constexpr INT MAX_ANIM_STEPS = 4;

// Returns the actor that receives the animation events: for a temporary animation channel, the actor that
// owns the channel.
static AActor* GetAnimatedActor(AActor* Actor)
{
    return Actor->ChannelBone && Actor->bChannelTemporary && Actor->Owner ? Actor->Owner : Actor;
}

static void RaiseAnimEnd(AActor* Actor)
{
    AActor* AnimatedActor = GetAnimatedActor(Actor);
    if (!AnimatedActor->bNetSimulatedPawn)
        AnimatedActor->eventAnimEnd();
}

static void TickTween(AActor* Actor, FLOAT Seconds, FLOAT FinalTween)
{
    if (Actor->TweenSpeed <= 0)
        return;
    Actor->InstantTween += Seconds * Actor->TweenSpeed;
    if (Actor->InstantTween < 1)
        return;
    Actor->InstantTween = FinalTween;
    Actor->TweenSpeed = 0;
    if (Actor->AnimSpeed == 0)
    {
        Actor->bAnimDone = 1;
        RaiseAnimEnd(Actor);
    }
}

static UBOOL IsWaitingForAnim(const AActor* Actor)
{
    return Actor->GetStateFrame() && Actor->GetStateFrame()->LatentAction == AActor::NATIVE_PollFinishAnim;
}

// Returns the first notify (a call of a script function) between two positions of the animation sequence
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

// Advances the animation up to the next notify or the end of its sequence. Reduces Seconds to the unused part
// of the frame.
static void TickSequence(AActor* Actor, FLOAT& Seconds, UBOOL IsPredicted)
{
    const FLOAT Old = Actor->AnimPosition;
    const FLOAT Speed =
        Actor->AnimSpeed > 0
            ? Actor->AnimSpeed
            : Max(Actor->AnimMinRate, GetAnimatedActor(Actor)->Velocity.Size() * -Actor->AnimSpeed);
    const FLOAT New = Actor->AnimPosition = Old + Seconds * Speed;
    const auto StopAt = [&](FLOAT Position)
    {
        Seconds *= (New - Position) / (New - Old);
        Actor->AnimPosition = Position;
    };

    if (const FMeshAnimNotify* Notify = FindNotify(Actor, Old, New))
    {
        StopAt(Notify->Time);
        AActor* AnimatedActor = GetAnimatedActor(Actor);
        if (UFunction* Function = AnimatedActor->FindFunction(Notify->Function))
            AnimatedActor->ProcessEvent(Function, nullptr);
    }
    else if (New < Actor->AnimEndPosition)
        Seconds = 0;
    else if (Actor->bAnimLooping)
    {
        if (New < 1)
            Seconds = 0;
        else
        {
            StopAt(1);
            Actor->AnimPosition = 0;
        }
        if (Old >= Actor->AnimEndPosition)
            return;
        if (IsWaitingForAnim(Actor))
            Actor->bAnimDone = 1;
        if (!IsPredicted)
            Actor->eventAnimEnd();
    }
    else
    {
        StopAt(Actor->AnimEndPosition);
        Actor->bAnimDone = 1;
        Actor->AnimSpeed = 0;
        RaiseAnimEnd(Actor);
        if (Actor->RemoteRole < ROLE_Simulated && !Actor->IsA(AWeapon::StaticClass()))
        {
            Actor->SimAnim.X = Actor->AnimPosition * 10000;
            Actor->SimAnim.Y = Min(Actor->AnimSpeed * 5000, 32767.f);
        }
    }
}

static void TickAnimation(AActor* Actor, FTick& Tick)
{
    Tick.IsPredicted = Actor->Role == ROLE_Simulated && Actor->bPawnActor && Actor->IsA(APawn::StaticClass());
    if (GIsEditor)
        return TickTween(Actor, Tick.Seconds, 0);
    FLOAT Seconds = Tick.Seconds;
    for (INT Step = 0; Step < MAX_ANIM_STEPS && Seconds > 0 && Actor->IsAnimating() && !Actor->bDeleteMe;
         Step++)
    {
        // A frame can consist of several animation steps, because a step ends where the animation calls a
        // script function, and at the animation's end. A tween is the blend to a new animation, and
        // InstantTween is its progress from 0 to 1. The first step advances the tween by the time of the
        // whole frame, so later steps must not advance it again.
        //
        // There is one exception: the script function may have started another animation, with a new tween.
        // InstantTween is then 0, because the new tween hasn't been advanced yet. So it is advanced here by
        // the rest of the frame's time.
        if (!Step || Actor->InstantTween == 0)
            TickTween(Actor, Seconds, 1);
        if (Actor->AnimSpeed == 0 || Actor->bDeleteMe)
            return;
        TickSequence(Actor, Seconds, Tick.IsPredicted);
    }
}

// ---- Player input and view ---------------------------------------------------------------------------------

// Reads keys and axes, then lets script turn them into a move
static void ReadInput(APlayerPawn* Pawn, FLOAT DeltaSeconds)
{
    Pawn->Player->ReadInput(DeltaSeconds);
    Pawn->eventPlayerInput(DeltaSeconds);
}

static void FinishInput(APlayerPawn* Pawn)
{
    if (Pawn->Player) // script may have removed the player from the pawn
        Pawn->Player->ReadInput(-1);
}

// Copies the view rotation, eye height and weapon offset of the pawn that the player is viewing, to replicate
// them.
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

// ---- Timers and lifetime -----------------------------------------------------------------------------------

// Advances the actor's timer. The timer fires at most once per tick; the remaining time counts for the next
// interval.
static void TickTimer(AActor* Actor, FTick& Tick)
{
    if (Actor->TimerInterval <= 0)
        return;
    Actor->TimerCounter += Tick.Seconds;
    if (Actor->TimerCounter < Actor->TimerInterval)
        return;
    Actor->TimerCounter = std::remainder(Actor->TimerCounter, Actor->TimerInterval);
    if (!Actor->bLoopTimer)
        Actor->TimerInterval = 0;
    Actor->eventTimer();
}

static void TickLife(AActor* Actor, FTick& Tick)
{
    constexpr FLOAT End = 0.0001f;
    if (Actor->TimeToLive == 0)
        return;
    // A client can't destroy the server's actors: they expire once, and stop until the server destroys them.
    const UBOOL HasExpired = Actor->TimeToLive < 0 && Actor->Role < ROLE_Authority;
    Actor->TimeToLive -= Tick.Seconds;
    if (Actor->TimeToLive > End)
        return;
    Actor->TimeToLive = Min(Actor->TimeToLive, -End); // at 0, the actor would live forever
    if (!HasExpired)
        Actor->eventExpired();
    Actor->XLevel->DestroyActor(Actor);
    Tick.IsOver = 1;
}

// ---- Behaviour, state code and physics ---------------------------------------------------------------------

// Extrapolates a pawn's movement, and lets it fall where there is no floor.
static void PredictMove(APawn* Pawn, FTick& Tick)
{
    if (Pawn->bIsPlayer && !Pawn->bCanFly && !Pawn->Region.Zone->bLiquidZone)
    {
        FCheckResult Hit;
        Pawn->XLevel->SingleLineCheck(Hit, Pawn, Pawn->Location - FVector(0, 0, 6), Pawn->Location,
                                      TRACE_Solid, Pawn->GetCylinderExtent());
        if (Hit.Time == 1 || Hit.Normal.Z < 0.7f)
        {
            if (Pawn->Velocity.Z == 0)
                Pawn->Velocity.Z = -120;
            Pawn->Velocity += Pawn->Region.Zone->ZoneGravity * (0.5f * Tick.Seconds);
        }
    }
    Pawn->moveSmooth(Pawn->Velocity * Tick.Seconds);
}

static void RaiseTick(AActor* Actor, FTick& Tick)
{
    if (Actor->IsProbing(ENGINE_Tick))
        Actor->eventTick(Tick.Seconds);
}

static void TickPlayer(APlayerPawn* Pawn, FTick& Tick)
{
    // A camera of the level editor reads keys only while its viewport is drawn in every frame. Otherwise only
    // the editor's own commands move it.
    if (Pawn->IsA(ACamera::StaticClass()) && !(Pawn->ShowFlags & SHOW_Realtime))
    {
        Tick.IsOver = 1;
        return;
    }
    ReadInput(Pawn, Tick.Seconds);
    Pawn->eventPlayerTick(Tick.Seconds);
    FinishInput(Pawn);
    if (Pawn->XLevel->IsRecordingDemo())
    {
        Pawn->DemoViewPitch = Pawn->ViewRotation.Pitch;
        Pawn->DemoViewYaw = Pawn->ViewRotation.Yaw;
    }
}

static void TickBehavior(AActor* Actor, FTick& Tick)
{
    if (APlayerPawn* Pawn = Actor->GetPlayerPawn())
        TickPlayer(Pawn, Tick);
    else if (Tick.Type == LEVELTICK_ViewportsOnly)
        Tick.IsOver = 1;
    else
        RaiseTick(Actor, Tick);
}

static void TickState(AActor* Actor, FTick& Tick)
{
    Actor->ProcessState(Tick.Seconds);
}

static void TickPhysics(AActor* Actor, FTick& Tick)
{
    if (Actor->Physics != PHYS_None && Actor->Role != ROLE_Autonomous)
        Actor->performPhysics(Tick.Seconds);
}

static void TickByRole(AActor* Actor, FTick& Tick)
{
    if (Tick.IsPredicted)
        Tick.Run(static_cast<APawn*>(Actor), PredictMove, RaiseTick);
    else if (Actor->RemoteRole == ROLE_Autonomous) // a pawn that a player on another machine moves
    {
        if (Actor->Role != ROLE_Authority)
            return;
        if (APlayerPawn* Pawn = Cast<APlayerPawn>(Actor))
            CopyTargetView(Pawn);
        TickTimer(Actor, Tick);
    }
    else if (Actor->Role >= ROLE_Simulated)
        Tick.Run(Actor, TickBehavior, TickState, TickTimer, TickLife, TickPhysics);
    else if (Actor->Physics == PHYS_Falling)
        Actor->performPhysics(Tick.Seconds);
}

// ---- Pawn updates ------------------------------------------------------------------------------------------

static void TickView(APawn* Pawn, FTick& Tick)
{
    if (Pawn->XLevel->IsPlayingDemo() && Pawn->Role == ROLE_Authority && !Pawn->bBehindView)
        if (APlayerPawn* Player = Cast<APlayerPawn>(Pawn))
            CopyTargetView(Player);
    if (!Pawn->bIsPlayer || Pawn->Role < ROLE_Autonomous)
        Pawn->ViewRotation = Pawn->Rotation;
    else if (Pawn->bScriptEyeHeight)
        Pawn->eventUpdateEyeHeight(Tick.Seconds);
}

static void CarryWeapon(APawn* Pawn, FTick& Tick)
{
    if (Pawn->Weapon)
        Pawn->XLevel->FarMoveActor(Pawn->Weapon, Pawn->Location);
}

static void ShowToOthers(APawn* Pawn, FTick& Tick)
{
    if (Pawn->SightCountdown < 0)
        Pawn->SightCountdown += 0.2f;
    Pawn->SightCountdown -= Tick.Seconds;
    if (Pawn->bIsPlayer && !Pawn->bHidden)
        Pawn->ShowSelf();
}

static void WatchEnemy(APawn* Pawn, FTick& Tick)
{
    if (Pawn->SightCountdown >= 0 || !Pawn->IsProbing(ENGINE_EnemyNotVisible))
        return;
    Pawn->CheckEnemyVisible();
    Pawn->SightCountdown = 0.1f;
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

static void TickPawnTimers(APawn* Pawn, FTick& Tick)
{
    if (CountDown(Pawn->PainCountdown, Tick.Seconds))
        Pawn->eventPainTimer();
    if (CountDown(Pawn->SpeechCountdown, Tick.Seconds))
        Pawn->eventSpeechTimer();
    if (Pawn->bWantsTactics)
        Pawn->eventUpdateTactics(Tick.Seconds);
}

static void TickPawn(AActor* Actor, FTick& Tick)
{
    APawn* Pawn = Actor->bPawnActor ? Cast<APawn>(Actor) : nullptr;
    if (!Pawn)
        return;
    Tick.Run(Pawn, TickView, CarryWeapon);
    if (Pawn->Role == ROLE_Authority && Tick.Type == LEVELTICK_All)
        Tick.Run(Pawn, ShowToOthers, WatchEnemy, TickPawnTimers);
}

// ---- Root motion -------------------------------------------------------------------------------------------

static void ApplyRootMotion(AActor* Actor, FTick& Tick)
{
    if (!Actor->bRootMotion || Actor->Role != ROLE_Authority || !Actor->Mesh)
        return;
    UMesh* Mesh = Actor->Mesh;
    FVector Remaining = Mesh->GetRootMovement(Actor);
    if (Remaining.IsZero())
        return;
    FCheckResult Hit;
    Actor->XLevel->MoveActor(Actor, Remaining, Actor->Rotation, Hit);
    Remaining *= 1 - Hit.Time;
    if (Hit.Time < 1 && !Actor->bDeleteMe)
    {
        const FVector Slide = Remaining - Hit.Normal * (Remaining | Hit.Normal);
        Actor->XLevel->MoveActor(Actor, Slide, Actor->Rotation, Hit);
        Remaining -= Slide * Hit.Time;
    }
    if (!Actor->bDeleteMe)
        Mesh->AdjustRootMovement(Actor, Remaining);
}

// ---- Complete tick of an actor -----------------------------------------------------------------------------

// Called before an actor's own tick: ticks its animation channels and its owner, on which the actor depends.
static void TickDependencies(AActor* Actor, FTick& Tick)
{
    for (AActor* Channel : {Actor->AnimChannel1, Actor->AnimChannel2})
        if (Channel)
            Channel->Tick(Tick.Seconds, Tick.Type);
    if (AActor* Owner = Actor->Owner; Owner && Owner->AnimChannel1 != Actor && Owner->AnimChannel2 != Actor)
        Owner->Tick(Tick.Seconds, Tick.Type);
}

// Ends the tick if the level is frozen, except for actors with bTickWhenFrozen. Still reads the input of
// players, so that they can use menus.
static void TickFrozen(AActor* Actor, FTick& Tick)
{
    Actor->bFrozenTick = 0;
    if (!Actor->XLevel->bFreezeActors)
        return;
    if (APlayerPawn* Pawn = Actor->GetPlayerPawn())
    {
        ReadInput(Pawn, Tick.Seconds);
        FinishInput(Pawn);
    }
    Actor->bFrozenTick = Actor->bTickWhenFrozen;
    Tick.IsOver = !Actor->bTickWhenFrozen;
}

// Moves a carried item along with its owner, because its sounds and its light come from its location.
static void FollowCarrier(AActor* Actor, FTick&)
{
    if (!Actor->bHidden || Actor->bCollideActors || !Actor->IsA(AInventory::StaticClass()))
        return;
    if (const APawn* Carrier = Cast<APawn>(Actor->Owner))
    {
        Actor->Location = Carrier->Location;
        Actor->Region = Carrier->Region;
    }
}

// Ends touches that the other actor no longer lists, because it has room for only four. All others end when one of the
// two actors moves (MoveActor).
static void EndUnlistedTouches(AActor* Actor, FTick&)
{
    for (AActor*& Touched : Actor->Touching)
        if (Touched && !Touched->IsTouching(Actor) && !Touched->IsOverlapping(Actor))
            Actor->EndTouch(Touched, 0);
}

// To save time, ends the tick of an actor with bCullTickUnseen if its zone wasn't drawn for five seconds.
static void CullUnseen(AActor* Actor, FTick& Tick)
{
    if (!Actor->bCullTickUnseen || Actor->Level->NetMode != NET_Alone)
        return;
    if (!Actor->bCullTickMoving && Actor->Physics != PHYS_None && Actor->Physics != PHYS_Rotating)
        return;
    const ULevel* Level = Actor->XLevel;
    const FTime LastDrawn = Level->ZoneDrawTimes[Actor->Region.ZoneNumber % std::size(Level->ZoneDrawTimes)];
    Tick.IsOver = (Level->TimeSeconds - LastDrawn).GetFloat() > 5;
}

// Ticks the actor. Sets bTickMark before anything else, so that actors that tick each other in a circle don't
// recurse forever.
INT AActor::Tick(FLOAT DeltaSeconds, ELevelTick TickType)
{
    guard(AActor::Tick);
    if (bTickMark == XLevel->TickMark)
        return 1;
    bTickMark = XLevel->TickMark;
    FTick Tick{DeltaSeconds, TickType};
    Tick.Run(this, TickDependencies, TickFrozen, FollowCarrier, EndUnlistedTouches, CullUnseen, TickAnimation,
             TickByRole, TickPawn, ApplyRootMotion);
    return 1;
    unguard;
}
