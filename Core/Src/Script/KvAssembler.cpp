// Builds bytecode from C++: expressions and statements.

#include "Script/KvAssembler.h"
#include "KvNativeTable.h"

// ---- Code fragments and labels -----------------------------------------------------------------------------

FCodeLabel::FCodeLabel()
{
    // Every new label gets its own number, while copies share it and mean the same place. So
    // fragments with labels of their own can be nested without a clash.
    static INT Count = 0;
    Id = Count++;
}

// Marks are relative to their fragment and have to be shifted: a mark at 3 in a piece appended to
// 10 bytes moves to 13. Variable and ValueSize of the piece aren't adopted, so each builder sets
// them itself where they matter.
FCode& FCode::Put(const FCode& Piece)
{
    const INT Start = Bytes.Num();
    Bytes += Piece.Bytes;
    Depth = Max(Depth, Piece.Depth + 1);
    for (FMark Mark : Piece.Marks)
    {
        Mark.Position += Start;
        Marks.AddItem(Mark);
    }
    return *this;
}

UBOOL FCode::IsSame(const FCode& Other) const
{
    // The lengths must be compared first, as std::equal reads as many bytes from Other as this
    // fragment has. Marks aren't compared, and offsets are still zero at this stage.
    return Length() == Other.Length() && std::equal(Bytes.begin(), Bytes.end(), Other.Bytes.begin());
}

FCode& FCode::PutLabel(FCodeLabel Label)
{
    // Adds no bytes. The mark only remembers the current position.
    Marks.AddItem({FMark::LabelDefinition, Bytes.Num(), Label.Id, NAME_None});
    return *this;
}

FCode& FCode::PutOffset(FCodeLabel Label)
{
    // The mark is added before the two zero bytes, so it points at them. Store overwrites them
    // once all positions are final.
    Marks.AddItem({FMark::LabelReference, Bytes.Num(), Label.Id, NAME_None});
    return Put<_WORD>(0);
}

FCode& FCode::PutStateLabel(FName Label)
{
    Marks.AddItem({FMark::StateLabel, Bytes.Num(), INDEX_NONE, Label});
    return *this;
}

void FCode::Store(UStruct* Struct) const
{
    // Works on a copy, because the label table and the offsets belong only to the stored form. The
    // fragment stays usable as a piece of other code.
    FCode Whole(*this);

    // Appends the state's label table: its token, then aligned entries, of which the last is named None.
    UState* State = ::Cast<UState>(Struct);
    // Also tells the loop below that the table hasn't been started yet.
    if (State)
        State->LabelTableOffset = NO_LABELS;
    for (const FMark& Mark : Marks)
    {
        if (Mark.Kind != FMark::StateLabel)
            continue;
        // Named labels are only possible in the code of a state.
        checkthat(State);
        if (State->LabelTableOffset == NO_LABELS)
        {
            // Pads so that the entries after the token start at a multiple of 4. With 9 bytes of
            // code, two fillers are added, the token goes to position 11 and the table starts at
            // 12.
            while ((Whole.Length() + 1) & 3)
                Whole.Put<BYTE>(EX_Nothing);
            Whole.Put<BYTE>(EX_LabelTable);
            State->LabelTableOffset = _WORD(Whole.Length());
        }
        // The position needs no correction, as the table is appended behind the code and moves
        // nothing.
        Whole.Put(Mark.Name).Put(Mark.Position);
    }
    if (State && State->LabelTableOffset != NO_LABELS)
        Whole.Put(FName(NAME_None)).Put<INT>(0);

    // All definitions are collected before any reference is resolved, because a forward jump comes
    // before its label.
    TMap<INT, INT> LabelPositions; // position of each label in the bytecode
    for (const FMark& Mark : Marks)
        if (Mark.Kind == FMark::LabelDefinition)
            LabelPositions.Set(Mark.Label, Mark.Position);
    for (const FMark& Use : Marks)
    {
        if (Use.Kind != FMark::LabelReference)
            continue;
        const INT* Target = LabelPositions.Find(Use.Label);
        // Every label that is used must have been placed somewhere in the code, and its position
        // has to fit into the 16 bits of an offset.
        checkthat(Target && *Target < 0xFFFF);
        const _WORD Offset = _WORD(*Target);
        // Copied bytewise, as the offset may lie at an odd address.
        std::memcpy(&Whole.Bytes(Use.Position), &Offset, sizeof(Offset));
    }

    Struct->AllocateScript(Whole.Length());
    appMemcpy(Struct->Script.GetData(), Whole.Bytes.GetData(), Whole.Length());
}

namespace KvCode
{
// The size in bytes of the value that the code yields. MemberOf and Switch write it into the
// bytecode, so a wrong size here produces wrong code there.
static FCode WithSize(INT ValueSize, FCode Code)
{
    Code.ValueSize = ValueSize;
    return Code;
}

// ---- Constants ---------------------------------------------------------------------------------------------

FCode Int(INT Value)
{
    return WithSize(4, FCode(EX_IntConst).Put(Value));
}
FCode Float(FLOAT Value)
{
    return WithSize(4, FCode(EX_FloatConst).Put(Value));
}
FCode Byte(BYTE Value)
{
    return WithSize(1, FCode(EX_ByteConst).Put(Value));
}
FCode Bool(UBOOL Value)
{
    return WithSize(4, FCode(Value ? EX_True : EX_False));
}
FCode Name(FName Value)
{
    return WithSize(4, FCode(EX_NameConst).Put(Value));
}
FCode Object(UObject* Value)
{
    // Null has a token of its own, without an operand.
    return WithSize(4, Value ? FCode(EX_ObjectConst).Put(Value) : FCode(EX_NoObject));
}
FCode Vector(FLOAT X, FLOAT Y, FLOAT Z)
{
    return WithSize(12, FCode(EX_VectorConst).Put(X).Put(Y).Put(Z));
}
FCode Rotator(INT Pitch, INT Yaw, INT Roll)
{
    return WithSize(12, FCode(EX_RotationConst).Put(Pitch).Put(Yaw).Put(Roll));
}
FCode Self()
{
    return WithSize(4, FCode(EX_Self));
}
FCode Nothing()
{
    return FCode(EX_Nothing);
}

FCode Str(const TCHAR* Text)
{
    // The wide form is only used if the text needs it, since it takes two bytes per character.
    const UBOOL IsWide = !appIsPureAnsi(Text);
    FCode Result(IsWide ? EX_UnicodeStringConst : EX_StringConst);
    for (;; Text++)
    {
        IsWide ? Result.Put<TCHAR>(*Text) : Result.Put<BYTE>(BYTE(*Text));
        // Tested after the character was written, so the terminator is part of the constant.
        if (!*Text)
            return WithSize(sizeof(FString), Result);
    }
}

// ---- Variables ---------------------------------------------------------------------------------------------

// Returns the code that reads a variable. Boolean variables need the token EX_BoolVariable in front.
static FCode NamedVariable(EExprToken Token, const UProperty* Property)
{
    FCode Result;
    if (Property->IsA(UBoolProperty::StaticClass()))
        Result.Put<BYTE>(EX_BoolVariable);
    Result.Put<BYTE>(BYTE(Token)).Put(Property);
    // Enclosing builders need the property: Let recognizes boolean targets by it, and Element
    // finds the type of the array's elements.
    Result.Variable = Property;
    Result.ValueSize = Property->GetSize();
    return Result;
}

FCode Var(const UProperty* Property)
{
    // A variable that belongs to a function is local; others are looked up in the object.
    const UBOOL IsLocal = Property->GetOuter()->IsA(UFunction::StaticClass());
    return NamedVariable(IsLocal ? EX_LocalVariable : EX_InstanceVariable, Property);
}
FCode DefaultVar(const UProperty* Property)
{
    return NamedVariable(EX_DefaultVariable, Property);
}
FCode Member(const FCode& Struct, const UProperty* Property)
{
    FCode Result = NamedVariable(EX_StructMember, Property);
    Result.Put(Struct);
    return Result;
}

FCode Element(const FCode& Array, const FCode& Index)
{
    // Array must be code that refers to a variable, as its property decides the token and the
    // size. A dynamic array has a separate property for its elements; a fixed array uses the same
    // one for the whole and for each element, so the size has to be ElementSize.
    const UArrayProperty* Dynamic = ::Cast<UArrayProperty>(Array.Variable);
    FCode Result = FCode(Dynamic ? EX_DynArrayElement : EX_ArrayElement).Put(Index).Put(Array);
    Result.Variable = Dynamic ? Dynamic->Inner : Array.Variable;
    return WithSize(Result.Variable->ElementSize, Result);
}
FCode Count(const FCode& Array)
{
    return WithSize(4, FCode(EX_DynArrayCount).Put(Array));
}

static FCode MemberOf(EExprToken Token, const FCode& Owner, const FCode& Member)
{
    // The length and value size of the member's code come before it, so that the script machine
    // can step over it if there is no owner object.
    FCode Result =
        FCode(Token).Put(Owner).Put(_WORD(Member.Length())).Put(BYTE(Member.ValueSize)).Put(Member);
    // Kept so that a boolean member reached through another object is still assigned with
    // EX_LetBool.
    Result.Variable = Member.Variable;
    return WithSize(Member.ValueSize, Result);
}
FCode In(const FCode& Object, const FCode& Member)
{
    return MemberOf(EX_Context, Object, Member);
}
FCode InDefaults(const FCode& Class, const FCode& Member)
{
    return MemberOf(EX_ClassContext, Class, Member);
}

// ---- Calls -------------------------------------------------------------------------------------------------

static FCode& PutParms(FCode& Call, FOperands Parms)
{
    for (const FCode& Parm : Parms)
        Call.Put(Parm);
    return Call.Put<BYTE>(EX_EndFunctionParms);
}

FCode Native(INT Number, FOperands Parms)
{
    FCode Result;
    // Numbers up to 255 are a token by themselves. Larger ones put their high part into a prefix:
    // 0x123 becomes EX_ExtendedNative + 1, then 0x23.
    if (Number > 0xFF)
        Result.Put(BYTE(EX_ExtendedNative + (Number >> 8)));
    Result.Put(BYTE(Number));
    return WithSize(GNativeTypes[Number].Size, PutParms(Result, Parms));
}
// The function is only known by name here, so the caller has to supply the size of its result.
FCode Call(FName Function, FOperands Parms, INT ValueSize)
{
    FCode Result = FCode(EX_VirtualFunction).Put(Function);
    return WithSize(ValueSize, PutParms(Result, Parms));
}
FCode CallGlobal(FName Function, FOperands Parms, INT ValueSize)
{
    FCode Result = FCode(EX_GlobalFunction).Put(Function);
    return WithSize(ValueSize, PutParms(Result, Parms));
}
FCode Call(UFunction* Function, FOperands Parms)
{
    FCode Result = FCode(EX_FinalFunction).Put(Function);
    // A function without a return property yields a size of 0.
    const UProperty* Return = Function->ReturnProperty;
    return WithSize(Return ? Return->GetSize() : 0, PutParms(Result, Parms));
}

// Returns the code that calls the operator && or ||. The skip token lets the script machine omit the second
// operand if the first one decides the result.
static FCode ShortCircuit(INT Number, const FCode& A, const FCode& B)
{
    // The skip distance includes the closing token: if B has 5 bytes, 6 are skipped. Otherwise the
    // machine would continue at that token after the call was already finished.
    return WithSize(4, FCode(Number)
                           .Put(A)
                           .Put<BYTE>(EX_Skip)
                           .Put(_WORD(B.Length() + 1))
                           .Put(B)
                           .Put<BYTE>(EX_EndFunctionParms));
}
FCode And(const FCode& A, const FCode& B)
{
    return ShortCircuit(NATIVE_AndAnd_BoolBool, A, B);
}
FCode Or(const FCode& A, const FCode& B)
{
    return ShortCircuit(NATIVE_OrOr_BoolBool, A, B);
}

// ---- Conversions, comparisons and object creation ----------------------------------------------------------

FCode Convert(EExprToken Token, const FCode& Value)
{
    // The table of native functions is indexed by the conversion's token too.
    return WithSize(GNativeTypes[Token].Size, FCode(Token).Put(Value));
}
FCode CastTo(UClass* Class, const FCode& Object)
{
    return WithSize(4, FCode(EX_DynamicCast).Put(Class).Put(Object));
}
FCode CastToClass(UClass* MetaClass, const FCode& Class)
{
    return WithSize(4, FCode(EX_MetaCast).Put(MetaClass).Put(Class));
}
FCode Equal(UStruct* Struct, const FCode& A, const FCode& B)
{
    return WithSize(4, FCode(EX_StructCmpEq).Put(Struct).Put(A).Put(B));
}

FCode New(const FCode& Outer, const FCode& Name, const FCode& Class)
{
    // The operand between name and class isn't offered to callers and is filled with Nothing.
    return WithSize(4, FCode(EX_New).Put(Outer).Put(Name).Put(Nothing()).Put(Class));
}

// ---- Statements --------------------------------------------------------------------------------------------

FCode Let(const FCode& Variable, const FCode& Value)
{
    // Code without a known variable is assigned with the plain token.
    const UBOOL IsBool = Variable.Variable && Variable.Variable->IsA(UBoolProperty::StaticClass());
    return FCode(IsBool ? EX_LetBool : EX_Let).Put(Variable).Put(Value);
}

FCode Label(FCodeLabel Label)
{
    return FCode().PutLabel(Label);
}
FCode Jump(FCodeLabel Label)
{
    return FCode(EX_Jump).PutOffset(Label);
}

FCode If(const FCode& Condition, const FCode& Then, const FCode& Else)
{
    const FCodeLabel Otherwise, End;
    FCode Result = FCode(EX_JumpIfNot).PutOffset(Otherwise).Put(Condition).Put(Then);
    // The jump keeps a fulfilled condition from running into the Else part. Without such a part
    // there is nothing to jump over, and End stays an unused mark that adds no bytes.
    if (Else.Length())
        Result.Put(Jump(End));
    return Result.PutLabel(Otherwise).Put(Else).PutLabel(End);
}

FCode While(const FCode& Condition, const FCode& Body)
{
    const FCodeLabel Start, End;
    // The condition is tested before each round, so the body may not run at all. The jump back
    // leads to the test and not to the body.
    return Label(Start)
        .Put<BYTE>(EX_JumpIfNot)
        .PutOffset(End)
        .Put(Condition)
        .Put(Body)
        .Put(Jump(Start))
        .PutLabel(End);
}

// Returns the code of a loop over the elements that an iterator function finds. The function's call is
// followed by the offset of the exit token, which ends the loop.
FCode ForEach(const FCode& IteratorCall, const FCode& Body)
{
    // The label is placed in front of the exit token, not behind it, so leaving through the offset
    // still executes that token.
    const FCodeLabel Exit;
    return FCode(EX_Iterator)
        .Put(IteratorCall)
        .PutOffset(Exit)
        .Put(Body)
        .Put<BYTE>(EX_IteratorContinue)
        .PutLabel(Exit)
        .Put<BYTE>(EX_IteratorExit);
}
FCode ExitForEach()
{
    // Adds the token alone, without a jump out of the loop's body.
    return FCode(EX_IteratorExit);
}

FCode Return(const FCode& Value)
{
    return FCode(EX_Return).Put(Value);
}
FCode Assert(INT Line, const FCode& Condition)
{
    return FCode(EX_Assert).Put(_WORD(Line)).Put(Condition);
}

FCode Switch(const FCode& Value, TItems<FCase> Cases, const FCode& Default, FCodeLabel End)
{
    // A size of 0 marks a text, which is recognized by its value size.
    const UBOOL IsText = Value.ValueSize == sizeof(FString);
    FCode Result = FCode(EX_Switch).Put(BYTE(IsText ? 0 : Value.ValueSize)).Put(Value);
    for (const FCase& Case : Cases)
    {
        // Each case gets a fresh label. Its offset leads to the next case, where the search
        // continues if the value doesn't match.
        const FCodeLabel Next;
        Result.Put<BYTE>(EX_Case).PutOffset(Next).Put(Case.Value).Put(Case.Body).PutLabel(Next);
    }
    // The default case has a special number in place of the offset. End is placed here, so the
    // bodies can leave with Jump(End) and the caller must not place it again.
    return Result.Put<BYTE>(EX_Case).Put<_WORD>(CASE_Default).Put(Default).PutLabel(End);
}

FCode Label(FName Label)
{
    // Unlike a code label, this one is found by name through the state's label table, so it may
    // only be used in the code of a state.
    return FCode().PutStateLabel(Label);
}
FCode GotoLabel(const FCode& Label)
{
    return FCode(EX_GotoLabel).Put(Label);
}
FCode Stop()
{
    return FCode(EX_Stop);
}
} // namespace KvCode
