#pragma once
// Plays sounds and songs for browsers: one of each at a time, and no sounds of the level.

#include "KvEditorEngine.h"

class FPreviewSound
{
public:
    explicit FPreviewSound(UEditorEngine& InEditor) : Editor(InEditor) {}
    ~FPreviewSound();

    // Both stop what they played before. They throw a message if no sound can be played.
    void Play(USound* Sound);           // null: only stops the last one
    void PlaySong(const FString& Song); // the name that the game uses; empty: only stops the last one
    void Tick();

private:
    UAudioSubsystem& GetAudio();

    UEditorEngine& Editor;
    UViewport* Listener = nullptr; // has neither window nor actor
};
