#pragma once
// Errors during a visit, which is the time that a client spends in a server's level or in a demo. The
// server's script and values can cause errors that would otherwise end the program. During a visit, such an
// error only stops all script, and the engine then returns to the entry level. The level editor loads each map in
// a visit, too: an error then ends only the loading.

#include "Core.h"

class CORE_API FVisit
{
public:
    // The engine calls Begin when a visit to a server's level begins, and End after it. If an error has
    // stopped all script, End lets script run again.
    static void Begin();
    static void End();
    static UBOOL IsActive() { return MemoryLimit != NoLimit; }

    // Returns the error that has ended the visit to the server, or an empty text.
    static const TCHAR* GetError() { return Error; }

    // Handles a thrown error message, for example from script. If the player is visiting a server, stops all
    // script and returns. The engine then leaves the server, and the program continues. If the player isn't
    // visiting a server, throws the message again. Native code that runs script passes thrown messages to
    // this function:
    //     try { ... } catch (const TCHAR* Message) { FVisit::Catch(Message); }
    static void Catch(const TCHAR* Message);

    // Calls Work, which ticks or draws the level. During a visit to a server, an error in Work ends only the
    // visit, not the program.
    template<class T>
    static void RunLevel(T Work)
    {
        const TScopedValue<UBOOL> Scope(IsInLevel, 1);
        try
        {
            Work();
        }
        catch (const TCHAR* Message)
        {
            Catch(Message);
        }
    }

    // Lets script of this machine's own levels, such as the entry level, run while the player is visiting a
    // server. An error in the server's level normally stops all script until the player has left the server.
    // While an object of this class exists, script can run nevertheless, and can use any amount of memory.
    // Creating the object also resets the counters that limit how many jumps and calls script can make.
    class CORE_API FLocalScriptScope
    {
    public:
        FLocalScriptScope();
        ~FLocalScriptScope();
        FLocalScriptScope(const FLocalScriptScope&) = delete;
        FLocalScriptScope& operator=(const FLocalScriptScope&) = delete;

    private:
        const DWORD OldLimit;
    };

    // Called for each fatal error, and for hardware faults that have damaged no memory. Decides whether the
    // error ends the whole program or only the visit to a server. The error ends only the visit if the player
    // is visiting a server, and if it occurs in script or in a call of RunLevel. In this case, the function
    // throws the message. In all other cases it returns, and the caller ends the program.
    static void CatchError(const TCHAR* Message);

    // Called by the allocator with the number of bytes that it has taken from the system. Stops script that
    // uses too much memory, because the system and the engine itself need the rest of the address space.
    static void CheckMemory(DWORD Bytes)
    {
        if (Bytes > MemoryLimit) [[unlikely]]
            StopForMemory();
    }
    static constexpr DWORD MaxMemory = 1536u << 20, NoLimit = ~0u;
    // The number of bytes that the allocator may take from the system before script is stopped. This is
    // MaxMemory during a visit to a server, and NoLimit at other times.
    static DWORD MemoryLimit;

private:
    static UBOOL Fail(const TCHAR* Message);
    static void StopScript();
    static void StopForMemory();

    static UBOOL IsInLevel; // whether a call of RunLevel is in progress
    static TCHAR Error[256];
    static UBOOL OldScriptable; // value of GIsScriptable before an error stopped all script
};
