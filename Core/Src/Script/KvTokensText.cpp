// Tokens that yield a text, and the operators that join texts. A chain of joins is written into one buffer, piece by
// piece, so that no piece needs memory of its own.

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

private:
    // Room for more characters, to be filled at once
    TCHAR* Add(INT Count)
    {
        if (Count > Room - Length) [[unlikely]]
            Grow(Count);
        Length += Count;
        return Text + Length - Count;
    }
    void Grow(INT Count);
    void Append(const FString& Piece) { std::memcpy(Add(Piece.Len()), *Piece, Piece.Len() * sizeof(TCHAR)); }

    TCHAR Short[512];
    TArray<TCHAR> Long; // takes over when the text gets longer
    TCHAR* Text = Short;
    INT Length = 0;
    INT Room = 512;
};

void FTextBuilder::Grow(INT Count)
{
    TArray<TCHAR> Longer;
    Longer.Add(2 * (Length + Count));
    std::memcpy(Longer.GetData(), Text, Length * sizeof(TCHAR));
    Long = std::move(Longer);
    Text = Long.GetData();
    Room = Long.Num();
}

void FTextBuilder::Read(FFrame& Stack)
{
    const BYTE Token = *Stack.Code;
    if (!FReplacedTokens::HasAny())
        switch (Token)
        {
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
    if (!Variable.GetPlace())
        return Append(Value);
    Target.Accept(Stack, Variable.GetType());
    Append(*reinterpret_cast<FString*>(Variable.GetPlace()));
}

void FTextBuilder::ReadJoin(FFrame& Stack, UBOOL WithBlank)
{
    Read(Stack);
    if (WithBlank)
        *Add(1) = ' ';
    Read(Stack);
    Stack.FinishParms();
}

// No longer than the texts that conversions give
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

// Keeps the memory of the old text where it suffices.
void FTextBuilder::Store(FString& Result) const
{
    if (Length == 0)
        return Result.Empty();
    TArray<TCHAR>& Characters = Result.GetCharArray();
    const INT Missing = Length + 1 - Characters.Num();
    if (Missing > 0)
        Characters.Add(Missing);
    else if (Missing < 0)
        Characters.Remove(Length + 1, -Missing);
    std::memcpy(Characters.GetData(), Text, Length * sizeof(TCHAR));
    Characters(Length) = 0;
}

#define KV_TEXT_TOKEN(Name, Read)                                                                            \
    void UObject::exec##Name(FFrame& Stack, void* Result)                                                    \
    {                                                                                                        \
        FTextBuilder Text;                                                                                   \
        Text.Read;                                                                                           \
        Text.Store(*static_cast<FString*>(Result));                                                          \
    }
KV_TEXT_TOKEN(StringConst, ReadConstant(Stack))
KV_TEXT_TOKEN(UnicodeStringConst, ReadWideConstant(Stack))
KV_TEXT_TOKEN(Concat_StringString, ReadJoin(Stack, 0))
KV_TEXT_TOKEN(At_StringString, ReadJoin(Stack, 1))

void UObject::execEatString(FFrame& Stack, void* Result)
{
    FString Unused;
    FTarget Target(&Unused, FValueType::Of<FString>());
    FEvaluator::Evaluate(this, Stack, Target);
}
