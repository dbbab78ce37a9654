#pragma once
// Recording and replay of the player's input.

#include "Game/KvEngine.h"

// Records the duration and the input of each frame, and replays them. The random numbers are reset at the
// start, so the same input leads to the same game. Owns the file of the recording.
class ENGINE_API FReplay
{
public:
    struct FInputEvent
    {
        EInputKey Key;
        EInputAction Action;
        FLOAT Delta;
    };

    FReplay() = default;
    ~FReplay() { Stop(); }
    FReplay(const FReplay&) = delete;
    FReplay& operator=(const FReplay&) = delete;

    // Start recording or replaying a file in the user's folder. Return 0 if the file can't be opened, and
    // write the reason to Ar.
    UBOOL Record(const TCHAR* Name, const TCHAR* URL, FOutputDevice& Ar)
    {
        return OpenFile(Name, 1, URL, Ar);
    }
    UBOOL Replay(const TCHAR* Name, FOutputDevice& Ar) { return OpenFile(Name, 0, TEXT(""), Ar); }
    UBOOL Stop();

    // Called once a tick. Writes the frame's duration to the recording, or reads it from there in a replay.
    UBOOL SerializeFrameTick(FLOAT& DeltaSeconds);
    // Writes an input event to the recording, or reads the frame's next event in a replay. Returns 0 if there
    // is none.
    UBOOL SerializeFrameInput(FInputEvent& Event);
    UBOOL SerializeFrameInput(EInputKey Key, EInputAction Action, FLOAT Delta);

    void Pause(UBOOL bPause, INT Steps);

    UBOOL Recording() const { return Archive && bRecording; }
    UBOOL Replaying() const { return Archive && !bRecording; }
    // whether the engine is handling recorded events at the moment
    UBOOL InReplay() const { return bInReplay; }
    UBOOL IsPauseSet() const { return bPaused; }
    UBOOL Paused() const { return bPaused && !StepFrames; }
    const FString& GetFileName() const { return FileName; }
    const FString& GetURLStr() const { return URLStr; }
    INT GetFrameNum() const { return FrameNum; }

private:
    UBOOL OpenFile(const TCHAR* Name, UBOOL bRecord, const TCHAR* URL, FOutputDevice& Ar);
    UBOOL ReadEvent(FInputEvent& Event);
    void WriteEvent(const FInputEvent& Event);

    FString FileName;
    FArchive* Archive = nullptr;
    FString URLStr;
    UBOOL bRecording = 0;
    UBOOL bInReplay = 0;
    UBOOL bPaused = 0;
    INT StepFrames = 0; // number of frames to play before the replay pauses again, for single steps
    INT FrameNum = 0;
    FLOAT NextFrameDelta = 0;
};
