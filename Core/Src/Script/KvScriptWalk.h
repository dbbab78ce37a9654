#pragma once
// The grammar of script code, and the one walk over it: storing a script, counting its references and checking
// it all go through here.

#include "Core.h"

// The operands that can follow a token. Places in the script are words: offsets from its start.
enum EOperand : BYTE
{
    OPERAND_None,

    OPERAND_Byte,
    OPERAND_Word,
    OPERAND_Target,   // the statement to go on at
    OPERAND_NextCase, // the next Case of a switch; CASE_Default ends the token
    OPERAND_LoopEnd,  // the last byte of an iterator's loop
    OPERAND_Length,   // of the expression that is skipped when there is no object to run it on
    OPERAND_Int,

    OPERAND_Object,
    OPERAND_Class,
    OPERAND_Struct,
    OPERAND_Function,
    OPERAND_Property,
    OPERAND_Name,

    OPERAND_Expr,
    OPERAND_Parms, // expressions up to EndFunctionParms, and the debug information of the call
    OPERAND_Text,
    OPERAND_WideText,
    OPERAND_Labels,
};

constexpr INT MAX_OPERANDS = 4;

// All operands of a token, in order. Unused places hold OPERAND_None.
using FTokenOperands = EOperand[MAX_OPERANDS];

// Carries expressions between a script and an archive. An archive that neither loads nor saves leaves the script
// as it is. Damage is a fatal error.
class FScriptWalk
{
public:
    FScriptWalk(UStruct& InStruct, FArchive& InAr, INT InCode = 0) : Code(InCode), Struct(InStruct), Ar(InAr)
    {
    }

    BYTE Expression(); // the one at Code; returns its token
    INT Code;

protected:
    // Told of every expression when it is passed. Operand i begins at Places[i]; the last place is the end.
    virtual void Passed(BYTE Token, const FTokenOperands& Operands, const INT* Places, UBOOL IsStatement) {}

    [[noreturn]] void Fail(const TCHAR* Reason) const;
    INT GetWord(INT Place) const { return Struct.Script(Place) | Struct.Script(Place + 1) << 8; }

    UStruct& Struct;

private:
    void CheckRoom(INT Size) const; // whether the script holds the next bytes
    void Raw(INT Size);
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
