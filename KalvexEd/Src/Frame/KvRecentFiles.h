#pragma once
// Files that were used last, as a window's menu shows them.

#include <algorithm>
#include "Window.h"

// Commands of the rows that the list adds to the first popup of a menu
constexpr INT RecentLineId = 20000, FirstRecentId = 20001, ExitId = 40300;

// Up to eight names, the latest first. A section of the editor's settings keeps them.
class MRUList
{
public:
    explicit MRUList(const TCHAR* InSectionName) : SectionName(InSectionName) {}
    KV_OPERATOR_NEW

    void ReadINI();
    void WriteINI() const;
    void AddItem(const FString& Item); // one that is listed keeps its place

    // Puts the rows at the end of the menu, in place of those that it had. The main window's come with its "Exit".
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
