#pragma once

#include <string>
#include <vector>
#include "KvEditorEngine.h"

// An editor engine with a real level. It executes commands until all windows are open. From then on,
// RecordsOnly is set, and the engine only records the commands.
class KV_EXPORT KV_RECORD UEditorStandIn : public UEditorEngine
{
    KV_OBJECT_CLASS(UEditorStandIn, UEditorEngine, CLASS_Transient)
public:
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    static inline UBOOL RecordsOnly = 0;
    static inline std::vector<std::string> Commands;
    static inline std::string NextError; // the error with which the next command fails
};
