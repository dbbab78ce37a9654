#pragma once
// Recording and replay of the player's input.

#include "Game/KvEngine.h"

// Records the duration and the input of each frame, and replays them. The random numbers are reset at the
// start, so the same input leads to the same game. Owns the open file.
class ENGINE_API FReplay
{
public:
    // The action of recorded input that bypasses InputEvent: typed characters and the mouse position.
    static constexpr EInputAction IST_Direct = EInputAction(5);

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

    // Files are stored in the user's folder. If one can't be opened, the reason is written to Ar.
    UBOOL Record(const TCHAR* Name, const TCHAR* URL, FOutputDevice& Ar)
    {
        return OpenFile(Name, 1, URL, Ar);
    }
    UBOOL Replay(const TCHAR* Name, FOutputDevice& Ar) { return OpenFile(Name, 0, TEXT(""), Ar); }
    UBOOL Stop();

    // Called once a tick: writes the frame's duration, or replaces it with the recorded one
    UBOOL SerializeFrameTick(FLOAT& DeltaSeconds);
    // Writes an event, or reads the next one of this frame. Returns 0 if there is none.
    UBOOL SerializeFrameInput(FInputEvent& Event);
    UBOOL SerializeFrameInput(EInputKey Key, EInputAction Action, FLOAT Delta);

    void Pause(UBOOL bPause, INT Steps);

    UBOOL Recording() const { return Archive && bRecording; }
    UBOOL Replaying() const { return Archive && !bRecording; }
    UBOOL InReplay() const { return bInReplay; } // recorded events are being delivered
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
    INT StepFrames = 0; // number of frames to run while paused
    INT FrameNum = 0;
    FLOAT NextFrameDelta = 0;
};
