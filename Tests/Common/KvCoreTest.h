#pragma once
// Starts the services that the core's basic classes need, without a host program: memory, names, and output
// devices that record their lines for checking.

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "KvPrintTo.h"

// The exception that a fatal error throws while a test runs.
struct FFatalError : std::exception
{
    explicit FFatalError(std::string InText) : Text(std::move(InText)) {}
    const char* what() const noexcept override { return Text.c_str(); }

    std::string Text;
};

class FTestMalloc : public FMalloc
{
public:
    void* Malloc(DWORD Count, const TCHAR* Tag) override { return std::malloc(Count); }
    void* Realloc(void* Block, DWORD Count, const TCHAR* Tag) override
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

// Records all lines that are logged, each with its category, such as NAME_Warning.
class FTestLog : public FOutputDevice
{
public:
    void Serialize(const TCHAR* Text, EName Event) override { Lines.push_back({Event, appToUtf8(Text)}); }
    std::vector<std::string> Of(EName Event) const
    {
        std::vector<std::string> Result;
        for (const auto& [LineEvent, Text] : Lines)
            if (LineEvent == Event)
                Result.push_back(Text);
        return Result;
    }

    std::vector<std::pair<EName, std::string>> Lines;
};

class FTestError : public FOutputDeviceError
{
public:
    void Serialize(const TCHAR* Text, EName Event) override { throw FFatalError{appToUtf8(Text)}; }
    void HandleError() override {}
};

class FCoreTest : public testing::Test
{
protected:
    FCoreTest()
    {
        static FTestMalloc Malloc;
        static FTestError Error;
        GMalloc = &Malloc;
        GError = &Error;
        GLog = &Log;
        if (FName::GetInitialized())
            return;
        appInitChecksums();
        FName::StaticInit();
        GMem.Init(65536, TEXT("GMem"));
        Log.Lines.clear();
    }
    ~FCoreTest() override { GLog = GNull; }

    // Runs some code and returns the text of its fatal error, or "(none)". Resets GIsCriticalError, so that
    // the test can continue.
    template<class T>
    static std::string Fatal(T&& Code)
    {
        try
        {
            Code();
        }
        catch (const FFatalError& Error)
        {
            GIsCriticalError = 0;
            return Error.Text;
        }
        return "(none)";
    }

    template<class T>
    static TArray<BYTE> ToBytes(T& Value)
    {
        TArray<BYTE> Bytes;
        FByteArrayWriter Writer(Bytes);
        Writer << Value;
        return Bytes;
    }

    FTestLog Log;
};

// Copies an array to a vector, which container matchers can compare.
template<class T>
std::vector<T> ItemsOf(const TArray<T>& Array)
{
    return {Array.begin(), Array.end()};
}
