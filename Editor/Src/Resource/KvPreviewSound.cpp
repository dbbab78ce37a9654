#include "KvPreviewSound.h"

#include "KvEditorCommand.h"
#include "KvResources.h"
#include "Sound/KvAudio.h"

// ---- Audio device and listener -----------------------------------------------------------------------------

// A viewport for the audio device, which plays sounds as heard from a viewport. It has no actor, so no sounds
// of the level are heard.
class UListener : public UViewport
{
    KV_OBJECT_CLASS(UListener, UViewport, CLASS_Transient)
public:
    UBOOL IsFullscreen() override { return 0; }
    DWORD GetWindowHandle() override { return 0; }
    void RequestRepaint(UBOOL) override {}
    void OpenWindow(DWORD, UBOOL, INT, INT, INT, INT) override {}
    void CloseWindow() override {}
    void UpdateInput(UBOOL) override {}
    void SetMouseCapture(UBOOL, UBOOL, UBOOL) override {}
};
KV_IMPLEMENT_CLASS(UListener)

FPreviewSound::~FPreviewSound()
{
    delete std::exchange(Editor.Audio, nullptr);
    if (Listener)
        Listener->RemoveFromRoot();
}

UAudioSubsystem& FPreviewSound::GetAudio()
{
    if (!Editor.Audio && Editor.Client)
        Editor.InitAudio();
    if (!Editor.Audio)
        appThrowf(TEXT("No sound can be played: this machine has no sound device, or sound is switched off"));
    if (!Listener)
    {
        Listener =
            static_cast<UViewport*>(UObject::StaticConstructObject(UListener::StaticClass(), Editor.Client));
        // The audio device needs a viewport, because it plays sounds as they are heard from there. The
        // viewport Listener exists only for this purpose and has no window. So it is removed from the list of
        // viewports that the client draws.
        Editor.Client->Viewports.RemoveItem(Listener);
        Listener->AddToRoot();
    }
    if (Editor.Audio->GetViewport() != Listener)
        Editor.Audio->SetViewport(Listener);
    return *Editor.Audio;
}

void FPreviewSound::Tick()
{
    if (!Listener)
        return;
    FSceneNode Frame;
    Frame.Viewport = Listener;
    Frame.Coords = GMath.ViewCoords;
    Editor.Audio->Update(&Frame);
}

// ---- Playing sounds and songs ------------------------------------------------------------------------------

static constexpr INT Slot = 2;

void FPreviewSound::Play(USound* Sound)
{
    guard(FPreviewSound::Play);
    UAudioSubsystem& Audio = GetAudio();
    Audio.StopSound(nullptr, Slot, 0, 0);
    if (Sound)
        Audio.PlaySound(nullptr, Slot, Sound, FVector(0, 0, 0), 1, 1, 1, Sound->Flags | SOUND_Own, 0, 0);
    unguard;
}

void FPreviewSound::PlaySong(const FString& Song)
{
    guard(FPreviewSound::PlaySong);
    UAudioSubsystem& Audio = GetAudio();
    Audio.StopAllMusic(0);
    if (Song && !Audio.PlayMusic(Song, 0))
        appThrowf(TEXT("There is no song %s"), *Song);
    unguard;
}

static UBOOL IsNone(const FString& Name)
{
    return !Name || Name == TEXT("None");
}

static void PlaySound(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("NAME="));
    USound* Sound = IsNone(Name) ? nullptr : FindResource<USound>(Editor, Name);
    if (!Sound && !IsNone(Name))
        appThrowf(TEXT("There is no sound %s"), *Name);
    Editor.PreviewSound->Play(Sound);
}

static void PlaySong(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("NAME="));
    Editor.PreviewSound->PlaySong(IsNone(Name) ? FString() : Name);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("AUDIO PLAY"), PlaySound, 0, nullptr},
    {TEXT("MUSIC PLAY"), PlaySong, 0, nullptr},
};
static const FEditorTables Tables(Commands);
