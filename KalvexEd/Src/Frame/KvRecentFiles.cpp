#include "KvRecentFiles.h"
#include <algorithm>
#include "KvEditorFiles.h"

void MRUList::ReadINI()
{
    guard(MRUList::ReadINI);
    EntryCount = 0;
    for (INT i = 0; i < MaxEntries; i++)
    {
        FString Item;
        GConfig->GetString(*SectionName, *FString::Printf(TEXT("MRUItem%d"), i), Item, GetEditorIni());
        if (!Item)
            continue;
        Entries[i] = Item;
        EntryCount++;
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
    if (!Item || std::count(Entries, Entries + EntryCount, Item))
        return;
    EntryCount = Min(EntryCount + 1, MaxEntries);
    std::move_backward(Entries, Entries + MaxEntries - 1, Entries + MaxEntries);
    Entries[0] = Item;
}

void MRUList::AddToMenu(FMenu& Menu, UBOOL bHasExit) const
{
    guard(MRUList::AddToMenu);
    Menu.Remove(ExitId);
    Menu.Remove(RecentLineId);
    for (INT i = 0; i < MaxEntries; i++)
        Menu.Remove(FirstRecentId + i);
    for (INT i = 0; i < EntryCount; i++)
        Menu.Append(FirstRecentId + i,
                    *FString::Printf(TEXT("&%d %s"), i + 1, *ToMenuText(ToReadableFile(Entries[i]))));
    if (!bHasExit)
        return;
    if (EntryCount > 0)
        Menu.AppendLine(RecentLineId);
    Menu.Append(ExitId, TEXT("Exit"));
    unguard;
}
