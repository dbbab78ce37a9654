#include "KvLab.h"

enum
{
    Sleep = 256,
    Upto = 304,
    PollSleep = 384
};

KV_IMPLEMENT_CLASS(ULab)
KV_IMPLEMENT_NATIVE(ULab, Sleep, Sleep)
KV_IMPLEMENT_NATIVE(ULab, PollSleep, PollSleep)
KV_IMPLEMENT_NATIVE(ULab, Upto, Upto)

void ULab::ProcessState(FLOAT DeltaSeconds)
{
    FScriptEntry Entry;
    FStateFrame& Frame = *GetStateFrame();
    if (Frame.LatentAction)
        GNatives[Frame.LatentAction](this, Frame, &DeltaSeconds);
    while (Frame.Code && !Frame.LatentAction)
        Frame.RunStatement();
}

void ULab::execSleep(FFrame& Stack, void* Result)
{
    TimeLeft = Stack.Parm<FLOAT>();
    Stack.FinishParms();
    GetStateFrame()->LatentAction = PollSleep;
}

void ULab::execPollSleep(FFrame& Stack, void* Result)
{
    TimeLeft -= *static_cast<FLOAT*>(Result);
    if (TimeLeft <= 0)
        GetStateFrame()->LatentAction = 0;
}

// Gives the numbers below Max.
void ULab::execUpto(FFrame& Stack, void* Result)
{
    const INT Max = Stack.Parm<INT>();
    TParmRef<INT> Number = Stack.ParmRef<INT>();
    Stack.FinishParms();
    INT i = 0;
    for (FIteratorLoop Loop(Stack); i < Max; i++)
    {
        *Number = i;
        if (!Loop.RunBody())
            return;
    }
}

void ULab::Declare()
{
    DeclareProperty(StaticClass(), TEXT("float TimeLeft"))->Offset = offsetof(ULab, TimeLeft);
    ExportNativeClass(StaticClass());
    DeclareNative(StaticClass(), Sleep, TEXT("Sleep"), TEXT("void(float Seconds)"));
    DeclareNative(StaticClass(), Upto, TEXT("Upto"), TEXT("void(int Max, out int Number)"));
}
