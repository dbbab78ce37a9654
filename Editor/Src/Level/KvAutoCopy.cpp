#include "KvAutoCopy.h"
#include <unistd.h>
#include "KvMapFile.h"

UBOOL FAutoCopy::Save()
{
    guard(FAutoCopy::Save);
    const FUndoTracker& Undo = *Editor.UndoTracker;
    if (!Editor.EditLevel || Undo.IsOpen() || GIsCriticalError || Undo.GetState() == State)
        return 1;
    if (!Undo.IsChanged()) // any more
    {
        Delete();
        return 1;
    }
    const FString NewFile = // other editors write there, too
        GetCopyFile(Editor, TEXT("Autosave"), FString::Printf(TEXT("-%i"), getpid()));
    try
    {
        WriteMap(Editor.EditLevel, NewFile);
    }
    catch (const TCHAR* Message)
    {
        GLog->Log(NAME_Warning, Message);
        if (!std::exchange(bIsToldOf, 1))
            GWarn->Logf(NAME_UserPrompt, TEXT("There is no automatic copy of the map: %s"), Message);
        return 0;
    }
    if (!(File == NewFile))
        Delete();
    File = NewFile;
    State = Undo.GetState();
    bIsToldOf = 0;
    return 1;
    unguard;
}

void FAutoCopy::Delete()
{
    if (File.Len())
        GFileManager->Delete(*File);
    File.Empty();
    State = 0;
}
