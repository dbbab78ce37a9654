// State code of actors, and its latent functions, which can take several ticks.

#include "Actor/KvActor.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvVisit.h"

void AActor::InitExecution()
{
    guard(AActor::InitExecution);
    Super::InitExecution();
    checktext(GetStateFrame(), "GetStateFrame()");
    checktext(GetStateFrame()->Object == this, "GetStateFrame()->Object==this");
    checktext(GetLevel(), "GetLevel()!=NULL");
    checktext(GetLevel()->Actors(0), "GetLevel()->Actors(0)!=NULL");
    checktext(GetLevel()->Actors(0) == Level, "GetLevel()->Actors(0)==Level");
    checktext(Level, "Level!=NULL");
    unguard;
}

// Maximum number of state changes in one tick. Code that changes states more often continues in the next
// tick.
constexpr INT MAX_STATE_CHANGES = 4;

void AActor::ProcessState(FLOAT DeltaSeconds)
{
    FStateFrame* Frame = GetStateFrame();
    if (!GIsScriptable || !Frame || !Frame->Code || IsPendingKill() ||
        (Role < ROLE_Authority && !(Frame->StateNode->StateFlags & STATE_Simulated)))
        return;

    UState* OldState = Frame->StateNode;
    guard(AActor::ProcessState);
    const FScriptEntry Entry;
    try
    {
        if (Frame->LatentAction)
            GNatives[Frame->LatentAction](this, *Frame, &DeltaSeconds);
        for (INT Changes = 0;
             Changes <= MAX_STATE_CHANGES && !bDeleteMe && Frame->Code && !Frame->LatentAction;)
        {
            OldState = Frame->StateNode;
            Frame->RunStatement();
            Changes += Frame->StateNode != OldState;
        }
    }
    catch (const TCHAR* Message)
    {
        FVisit::Catch(Message);
    }
    unguardf((TEXT("Object %s, Old State %s, New State %s"), GetFullName(), OldState->GetFullName(),
              Frame->StateNode->GetFullName()));
}

// ---- Latent functions: sleeping and waiting ----------------------------------------------------------------

KV_FUNCTION(void, AActor, Sleep, (FLOAT Seconds))
{
    SleepTime = Seconds;
    GetStateFrame()->LatentAction = NATIVE_PollSleep;
}

// Called in each tick during a Sleep. Ends the Sleep at the tick closest to the requested time.
void AActor::execPollSleep(FFrame& Stack, void* Result)
{
    const FLOAT DeltaSeconds = *static_cast<FLOAT*>(Result);
    SleepTime -= DeltaSeconds;
    if (SleepTime < DeltaSeconds * 0.5f)
        GetStateFrame()->LatentAction = 0;
}

// Lets the actor's state code wait for the end of its animation. With a bone's name, the state code of that
// bone's animation channel waits instead.
KV_FUNCTION(void, AActor, FinishAnim, (FName BoneName))
{
    AActor* Target = BoneName == NAME_None ? this : FindAnimChannel(BoneName);
    if (!Target || (Target == this && BoneName != NAME_None))
        return;
    if (Target->bAnimLooping)
        Target->bAnimLooping = Target->bAnimDone = 0;
    if (Target->IsAnimating() && Target->AnimPosition < Target->AnimEndPosition && Target->GetStateFrame())
        Target->GetStateFrame()->LatentAction = NATIVE_PollFinishAnim;
}

void AActor::execPollFinishAnim(FFrame& Stack, void* Result)
{
    if (bAnimDone)
        GetStateFrame()->LatentAction = 0;
}

KV_FUNCTION(void, AActor, FinishInterpolation, ())
{
    GetStateFrame()->LatentAction = NATIVE_PollFinishInterpolation;
}

void AActor::execPollFinishInterpolation(FFrame& Stack, void* Result)
{
    if (!bKeyInterpolating)
        GetStateFrame()->LatentAction = 0;
}
