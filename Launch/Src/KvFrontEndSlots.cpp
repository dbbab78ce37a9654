// Save slots, and the pages that list them.

#include "Base/KvFileChanges.h"
#include "KvFrontEndIds.h"
#include "KvGameMenu.h"

// ---- Save slot folders -------------------------------------------------------------------------------------

class FFolderLock
{
public:
    explicit FFolderLock(const FString& Path) : Lock(appLockFolder(*Path)) {}
    ~FFolderLock() { appUnlockFolder(Lock); }
    FFolderLock(const FFolderLock&) = delete;
    FFolderLock& operator=(const FFolderLock&) = delete;
    explicit operator bool() const { return Lock != nullptr; }

private:
    void* const Lock;
};

static UBOOL HoldsSaves(const FString& Folder)
{
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("Save*.kvsa")), 1, 0))
        if (GFileManager->FileSize(*(Folder * Name)) > 0)
            return 1;
    return 0;
}

static void DeleteFolder(const FString& Folder)
{
    if (appFileExists(*Folder))
        GFileManager->DeleteDirectory(*Folder, 0, 1);
}

// Deletes the files of a save slot, except empty files: the game treats these like missing ones.
void FFrontEndSlot::Clear()
{
    for (const FString& Name : GFileManager->FindFiles(*(Path * TEXT("*.*")), 1, 0))
        if (GFileManager->FileSize(*(Path * Name)) != 0)
            GFileManager->Delete(*(Path * Name), 0, 1);
}

// ---- Replacing an old game ---------------------------------------------------------------------------------

UBOOL FFrontEndSlot::SetOldGameAside()
{
    if (!GFileManager->Move(*GetAsidePath(), *Path, 0, 0, 0))
        return 0;
    if (!GFileManager->MakeDirectory(*Path, 0))
    {
        PutOldGameBack();
        return 0;
    }
    for (const FString& Name : GFileManager->FindFiles(*(GetAsidePath() * TEXT("*.*")), 1, 0))
        if (GFileManager->FileSize(*(GetAsidePath() * Name)) == 0)
            delete GFileManager->CreateFileWriter(*(Path * Name), 0, GNull);
    return 1;
}

void FFrontEndSlot::PutOldGameBack()
{
    DeleteFolder(Path);
    GFileManager->Move(*Path, *GetAsidePath(), 0, 0, 0);
}

// Deletes the old game of this save slot, because a new game has taken its place. SetOldGameAside has moved
// the old game to another folder. If the program finds this folder at its next start, it may restore the old
// game. So this function renames the folder before it deletes the files. Even if the program is killed
// meanwhile, it won't restore a partly deleted game.
void FFrontEndSlot::DropOldGame()
{
    DeleteFolder(GetTrashPath());
    if (GFileManager->Move(*GetTrashPath(), *GetAsidePath(), 0, 0, 0))
        DeleteFolder(GetTrashPath());
}

void FFrontEndSlot::FinishNewGame()
{
    DeleteFolder(GetTrashPath());
    if (!appFileExists(*GetAsidePath()))
        return;
    GFileManager->MakeDirectory(*Path, 0);
    const FFolderLock Lock(Path);
    if (!Lock)
        // The new game is still running and uses the slot's folder. Only after its end is it clear whether it
        // has saved anything. Until then, the old game is neither deleted nor restored.
        return;
    FFileChanges::ApplyJournal(Path);
    if (HoldsSaves(Path))
        DropOldGame();
    else
        PutOldGameBack();
}

// ---- Scanning a save slot ----------------------------------------------------------------------------------

void FFrontEndSlot::Scan(INT Number)
{
    guard(FFrontEndSlot::Scan);
    Path = GSys->SavePath * FString::Printf(TEXT("Slot%d"), Number);
    FinishNewGame();
    GFileManager->MakeDirectory(*Path, 0);
    const FFolderLock Lock(Path);
    IsInUse = !Lock;
    if (!IsInUse)
        FFileChanges::ApplyJournal(Path);
    bEmpty = !HoldsSaves(Path);
    CanLoad = GFileManager->FileSize(*(Path * TEXT("Save0.kvsa"))) > 0;
    if (bEmpty && !IsInUse)
        Clear();
    Thumbnail.Destroy();
    const FString Picture = Path * TEXT("Save0.bmp");
    if (CanLoad && GFileManager->FileSize(*Picture) > 0)
        Thumbnail.LoadFile(*Picture);
    unguard;
}

// ---- Save slot pages ---------------------------------------------------------------------------------------

WFrontEndSlotPage::WFrontEndSlotPage(const TCHAR* Name, WFrontEnd* InMenu)
    : WFrontEndGamePage(Name, DIALOG_SaveSlots, InMenu)
{
}

void WFrontEndSlotPage::OnInitDialog()
{
    for (INT i = 1; i < INT(Menu->Slots.size()); i++)
    {
        const FFrontEndSlot& Slot = Menu->Slots[i];
        const UBOOL IsUsed = !Slot.bEmpty;
        WBitmapButton* Button = static_cast<WBitmapButton*>(GetControl(ID_FirstSlot + i - 1));
        Button->SetText(*FString::Printf(TEXT("%d - %s"), i,
                                         GetPageText(IsUsed ? TEXT("IDC_SlotUsed") : TEXT("IDC_SlotEmpty"))));
        Button->SetBitmap(Slot.Thumbnail ? Slot.Thumbnail : Menu->EmptySlotPicture);
        Button->EnableWindow(CanChoose(Slot));
    }
}

void WFrontEndSlotPage::OnCommand(INT Command)
{
    if (Command == WC_Click)
        Choose(GetCommandValue() - ID_FirstSlot + 1);
}
