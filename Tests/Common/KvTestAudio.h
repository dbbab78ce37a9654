/*
 * Turns requests for sound and music into lines of text that a test can compare. The overrides for
 * playing, stopping and modifying pass their arguments to RecordCall, which appends to Calls in
 * order of arrival; the others do nothing or return a fixed value.
 */
#pragma once
#include "Engine.h"

// An audio device that only records its calls. Tests that use it need KV_IMPLEMENT_CLASS(UTestAudio).
class UTestAudio : public UAudioSubsystem
{
    KV_OBJECT_CLASS(UTestAudio, UAudioSubsystem, CLASS_Transient)
public:
    UBOOL Exec(const TCHAR*, FOutputDevice&) override { return 0; }
    UBOOL Init() override { return 1; }
    void SetViewport(UViewport*) override {}
    UViewport* GetViewport() override { return nullptr; }
    void Update(FSceneNode*) override {}
    void PostRender(FSceneNode*) override {}
    void ForgetSound(USound*, INT) override {}
    void ActorDestroyed(AActor*) override {}
    void PlaySound(AActor* Actor, INT Id, USound*, FVector, FLOAT Volume, FLOAT Radius, FLOAT Pitch,
                   INT Flags, INT, INT) override
    {
        // Subtracting 16 times the actor's index keeps the text independent of the actor's place
        // in the level: for index 5, Id 83 is recorded as 3. Without an actor, Id is recorded
        // unchanged.
        RecordCall(TEXT("play %i %.2f %.0f %.2f %x"), Actor ? Id - Actor->GetIndex() * 16 : Id, Volume,
                   Radius, Pitch, Flags);
    }
    void StopSound(AActor* Actor, INT Id, FLOAT FadeTime, INT) override
    {
        // Unlike PlaySound, this needs an actor.
        RecordCall(TEXT("stop %i %.1f"), Id - Actor->GetIndex() * 16, FadeTime);
    }
    UBOOL ModifySound(AActor* Actor, INT Id, FLOAT Seconds, INT What, FLOAT Value) override
    {
        // The text has Value before Seconds, the reverse of the parameters.
        RecordCall(TEXT("modify %i %i %.1f %.1f"), Id - Actor->GetIndex() * 16, What, Value, Seconds);
        return 1;
    }
    INT PlayMusic(FString Song, FLOAT FadeTime) override
    {
        RecordCall(TEXT("song %s %.1f"), *Song, FadeTime);
        // A fixed handle, so stopping this song later is recorded as "end 7".
        return 7;
    }
    void StopMusic(INT Handle, FLOAT FadeTime) override { RecordCall(TEXT("end %i %.1f"), Handle, FadeTime); }
    void StopAllMusic(FLOAT FadeTime) override { RecordCall(TEXT("end all %.1f"), FadeTime); }

    template<class... T>
    void RecordCall(const TCHAR* Format, const T&... Args)
    {
        Calls.push_back(appToUtf8(*FString::Printf(Format, Args...)));
    }
    std::vector<std::string> Calls;
};
