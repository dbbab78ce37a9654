#pragma once
// During an export, marks the objects that were written as part of their owner, so that each is written only
// once. The marks last until the outermost export ends.

#include "Core.h"

class FExportMarks
{
public:
    // Begins an export. While an object is exported, other exports can begin for the objects that it owns.
    // Only the outermost export removes all old marks. It then marks Object as already written, so that a
    // reference back to Object doesn't write it again.
    explicit FExportMarks(UObject* Object = nullptr)
    {
        if (Nesting++)
            return;
        Clear();
        if (Object)
            Object->SetFlags(RF_ImportMark);
    }
    ~FExportMarks()
    {
        if (--Nesting == 0)
            Clear();
    }
    FExportMarks(const FExportMarks&) = delete;
    FExportMarks& operator=(const FExportMarks&) = delete;

private:
    static void Clear()
    {
        for (FObjectCursor It; It; ++It)
            It->ClearFlags(RF_ImportMark);
    }
    static inline INT Nesting = 0;
};
