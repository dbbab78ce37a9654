// Explains common syntax errors, such as forms of other programming languages.
//
// The parser knows only correct syntax. When it fails, Explain searches the tables in this file for the mistake. The first
// pattern that matches gives the message. A pattern describes the tokens from the beginning of the declaration or statement:
//
//     |           stands before the token at which the parser failed
//     word, name  any word
//     sign, any   any operator or punctuation mark; any token
//     ...         any tokens, but not the end of parentheses that begin before them
//     ()          parentheses with all that they contain
//     if/for      one of these literal tokens. All other parts are literal, too
//
// The error is reported at the token that matches "name", or else at the first literal token of the pattern. In the
// message, %s stands for this token.

#include "KvTokens.h"

// ---- Words of other programming languages ------------------------------------------------------------------

static constexpr struct
{
    const TCHAR* Word;
    // Ends a message: GetWordHint puts ': ' before it, and Explain passes the result on as an
    // argument.
    const TCHAR* Advice;
} ForeignWords[] = {
    // Values and operators of other programming languages, and what to write instead
    {TEXT("null"), TEXT("write 'none'")},
    {TEXT("nil"), TEXT("write 'none'")},
    {TEXT("nullptr"), TEXT("write 'none'")},
    {TEXT("this"), TEXT("write 'self'")},
    {TEXT("and"), TEXT("write '&&'")},
    {TEXT("or"), TEXT("write '||'")},
    {TEXT("not"), TEXT("write '!'")},
    {TEXT("is"), TEXT("'Pawn(Other) != none' tests whether Other is a Pawn")},
    {TEXT("instanceof"), TEXT("'Pawn(Other) != none' tests whether Other is a Pawn")},
    {TEXT("as"), TEXT("'Pawn(Other)' converts Other")},
    {TEXT("typeof"), TEXT("'Other.Class' is the class of Other")},
    {TEXT("GetType"), TEXT("'Other.Class' is the class of Other")},
    {TEXT("GetClass"), TEXT("'Other.Class' is the class of Other")},
    {TEXT("base"), TEXT("write 'super'")},

    // Types of other programming languages, and what to write instead
    {TEXT("double"), TEXT("write 'float'")},
    {TEXT("long"), TEXT("write 'int'")},
    {TEXT("short"), TEXT("write 'int'")},
    {TEXT("uint"), TEXT("write 'int'")},
    {TEXT("boolean"), TEXT("write 'bool'")},
    {TEXT("char"), TEXT("write 'string', or 'byte' for its number")},
    {TEXT("list"), TEXT("write 'array<int>'")},
    {TEXT("ArrayList"), TEXT("write 'array<int>'")},
    {TEXT("Dictionary"), TEXT("write 'array<Pair>', and declare 'struct Pair { string Key; int Value; }'")},

    // Modifiers of other programming languages, and what to write instead
    {TEXT("private"), TEXT("leave it out")},
    {TEXT("public"), TEXT("leave it out")},
    {TEXT("protected"), TEXT("leave it out")},
    {TEXT("internal"), TEXT("leave it out")},
    {TEXT("override"), TEXT("leave it out")},
    {TEXT("virtual"), TEXT("leave it out")},
    {TEXT("final"), TEXT("leave it out")},
    {TEXT("sealed"), TEXT("leave it out")},
    {TEXT("unsigned"), TEXT("leave it out")},
    {TEXT("signed"), TEXT("leave it out")},
    {TEXT("event"), TEXT("leave it out")},
    {TEXT("readonly"), TEXT("write 'const'")},
    {TEXT("ref"), TEXT("write 'out'")},
    {TEXT("var"),
     TEXT("a variable begins with its type, and in a function with 'local', as in 'local int Count;'")},
    {TEXT("let"),
     TEXT("a variable begins with its type, and in a function with 'local', as in 'local int Count;'")},
    {TEXT("function"), TEXT("a function begins with the type of its result, or with 'void'")},
    {TEXT("func"), TEXT("a function begins with the type of its result, or with 'void'")},
    {TEXT("def"), TEXT("a function begins with the type of its result, or with 'void'")},
    {TEXT("using"), TEXT("leave this line out")},
    {TEXT("import"), TEXT("leave this line out")},
    {TEXT("package"), TEXT("leave this line out")},
    {TEXT("namespace"), TEXT("leave this line out")},
    {TEXT("extends"), TEXT("write 'expands'")},
    {TEXT("implements"), TEXT("a class has a super class, but no interfaces")},

    // Statements of other programming languages, and what to write instead
    {TEXT("elif"), TEXT("write 'else if'")},
    {TEXT("elseif"), TEXT("write 'else if'")},
    {TEXT("then"), TEXT("leave it out")},
    {TEXT("print"), TEXT("write 'Log'")},
    {TEXT("printf"), TEXT("write 'Log'")},
    {TEXT("delete"), TEXT("'Destroy()' removes an actor")},
    {TEXT("await"), TEXT("in the code of a state, 'Sleep(3);' waits")},
    {TEXT("yield"), TEXT("in the code of a state, 'Sleep(3);' waits")},
    {TEXT("try"), TEXT("the language has no exceptions")},
    {TEXT("catch"), TEXT("the language has no exceptions")},
    {TEXT("throw"), TEXT("the language has no exceptions")},

    // Functions and utility classes of other programming languages, such as "Format" and "Math", and what to
    // write instead
    {TEXT("WriteLine"), TEXT("write 'Log'")},
    {TEXT("Debug"), TEXT("write 'Log(\"text\")'")},
    {TEXT("System"), TEXT("write 'Log(\"text\")'")},
    {TEXT("Math"), TEXT("its functions are called alone, as in 'Max(1, 2)'")},
    {TEXT("Mathf"), TEXT("its functions are called alone, as in 'Max(1, 2)'")},
    {TEXT("Random"), TEXT("'Rand(6)' is 0 to 5, 'FRand()' 0 to 1")},
    {TEXT("Distance"), TEXT("write 'VSize(A - B)'")},
    {TEXT("Format"), TEXT("'$' joins texts, as in '\"Oil: \" $ Oil'")},
    {TEXT("Parse"), TEXT("'int(S)' converts a text")},
    {TEXT("ToString"), TEXT("'string(N)' makes a text")},
    {TEXT("ToUpper"), TEXT("write 'Caps(S)'")},
    {TEXT("Substring"), TEXT("write 'Mid(S, 0, 3)'")},
    {TEXT("IndexOf"), TEXT("write 'InStr(S, \"a\")'")},
    {TEXT("Contains"), TEXT("write 'InStr(S, \"a\") >= 0'")},
    {TEXT("Equals"), TEXT("'==' compares")},
};

FString GetWordHint(FName Word)
{
    for (const auto& Foreign : ForeignWords)
        if (appStricmp(*Word, Foreign.Word) == 0)
            return FString(TEXT(": ")) + Foreign.Advice;
    return {};
}

// ---- Syntax errors -----------------------------------------------------------------------------------------

static constexpr const TCHAR* Outside =
    TEXT("statement outside of a function: is there a '}' too many above?");
// A row with General ends the search in Explain as a message does, but reports nothing. It shields
// cases that a broader row further down would explain wrongly: 'ignores ... | any' keeps 'name |
// any' from calling such a line a statement outside of a function.
static constexpr const TCHAR* General = nullptr; // the parser's own message is right

// Searched before the table in Hints, so a row here wins. '| # define' must stand before '| #',
// which fits the same tokens. In 'int[4] A' the '[' follows a word, and in 'int A[4][2]' the
// second '[' follows a ']', which is how the two rows for '[' tell these mistakes apart.
static constexpr FSyntaxHint ForAll[] = {
    {TEXT("| # define"), TEXT("a constant is declared as 'const Name = 3;'")},
    {TEXT("| #"), TEXT("no line begins with '#': leave it out")},

    // Types
    {TEXT("... ] | ["), TEXT("there are no arrays of arrays")},
    {TEXT("... word | ["),
     TEXT("the brackets stand behind the name, as in 'int A[4]'; 'array<int> A' grows")},
    {TEXT("... word | */&"), TEXT("a type has no '*' or '&' behind it: leave it out")},
};

// Narrow rows stand above broad ones, since the first fit wins. 'struct {' fits '...
// struct/enum/state | {' but also 'name | {', which would speak of a block 'struct'. Likewise,
// 'void F(); { }' must meet '... () | ; {' before '... () | ;', which would ask for a body. '... (
// ... | any' holds back the remaining errors inside open parentheses, so the rows below it deal
// with what stands outside of them.
static constexpr FSyntaxHint ForDeclarations[] = {
    {TEXT("| }"), TEXT("this '}' closes nothing")},
    {TEXT("| ;"), TEXT("leave out this ';'")},
    {TEXT("| [/@"), // "[Serializable]", "@Override"
     TEXT("there are no attributes: leave it out, or write a word such as 'config' without brackets")},
    {TEXT("name | :"), TEXT("'%s:' means nothing here: leave it out")},
    {TEXT("... class word ... | any"), TEXT("a text begins with a line such as 'class Hero expands Pawn;'")},
    {TEXT("config | class"), TEXT("'config' needs the name of a settings file, as in 'config(User) class'")},
    {TEXT("config | ("), TEXT("only a class names a settings file: leave out the parentheses")},
    {TEXT("var | ("), TEXT("write 'edit' or 'edit(Light)': it shows the variable in the level editor")},
    {TEXT("reliable/unreliable | ("), TEXT("'if' is missing before '('")},
    {TEXT("default ... | any"), TEXT("'{' is missing behind 'default'")},
    {TEXT("ignores ... | any"), General},

    // A type without a name behind it
    {TEXT("... struct/enum/state | {"), TEXT("a name is missing before '{'")},
    {TEXT("name | {"),
     TEXT("there is no block '%s': default values stand in 'default { }', code in functions")},
    {TEXT("name | ="),
     TEXT("default values stand in 'default { }', statements in functions: is there a '}' too many above?")},
    {TEXT("if/while/for/foreach/switch | ("), Outside},
    {TEXT("... name | () {"), TEXT("a function begins with the type of its result, or with 'void'")},
    {TEXT("name | any"), Outside},

    // Parameters
    {TEXT("... ( ... name | ="),
     TEXT("a parameter has no value of its own: one with 'optional' before its type "
          "can be left out, and is 0, false, none or empty then")},
    {TEXT("... name ( void | )"), TEXT("a function without parameters has empty parentheses: '%s()'")},
    {TEXT("... ( ... | any"), General},

    // Functions, variables and constants
    {TEXT("... () | ; {"), TEXT("leave out this ';'")},
    {TEXT("... () | ;"), TEXT("a function needs a body: '{ }', if it does nothing")},
    {TEXT("... () | ="), TEXT("the statements of a function stand between '{' and '}'")},
    {TEXT("auto ... name | {"), TEXT("a state begins with the word 'state': 'auto state %s'")},
    {TEXT("... name | {"), TEXT("a variable ends with ';', and a function has parentheses: '%s()'")},
    {TEXT("enum ... name | ="),
     TEXT("the values of an enumeration count from 0, and can't have other numbers")},
    {TEXT("... const ... name | any"), TEXT("a constant is declared without a type: 'const %s = ...'")},
    {TEXT("const word = any | sign"), TEXT("a constant has no operators: write the result")},
    {TEXT("... name [ any ] | ="), TEXT("the value of a variable stands in 'default { }': %s(0)=...")},
    {TEXT("... name | ="), TEXT("the value of a variable stands in 'default { }': %s=...")},
    {TEXT("... name word | word"),
     TEXT("a word too many: a variable has a type and a name, as in 'int Count;'")},
};

// The order counts here, too: '... | ,' comes last, behind the rows for a ',' in parentheses or
// after 'case'. With 'A < = B' and a failure at '=', the row '... </>/! | =' fits, and '<' fills
// both places of its message, which ends with: write '<='. A list may contain '|' as a sign, but a
// '|' that stands alone marks the failure.
static constexpr FSyntaxHint ForStatements[] = {
    // Statements
    {TEXT("| )"), TEXT("this ')' closes nothing")},
    {TEXT("local name | ="), TEXT("a local variable has a type, and gets its value later: 'local int %s;'")},
    {TEXT("local ... name | ="), TEXT("'local' takes no value: write '%s = ...;' in a statement of its own")},
    {TEXT("local | word"), TEXT("'local' begins a statement of its own")},
    {TEXT("const | word"), TEXT("constants stand outside of functions")},
    {TEXT("class < word > | name"),
     TEXT("a local variable begins with 'local', and gets its value later, as in 'local class<Pawn> %s;'")},
    {TEXT("goto | any"), TEXT("a label has no quotes, as in 'goto Begin;'")},
    {TEXT("else | any"), TEXT("this 'else' has no 'if': leave out a ';' before it, and put several "
                              "statements behind an 'if' into braces")},
    {TEXT("case | :"), General},
    {TEXT("case/default | any"), TEXT("a case stands in a 'switch', and ends with ':'")},
    {TEXT("foreach ( word | any"),
     TEXT("'foreach' is followed by an iterator, as in 'foreach AllActors(class'Pawn', P)'. "
          "Arrays need 'for (I = 0; I < arraycount(A); I++)'")},
    {TEXT("name | word :/in"), TEXT("'for' counts, as in 'for (I = 0; I < arraycount(A); I++)'")},

    // Operators of other programming languages
    {TEXT("... == | ="), TEXT("there is no '===': write '=='")},
    {TEXT("... != | ="), TEXT("there is no '!==': write '!='")},
    {TEXT("... </>/! | ="), TEXT("'%s' and '=' are one sign without a blank: write '%s='")},
    {TEXT("... < | >"), TEXT("there is no '<>': write '!='")},
    {TEXT("... | = <"), TEXT("there is no '=<': write '<='")},
    {TEXT("... | = >"), TEXT("there is no '=>': write '>='")},
    {TEXT("... - | >"), TEXT("there is no '->': write '.'")},
    {TEXT("... | : :"),
     TEXT("there is no '::': write 'super.F()' for a function of the super class, else '.'")},
    {TEXT("... | ?"), TEXT("the language has no '?': write 'if' and 'else'")},
    {TEXT("... %/|/&/^/$/@/||/&&/^^/**/<</>> | ="), TEXT("there is no '%s=': write 'A = A %s B'")},

    // Values
    {TEXT("word | :"), TEXT("a label outside of the code of a state, or a case without the word 'case'")},
    {TEXT("... . | any"), General},
    {TEXT("any any ... | ="), TEXT("'=' changes a variable, in a statement of its own: '==' compares")},
    {TEXT("... | $/@"), TEXT("'$' stands between texts and values, as in '\"Oil: \" $ Oil'")},
    {TEXT("... =/(/,/return | {/["),
     TEXT("a list of values isn't written at once: 'A[0] = 1;' sets an element")},
    {TEXT("... out/ref | word"), TEXT("'%s' stands in declarations only: leave it out here")},
    {TEXT("... ( ... | ,"), TEXT("parentheses hold one value: 'vect(1, 2, 3)' makes a vector, and other "
                                 "structs are set member by member")},
    {TEXT("case ... | ,"), TEXT("each value has a 'case' of its own, as in 'case 1: case 2:'")},
    {TEXT("... | ,"),
     TEXT("this ',' separates nothing: a number has a point, as in '1.5', and a statement ends with ';'")},
};

// Gives both tables one type for use outside of this file. A span carries its length, so rows can
// be added without changing a count.
constinit const std::span<const FSyntaxHint> DeclarationHints = ForDeclarations,
                                             StatementHints = ForStatements;

// ---- Matching patterns -------------------------------------------------------------------------------------

// Returns whether a list such as "if/for" has the word, in any letter case.
static UBOOL IsOneOf(std::u16string_view List, const FString& Word)
{
    // Slashes around the list and the word let whole entries match: 'f' isn't found in '/if/for/',
    // because '/f/' isn't there. The word is put into lower case but the list isn't, so patterns
    // must be written in lower case. The list is a slice of the pattern without an ending zero,
    // and is therefore copied by its length.
    const FString Slashes = FString(TEXT("/")) + FString(INT(List.size()), List.data()) + TEXT("/");
    return Slashes.InStr(*(FString(TEXT("/")) + Word.Locs() + TEXT("/"))) >= 0;
}

// Returns whether the tokens from Ahead on fit the rest of a pattern. Named gets the token that the message is about.
UBOOL FReader::Fits(std::u16string_view Pattern, INT Ahead, const FToken*& Named) const
{
    // Ahead counts from the token at which the parser failed: -2 is two tokens before it, 0 the
    // token itself. Each call tests one part and leaves the rest to another call. An empty rest
    // means success, whatever tokens follow.
    if (Pattern.empty())
        return 1;
    const std::u16string_view Part = Pattern.substr(0, Pattern.find(' '));
    // Skips the part and the blank behind it. The last part has no blank, and std::min keeps
    // substr from getting a position past the end, which would throw. Parts must be separated by
    // exactly one blank.
    const std::u16string_view Rest = Pattern.substr(std::min(Part.size() + 1, Pattern.size()));
    if (Part == TEXT("|"))
        return Ahead == 0 && Fits(Rest, Ahead, Named);
    if (Part == TEXT("..."))
    {
        // Tries the rest here, then one token further on, up to the failing token, behind which a
        // '|' in the rest couldn't fit. Take 'int Count = 3;' with a failure at '=', and '... name
        // | ='. At -2, 'int' fits name, but '|' is met at -1 and fails. At -1, 'Count' fits, '|'
        // is met at 0, and Named becomes 'Count'.
        for (INT Depth = 0; Ahead <= 0 && Depth >= 0; Ahead++)
        {
            if (Fits(Rest, Ahead, Named))
                return 1;
            // A ')' that closes parentheses opened before this part makes Depth -1 and ends the
            // loop. So '... ( ... | any' fits a failure inside the parentheses of 'void F(int A)',
            // but not one behind them.
            Depth += Is("(", Ahead) - Is(")", Ahead);
        }
        return 0;
    }
    // From Last on, not even 'any' fits, and no token is read.
    if (At + Ahead >= Last)
        return 0;
    // Jumps to the token behind the group. In 'void F(int A);' with a failure at ';', the '(' is
    // at -4 and its ')' at -1, so the rest goes on at 0, where '|' fits. The parentheses don't
    // become Named.
    if (Part == TEXT("()"))
        return Is("(", Ahead) && Fits(Rest, FindClosing("(", ")", Ahead + 1) + 1, Named);
    const FToken& Token = Peek(Ahead);
    const UBOOL IsName = Part == TEXT("name"), StandsForItself = IsOneOf(Part, Text.GetText(Token));
    const UBOOL IsFitting = StandsForItself || Part == TEXT("any") ||
                            (Part == TEXT("sign") && Token.Kind == TOKEN_Punctuator) ||
                            ((IsName || Part == TEXT("word")) && Token.Kind == TOKEN_Word);
    if (!IsFitting || !Fits(Rest, Ahead + 1, Named))
        return 0;
    // Set on the way back, after the rest has fitted, so a failed pattern leaves Named alone.
    // Parts further left get their turn later and overwrite it, which makes the first of several
    // literals win. A literal in front of 'name' holds back, because its Rest still contains that
    // part: with 'local name | =' the message is about the variable, not about 'local'.
    if (IsName || (StandsForItself && Rest.find(TEXT("name")) == Rest.npos))
        Named = &Token;
    return 1;
}

// Tests a pattern from the current token on, without looking at the tokens before it. Returns the
// token for 'name' or else the first literal, the current token if the pattern has neither, and
// null if it doesn't fit.
const FToken* FReader::Match(const TCHAR* Pattern) const
{
    const FToken* Named = &Peek();
    return Fits(Pattern, 0, Named) ? Named : nullptr;
}

// Needs At on the token that the parser couldn't use, and Start on the first token of the
// declaration or statement. If it comes back without a report, no hint applies, and the parser's
// own message is the right one.
void FReader::Explain() const
{
    // A word at the start of a line probably begins the next statement.
    const UBOOL IsInLine = IsWord() && (!At || Text.Tokens(At - 1).Line == Peek().Line);
    // For 'A = null;' with a failure at 'null', the message ends with: write 'none'. Such a word
    // explains itself without the tokens around it, so it is looked up before the patterns.
    if (const FString Hint = IsInLine ? GetWordHint(Peek().Name) : FString())
        Text.Fail(Peek(), TEXT("there is no word %s%s"), *Text.Describe(Peek()), *Hint);
    // Start - At is zero or negative, so a pattern begins at the first token and its '|' falls on
    // At. Named starts anew at the failing token for each row.
    for (const std::span<const FSyntaxHint> Table : {std::span<const FSyntaxHint>(ForAll), Hints})
        for (const FSyntaxHint& Hint : Table)
            if (const FToken* Named = &Peek(); Fits(Hint.Pattern, Start - At, Named))
            {
                if (Hint.Message == General)
                    return;
                // The message itself is the format, so a percent sign in it must belong to a %s.
                // The text is passed twice for rows that show the token in two places: 'A %= 2' is
                // answered with 'A = A % B'. Rows without %s leave the arguments unused.
                Text.Fail(*Named, Hint.Message, *Text.GetText(*Named), *Text.GetText(*Named));
            }
}
