#include "Script/KvVisit.h"

#include "KvLimits.h"

DWORD FVisit::MemoryLimit = FVisit::NoLimit;
UBOOL FVisit::IsInLevel = 0;
TCHAR FVisit::Error[256];

UBOOL FVisit::OldScriptable = 0;

void FVisit::Begin()
{
    End();
    MemoryLimit = MaxMemory;
    GInitRunaway();
}

void FVisit::End()
{
    MemoryLimit = NoLimit;
    if (*Error)
        GIsScriptable = OldScriptable;
    *Error = 0;
    GInitRunaway();
}

// Handles an error while the player is in a server's level: stores the message and stops all script. The
// engine then returns the player to the entry level. Returns 0 if the player isn't in a server's level. The
// caller must then handle the error itself.
UBOOL FVisit::Fail(const TCHAR* Message)
{
    if (!IsActive())
        return 0;
    if (*Error)
        return 1;
    GLog->Logf(NAME_Warning, TEXT("The level ends with an error: %s"), Message);
    appStrncpy(Error, *Message ? Message : TEXT("?"), INT(std::size(Error)));
    OldScriptable = GIsScriptable;
    StopScript();
    return 1;
}

// Stops all script. Native code can't call script functions any more. Script that is already running ends at
// its next jump or call, because StopRunningScript sets the counters of both above their maximum.
void FVisit::StopScript()
{
    GIsScriptable = 0;
    StopRunningScript();
}

FVisit::FLocalScriptScope::FLocalScriptScope() : OldLimit(MemoryLimit)
{
    if (!IsActive())
        return;
    // Lets script use as much memory as it needs: no program can reach the limit NoLimit - 1. The value
    // NoLimit can't be used here, because it also means that the player isn't in a server's level (IsActive).
    MemoryLimit = NoLimit - 1;
    if (*Error)
        GIsScriptable = OldScriptable;
    GInitRunaway();
}

FVisit::FLocalScriptScope::~FLocalScriptScope()
{
    MemoryLimit = OldLimit;
    if (*Error)
        StopScript();
}

void FVisit::Catch(const TCHAR* Message)
{
    if (!Fail(Message))
        throw;
}

void FVisit::CatchError(const TCHAR* Message)
{
    if ((IsInLevel || GScriptEntryTag) && !GIsCriticalError && Fail(Message))
        appThrowf(TEXT("%s"), Message);
}

void FVisit::StopForMemory()
{
    StopRunningScript(TEXT("Script uses too much memory"));
}
