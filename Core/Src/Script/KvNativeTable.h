#pragma once
// The table of natives. In addition to the handlers, it stores the type of each native's value, and whether a
// token's original handler was replaced.

#include <array>

#include "Core.h"

// The type of a native's result. For the root class's natives, it is known from the start; for others, it is
// set when a script function declares them.
struct FNativeType
{
    // EValueKind of the result: VALUE_None if there is none, VALUE_Unknown until script declares the function
    BYTE Kind;
    INT Size;
};
using FNativeTypes = std::array<FNativeType, EX_Max>;
extern FNativeTypes GNativeTypes;

// Tokens whose handler a module has replaced. The library's inline code does the work of the original
// handlers, so it must first check that the token isn't in this set.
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
