#pragma once
// The list of recently used files in a window's menu.

#include <algorithm>
#include "Window.h"
#include "Main/KvCommandIds.h"

// Up to eight file names, the latest first, saved in a section of the editor's settings.
class MRUList
{
public:
    explicit MRUList(const TCHAR* InSectionName) : SectionName(InSectionName) {}
    KV_OPERATOR_NEW

    void ReadINI();
    void WriteINI() const;
    void AddItem(const FString& Item); // adds a recent file; a file already in the list keeps its position
    void RemoveMissing(const FString& Folder); // removes the files in this folder that no longer exist

    // Appends a row for each recent file to the first submenu, and removes the old rows. If bHasExit is set,
    // the row "Exit" follows them. Only the main window's menu has this row.
    void AddToMenu(FMenu& Menu, UBOOL bHasExit) const;

    static constexpr INT MaxEntries = 8;
    FString Entries[MaxEntries];
    const FString SectionName;
    INT EntryCount = 0;

private:
    UBOOL HasEntry(const FString& Entry) const
    {
        return std::count(Entries, Entries + EntryCount, Entry) > 0;
    }
};
