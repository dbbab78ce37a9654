#include "KvAutoCopy.h"
#include <unistd.h>
#include "KvMapFile.h"

// Other editors write there, too, and a killed one may have had the number that this process has got.
FString FAutoCopy::ChooseFile() const
{
    for (INT Number = 1;; Number++)
    {
        const FString Suffix = Number == 1 ? FString::Printf(TEXT("-%i"), getpid())
                                           : FString::Printf(TEXT("-%i-%i"), getpid(), Number);
        const FString Name = GetCopyFile(Editor, TEXT("Autosave"), Suffix);
        if (Name == File || GFileManager->FileSize(*Name) < 0)
            return Name;
    }
}

UBOOL FAutoCopy::Save()
{
    guard(FAutoCopy::Save);
    const FUndoTracker& Undo = *Editor.UndoTracker;
    bIsDue = Undo.IsOpen();
    if (!Editor.EditLevel || Undo.IsOpen() || GIsCriticalError || Undo.GetState() == State)
        return 1;
    if (!Undo.IsChanged()) // any more
    {
        Delete();
        return 1;
    }
    const FString NewFile = ChooseFile();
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

void FAutoCopy::Tick()
{
    if (bIsDue && !Editor.UndoTracker->IsOpen())
        Save();
}

void FAutoCopy::Delete()
{
    if (File.Len())
        GFileManager->Delete(*File);
    File.Empty();
    State = 0;
}
