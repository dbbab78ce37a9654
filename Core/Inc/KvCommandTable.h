#pragma once
// Console commands stand in tables.

#include "KvHost.h"
#include "KvParse.h"

struct FCommand
{
    const TCHAR* Name;
    void (*Run)(const TCHAR* Cmd, FOutputDevice& Ar); // gets the rest of the line, and where to answer
};

// Runs the command that the line begins with; returns whether it is one of the table.
template<size_t Count>
UBOOL RunCommand(const FCommand (&Commands)[Count], const TCHAR* Cmd, FOutputDevice& Ar)
{
    for (const FCommand& Command : Commands)
        if (ParseCommand(&Cmd, Command.Name))
        {
            Command.Run(Cmd, Ar);
            return 1;
        }
    return 0;
}
