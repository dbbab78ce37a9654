// Tokens that yield a string, and string concatenation. A chain of concatenations is written into one buffer,
// without temporaries for its parts.

#include "KvEvaluate.h"
#include "KvNativeTable.h"

class FTextBuilder
{
public:
    FTextBuilder() {}
    FTextBuilder(const FTextBuilder&) = delete;
    FTextBuilder& operator=(const FTextBuilder&) = delete;

    void Read(FFrame& Stack);
    void ReadJoin(FFrame& Stack, UBOOL WithBlank);
    void ReadConstant(FFrame& Stack);
    void ReadWideConstant(FFrame& Stack);
    void Store(FString& Text) const;

    // Speeds up assignments such as Line = Line $ Word, where $ joins two strings. Normally, the texts of
    // Line and Word are both copied to a buffer, and the function Store then copies the result back to Line.
    // If possible, this function leaves the text of Line where it is. Only Word is then copied to the buffer,
    // and Store appends it to Line.
    void TryAppendInPlace(FFrame& Stack, const FString& Variable);

private:
    // Appends Count characters to the text and returns their address. The caller must fill them before the
    // next call, which can move the text in memory.
    TCHAR* Add(INT Count)
    {
        if (Count > Capacity - Length) [[unlikely]]
            Grow(Count);
        Length += Count;
        return Text + Length - Count;
    }
    void Grow(INT Count);
    void Append(const FString& Piece) { std::memcpy(Add(Piece.Len()), *Piece, Piece.Len() * sizeof(TCHAR)); }

    // For an assignment such as Line = Line $ Word, this is the position of the second Line in the bytecode.
    // Its text isn't copied to the buffer, because Store appends the buffer to the variable. Null for other
    // assignments.
    const BYTE* InPlaceOperand = nullptr;
    TCHAR FixedBuffer[512];
    TArray<TCHAR> GrownBuffer; // holds the text once it exceeds the fixed buffer
    TCHAR* Text = FixedBuffer;
    INT Length = 0;
    INT Capacity = 512;
};

void FTextBuilder::Grow(INT Count)
{
    TArray<TCHAR> Longer;
    Longer.Add(2 * (Length + Count));
    std::memcpy(Longer.GetData(), Text, Length * sizeof(TCHAR));
    GrownBuffer = std::move(Longer);
    Text = GrownBuffer.GetData();
    Capacity = GrownBuffer.Num();
}

// Returns the code position behind an expression, or null if evaluating the expression might change a string
// variable. TryAppendInPlace needs this for assignments such as Line = Line $ Word, where $ joins two
// strings. To save time, such an assignment doesn't copy the text of Line, but only appends the other
// operands to it. This is correct only if evaluating them doesn't change Line.
static const BYTE* SkipPureExpression(const BYTE* Code)
{
    switch (const BYTE Token = *Code++)
    {
    case EX_LocalVariable:
    case EX_InstanceVariable:
    case EX_IntConst:
    case EX_FloatConst:
    case EX_NameConst: return Code + 4;
    case EX_IntConstByte:
    case EX_ByteConst: return Code + 1;
    case EX_IntZero:
    case EX_IntOne: return Code;
    case EX_StringConst: return Code + std::strlen(reinterpret_cast<const ANSICHAR*>(Code)) + 1;
    case EX_ArrayElement: Code = SkipPureExpression(Code); return Code ? SkipPureExpression(Code) : nullptr;
    case NATIVE_Concat_StringString:
    case NATIVE_At_StringString:
    case NATIVE_Chr:
    case NATIVE_Left:
    case NATIVE_Right:
    case NATIVE_Mid:
    case NATIVE_Caps:
    case NATIVE_Add_IntInt:
    case NATIVE_Subtract_IntInt:
        while (Code && *Code != EX_EndFunctionParms)
            Code = SkipPureExpression(Code);
        return Code && Code[1] != EX_DebugInfo ? Code + 1 : nullptr;
    default: return Token >= EX_ByteToString && Token <= EX_NameToString ? SkipPureExpression(Code) : nullptr;
    }
}

void FTextBuilder::TryAppendInPlace(FFrame& Stack, const FString& Variable)
{
    if (FReplacedTokens::HasAny())
        return;
    const BYTE* First = Stack.Code;
    while (*First == NATIVE_Concat_StringString || *First == NATIVE_At_StringString)
        First++;
    if (FindVariable(First, Stack, Stack.Object) != reinterpret_cast<const BYTE*>(&Variable) ||
        Peek<UProperty*>(First + 1)->ValueKind != VALUE_String)
        return;
    const BYTE* Rest = Stack.Code;
    while (Rest && *Rest != EX_EndFunctionParms)
        Rest = SkipPureExpression(Rest);
    if (Rest)
        InPlaceOperand = First;
}

void FTextBuilder::Read(FFrame& Stack)
{
    if (Stack.Code == InPlaceOperand)
    {
        Stack.Code += VARIABLE_Length;
        return;
    }
    const BYTE Token = *Stack.Code;
    if (!FReplacedTokens::HasAny())
        switch (Token)
        {
        case EX_LocalVariable:
        case EX_InstanceVariable:
        {
            const BYTE* Address = FindVariable(Stack.Code, Stack, Stack.Object);
            if (!Address || Peek<UProperty*>(Stack.Code + 1)->ValueKind != VALUE_String)
                break;
            Stack.Code += VARIABLE_Length;
            return Append(*reinterpret_cast<const FString*>(Address));
        }
        case EX_StringConst: Stack.Code++; return ReadConstant(Stack);
        case EX_UnicodeStringConst: Stack.Code++; return ReadWideConstant(Stack);
        case NATIVE_Concat_StringString:
        case NATIVE_At_StringString: Stack.Code++; return ReadJoin(Stack, Token == NATIVE_At_StringString);
        default: break;
        }

    FString Value;
    FTarget Target(&Value, FValueType::Of<FString>());
    FVariable Variable;
    FEvaluator::Locate(Stack.Object, Stack, Variable, Target);
    if (!Variable.GetAddress())
        return Append(Value);
    Target.Accept(Stack, Variable.GetType());
    Append(*reinterpret_cast<FString*>(Variable.GetAddress()));
}

void FTextBuilder::ReadJoin(FFrame& Stack, UBOOL WithBlank)
{
    Read(Stack);
    if (WithBlank)
        *Add(1) = ' ';
    Read(Stack);
    Stack.FinishParms();
}

// Appends a string constant. Only its first 1023 characters are used.
void FTextBuilder::ReadConstant(FFrame& Stack)
{
    constexpr INT MaxLength = 1023;
    const BYTE* Constant = Stack.Code;
    const INT WholeLength = INT(std::strlen(reinterpret_cast<const ANSICHAR*>(Constant)));
    const INT Count = Min(WholeLength, MaxLength);
    TCHAR* Dest = Add(Count);
    for (INT i = 0; i < Count; i++)
        Dest[i] = Constant[i];
    Stack.Code += WholeLength + 1;
}

void FTextBuilder::ReadWideConstant(FFrame& Stack)
{
    while (const TCHAR Character = Stack.Read<TCHAR>())
        *Add(1) = Character;
}

// Writes the string that was built to the variable Result. If InPlaceOperand is set, Result keeps its old
// text, and the new string is appended to it.
void FTextBuilder::Store(FString& Result) const
{
    const INT Start = InPlaceOperand ? Result.Len() : 0, End = Start + Length;
    if (End == 0)
        return Result.Empty();
    TArray<TCHAR>& Characters = Result.GetCharArray();
    const INT Missing = End + 1 - Characters.Num();
    if (Missing > 0)
        Characters.Add(Missing);
    else if (Missing < 0)
        Characters.Remove(End + 1, -Missing);
    std::memcpy(Characters.GetData() + Start, Text, Length * sizeof(TCHAR));
    Characters(End) = 0;
}

#define KV_TEXT_TOKEN(Name, ...)                                                                             \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        FString& String = *static_cast<FString*>(Result);                                                    \
        FTextBuilder Text;                                                                                   \
        __VA_ARGS__;                                                                                         \
        Text.Store(String);                                                                                  \
    }
KV_TEXT_TOKEN(StringConst, Text.ReadConstant(Stack))
KV_TEXT_TOKEN(UnicodeStringConst, Text.ReadWideConstant(Stack))
KV_TEXT_TOKEN(Concat_StringString, Text.TryAppendInPlace(Stack, String), Text.ReadJoin(Stack, 0))
KV_TEXT_TOKEN(At_StringString, Text.TryAppendInPlace(Stack, String), Text.ReadJoin(Stack, 1))

void UObject::execEatString(FFrame& Stack, void* Result)
{
    FString Unused;
    FTarget Target(&Unused, FValueType::Of<FString>());
    FEvaluator::Evaluate(this, Stack, Target);
}
