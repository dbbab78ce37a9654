// Tells the audio device how walls and zones affect ambient sounds. For other sounds, see CheckHearSound in
// KvSoundNatives.cpp.

#include "Level/KvLevel.h"
#include "World/KvModel.h"

UBOOL ULevel::IsAudibleAt(FVector Source, FVector Listener, AActor* SourceActor, ESoundOcclusion Occlusion)
{
    guard(ULevel::IsAudibleAt);
    switch (Occlusion)
    {
    case OCCLUDE_Default:
    case OCCLUDE_World: return Model->FastLineCheck(Source, Listener);
    case OCCLUDE_WorldAndMovers:
    {
        FCheckResult Hit;
        return SingleLineCheck(Hit, SourceActor, Source, Listener, TRACE_Solid);
    }
    default: return 1;
    }
    unguard;
}

FLOAT ULevel::CalculateRadiusMultiplier(INT ZoneA, INT ZoneB)
{
    guard(AActor::CalculateRadiusMultiplier);
    const INT Steps = ZoneDist[ZoneA][ZoneB];
    return FLOAT(appPow(0.85, Steps * Steps));
    unguard;
}
