#pragma once
// The audio device, which plays sounds through OpenAL.

#include "KvEcho.h"
#include "KvVoice.h"

class KV_EXPORT KV_RECORD UALAudioSubsystem : public UAudioSubsystem
{
    KV_OBJECT_CLASS(UALAudioSubsystem, UAudioSubsystem, CLASS_Config)
public:
    // Audio settings, stored in the configuration file. The setting Channels beside them is for Core: the
    // number of songs and compressed sounds that can be streamed at the same time.
    UBOOL UseEAX;                   // enables reverb effects
    FLOAT SoundVolume, MusicVolume; // volumes from 0 to 1

    void StaticConstructor();
    void Destroy() override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override; // handles the console command "RestartSounds"

    UBOOL Init() override;
    void SetViewport(UViewport* InViewport) override;
    UViewport* GetViewport() override { return Viewport; }
    void Update(FSceneNode* Frame) override;
    void PostRender(FSceneNode* Frame) override {}
    void CleanUp() override;

    void PlaySound(AActor* Actor, INT Id, USound* Sound, FVector Location, FLOAT Volume, FLOAT Radius,
                   FLOAT Pitch, INT Flags, INT Unused1, INT Unused2) override;
    void StopSound(AActor* Actor, INT Id, FLOAT FadeTime, INT Unused) override;
    UBOOL ModifySound(AActor* Actor, INT Id, FLOAT Seconds, INT What, FLOAT Value) override;
    void ForgetSound(USound* Sound, INT Instance) override;
    void ActorDestroyed(AActor* Actor) override;

    INT PlayMusic(FString Song, FLOAT FadeTime) override;
    void StopMusic(INT Handle, FLOAT FadeTime) override;
    void StopAllMusic(FLOAT FadeTime) override;

private:
    void Close();
    template<class T>
    void EndVoices(T&& ShouldEnd);
    void EndSounds(); // ends all sounds except music
    FVoice* FindVoice(EVoiceKind Kind, const AActor* Actor, INT Slot);
    FVoice* AddVoice(const FVoiceParms& Parms);

    void UpdateListener(const FSceneNode* Frame);
    void UpdateAmbient(ULevel* Level);
    void UpdateSurroundings(ULevel* Level, FVoice* Voice);
    const AActor* GetListener() const;

    ALCdevice* Device = nullptr;
    ALCcontext* Context = nullptr;
    UViewport* Viewport = nullptr;
    FEcho Echo;
    TArray<FVoice*> Voices; // the playing sounds, owned by this object
    FVector ListenerLocation{0, 0, 0};
    FTime LastUpdate;
    INT LastSong = 0;   // handle of the song that was started last
    INT NextTraced = 0; // index of the next voice to check for walls between it and the listener
};

template<class T>
void UALAudioSubsystem::EndVoices(T&& ShouldEnd)
{
    for (INT i = Voices.Num() - 1; i >= 0; i--)
        if (ShouldEnd(Voices(i)))
        {
            delete Voices(i);
            Voices.Remove(i);
        }
}
