#pragma once
// During an export, marks the objects that were written as part of their owner, so that each is written only
// once. The marks last until the outermost export ends.

#include "Core.h"

class FExportMarks
{
public:
    // Begins the export of Object. Exports can be nested: while an object is exported, the objects that it
    // owns are exported as parts of it. Each exported object is marked, so that another reference to it
    // doesn't write it again.
    //
    // If this is the outermost export, the constructor removes the marks of earlier exports, and marks
    // Object. A nested export changes no marks here: ExportOwnedObject has already marked the object that it
    // exports.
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
