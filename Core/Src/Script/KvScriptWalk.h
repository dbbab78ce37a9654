#pragma once
// The grammar of bytecode, and the only function that walks over bytecode. It is used to store a script, to
// collect a script's references, and to verify a script.

#include "Core.h"

// The operands that can follow a token. Code positions are 16-bit offsets from the script's start.
enum EOperand : BYTE
{
    OPERAND_None,

    OPERAND_Byte,
    OPERAND_Word,
    OPERAND_Target, // offset of the statement to jump to
    // Offset of the next case in the same switch. The default case stores CASE_Default instead, and has no
    // value to compare.
    OPERAND_NextCase,
    OPERAND_LoopEnd, // offset of the last byte of an iterator's loop
    OPERAND_Length,  // length of the expression that is skipped if the object is None
    OPERAND_Int,

    OPERAND_Object,
    OPERAND_Class,
    OPERAND_Struct,
    OPERAND_Function,
    OPERAND_Property,
    OPERAND_Name,

    OPERAND_Expr,
    OPERAND_Parms, // parameters up to EndFunctionParms, and the call's debug information
    OPERAND_Text,
    OPERAND_WideText,
    OPERAND_Labels,
};

constexpr INT MAX_OPERANDS = 4;

// All operands of a token in order, filled up with OPERAND_None.
using FTokenOperands = EOperand[MAX_OPERANDS];

// Walks over the bytecode of a script, and passes each byte and each reference to an archive. The archive
// decides what happens with them. An archive for package files loads or saves the script. The garbage
// collector's archive only follows the references. The base class FArchive does nothing, which is enough to
// find the end of an expression. Damaged code is a fatal error.
class FScriptWalk
{
public:
    FScriptWalk(UStruct& InStruct, FArchive& InAr, INT InCode = 0) : Code(InCode), Struct(InStruct), Ar(InAr)
    {
    }

    BYTE Expression(); // walks the expression at Code; returns its token
    INT Code;

protected:
    // Called after each expression. OperandOffsets[i] is the offset of operand i; the last entry is the
    // expression's end.
    virtual void OnExpression(BYTE Token, const FTokenOperands& Operands, const INT* OperandOffsets,
                              UBOOL IsStatement)
    {
    }

    [[noreturn]] void Fail(const TCHAR* Reason) const;
    INT GetWord(INT Position) const { return Struct.Script(Position) | Struct.Script(Position + 1) << 8; }

    UStruct& Struct;

private:
    void CheckRoom(INT Size) const; // fails if the script has fewer than Size bytes left
    void SerializeBytes(INT Size);
    template<class T>
    T Reference();
    void Text(INT CharacterSize);
    void Labels();
    void Parms(BYTE Token);
    UBOOL IsDebugInfoNext();
    void Operand(EOperand Kind, BYTE Token);

    FArchive& Ar;
    INT Depth = 0;
};
