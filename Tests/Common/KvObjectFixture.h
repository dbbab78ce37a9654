#pragma once
// Starts the object system without a host program.

#include "KvCoreTest.h"

inline std::string Narrow(const TCHAR* Text)
{
    return appToUtf8(Text);
}

class FObjectTest : public FCoreTest
{
protected:
    FObjectTest()
    {
        UObject::StaticInit();
        Package = UObject::CreatePackage(nullptr, TEXT("TestPackage"));
        Log.Lines.clear();
    }

    // The text of the fatal error that some code ends with. What unwound counts as survived.
    template<class T>
    static std::string Fatal(T&& Code)
    {
        const std::string Text = FatalErrorOf(Code);
        GIsCriticalError = 0;
        return Text;
    }

    // Texts of the script warnings since the last call, without the position that stands before them
    std::vector<std::string> TakeWarnings()
    {
        std::vector<std::string> Result;
        for (const std::string& Line : Log.Of(NAME_ScriptWarning))
            Result.push_back(Line.substr(Line.find(") ") + 2));
        Log.Lines.clear();
        return Result;
    }

    UPackage* Package;
};
