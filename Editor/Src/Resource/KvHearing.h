#pragma once
// Sounds and songs as browsers play them: one of each at a time, and nothing of the level.

#include "KvEditorEngine.h"

class FHearing
{
public:
    explicit FHearing(UEditorEngine& InEditor) : Editor(InEditor) {}
    ~FHearing();

    // Each ends what it played before. Throws a message if there is no sound.
    void Play(USound* Sound);           // null: silence
    void PlaySong(const FString& Song); // as the game names it; empty: silence
    void Tick();

private:
    UAudioSubsystem& GetAudio();

    UEditorEngine& Editor;
    UViewport* Listener = nullptr; // has neither window nor actor
};
