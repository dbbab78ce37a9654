// Explains common syntax errors, such as forms of other programming languages.
//
// The readers of declarations and statements know only the right forms. If one of them can't go on, the first
// pattern that fits gives the message. A pattern describes the tokens from the beginning of the declaration or
// statement:
//
//     |           stands before the token at which the reader failed
//     word, name  any word. The message is about "name", and contains it for %s
//     sign, any   any operator or punctuation mark; any token
//     ...         any tokens, but not the end of parentheses that begin before them
//     ()          parentheses with all that they contain
//     if/for      one of these tokens. All other parts stand for themselves, too

#include "KvTokens.h"

static constexpr const TCHAR* Outside =
    TEXT("statement outside of a function: is there a '}' too many above?");

static constexpr FSyntaxHint ForDeclarations[] = {
    {TEXT("| }"), TEXT("this '}' closes nothing")},
    {TEXT("| ;"), TEXT("leave out this ';'")},
    {TEXT("| [/@"), TEXT("this means nothing here: leave it out")}, // "[Serializable]", "@Override"
    {TEXT("name | :"), TEXT("'%s:' means nothing here: leave it out")},
    {TEXT("var | ("), TEXT("write 'edit' or 'edit(Light)': it shows the variable in the level editor")},
    {TEXT("reliable/unreliable | ("), TEXT("'if' is missing before '('")},

    // A type without a name behind it
    {TEXT("struct/enum/state | {"), TEXT("a name is missing before '{'")},
    {TEXT("name | {"),
     TEXT("there is no block '%s': default values stand in 'default { }', code in functions")},
    {TEXT("name | ="),
     TEXT("default values stand in 'default { }', statements in functions: is there a '}' too many above?")},
    {TEXT("if/while/for/foreach/switch | ("), Outside},
    {TEXT("... name | () {"), TEXT("a function begins with the type of its result, or with 'void'")},
    {TEXT("name | any"), Outside},

    // Variables and constants
    {TEXT("enum ... | ="), TEXT("the values of an enumeration count from 0, and can't have other numbers")},
    {TEXT("... ( ... | ="), TEXT("a parameter has no value of its own: one with 'optional' before its type "
                                 "can be left out, and is 0, "
                                 "false, none or empty then")},
    {TEXT("const ... name | ="), TEXT("a constant has no type: 'const %s = ...'")},
    {TEXT("const word = any | sign"), TEXT("a constant has no operators: write the result")},
    {TEXT("... name [ any ] | ="), TEXT("the value of a variable stands in 'default { }': %s(0)=...")},
    {TEXT("... name | ="), TEXT("the value of a variable stands in 'default { }': %s=...")},
    {TEXT("... name word | word"),
     TEXT("a word too many: a variable has a type and a name, as in 'int Count;'")},

    // Functions
    {TEXT("... name ( void | )"), TEXT("a function without parameters has empty parentheses: '%s()'")},
    {TEXT("... () | ;"), TEXT("a function needs a body: '{ }', if it does nothing")},
    {TEXT("... name | {"), TEXT("a variable ends with ';', and a function has parentheses: '%s()'")},
};

static constexpr FSyntaxHint ForStatements[] = {
    {TEXT("local name | ="), TEXT("a local variable has a type, and gets its value later: 'local int %s;'")},
    {TEXT("local ... name | ="), TEXT("'local' takes no value: write '%s = ...;' in a statement of its own")},
    {TEXT("goto | any"), TEXT("a label has no quotes, as in 'goto Begin;'")},
};

static constexpr FSyntaxHint ForTypes[] = {
    {TEXT("... ] | ["), TEXT("there are no arrays of arrays")},
    {TEXT("... word | ["),
     TEXT("the brackets stand behind the name, as in 'int A[4]'; 'array<int> A' grows")},
    {TEXT("... word | */&/?"), TEXT("a type has no '*', '&' or '?' behind it: leave it out")},
    {TEXT("... word < word | ,"), TEXT("only class and array have a type behind them, and only one")},
};

constinit const std::span<const FSyntaxHint> DeclarationHints = ForDeclarations,
                                             StatementHints = ForStatements;

// Returns whether a list such as "if/for" has the word, in any letter case.
static UBOOL IsOneOf(std::u16string_view List, const FString& Word)
{
    const FString Slashes = FString(TEXT("/")) + FString(INT(List.size()), List.data()) + TEXT("/");
    return Slashes.InStr(*(FString(TEXT("/")) + Word.Locs() + TEXT("/"))) >= 0;
}

// Returns whether the tokens from Ahead on fit the rest of a pattern. Named gets the token that fits "name".
UBOOL FReader::Fits(std::u16string_view Pattern, INT Ahead, const FToken*& Named) const
{
    if (Pattern.empty())
        return 1;
    const std::u16string_view Part = Pattern.substr(0, Pattern.find(' '));
    const std::u16string_view Rest = Pattern.substr(std::min(Part.size() + 1, Pattern.size()));
    if (Part == TEXT("|"))
        return Ahead == 0 && Fits(Rest, Ahead, Named);
    if (Part == TEXT("..."))
    {
        for (INT Depth = 0; Ahead <= 0 && Depth >= 0; Ahead++)
        {
            if (Fits(Rest, Ahead, Named))
                return 1;
            Depth += Is("(", Ahead) - Is(")", Ahead);
        }
        return 0;
    }
    if (At + Ahead >= Last)
        return 0;
    if (Part == TEXT("()"))
    {
        INT Depth = Is("(", Ahead);
        if (!Depth)
            return 0;
        while (Depth > 0 && At + ++Ahead < Last)
            Depth += Is("(", Ahead) - Is(")", Ahead);
        return Fits(Rest, Ahead + 1, Named);
    }
    const FToken& Token = Peek(Ahead);
    if (Part == TEXT("name"))
        Named = &Token;
    const UBOOL IsFitting = Part == TEXT("any") || IsOneOf(Part, Text.GetText(Token)) ||
                            (Part == TEXT("sign") && Token.Kind == TOKEN_Punctuator) ||
                            ((Part == TEXT("name") || Part == TEXT("word")) && Token.Kind == TOKEN_Word);
    return IsFitting && Fits(Rest, Ahead + 1, Named);
}

const FToken* FReader::Match(const TCHAR* Pattern) const
{
    const FToken* Named = &Peek();
    return Fits(Pattern, 0, Named) ? Named : nullptr;
}

void FReader::FailWithHint() const
{
    for (const std::span<const FSyntaxHint> Table : {std::span<const FSyntaxHint>(ForTypes), Hints})
        for (const FSyntaxHint& Hint : Table)
            if (const FToken* Named = &Peek(); Fits(Hint.Pattern, Start - At, Named))
                Text.Fail(*Named, Hint.Advice, *Text.GetText(*Named));
}
