/*
 * Splits one line of script into comments, strings, names, numbers and words, and reports each
 * colored piece to the callback Paint. Blanks, punctuation and words that aren't keywords are
 * passed over without a call. The result tells whether the line ends inside a block comment; the
 * caller hands it in as InComment for the next line, so lines must be colored in order.
 */
#include "KvScriptColors.h"

#include <string>

using FText = std::u16string_view;

// The script language's keywords. Each has a blank on both sides, so that a search finds only whole words.
static constexpr FText Words =
    u" abstract array arraycount assert auto bool break byte case class config const continue cross "
    u"default do dot edit else enum enumcount exec expands export false float for foreach global "
    u"globalconfig goto if ignores input int local localized name new none optional out "
    u"perobjectconfig reliable return rot rotator self simulated singular state static stop string "
    u"struct super switch transient travel true unreliable vect vector void while ";

static UBOOL IsLanguageWord(FText Word)
{
    std::u16string Small = u" ";
    for (const TCHAR Character : Word)
        Small += appToLower(Character);
    // The lower case makes "Class" match, and the blanks keep "clas" from matching inside " class
    // ".
    return Words.find(Small + u' ') != Words.npos;
}

static UBOOL IsWordPart(TCHAR Character)
{
    return appIsAlnum(Character) || Character == '_';
}

// Returns the index after the closing quote, or the line's length. In strings, a backslash escapes the next
// character.
static size_t FindClosingQuote(FText Line, size_t Start)
{
    size_t i = Start + 1;
    while (i < Line.size() && Line[i] != Line[Start])
        i += Line[i] == '\\' && Line[Start] == '"' ? 2 : 1;
    return std::min(i + 1, Line.size());
}

static size_t FindWordEnd(FText Line, size_t i)
{
    const UBOOL IsNumber = appIsDigit(Line[i]);
    // The dot belongs only to numbers: "1.5" is one piece, but "a.b" ends at the dot.
    while (i < Line.size() && (IsWordPart(Line[i]) || (IsNumber && Line[i] == '.')))
        i++;
    return i;
}

INT ColorScript(const TCHAR* Text, INT InComment, const FPaintText& Paint)
{
    constexpr DWORD Comment = MakeColor(120, 190, 130), String = MakeColor(250, 190, 110),
                    Name = MakeColor(230, 220, 130), Number = MakeColor(250, 150, 150),
                    Word = MakeColor(130, 190, 255);
    const FText Line(Text);
    for (size_t i = 0; i < Line.size();)
    {
        const size_t Start = i;
        const auto PaintTo = [&](size_t End, DWORD Color, UBOOL Bold = 0)
        {
            i = End;
            Paint(INT(Start), INT(End - Start), Color, Bold);
        };
        if (InComment || Line.substr(i, 2) == u"/*")
        {
            const size_t End = Line.find(u"*/", InComment ? i : i + 2);
            InComment = End == Line.npos;
            PaintTo(InComment ? Line.size() : End + 2, Comment);
        }
        else if (Line.substr(i, 2) == u"//")
            PaintTo(Line.size(), Comment);
        else if (Line[i] == '"' || Line[i] == '\'')
            PaintTo(FindClosingQuote(Line, i), Line[i] == '"' ? String : Name);
        else if (appIsDigit(Line[i]))
            PaintTo(FindWordEnd(Line, i), Number);
        else if (!IsWordPart(Line[i]))
            i++;
        else if (const size_t End = FindWordEnd(Line, i); IsLanguageWord(Line.substr(i, End - i)))
            PaintTo(End, Word, 1);
        else
            i = End;
    }
    // An empty line never enters the loop and so passes the state on unchanged.
    return InComment;
}
