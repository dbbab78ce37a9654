#pragma once
// Stands in for operations whose code isn't written yet, so that their callers run: each notes its name in the log
// once and gives an empty value. The real body replaces it without a change here.
//
//     KV_UNWRITTEN(UBOOL, APawn::PickWallAdjust, ())

#include "KvEngineTypes.h"

#define KV_UNWRITTEN(TResult, Name, Parms)                                                                   \
    __attribute__((weak)) TResult Name Parms                                                                 \
    {                                                                                                        \
        static UBOOL IsNoted = 0;                                                                            \
        if (!std::exchange(IsNoted, 1))                                                                      \
            GLog->Log(TEXT(#Name) TEXT(" isn't written yet"));                                               \
        return std::type_identity_t<TResult>();                                                              \
    }

// The same for natives, wherever KvDeclareClass.h is included behind this header: they pass over their parameters.
inline void PassOver(FFrame& Stack, UClass* Class, const TCHAR* Name, UBOOL& IsNoted)
{
    const UFunction* Function = FindObject<UFunction>(Class, Name);
    TArray<BYTE> Block;
    Block.AddZeroed(Function->ParmsSize);
    Stack.ReadParms(Function, Block.GetData());
    Stack.FinishParms();
    for (const UProperty* Parm : Function->Parms)
        Parm->DestroyValue(Block.GetData() + Parm->Offset);
    if (!std::exchange(IsNoted, 1))
        GLog->Logf(TEXT("%s.%s isn't written yet"), Class->GetName(), Name);
}

#define KV_REGISTER_NATIVE(TClass, Name)                                                                     \
    __attribute__((weak)) void TClass::exec##Name(FFrame& Stack, void*)                                      \
    {                                                                                                        \
        static UBOOL IsNoted = 0;                                                                            \
        PassOver(Stack, TClass::StaticClass(), TEXT(#Name), IsNoted);                                        \
    }                                                                                                        \
    KV_IMPLEMENT_NATIVE(TClass, TClass::NATIVE_##Name, Name)
