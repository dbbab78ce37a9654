#pragma once
// A native class that waits and iterates, for texts to extend.

#include "KvAssembler.h"
#include "KvMemberTable.h"

class KV_EXPORT KV_RECORD ULab : public UObject
{
    KV_OBJECT_CLASS(ULab, UObject, 0)
public:
    FLOAT TimeLeft;

    void ProcessState(FLOAT DeltaSeconds) override;
    void execSleep(FFrame& Stack, void* Result);
    void execPollSleep(FFrame& Stack, void* Result);
    void execUpto(FFrame& Stack, void* Result);

    static void Declare();
};
