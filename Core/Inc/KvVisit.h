#pragma once
// Errors during a visit, which is the time that a client spends in a server's level or in a demo. The server's
// script and values can cause errors that are fatal elsewhere. During a visit, such an error stops all script,
// and the engine then returns to the entry level.

#include "Core.h"

class CORE_API FVisit
{
public:
    // Called by the engine when the server's level begins, and when it was left. End restores script.
    static void Begin();
    static void End();
    static UBOOL IsActive() { return MemoryLimit != NoLimit; }

    // Returns the error that has ended the visit, or an empty text.
    static const TCHAR* GetError() { return Error; }

    // Native code that runs script catches thrown messages and passes them to this function. Ends the visit, or
    // throws the message again if there is none:
    //     try { ... } catch (const TCHAR* Message) { FVisit::Catch(Message); }
    static void Catch(const TCHAR* Message);

    // Runs the tick of the server's level, or draws it. Errors end the visit, too.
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

    // After an error, an object of this class lets script run again, for a level of this machine
    class CORE_API FOwnScript
    {
    public:
        FOwnScript();
        ~FOwnScript();
        FOwnScript(const FOwnScript&) = delete;
        FOwnScript& operator=(const FOwnScript&) = delete;
    };

    // Called for each fatal error and for harmless hardware faults. If the error occurs in script or in RunLevel
    // during a visit, throws its message.
    static void CatchError(const TCHAR* Message);

    // Called by the allocator with the memory that it has mapped. Stops script that uses too much: the system
    // and the engine itself need the rest of the address space.
    static void CheckMemory(DWORD Bytes)
    {
        if (Bytes > MemoryLimit) [[unlikely]]
            StopForMemory();
    }
    static constexpr DWORD MaxMemory = 1536u << 20, NoLimit = ~0u;
    static DWORD MemoryLimit; // MaxMemory during a visit, otherwise no limit

private:
    static UBOOL Fail(const TCHAR* Message);
    static void StopScript();
    static void StopForMemory();

    static UBOOL IsInLevel; // RunLevel is active
    static TCHAR Error[256];
    static UBOOL OldScriptable; // GIsScriptable before the error
};
