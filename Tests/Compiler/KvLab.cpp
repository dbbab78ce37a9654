/*
 * Runs the state code of ULab. Sleep stores a time and a latent action, ProcessState polls this
 * action at the start of each call, and statements run again once it is cleared. Upto drives the
 * body of a foreach loop.
 */
#include "KvLab.h"

KV_IMPLEMENT_CLASS(ULab)
#define KV_CLASS ULab
#define KV_MEMBERS "KvLabMembers.h"
#include "Members/KvDeclareClass.h"

void ULab::ProcessState(FLOAT DeltaSeconds)
{
    FScriptEntry Entry;
    FStateFrame& Frame = *GetStateFrame();
    if (Frame.LatentAction)
        GNatives[Frame.LatentAction](this, Frame, &DeltaSeconds);
    while (Frame.Code && !Frame.LatentAction)
        Frame.RunStatement();
}

KV_FUNCTION(void, ULab, Sleep, (FLOAT Seconds))
{
    TimeLeft = Seconds;
    GetStateFrame()->LatentAction = NATIVE_PollSleep;
}
// Result carries an input here: ProcessState passes the address of its DeltaSeconds in it.
void ULab::execPollSleep(FFrame& Stack, void* Result)
{
    TimeLeft -= *static_cast<FLOAT*>(Result);
    if (TimeLeft <= 0)
        GetStateFrame()->LatentAction = 0;
}

// An iterator over the numbers from 0 to Max - 1.
KV_FUNCTION(void, ULab, Upto, (FFrame & Stack, INT Max, TParmRef<INT>& Number))
{
    INT i = 0;
    for (FIteratorLoop Loop(Stack); i < Max; i++)
    {
        *Number = i;
        if (!Loop.RunBody())
            return;
    }
}
