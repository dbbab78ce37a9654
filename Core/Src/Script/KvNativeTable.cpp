// The table of natives, and the prefix tokens for natives with numbers above 255.

#include "KvNativeTable.h"

#include "KvDecodedScript.h"

// Stays empty until the first GRegisterNative fills it. An initialiser that ran at startup could
// wipe out natives that other modules had already registered.
FNativeFunc GNatives[EX_Max];
// The last number that was out of range or already taken. In the first case nothing is stored, in
// the second the newer function wins.
INT GNativeDuplicate = 0;

// ---- Return types of native functions ----------------------------------------------------------------------

// Parses the return type at the beginning of a native function's declaration.
static constexpr FNativeType GetDeclaredType(std::string_view Declaration)
{
    // A bool result takes a full 4 bytes like an int, not a single bit.
    constexpr struct
    {
        std::string_view Name;
        FNativeType Type;
    } Types[] = {
        {"byte", {VALUE_Byte, 1}},      {"int", {VALUE_Number, 4}},    {"float", {VALUE_Number, 4}},
        {"bool", {VALUE_Number, 4}},    {"name", {VALUE_Name, 4}},     {"object", {VALUE_Object, 4}},
        {"string", {VALUE_String, 12}}, {"vector", {VALUE_Plain, 12}}, {"rotator", {VALUE_Plain, 12}},
    };
    // Compares only the beginning, with case. A declaration without a return type therefore must
    // not start with one of these words; it gets VALUE_None.
    for (const auto& [Name, Type] : Types)
        if (Declaration.starts_with(Name))
            return Type;
    return {VALUE_None, 0};
}

static constexpr FNativeTypes GetDeclaredTypes()
{
    FNativeTypes Types = {};
    for (FNativeType& Type : Types)
        Type = {VALUE_Unknown, 0};
// Natives with a negative number have no place in the table. The mask keeps the index in range for
// them too, and leaves valid numbers unchanged as long as EX_Max is a power of two.
#define KV_NATIVE(Number, Name, Declaration)                                                                 \
    if (Number >= 0)                                                                                         \
        Types[Number & (EX_Max - 1)] = GetDeclaredType(Declaration);
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
    return Types;
}
// Computed at compile time, so the types are there before any module's static initialiser runs.
constinit FNativeTypes GNativeTypes = GetDeclaredTypes();

// The first declaration decides; later ones, and those for numbered root class natives, change
// nothing. iNative must be a valid index.
void GDeclareNative(INT iNative, const UProperty* ReturnProperty)
{
    FNativeType& Type = GNativeTypes[iNative];
    if (Type.Kind != VALUE_Unknown)
        return;
    if (!ReturnProperty)
        Type = {VALUE_None, 0};
    else if (ReturnProperty->ValueKind == VALUE_Bit)
        Type = {VALUE_Number, 4};
    else
        Type = {ReturnProperty->ValueKind, ReturnProperty->GetSize()};
}

UBOOL FReplacedTokens::Any = 0;
BYTE FReplacedTokens::Tokens[256];

// ---- Registration and token handlers -----------------------------------------------------------------------

// Adds a native to the table. The first call also initialises the table, because the static initialisers of
// any module can call this function before those of Core.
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

    // A native without a number needs no entry, but its call has still filled the table.
    if (iNative == INDEX_NONE)
        return 0;
    if (iNative < 0 || iNative >= EX_Max)
    {
        GNativeDuplicate = iNative;
        return 0;
    }
    // Registering the same function twice counts as a replacement, too.
    if (GNatives[iNative] != Undefined)
    {
        GNativeDuplicate = iNative;
        if (iNative < 256)
        {
            FReplacedTokens::Add(iNative);
            // Script that was decoded earlier may still rely on the old handler.
            FDecodedScript::ForgetAll();
        }
    }
    GNatives[iNative] = Func;
    return 0;
}

void appFailNative(FFrame& Stack, const UObject* Context, const UClass* Class)
{
    Stack.Logf(NAME_Critical, TEXT("A native function of %s was called on %s"), Class->GetName(),
               Context->GetFullName());
}

void UObject::execUndefined(FFrame& Stack, void* Result)
{
    // The token has already been read, so it lies just before Code. After a prefix token, this is
    // the low byte of the number.
    Stack.Logf(NAME_Critical, TEXT("Unknown code token %02X"), Stack.Code[-1]);
}

// The prefix gives the high part and the next byte the low part: High 2 and byte 10 call native
// 522. Prefixes 0 to 15 reach the numbers 0 to 4095.
#define KV_HIGH_NATIVE(High)                                                                                 \
    void UObject::execHighNative##High(FFrame& Stack, void* Result)                                          \
    {                                                                                                        \
        const INT Low = *Stack.Code++;                                                                       \
        GNatives[High * 256 + Low](this, Stack, Result);                                                     \
    }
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

#define KV_NATIVE(Number, Name, Declaration) KV_IMPLEMENT_NATIVE(UObject, Number, Name)
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
