// Walks over bytecode, expression by expression.

#include "KvScriptWalk.h"

#include <array>

// ---- Operands of bytecode tokens ---------------------------------------------------------------------------

struct FTokenRow
{
    // An INT, not a BYTE. OperandsOfToken uses it as an index, so it must lie between 0 and 255.
    INT Token;
    FTokenOperands Operands;
};

// The operands of the tokens whose numbers are below those of the conversion tokens. A token in this range
// that isn't listed is invalid.
static constexpr FTokenRow TokenRows[] = {
    {EX_LocalVariable, {OPERAND_Property}},
    {EX_InstanceVariable, {OPERAND_Property}},
    {EX_DefaultVariable, {OPERAND_Property}},
    {EX_Return, {OPERAND_Expr}},
    {EX_Switch, {OPERAND_Byte, OPERAND_Expr}},
    {EX_Jump, {OPERAND_Target}},
    {EX_JumpIfNot, {OPERAND_Target, OPERAND_Expr}},
    {EX_Stop, {}},
    {EX_Assert, {OPERAND_Word, OPERAND_Expr}},
    {EX_Case, {OPERAND_NextCase, OPERAND_Expr}},
    {EX_Nothing, {}},
    {EX_LabelTable, {OPERAND_Labels}},
    {EX_GotoLabel, {OPERAND_Expr}},
    {EX_EatString, {OPERAND_Expr}},
    {EX_Let, {OPERAND_Expr, OPERAND_Expr}},
    {EX_DynArrayElement, {OPERAND_Expr, OPERAND_Expr}},
    {EX_New, {OPERAND_Expr, OPERAND_Expr, OPERAND_Expr, OPERAND_Expr}},
    {EX_ClassContext, {OPERAND_Expr, OPERAND_Length, OPERAND_Byte, OPERAND_Expr}},
    {EX_MetaCast, {OPERAND_Class, OPERAND_Expr}},
    {EX_LetBool, {OPERAND_Expr, OPERAND_Expr}},
    {EX_EndFunctionParms, {}},
    {EX_Self, {}},
    {EX_Skip, {OPERAND_Word, OPERAND_Expr}},
    {EX_Context, {OPERAND_Expr, OPERAND_Length, OPERAND_Byte, OPERAND_Expr}},
    {EX_ArrayElement, {OPERAND_Expr, OPERAND_Expr}},
    {EX_VirtualFunction, {OPERAND_Name, OPERAND_Parms}},
    {EX_FinalFunction, {OPERAND_Function, OPERAND_Parms}},
    {EX_IntConst, {OPERAND_Int}},
    {EX_FloatConst, {OPERAND_Int}},
    {EX_StringConst, {OPERAND_Text}},
    {EX_ObjectConst, {OPERAND_Object}},
    {EX_NameConst, {OPERAND_Name}},
    {EX_RotationConst, {OPERAND_Int, OPERAND_Int, OPERAND_Int}},
    {EX_VectorConst, {OPERAND_Int, OPERAND_Int, OPERAND_Int}},
    {EX_ByteConst, {OPERAND_Byte}},
    {EX_IntZero, {}},
    {EX_IntOne, {}},
    {EX_True, {}},
    {EX_False, {}},
    {EX_NativeParm, {OPERAND_Property}},
    {EX_NoObject, {}},
    {EX_IntConstByte, {OPERAND_Byte}},
    // The operand of EX_BoolVariable is the expression that names the boolean variable, such as
    // EX_LocalVariable with its property.
    {EX_BoolVariable, {OPERAND_Expr}},
    {EX_DynamicCast, {OPERAND_Class, OPERAND_Expr}},
    {EX_Iterator, {OPERAND_Expr, OPERAND_LoopEnd}},
    {EX_IteratorExit, {}},
    {EX_IteratorContinue, {}},
    {EX_StructCmpEq, {OPERAND_Struct, OPERAND_Expr, OPERAND_Expr}},
    {EX_StructCmpNe, {OPERAND_Struct, OPERAND_Expr, OPERAND_Expr}},
    {EX_UnicodeStringConst, {OPERAND_WideText}},
    {EX_StructMember, {OPERAND_Property, OPERAND_Expr}},
    {EX_DynArrayCount, {OPERAND_Expr}},
    {EX_DebugInfo, {OPERAND_Int, OPERAND_Int, OPERAND_Int, OPERAND_Text}},
    {EX_GlobalFunction, {OPERAND_Name, OPERAND_Parms}},
};
static constexpr FTokenOperands ConversionOperands = {OPERAND_Expr};
// Differs from the plain native tokens by one more byte between the token and the parameters.
static constexpr FTokenOperands ExtendedNativeOperands = {OPERAND_Byte, OPERAND_Parms};
static constexpr FTokenOperands NativeOperands = {OPERAND_Parms};

// Has one entry for each value that a token byte can have, so Expression can index it without a
// range check. An entry that stays null marks an invalid token. The entries point into the static
// arrays above, which keeps them valid for the whole run.
static constexpr auto OperandsOfToken = []
{
    std::array<const FTokenOperands*, 256> Result = {};
    for (const FTokenRow& Row : TokenRows)
        Result[Row.Token] = &Row.Operands;
    // Runs after the rows are entered, so it would replace a row numbered EX_FirstConversion or
    // higher. The limits are tested in ascending order.
    for (INT Token = EX_FirstConversion; Token < 256; Token++)
        Result[Token] = Token < EX_ExtendedNative ? &ConversionOperands
                        : Token < EX_FirstNative  ? &ExtendedNativeOperands
                                                  : &NativeOperands;
    return Result;
}();

// ---- Bytecode traversal ------------------------------------------------------------------------------------

static constexpr INT MAX_DEPTH = 1000;

void FScriptWalk::Fail(const TCHAR* Reason) const
{
    // Code is where the walk stopped, not where the expression began. An unknown token at 0010 is
    // reported at 0011, because Expression has already stepped over it.
    GError->Logf(TEXT("Bad script of %s at %04X: %s"), Struct.GetFullName(), Code, Reason);
    // Logf of GError normally doesn't return. It can return only before appInit has set the program's error
    // device. This function must not return even then, so it throws the error itself.
    appThrowf(TEXT("%s"), Reason);
}

// Reads a token, then its operands in order. Operand and Parms call back into this method for
// nested expressions, so OnExpression sees inner expressions before the one that contains them.
BYTE FScriptWalk::Expression()
{
    // Each level of nesting uses native stack. The limit turns damaged code that nests endlessly
    // into an error instead of a stack overflow.
    if (Depth == MAX_DEPTH)
        Fail(TEXT("it is nested too deep"));
    // The token must pass through the archive before it is read, because a loading archive only
    // now fills in this byte.
    SerializeBytes(1);
    const BYTE Token = Struct.Script(Code - 1);
    const FTokenOperands* Operands = OperandsOfToken[Token];
    if (!Operands)
    {
        GError->Logf(TEXT("Bad expr token %02x"), Token);
        Fail(TEXT("no such token"));
    }

    Depth++;
    // One entry more than there are operands, for the end. For EX_JumpIfNot at offset 10 with
    // EX_True as its condition, the entries are 11 (target), 13 (condition) and 14 (end).
    INT OperandOffsets[MAX_OPERANDS + 1];
    INT* Position = OperandOffsets;
    for (const EOperand Kind : *Operands)
    {
        if (Kind == OPERAND_None)
            break;
        *Position++ = Code;
        Operand(Kind, Token);
        // A default case ends after its offset. At offset 10, the entries are 11 and 13, where 13
        // is already the end, although Operands still lists an expression there. Later entries are
        // unset.
        if (Kind == OPERAND_NextCase && GetWord(Code - 2) == CASE_Default)
            break;
    }
    *Position = Code;
    // Must come before OnExpression, so that Depth is 0 again for the outermost expression, which
    // makes it a statement.
    Depth--;
    OnExpression(Token, *Operands, OperandOffsets, Depth == 0);
    return Token;
}

void FScriptWalk::Operand(EOperand Kind, BYTE Token)
{
    switch (Kind)
    {
    case OPERAND_Byte: return SerializeBytes(1);
    case OPERAND_Word:
    case OPERAND_Target:
    case OPERAND_NextCase:
    case OPERAND_LoopEnd:
    case OPERAND_Length: return SerializeBytes(2);
    case OPERAND_Int: return SerializeBytes(4);
    case OPERAND_Name: Reference<FName>(); return;
    case OPERAND_Expr: Expression(); return;
    case OPERAND_Parms: return Parms(Token);
    case OPERAND_Text: return Text(1);
    case OPERAND_WideText: return Text(2);
    case OPERAND_Labels: return Labels();
    // Objects, classes, structs, functions and properties are all stored as object pointers.
    // OPERAND_None doesn't get here, because Expression stops at it.
    default: Reference<UObject*>(); return;
    }
}

void FScriptWalk::CheckRoom(INT Size) const
{
    // Compares with the bytes that are left, so the script may be used up exactly: with 2 left, a
    // size of 2 passes and 3 fails.
    if (Size <= Struct.Script.Num() - Code) [[likely]]
        return;
    GError->Logf(TEXT("Script serialization mismatch: Got %i, expected %i"), Code + Size,
                 Struct.Script.Num());
    Fail(TEXT("it ends too early"));
}

void FScriptWalk::SerializeBytes(INT Size)
{
    CheckRoom(Size);
    Ar.Serialize(&Struct.Script(Code), Size);
    Code += Size;
}

// Passes the reference at the current position of the bytecode to the archive. References in bytecode are
// unaligned.
template<class T>
T FScriptWalk::Reference()
{
    CheckRoom(sizeof(T));
    T Value;
    std::memcpy(static_cast<void*>(&Value), &Struct.Script(Code), sizeof(T));
    Ar << Value;
    // Writes the value back because the archive may have changed it, as loading does. Code then
    // advances by the size in memory, however the archive stores the reference.
    std::memcpy(&Struct.Script(Code), &Value, sizeof(T));
    Code += sizeof(T);
    return Value;
}

// Includes the terminator, so an empty text still takes one character. A wide character ends the
// text only if both of its bytes are 0: 41 00 continues, 00 00 stops.
void FScriptWalk::Text(INT CharacterSize)
{
    do
        SerializeBytes(CharacterSize);
    while (Struct.Script(Code - 1) || Struct.Script(Code - CharacterSize));
}

void FScriptWalk::Labels()
{
    // FindLabel reads the table in place through an FLabelEntry pointer, so the table must be
    // aligned.
    checktext((Code & 3) == 0, "(iCode&3)==0");
    FName Label;
    do
    {
        // The closing None entry has an offset too, so the name is tested only after both parts
        // are passed on.
        Label = Reference<FName>();
        SerializeBytes(sizeof(INT));
    } while (Label != NAME_None);
}

// Returns whether the script belongs to an old class that was compiled before calls of the operator && could
// have debug information.
static UBOOL IsOldTeleporter(const UStruct& Struct)
{
    const FString Name = Struct.GetFullName();
    return Name == TEXT("Function Engine.Teleporter.SpecialHandling") ||
           Name == TEXT("Class Engine.Teleporter");
}

void FScriptWalk::Parms(BYTE Token)
{
    // The end token is itself walked as an expression, so Code is behind it when the loop stops.
    while (Expression() != EX_EndFunctionParms)
        ;
    if (IsDebugInfoNext() && !(Token == NATIVE_AndAnd_BoolBool && IsOldTeleporter(Struct)))
        Expression();
}

// Returns whether debug information follows. While loading, reads ahead in the archive, because the script
// doesn't contain the next bytes yet.
UBOOL FScriptWalk::IsDebugInfoNext()
{
    BYTE Token = 0;
    INT Version = 0;
    // With fewer than 5 bytes left there can't be debug information, and reading ahead would leave
    // the script.
    if (INT(sizeof(Token) + sizeof(Version)) > Struct.Script.Num() - Code)
        return 0;
    if (Ar.IsLoading())
    {
        const INT Pos = Ar.Tell();
        Ar << Token;
        if (Token == EX_DebugInfo)
            Ar << Version;
        // Code hasn't moved either, so the same bytes are read again as ordinary operands or
        // expressions.
        Ar.Seek(Pos);
    }
    else
    {
        Token = Struct.Script(Code);
        std::memcpy(&Version, &Struct.Script(Code + 1), sizeof(Version));
    }
    // The token alone proves nothing. If the call is the object of EX_Context, a length follows,
    // and its first byte may equal EX_DebugInfo.
    return Token == EX_DebugInfo && Version == DEBUGINFO_VERSION;
}

// ---- Expression serialisation and statement search ---------------------------------------------------------

BYTE UStruct::SerializeExpr(INT& iCode, FArchive& Ar)
{
    FScriptWalk Walk(*this, Ar, iCode);
    const BYTE Token = Walk.Expression();
    iCode = Walk.Code;
    return Token;
}

// Statements have no index, so this walks from the start to the first one at or after CodeOffset.
// If statements start at 0, 5 and 12, then 5 gives 5 and 7 gives 12. Returns INDEX_NONE if none
// follows.
INT UStruct::FindStatement(INT CodeOffset)
{
    FArchive Ar;
    FScriptWalk Walk(*this, Ar);
    while (Walk.Code < CodeOffset && Walk.Code < Script.Num())
        Walk.Expression();
    return Walk.Code < Script.Num() ? Walk.Code : INDEX_NONE;
}
