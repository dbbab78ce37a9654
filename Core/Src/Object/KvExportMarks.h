#pragma once
// Objects that are written with their owner carry a mark, so that each is written once. It counts from the start
// of an export to its end, however many further ones that calls.

#include "Core.h"

class FExportMarks
{
public:
    // Of an export that none surrounds, Object itself is marked too.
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
