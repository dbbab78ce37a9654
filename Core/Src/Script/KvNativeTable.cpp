// The table of natives, and the prefixes that reach its part above 255.

#include "Core.h"

FNativeFunc GNatives[EX_Max];
INT GNativeDuplicate = 0;

// Static initialisers of any module may come first, so the table is filled when it is first needed.
BYTE GRegisterNative(INT iNative, FNativeFunc Func)
{
    static UBOOL Filled = 0;
    constexpr FNativeFunc Undefined = &TNativeFunc<&UObject::execUndefined>::Call;
    if (!Filled)
    {
        Filled = 1;
        for (FNativeFunc& Native : GNatives)
            Native = Undefined;
    }

    if (iNative == INDEX_NONE)
        return 0;
    if (iNative < 0 || iNative >= EX_Max)
    {
        GNativeDuplicate = iNative;
        return 0;
    }
    if (GNatives[iNative] != Undefined)
        GNativeDuplicate = iNative;
    GNatives[iNative] = Func;
    return 0;
}

void UObject::execUndefined(FFrame& Stack, void* Result)
{
    Stack.Logf(NAME_Critical, TEXT("Unknown code token %02X"), Stack.Code[-1]);
}

#define KV_HIGH_NATIVE(High)                                                                                 \
    void UObject::execHighNative##High(FFrame& Stack, void* Result)                                          \
    {                                                                                                        \
        const INT Low = *Stack.Code++;                                                                       \
        GNatives[High * 256 + Low](this, Stack, Result);                                                     \
    }                                                                                                        \
    KV_IMPLEMENT_NATIVE(UObject, EX_ExtendedNative + High, HighNative##High)
KV_HIGH_NATIVE(0)
KV_HIGH_NATIVE(1)
KV_HIGH_NATIVE(2)
KV_HIGH_NATIVE(3)
KV_HIGH_NATIVE(4)
KV_HIGH_NATIVE(5)
KV_HIGH_NATIVE(6)
KV_HIGH_NATIVE(7)
KV_HIGH_NATIVE(8)
KV_HIGH_NATIVE(9)
KV_HIGH_NATIVE(10)
KV_HIGH_NATIVE(11)
KV_HIGH_NATIVE(12)
KV_HIGH_NATIVE(13)
KV_HIGH_NATIVE(14)
KV_HIGH_NATIVE(15)
