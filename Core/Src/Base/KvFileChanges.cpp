#include "Base/KvFileChanges.h"
#include "Core.h"

static constexpr const TCHAR* JournalName = TEXT("Changes.lst");
static constexpr const TCHAR* NewFilePattern = TEXT("Change*.tmp");

FFileChanges::FFileChanges(const FString& InFolder) : Folder(InFolder)
{
    ApplyJournal(Folder);
    for (const FString& Leftover : GFileManager->FindFiles(*(Folder * NewFilePattern), 1, 0))
        GFileManager->Delete(*(Folder * Leftover));
}

FFileChanges::~FFileChanges()
{
    for (const FChange& Change : Changes)
        if (Change.NewFile)
            GFileManager->Delete(*(Folder * Change.NewFile));
}

// Returns the path for a new file that will replace Name. No path is used twice: another program may still be
// applying the changes of an old journal, and must not find newer files under the paths that the journal
// lists.
FString FFileChanges::Replace(const FString& Name)
{
    const FString NewFile = FString::Printf(TEXT("Change%s.tmp"), *appCreateGuid().String());
    Changes.AddItem({NewFile, Name});
    return Folder * NewFile;
}

void FFileChanges::Delete(const FString& Name)
{
    Changes.AddItem({FString(), Name});
}

UBOOL FFileChanges::Commit()
{
    guard(FFileChanges::Commit);
    if (!Changes.Num())
        return 1;
    FString Journal;
    for (const FChange& Change : Changes)
    {
        if (Change.NewFile && !appSyncFile(*(Folder * Change.NewFile)))
            return 0;
        Journal += Change.NewFile + TEXT("=") + Change.Name + TEXT("\r\n");
    }
    const FString NewJournal = Replace(JournalName);
    if (!appSaveStringToFile(Journal, *NewJournal) || !appSyncFile(*NewJournal) ||
        !GFileManager->Move(*(Folder * JournalName), *NewJournal, 1, 1))
        return 0;
    appSyncFile(*Folder);
    Changes.Empty();
    ApplyJournal(Folder);
    return 1;
    unguard;
}

// Returns whether a file name has no path. The journal of file changes may name only files of its own folder:
// it is untrusted, because people exchange saved games.
static UBOOL IsPlainName(const FString& Name)
{
    return Name && appGetFilePart(*Name) == *Name && Name != TEXT("..") && Name != TEXT(".");
}

// Makes the file changes that the journal lists, then deletes the journal. An interrupted earlier call may
// have made some of them already.
void FFileChanges::ApplyJournal(const FString& Folder)
{
    guard(FFileChanges::ApplyJournal);
    FString Journal;
    if (!appLoadFileToString(Journal, *(Folder * JournalName)))
        return;
    const TCHAR* Lines = *Journal;
    for (FString Line, NewFile, Name; ParseLine(&Lines, Line, 1);)
    {
        if (!Line.Split(TEXT("="), &NewFile, &Name) || !IsPlainName(Name))
            continue;
        if (!NewFile)
            GFileManager->Delete(*(Folder * Name), 0, 1);
        else if (IsPlainName(NewFile) && appFileExists(*(Folder * NewFile)) &&
                 !GFileManager->Move(*(Folder * Name), *(Folder * NewFile), 1, 1))
            return;
    }
    appSyncFile(*Folder);
    GFileManager->Delete(*(Folder * JournalName));
    unguard;
}
