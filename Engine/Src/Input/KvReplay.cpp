// Recordings of the player's input. The file contains the start URL, followed by records: one byte each for
// key and action, and the event's value unless it is 0. Each frame starts with a record of its duration.

#include "Input/KvReplay.h"

#include "Core.h"

constexpr EInputKey FrameKey = EInputKey(250);
constexpr EInputAction FrameAction = IST_Axis;
constexpr BYTE HasDelta = 0x80;

UBOOL FReplay::OpenFile(const TCHAR* Name, UBOOL bRecord, const TCHAR* URL, FOutputDevice& Ar)
{
    guard(FReplay::OpenFile);
    if (Archive)
    {
        Ar.Logf(bRecording ? TEXT("Already recording: %s") : TEXT("Already replaying: %s"), *FileName);
        return 0;
    }
    FileName = FString(appUserDir()) + Name + TEXT(".rep");
    Archive = bRecord ? GFileManager->CreateFileWriter(*FileName) : GFileManager->CreateFileReader(*FileName);
    bRecording = bRecord;
    bInReplay = 0;
    FrameNum = 0;
    NextFrameDelta = 0;
    URLStr = URL;
    if (Archive)
        *Archive << URLStr;
    if (!Archive || Archive->IsError())
    {
        Ar.Logf(TEXT("Cannot %s file %s"), bRecord ? TEXT("create") : TEXT("open"), *FileName);
        Stop();
        return 0;
    }
    if (FInputEvent First; !bRecord)
        SerializeFrameInput(First); // reads the first record, which contains the duration of the first frame
    appSRand(1);
    return 1;
    unguard;
}

UBOOL FReplay::Stop()
{
    delete std::exchange(Archive, nullptr);
    bPaused = bInReplay = 0;
    return 1;
}

void FReplay::Pause(UBOOL bPause, INT Steps)
{
    bPaused = bPause;
    StepFrames = Steps;
}

void FReplay::WriteEvent(const FInputEvent& Event)
{
    BYTE Key = BYTE(Event.Key), Action = BYTE(Event.Action & ~HasDelta);
    FLOAT Delta = Event.Delta;
    if (Delta != 0)
        Action |= HasDelta;
    *Archive << Key << Action;
    if (Delta != 0)
        *Archive << Delta;
}

// Reads the next record of the recorded input. Returns 0 if the record is damaged, which ends the replay.
UBOOL FReplay::ReadEvent(FInputEvent& Event)
{
    BYTE Key = 0, Action = 0;
    FLOAT Delta = 0;
    *Archive << Key << Action;
    if (Action & HasDelta)
        *Archive << Delta;
    Event = {EInputKey(Key), EInputAction(Action & ~HasDelta), Delta};
    const UBOOL IsFrame = Event.Key == FrameKey && Event.Action == FrameAction;
    return !Archive->IsError() && Key < IK_MAX && std::isfinite(Delta) && (!IsFrame || Delta >= 0);
}

UBOOL FReplay::SerializeFrameTick(FLOAT& DeltaSeconds)
{
    guard(FReplay::SerializeFrameTick);
    if (Recording())
    {
        WriteEvent({FrameKey, FrameAction, DeltaSeconds});
        Archive->Flush();
        if (Archive->GetError())
        {
            GLog->Logf(TEXT("Recording ends: %s can't be written"), *FileName);
            Stop();
        }
    }
    else if (Replaying())
    {
        DeltaSeconds = NextFrameDelta;
        if (StepFrames > 0)
            StepFrames--;
    }
    FrameNum++;
    return 1;
    unguard;
}

UBOOL FReplay::SerializeFrameInput(FInputEvent& Event)
{
    guard(FReplay::SerializeFrameInput);
    if (!Archive)
        return 0;
    if (bRecording)
    {
        WriteEvent(Event);
        return 1;
    }
    if (Archive->AtEnd() || !ReadEvent(Event))
    {
        Stop(); // ends the replay; the game continues with live input
        return 0;
    }
    bInReplay = Event.Key != FrameKey || Event.Action != FrameAction;
    if (!bInReplay)
        NextFrameDelta = Event.Delta;
    return bInReplay;
    unguard;
}

UBOOL FReplay::SerializeFrameInput(EInputKey Key, EInputAction Action, FLOAT Delta)
{
    FInputEvent Event = {Key, Action, Delta};
    return SerializeFrameInput(Event);
}
