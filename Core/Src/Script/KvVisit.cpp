#include "KvVisit.h"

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

// Ends the visit to a server because of an error. Returns 0 if there is no visit.
UBOOL FVisit::Fail(const TCHAR* Message)
{
    if (!IsActive())
        return 0;
    if (*Error)
        return 1;
    GLog->Logf(NAME_Warning, TEXT("The server's level ends with an error: %s"), Message);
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
    // Removes the memory limit for script: NoLimit - 1 is more memory than any program can use. NoLimit
    // itself would mean that the client isn't visiting a server (IsActive).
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
