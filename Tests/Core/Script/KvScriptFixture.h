#pragma once
// Builds script classes in a test package, and runs their code.

#include "KvObjectFixture.h"
#include "KvTestClass.h"

using namespace KvCode;

class FScriptTest : public FObjectTest, protected FTestClass
{
protected:
    FScriptTest()
    {
        GIsScriptable = 1;
        UClass* Root = UObject::StaticClass();
        DeclareStruct(Root, TEXT("Vector"), TEXT("float X, float Y, float Z"));
        DeclareStruct(Root, TEXT("Rotator"), TEXT("int Pitch, int Yaw, int Roll"));
    }

    UObject* New(UClass* Class) { return UObject::StaticConstructObject(Class, Package); }

    // Calls a script function. Parms is a struct of its parameters and return value.
    template<class T>
    static void Run(UObject* Object, const TCHAR* Function, T& Parms)
    {
        Object->ProcessEvent(Object->FindFunctionChecked(Function), &Parms);
    }
    static void Run(UObject* Object, const TCHAR* Function)
    {
        Object->ProcessEvent(Object->FindFunctionChecked(Function), nullptr);
    }

    // Evaluates an expression, by running a new function that returns it as the given type.
    template<class T>
    T ValueOf(UObject* Object, const TCHAR* Type, const FCode& Code)
    {
        const FString Name = FString::Printf(TEXT("Value%i"), ValueCount++);
        FFunctionBuilder(Object->GetClass(), *FString::Printf(TEXT("%s %s()"), Type, *Name))
            .Finish(Return(Code));
        T Result = GetEmptyValue<T>();
        Run(Object, *Name, Result);
        return Result;
    }

private:
    INT ValueCount = 0;
};
