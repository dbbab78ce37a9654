#pragma once
// A package to build script classes in, and the means to run them.

#include "../Common/KvObjectFixture.h"
#include "KvAssembler.h"

using namespace KvCode;

class FScriptTest : public FObjectTest
{
protected:
    FScriptTest()
    {
        GIsScriptable = 1;
        UClass* Root = UObject::StaticClass();
        if (!FindObject<UStruct>(Root, TEXT("Vector")))
        {
            DeclareStruct(Root, TEXT("Vector"), {TEXT("float X"), TEXT("float Y"), TEXT("float Z")});
            DeclareStruct(Root, TEXT("Rotator"), {TEXT("int Pitch"), TEXT("int Yaw"), TEXT("int Roll")});
        }
    }

    // Texts of the script warnings since the last call
    std::vector<std::string> TakeWarnings()
    {
        std::vector<std::string> Result = Log.Of(NAME_ScriptWarning);
        Log.Lines.clear();
        return Result;
    }
};
