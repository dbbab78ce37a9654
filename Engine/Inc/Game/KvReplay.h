#pragma once
// Recordings of the player's input.

#include "Game/KvEngine.h"

// Records how long each frame took and what input came in it, and plays that back. Random numbers begin anew with a
// recording, so the same frames bring the same game. It owns the open file.
class ENGINE_API FReplay
{
public:
    // What doesn't pass through InputEvent is recorded with this action: typed keys, and the place of the mouse.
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

    // Files lie in the user's folder. Ar hears why one can't be opened.
    UBOOL Record(const TCHAR* Name, const TCHAR* URL, FOutputDevice& Ar)
    {
        return OpenFile(Name, 1, URL, Ar);
    }
    UBOOL Replay(const TCHAR* Name, FOutputDevice& Ar) { return OpenFile(Name, 0, TEXT(""), Ar); }
    UBOOL Stop();

    // Once a tick: writes the frame's time, or puts the recorded one in its place
    UBOOL SerializeFrameTick(FLOAT& DeltaSeconds);
    // Writes an event, or reads the next one of this frame. 0: there is none.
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
    INT StepFrames = 0; // that may still run while paused
    INT FrameNum = 0;
    FLOAT NextFrameDelta = 0;
};
