// Owners, bases and touches of actors.
//
// Each of the events raised here can destroy an actor or revert the change. So all data is consistent before
// an event is raised, and afterwards the code checks whether the actors and the change still exist.

#include <algorithm>
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"

// Returns 0 if the actor is being destroyed, otherwise 1. An actor that is being destroyed may not become
// another actor's owner, carry another actor, or begin to touch one.
static UBOOL IsAlive(const AActor* Actor)
{
    return !Actor->bDeleteMe && !Actor->bDestroying;
}

// ---- Owners ------------------------------------------------------------------------------------------------

UBOOL AActor::IsOwnedBy(const AActor* Other) const
{
    for (const AActor* Actor = this; Actor; Actor = Actor->Owner)
        if (Actor == Other)
            return 1;
    return 0;
}

AActor* AActor::GetTopOwner()
{
    AActor* Top = this;
    while (Top->Owner)
        Top = Top->Owner;
    return Top;
}

// Sets the actor's owner. Refuses an owner that this actor itself owns, directly or indirectly, because loops
// that follow the chain of owners would never end.
void AActor::SetOwner(AActor* NewOwner)
{
    guard(AActor::SetOwner);
    if (NewOwner && (!IsAlive(NewOwner) || NewOwner->IsOwnedBy(this)))
        return;
    AActor* OldOwner = std::exchange(Owner, NewOwner);
    if (!NewOwner)
        ChannelBone = 0;
    if (OldOwner)
        OldOwner->eventLostChild(this);
    if (NewOwner && Owner == NewOwner)
        NewOwner->eventGainedChild(this);
    unguard;
}

// ---- Bases that carry actors -------------------------------------------------------------------------------

UBOOL AActor::IsBasedOn(const AActor* Other) const
{
    for (const AActor* Actor = this; Actor; Actor = Actor->Base)
        if (Actor == Other)
            return 1;
    return 0;
}

// Counts one more actor that stands on this one. Returns 0 if BasedCount, a byte, is at its maximum. The
// level info carries any number of actors and doesn't count them.
UBOOL AActor::AddBasedActor()
{
    if (this == Level)
        return 1;
    if (BasedCount == 255)
        return 0;
    BasedCount++;
    return 1;
}

void AActor::SetBase(AActor* NewBase, UBOOL bNotifyActor)
{
    guard(AActor::SetBase);
    if (NewBase == Base || (NewBase && (NewBase->IsBasedOn(this) || !IsAlive(NewBase) || !IsAlive(this))))
        return;
    if (NewBase && !NewBase->AddBasedActor())
        return;
    AActor* OldBase = std::exchange(Base, NewBase);
    if (OldBase && OldBase != Level)
        OldBase->BasedCount--;

    if (OldBase && OldBase != Level)
        OldBase->eventDetach(this);
    if (NewBase && NewBase != Level && Base == NewBase)
        NewBase->eventAttach(this);
    if (bNotifyActor && Base == NewBase)
        eventBaseChange();
    unguard;
}

// ---- Touching actors ---------------------------------------------------------------------------------------

static INT GetImportance(const AActor* Actor)
{
    return Actor->IsPlayer() ? 2 : Actor->IsA(APawn::StaticClass()) ? 1 : 0;
}

// Tries to make room for Other in Touching, the full list of actors that this actor touches. Removes all actors whose
// Physics is PHYS_None. If there are none, removes the least important actor if Other is more important.
//
// The removed actors still list this one until it leaves them. So five triggers at one place each fire once, and
// keep their gates open.
void AActor::FreeTouchSlot(AActor* Other)
{
    const auto Free = [this](AActor*& Slot) { eventUnTouch(std::exchange(Slot, nullptr)); };
    UBOOL HasFreed = 0;
    for (AActor*& Slot : Touching)
    {
        checktext(!Slot || Slot->IsValid(), "Actor->Touching[i]->IsValid()");
        if (Slot && Slot->Physics == PHYS_None)
        {
            Free(Slot);
            HasFreed = 1;
        }
    }
    if (HasFreed)
        return;
    AActor*& Least = *std::ranges::min_element(Touching, {}, GetImportance);
    if (GetImportance(Least) < GetImportance(Other))
        Free(Least);
}

AActor** AActor::FindTouchSlot()
{
    AActor** Free = nullptr;
    for (AActor*& Slot : Touching)
        if (!Slot)
            Free = &Slot;
    return Free;
}

// Adds Other to the list of actors that this one touches, and raises the event Touch. The event's script can
// end the touch at once, or destroy one of the two actors. In these cases, returns 0.
UBOOL AActor::TouchTo(AActor* Other)
{
    guard(TouchTo);
    if (IsTouching(Other))
        return 1;
    if (!FindTouchSlot())
        FreeTouchSlot(Other);
    if (!IsAlive(this) || !IsAlive(Other))
        return 0;
    AActor** Slot = FindTouchSlot();
    if (!Slot || IsTouching(Other))
        return 1;
    *Slot = Other;
    eventTouch(Other);
    return IsTouching(Other) && IsAlive(this) && IsAlive(Other);
    unguard;
}

UBOOL AActor::IsTouching(const AActor* Other) const
{
    return std::find(std::begin(Touching), std::end(Touching), Other) != std::end(Touching);
}

void AActor::BeginTouch(AActor* Other)
{
    guard(AActor::BeginTouch);
    checkthat(Other);
    checktext(Other != this, "Actor!=Other");
    if (IsAlive(this) && IsAlive(Other) && TouchTo(Other))
        Other->TouchTo(this);
    unguard;
}

void AActor::EndPastTouches()
{
    for (AActor*& Touched : Touching)
        if (Touched && !IsOverlapping(Touched))
            EndTouch(Touched, 0);
}

void AActor::EndTouch(AActor* Other, UBOOL bNoNotifySelf)
{
    guard(AActor::EndTouch);
    checktext(Other != this, "Other!=this");
    const auto Forget = [](AActor* Actor, AActor* Touched)
    {
        AActor** Slot = std::find(std::begin(Actor->Touching), std::end(Actor->Touching), Touched);
        if (Slot == std::end(Actor->Touching))
            return false;
        *Slot = nullptr;
        return true;
    };
    const bool WasTouchingOther = Forget(this, Other);
    const bool WasTouchedByOther = Forget(Other, this);
    if (WasTouchingOther && !bNoNotifySelf)
        eventUnTouch(Other);
    if (WasTouchedByOther && !Other->IsTouching(this))
        Other->eventUnTouch(this);
    unguard;
}
