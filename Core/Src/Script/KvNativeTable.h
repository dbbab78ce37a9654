#pragma once
// Additional data about GNatives, the table of the C++ functions that execute script. GNativeTypes stores the
// type of each function's result. The first 256 functions are the handlers of tokens: a token is the first
// byte of an expression in the bytecode. FReplacedTokens stores for which tokens a module has replaced the
// original handler.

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

// Bytecode tokens whose handler in GNatives was replaced by a module. For speed, Core executes most tokens
// with code of its own, without calling their handlers. That code must first check this set: if the token is
// in it, the module's handler must be called instead.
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
