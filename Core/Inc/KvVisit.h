#pragma once
// Errors during a visit, which is the time that a client spends in a server's level or in a demo. The
// server's script and values can cause errors that would otherwise end the program. During a visit, such an
// error only stops all script, and the engine then returns to the entry level.

#include "Core.h"

class CORE_API FVisit
{
public:
    // The engine calls Begin when the server's level begins, and End after leaving it. End also lets script
    // run again if an error has stopped it.
    static void Begin();
    static void End();
    static UBOOL IsActive() { return MemoryLimit != NoLimit; }

    // Returns the error that has ended the visit, or an empty text.
    static const TCHAR* GetError() { return Error; }

    // Ends the visit because of an error. Throws the message again if there is no visit. Native code that
    // runs script passes thrown messages to this function:
    //     try { ... } catch (const TCHAR* Message) { FVisit::Catch(Message); }
    static void Catch(const TCHAR* Message);

    // Runs the tick of the server's level, or draws it. An error in native code there also ends only the visit.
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

    // While an object of this class exists, script runs although an error has ended the visit, and what the
    // server's script has used of the limits doesn't count. Used for levels of this machine, such as the entry
    // level.
    class CORE_API FOwnScript
    {
    public:
        FOwnScript();
        ~FOwnScript();
        FOwnScript(const FOwnScript&) = delete;
        FOwnScript& operator=(const FOwnScript&) = delete;

    private:
        const DWORD OldLimit;
    };

    // Called for each fatal error, and for hardware faults that have damaged no memory. If the error occurs
    // in script or in RunLevel during a visit, ends the visit and throws the message. Otherwise, returns.
    static void CatchError(const TCHAR* Message);

    // Called by the allocator with the number of bytes that it has mapped. Stops script that uses too much
    // memory, because the system and the engine itself need the rest of the address space.
    static void CheckMemory(DWORD Bytes)
    {
        if (Bytes > MemoryLimit) [[unlikely]]
            StopForMemory();
    }
    static constexpr DWORD MaxMemory = 1536u << 20, NoLimit = ~0u;
    static DWORD MemoryLimit; // limit of mapped memory: MaxMemory during a visit, otherwise no limit

private:
    static UBOOL Fail(const TCHAR* Message);
    static void StopScript();
    static void StopForMemory();

    static UBOOL IsInLevel; // RunLevel is running or drawing the server's level
    static TCHAR Error[256];
    static UBOOL OldScriptable; // value of GIsScriptable before an error stopped all script
};
