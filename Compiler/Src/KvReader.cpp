// Collects the compiler's messages, and reads the tokens of source texts.

#include <algorithm>
#include <tuple>
#include "KvTokens.h"

// ---- Compiler messages and keywords ------------------------------------------------------------------------

void FMessages::Add(const FCompilerMessage& Message)
{
    All.AddItem(Message);
    ErrorCount += !Message.IsWarning;
}

// Moves the messages out of All, so it is meant to be called once, at the end. The sort is stable:
// of several errors at one position, the one reported first stays in front and is the one that is
// kept.
TArray<FCompilerMessage> FMessages::TakeSorted()
{
    std::ranges::stable_sort(All,
                             [](const FCompilerMessage& A, const FCompilerMessage& B)
                             {
                                 if (A.IsInHeader != B.IsInHeader)
                                     return A.IsInHeader > B.IsInHeader;
                                 return A.File == B.File ? std::tie(A.Line, A.Column, A.IsWarning) <
                                                               std::tie(B.Line, B.Column, B.IsWarning)
                                                         : A.File < B.File;
                             });
    // Reports only the first error at each position in a source text, or else the first warning.
    TArray<FCompilerMessage> Result;
    for (FCompilerMessage& Message : All)
        if (!Result.Num() || Result.Last().File != Message.File || Result.Last().Line != Message.Line ||
            Result.Last().Column != Message.Column)
            Result.AddItem(std::move(Message));
    return Result;
}

UBOOL HasErrors(const TArray<FCompilerMessage>& Messages)
{
    return std::ranges::any_of(Messages, [](const FCompilerMessage& Message) { return !Message.IsWarning; });
}

FName FExtraKeywords::Edit, FExtraKeywords::Void, FExtraKeywords::Dot, FExtraKeywords::Cross;

void FExtraKeywords::Find()
{
    Edit = TEXT("edit");
    Void = TEXT("void");
    Dot = TEXT("dot");
    Cross = TEXT("cross");
}

// ---- Spelling of names -------------------------------------------------------------------------------------

FSpelling::FSpelling()
{
    // Names in loaded files and names of existing fields count as settled, so a source text can't
    // change how they are written.
    for (INT i = 0; i < UObject::GObjLoaders.Num(); i++)
        for (const FName Name : UObject::GetLoader(i)->NameMap)
            Settled.Set(Name, 1);
    for (FObjectCursor It(UField::StaticClass()); It; ++It)
        Settled.Set(It->GetFName(), 1);
}

// Names are equal regardless of case, so the first use of a new name in the texts sets its
// spelling. After "MyCount", a later "mycount" gives the same name and is shown as "MyCount".
FName FSpelling::GetName(const TCHAR* Word)
{
    const FName Name(Word);
    if (Settled.Find(Name))
        return Name;
    Settled.Set(Name, 1);
    Name.Respell(Word);
    return Name;
}

// ---- Reading tokens ----------------------------------------------------------------------------------------

void FReader::FailMissing(const FString& What) const
{
    Explain();
    Text.Fail(Peek(), TEXT("%s is missing before %s"), *What, *Text.Describe(Peek()));
}

void FReader::Expect(FPunctuator Punctuator)
{
    if (Accept(Punctuator))
        return;
    // A punctuator packs up to two characters into its code, the first one in the low byte. With a
    // single character, the second is 0 and already ends the string.
    const TCHAR Characters[] = {TCHAR(Punctuator.Code & 0xFF), TCHAR(Punctuator.Code >> 8 & 0xFF), 0};
    FailMissing(FString::Printf(TEXT("'%s'"), Characters));
}

void FReader::Expect(FName Word)
{
    if (!Accept(Word))
        FailMissing(FString::Printf(TEXT("'%s'"), *FString(*Word).Locs()));
}

const FToken& FReader::TakeWord(const TCHAR* Meaning)
{
    if (!IsWord())
        FailMissing(Meaning);
    return Take();
}

const FToken& FReader::TakeName(const TCHAR* Meaning)
{
    if (Is(NAME_None))
        Text.Fail(Peek(), TEXT("nothing can be named None, as 'none' means no object: take another name"));
    return TakeWord(Meaning);
}

// Collects the words of a type from the outside in, three at most: "array<class<Pawn>>" gives
// array, class and Pawn.
FTypeName FReader::TakeType()
{
    FTypeName Type;
    INT Depth = 0;
    do
    {
        const FToken& Word = TakeWord(TEXT("a type"));
        Type.Names[Depth++] = &Word;
        if (Is("<") && Word.Name != NAME_Array && Word.Name != NAME_Class)
            Text.Fail(Peek(1), TEXT("only class and array have a type behind them%s"),
                      *GetWordHint(Word.Name));
    } while (Depth < 3 && Accept("<"));
    // The reader sees ">>" as one token, which closes both levels of a three-word type at once.
    // Written as "> >", they are closed one by one in the loop below.
    if (Depth == 3 && Accept(">>"))
        return Type;
    for (; Depth > 1; Depth--)
        Expect(">");
    return Type;
}

FString FReader::Quote(const FToken& First) const
{
    constexpr INT Longest = 40;
    const FToken& End = Text.Tokens(At - 1);
    // Measures from the start of First to the end of the last token taken, including the spaces
    // between. If First starts at 10 and the last token has 3 characters from 14 on, the quote has
    // 7.
    const INT Length = End.Start + End.Length - First.Start;
    if (Length <= 0 || Length > Longest || End.Line != First.Line)
        return TEXT("...");
    return FString(Length, *Text.Text + First.Start);
}

const FToken* FReader::TakeDim()
{
    if (!Accept("["))
        return nullptr;
    if (Peek().Kind != TOKEN_Int && !IsWord())
        Text.Fail(Peek(), TEXT("the number of elements is missing, as in 'int A[4]'; 'array<int> A' grows"));
    const FToken* Dim = &Take();
    Expect("]");
    return Dim;
}

// Expects that the opening token has been passed, so the depth starts at 1. Behind the first brace
// of "{ a { b } c }", the depth is 2 at offset 1, 1 at offset 3 and 0 at offset 5, which is
// returned. Without a closing token, the result points to Last.
INT FReader::FindClosing(FPunctuator Open, FPunctuator Close, INT Ahead) const
{
    for (INT Depth = 1; At + Ahead < Last; Ahead++)
    {
        Depth += Is(Open, Ahead) - Is(Close, Ahead);
        if (!Depth)
            break;
    }
    return Ahead;
}

INT FReader::SkipBlock()
{
    const FToken& Open = Peek();
    ExpectOpen();
    At += FindClosing("{", "}");
    if (IsAtEnd())
        Text.Fail(Open, TEXT("this '{' is never closed"));
    return At++;
}

// Skips to the end of the statement or declaration that starts at First: behind its ";" or its block.
void FReader::Recover(INT First)
{
    const INT Failed = At;
    // Scans again from the start instead of the error, because parentheses and braces opened
    // before it have to be counted.
    At = First;
    const UBOOL IsFor = Is(NAME_For);
    // Stops in front of a "}" that closes the surrounding block, so that the caller still finds
    // it.
    for (INT Parentheses = 0; !IsAtEnd() && !Is("}"); At++)
    {
        Parentheses += Is("(") - Is(")");
        // The semicolons within the parentheses of a "for" don't end the statement.
        UBOOL IsEnd = Is(";") && (!IsFor || Parentheses <= 0);
        if (Is("{"))
        {
            IsEnd = 1;
            At = Min(At + FindClosing("{", "}", 1), Last - 1);
        }
        // An end before the error doesn't count: if token 9 failed, a ";" at token 5 is passed
        // over. An "else" behind the end continues the statement, and so does a block right behind
        // a ";", as in "if (A); { }".
        if (IsEnd && At + 1 >= Failed && !Is(NAME_Else, 1) && !(Is(";") && Is("{", 1)))
        {
            At++;
            Accept(";"); // behind a block, as in "int A[2] = { 1, 2 };"
            return;
        }
    }
}

// If the next token stands on a new line, the missing one is only reported, and reading goes on as
// if it had been there. On the same line, or with a "{" in the way, Expect throws instead.
void FReader::ExpectAtLineEnd(FPunctuator Punctuator)
{
    const FToken& Before = Text.Tokens(Max(At - 1, 0));
    if (Is(Punctuator) || Is("{") || Peek().Line == Before.Line)
        Expect(Punctuator);
    else
        Text.Report(Peek(), TEXT("'%c' is missing before %s"), TCHAR(Punctuator.Code),
                    *Text.Describe(Peek()));
}

void FReader::ExpectOpen()
{
    ExpectAtLineEnd("{");
}

void FReader::ExpectEnd()
{
    ExpectAtLineEnd(";");
}

// Takes the comma between two items, but leaves a ")" for the caller. Where the statement or block
// ends, a missing ")" is the likelier mistake and is named instead of the comma.
void FReader::ExpectNext()
{
    if (IsAtEnd() || Is(";") || Is("{") || Is("}"))
        Expect(")");
    if (!Is(")"))
        Expect(",");
}

// Stores the names that a failed declaration would have declared. The compiler then doesn't report their uses
// as further errors. A word counts as a declared name if it isn't followed by another word, "<" or ">". For
// example, the declaration "class<Pawn> First, Second" declares First and Second. Words in parentheses are
// skipped, because they belong to parameters.
void FReader::AddFailedNames(INT First) const
{
    const FToken& Begin = Text.Tokens(First);
    // The braces of an enumeration or struct contain declared names, so these are read to the end.
    // Other declarations stop at their first "{", where code begins.
    const UBOOL IsWhole = Begin.Kind == TOKEN_Word && (Begin.Name == NAME_Enum || Begin.Name == NAME_Struct);
    INT Depth = 0;
    // Offsets are relative to At and thus negative: with First at 10 and At at 14, the loop covers
    // -4 to -1, the tokens read before the failure.
    for (INT Ahead = First - At; Ahead < 0; Ahead++)
    {
        Depth += Is("(", Ahead) - Is(")", Ahead);
        const INT Next = Ahead + 1;
        if (IsWord(Ahead) && Depth <= 0 && !IsWord(Next) && !Is("<", Next) && !Is(">", Next) &&
            !Is(">>", Next))
            Text.Messages.AddFailedName(Peek(Ahead).Name);
        if (Is("{", Ahead) && !IsWhole)
            return;
    }
}
