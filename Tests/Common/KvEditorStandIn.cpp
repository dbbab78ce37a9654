#include "KvEditorStandIn.h"

KV_IMPLEMENT_CLASS(UEditorStandIn)

UBOOL UEditorStandIn::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    if (!bNotes)
        return UEditorEngine::Exec(Cmd, Ar);
    Notes.push_back(appToUtf8(Cmd));
    LastError = appToUtf16(std::exchange(Refusal, {})).c_str();
    return 1;
}
