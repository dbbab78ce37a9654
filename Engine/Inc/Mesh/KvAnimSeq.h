#pragma once
// Animation sequences, which script plays by name.

#include "KvEngineTypes.h"

// A script function that is called while a sequence plays. Time is a fraction of the sequence, from 0 to 1.
struct ENGINE_API FMeshAnimNotify
{
    FLOAT Time;
    FName Function;

    friend FArchive& operator<<(FArchive& Ar, FMeshAnimNotify& Notify)
    {
        return Ar << Notify.Time << Notify.Function;
    }
};

struct ENGINE_API FMeshAnimSeq
{
    FName Name;
    FName Group;
    INT StartFrame;
    INT NumFrames;
    FLOAT Rate = 30; // speed of the sequence, in animation frames per second
    TArray<FMeshAnimNotify> Notifies;

    friend FArchive& operator<<(FArchive& Ar, FMeshAnimSeq& Seq)
    {
        return Ar << Seq.Name << Seq.Group << Seq.StartFrame << Seq.NumFrames << Seq.Notifies << Seq.Rate;
    }
};
