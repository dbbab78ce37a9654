#pragma once
// The smallest host under which names and objects run: the C library's allocator, a log that is kept, and an
// error device that throws, as a guarded program's does.

#include <cstdlib>
#include <string>
#include <gmock/gmock.h>
#include "Core.h"

inline std::string Narrow(const TCHAR* Text)
{
    return appToAnsi(Text);
}

class FTestMalloc final : public FMalloc
{
public:
    void* Malloc(DWORD Count, const TCHAR*) override { return std::malloc(Count); }
    void* Realloc(void* Block, DWORD Count, const TCHAR*) override
    {
        if (Count)
            return std::realloc(Block, Count);
        std::free(Block);
        return nullptr;
    }
    void Free(void* Block) override { std::free(Block); }
    void DumpAllocs() override {}
    void HeapCheck() override {}
    void Init() override {}
    void Exit() override {}
};

class FTestLog final : public FOutputDevice
{
public:
    void Serialize(const TCHAR* Text, EName) override { Text_ += Narrow(Text) + "\n"; }
    std::string Take() { return std::exchange(Text_, {}); }

private:
    std::string Text_;
};

struct FFatalError
{
    std::string Text;
};

class FTestError final : public FOutputDeviceError
{
public:
    void Serialize(const TCHAR* Text, EName) override { throw FFatalError{Narrow(Text)}; }
    void HandleError() override {}
};

// Starts the object system for each test; every test case has a process of its own.
class FObjectTest : public testing::Test
{
protected:
    FObjectTest()
    {
        static FTestMalloc Malloc;
        static FTestError Error;
        GMalloc = &Malloc;
        GError = &Error;
        GLog = &Log;
        FName::StaticInit();
        UObject::StaticInit();
        Package = UObject::CreatePackage(nullptr, TEXT("TestPackage"));
        Log.Take();
    }

    // The message of the fatal error that the action ends in, or nothing.
    template<class T>
    std::string Fatal(T Action)
    {
        try
        {
            Action();
        }
        catch (const FFatalError& Error)
        {
            GIsCriticalError = 0;
            return Error.Text;
        }
        return "";
    }

    FTestLog Log;
    UPackage* Package;
};
