#pragma once
// The table of natives knows more than their handlers: the type of each one's value, and whether
// a token still has the handler that it began with.

#include <array>

#include "Core.h"

// Those of the root class are known from the start, others when a script function declares them.
struct FNativeType
{
    BYTE Kind; // EValueKind: VALUE_None for nothing, VALUE_Unknown until a declaration tells
    INT Size;
};
using FNativeTypes = std::array<FNativeType, EX_Max>;
extern FNativeTypes GNativeTypes;

// Tokens that somebody registered again. The library does the work of many handlers by itself, which holds for the
// first ones only: wherever it does, it asks here before.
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
