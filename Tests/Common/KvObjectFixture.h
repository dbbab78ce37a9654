#pragma once
// Starts the object system without a host program.

#include "KvCoreTest.h"
#include "KvField.h"

class FObjectTest : public FCoreTest
{
protected:
    FObjectTest()
    {
        UObject::StaticInit();
        Package = UObject::CreatePackage(nullptr, TEXT("TestPackage"));
        Log.Lines.clear();
    }

    // Returns the script warnings since the last call, without their code positions.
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
