#pragma once
// Lets the user listen to the sounds and songs that the editor's browsers list. At most one sound and one
// song play at the same time. The sounds of actors in the edited level aren't played.

#include "KvEditorEngine.h"

class FPreviewSound
{
public:
    explicit FPreviewSound(UEditorEngine& InEditor) : Editor(InEditor) {}
    ~FPreviewSound();

    // Play and PlaySong stop the last sound or song before they play the new one. They throw a message if no
    // sound can be played.
    void Play(USound* Sound); // if Sound is null, only stops the last sound
    // Song is the name of the song's file, without folder and extension. If Song is empty, PlaySong only
    // stops the last song.
    void PlaySong(const FString& Song);
    void Tick();

private:
    UAudioSubsystem& GetAudio();

    UEditorEngine& Editor;
    UViewport* Listener = nullptr; // viewport for which the audio device plays; has no window or actor
};
