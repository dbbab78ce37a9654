/*
 * Passes editor commands on, or only records them.
 */
#include "KvEditorStandIn.h"

KV_IMPLEMENT_CLASS(UEditorStandIn)

UBOOL UEditorStandIn::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (!RecordsOnly)
        return UEditorEngine::Exec(Cmd, Ar);
    Commands.push_back(appToUtf8(Cmd));
    // The exchange clears NextError, so it affects one command; Exec returns 1 regardless.
    LastError = appToUtf16(std::exchange(NextError, {})).c_str();
    return 1;
}
