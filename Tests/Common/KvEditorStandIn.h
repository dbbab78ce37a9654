#pragma once

#include <string>
#include <vector>
#include "KvEditorEngine.h"

// The editor's back-end with a real level, but from the moment on that all windows are open it only notes what it is told.
class KV_EXPORT KV_RECORD UEditorStandIn : public UEditorEngine
{
    KV_OBJECT_CLASS(UEditorStandIn, UEditorEngine, CLASS_Transient)
public:
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    static inline UBOOL bNotes = 0;
    static inline std::vector<std::string> Notes;
    static inline std::string Refusal; // what the next command fails with
};
