#pragma once
// Base class of tests that write script for a class: finds the class's variables, and runs statements.

#include "Script/KvAssembler.h"

class FTestClass
{
protected:
    FCode Variable(const TCHAR* Name) const { return KvCode::Var(FindField(Class, Name)); }

    // Runs statements in a new function of the object's class.
    static void Do(UObject* Object, const FCode& Statements)
    {
        static INT Count = 0;
        FFunctionBuilder Function(Object->GetClass(), *FString::Printf(TEXT("void Do%i()"), Count++));
        Object->ProcessEvent(Function.Finish(Statements), nullptr);
    }

    UClass* Class = nullptr;
};
