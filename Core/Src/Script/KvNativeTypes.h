#pragma once
// What the numbered natives return. Those of the root class are known from the start, others when a script
// function declares them.

#include "Core.h"

struct FNativeType
{
    BYTE Kind; // EValueKind: VALUE_None for nothing, VALUE_Unknown until a declaration tells
    BYTE Size;
};
FNativeType GetNativeType(INT iNative);

// Tokens that somebody registered again. What the library does by itself for the first handler is left out then.
class FReplacedTokens
{
public:
    static void Add(INT Token)
    {
        Any = 1;
        Tokens[Token] = 1;
    }
    static UBOOL HasAny() { return Any; }
    static UBOOL Has(BYTE Token) { return Any && Tokens[Token]; }

private:
    static UBOOL Any;
    static BYTE Tokens[256];
};
