/*
 * Keeps the recent files in Entries, of which the first EntryCount are in use, without duplicates.
 * ReadINI fills them from the settings, AddItem and RemoveMissing change them, and WriteINI and
 * AddToMenu pass the result on to the settings and the menu.
 */
#include "KvRecentFiles.h"
#include <algorithm>
#include "KvEditorFiles.h"
#include "Main/KvCommandIds.h"

// Returns the text under which the list of recent files keeps a file: its full path. Leaves a name without a
// folder as it is, because packages are searched in several folders.
static FString GetEntry(const FString& Item)
{
    return Item.InStr(TEXT("\\")) == INDEX_NONE ? Item : ToAbsolutePath(Item);
}

void MRUList::ReadINI()
{
    guard(MRUList::ReadINI);
    EntryCount = 0;
    for (INT i = 0; i < MaxEntries; i++)
    {
        const FString Entry =
            GetEntry(GetSetting(*SectionName, *FString::Printf(TEXT("MRUItem%d"), i), TEXT("")));
        // Skipped items leave no gap: if MRUItem0 is empty, MRUItem1 becomes Entries[0].
        if (Entry && !HasEntry(Entry))
            Entries[EntryCount++] = Entry;
    }
    unguard;
}

void MRUList::WriteINI() const
{
    guard(MRUList::WriteINI);
    for (INT i = 0; i < EntryCount; i++)
        GConfig->SetString(*SectionName, *FString::Printf(TEXT("MRUItem%d"), i), *Entries[i], GetEditorIni());
    unguard;
}

void MRUList::AddItem(const FString& Item)
{
    const FString Entry = GetEntry(Item);
    if (!Entry || HasEntry(Entry))
        return;
    EntryCount = Min(EntryCount + 1, MaxEntries);
    // Moves entries 0 to 6 one place down, from the back so that none is overwritten before it is
    // moved. In a full list, the last file drops out.
    std::move_backward(Entries, Entries + MaxEntries - 1, Entries + MaxEntries);
    Entries[0] = Entry;
}

void MRUList::RemoveMissing(const FString& Folder)
{
    FString* End = Entries + EntryCount;
    End = std::remove_if(Entries, End,
                         [&](const FString& Entry) {
                             return Entry.Left(Folder.Len()) == Folder && GFileManager->FileSize(*Entry) < 0;
                         });
    // If two of five files are gone, EntryCount becomes 3, and the settings MRUItem3 and MRUItem4
    // are emptied.
    const INT OldCount = std::exchange(EntryCount, INT(End - Entries));
    for (INT i = EntryCount; i < OldCount; i++) // WriteINI writes only the remaining entries
        GConfig->SetString(*SectionName, *FString::Printf(TEXT("MRUItem%d"), i), TEXT(""), GetEditorIni());
}

void MRUList::AddToMenu(FMenu& Menu, UBOOL bHasExit) const
{
    guard(MRUList::AddToMenu);
    Menu.Remove(CMD_Exit);
    Menu.Remove(CMD_RecentSeparator);
    // Goes up to MaxEntries, not EntryCount, because the list may have shrunk since the menu was
    // last filled.
    for (INT i = 0; i < MaxEntries; i++)
        Menu.Remove(CMD_FirstRecent + i);
    for (INT i = 0; i < EntryCount; i++)
        Menu.Append(CMD_FirstRecent + i,
                    *FString::Printf(TEXT("&%d %s"), i + 1, *ToMenuText(appToDisplayPath(Entries[i]))));
    if (!bHasExit)
        return;
    if (EntryCount > 0)
        Menu.AppendSeparator(CMD_RecentSeparator);
    Menu.Append(CMD_Exit, TEXT("Exit"));
    unguard;
}
