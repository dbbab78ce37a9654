#pragma once
// Tables of console commands.

#include "Base/KvHost.h"
#include "Base/KvParse.h"

struct FCommand
{
    const TCHAR* Name;
    // Runs the command. Cmd is the rest of the line after the command's name; Ar receives the answer.
    void (*Run)(const TCHAR* Cmd, FOutputDevice& Ar);
};

// Runs the command that the line begins with. Returns 0 if the table has no such command.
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
