// Drawing text on the canvas.

#include "Script/KvNativeFunction.h"
#include "Engine.h"
#include "View/KvRender.h"

constexpr DWORD TextMark = 0x01000000; // a polygon flag that marks text
constexpr DWORD TextFlags = TextMark | PF_NoSmooth | PF_Masked;
// Tells UViewport::DrawString to centre the text. Only fonts of the operating system need this flag. For all
// other fonts, WrappedPrint centres the lines itself.
constexpr DWORD CenteredText = 0x100;

// Returns the polygon flags for drawing text in a style. In most styles, text is opaque.
static DWORD GetTextFlags(ERenderStyle Style)
{
    switch (Style)
    {
    case STYLE_None: return TextFlags | PF_Invisible;
    case STYLE_Add: return TextFlags | PF_Translucent;
    case STYLE_Multiply: return TextFlags | PF_Modulated;
    default: return TextFlags;
    }
}

// Replaces title fonts by PresetFont2 in all languages but English, because title fonts lack the characters
// of some languages.
UFont* UCanvas::GetLocalFont(UFont* InFont) const
{
    const UBOOL IsTitle = InFont && (InFont == PresetFont3 || InFont == PresetFont4);
    return IsTitle && appStricmp(GetLanguage(), TEXT("INT")) ? PresetFont2 : InFont;
}

static UBOOL IsLowerCase(TCHAR Character)
{
    return Character >= 'a' && Character <= 'z';
}

// ---- Line breaks and wrapped text --------------------------------------------------------------------------

struct UCanvas::FLine
{
    INT Count = 0; // number of characters that fit on the line
    INT Width = 0, Height = 0;
};

// Finds how much of the text fits on a line: up to the end of a word if possible, else up to any character.
// Start is the horizontal start of the line.
UCanvas::FLine UCanvas::FindLine(const UFont* InFont, const TCHAR* Text, INT Start) const
{
    FLine Line;
    UBOOL HasWord = 0;
    for (INT i = 0, X = Start, Height = 0; Text[i] && Text[i] != '\n'; i++)
    {
        INT Page;
        const FFontCharacter* Character = InFont->GetCharacter(Text[i], Page);
        if ((!Character || !Character->USize) && IsLowerCase(Text[i]))
            Character = InFont->GetCharacter(Text[i] - 32, Page);
        X += appTrunc((Character ? Character->USize : 0) + SpacingX);
        Height = Max(Height, appTrunc(SpacingY) + (Character ? Character->VSize : 0));
        if (X > ClipWidth)
            break;
        const TCHAR Next = Text[i + 1];
        const UBOOL IsWordEnd = !Next || Next == ' ' || Next == '\n';
        if (IsWordEnd || !HasWord)
            Line = {i + 1, X, Height};
        HasWord |= IsWordEnd;
    }
    return Line;
}

// Prints text with line breaks on the canvas, or only measures it if Style is 0. Leaves the cursor below the
// text.
void UCanvas::WrappedPrint(ERenderStyle Style, INT& XL, INT& YL, UFont* InFont, UBOOL bCenter,
                           const TCHAR* Text, INT MaxChars)
{
    guard(UCanvas::WrappedPrint);
    XL = YL = 0;
    if (ClipWidth < 0 || ClipHeight < 0 || !*Text)
        return;
    InFont = GetLocalFont(InFont);
    checktext(InFont, "Font");
    const DWORD PolyFlags = GetTextFlags(Style);

    if (InFont->NativeFontHandle)
    {
        INT X = appTrunc(PenX), Y = appTrunc(PenY);
        Viewport->DrawString(PolyFlags | (bCenter ? CenteredText : 0), InFont, X, Y, Text, GetColor());
        XL = appTrunc(X - PenX);
        YL = appTrunc(Y - PenY);
        PenX = X;
        PenY = Y;
        return;
    }

    const FLOAT Left = PenX;
    INT CharsLeft = MaxChars > 0 ? MaxChars : MAXINT;
    while (*Text && CharsLeft > 0)
    {
        FLine Line = FindLine(InFont, Text, bCenter ? 0 : appTrunc(PenX));
        if (!Line.Count)
            break;
        Line.Count = Min(Line.Count, CharsLeft);
        const FLOAT Top = OriginY + PenY;
        if (Style != STYLE_None && SceneNode && Top < SceneNode->Y && Top + Line.Height > 0)
            DrawString(PolyFlags, InFont, appTrunc(bCenter ? PenX - Line.Width / 2 : PenX), appTrunc(PenY),
                       Text, Line.Count, 0, 0);
        PenX = Left;
        PenY += Line.Height;
        YL += Line.Height;
        XL = Max(XL, Line.Width);
        CharsLeft -= Line.Count;
        for (Text += Line.Count; *Text == ' ';)
            Text++;
    }
    unguard;
}

void UCanvas::WrappedStrLen(UFont* InFont, INT& XL, INT& YL, const TCHAR* Text)
{
    WrappedPrint(STYLE_None, XL, YL, InFont, 0, Text, 0);
}

void UCanvas::WrappedPrintText(UFont* InFont, UBOOL bCenter, const TCHAR* Text)
{
    INT XL, YL;
    WrappedPrint(STYLE_Normal, XL, YL, InFont, bCenter, Text, 0);
}

// ---- Drawing characters ------------------------------------------------------------------------------------

// Locks the textures of a font's pages while a text is drawn, at most five at a time. The first four pages
// stay locked until the text is finished. Of all other pages, only the last one that was used stays locked.
class UCanvas::FPages
{
public:
    FPages(UFont* InFont, UViewport* InViewport) : Font(InFont), Viewport(InViewport) {}
    ~FPages()
    {
        for (FSlot& Slot : Slots)
            Release(Slot);
    }
    FPages(const FPages&) = delete;
    FPages& operator=(const FPages&) = delete;

    FTextureInfo& Get(INT Page)
    {
        FSlot& Slot = Slots[Min(Page, NumSlots - 1)];
        UTexture* Texture = Font->Pages(Page).Texture;
        if (Slot.Texture != Texture)
        {
            Release(Slot);
            Texture->Lock(Slot.Info, Viewport->CurrentTime, 0, Viewport->RenDev);
            Slot.Texture = Texture;
        }
        return Slot.Info;
    }

private:
    static constexpr INT NumSlots = 5;
    struct FSlot
    {
        UTexture* Texture = nullptr;
        FTextureInfo Info;
    };

    static void Release(FSlot& Slot)
    {
        if (Slot.Texture)
            Slot.Texture->Unlock(Slot.Info);
        Slot.Texture = nullptr;
    }

    UFont* Font;
    UViewport* Viewport;
    FSlot Slots[NumSlots];
};

// Draws the first Count characters of a text and returns their width. A character after '&' is a hot key and
// is underlined.
INT UCanvas::DrawString(DWORD PolyFlags, UFont* InFont, INT X, INT Y, const TCHAR* Text, INT Count,
                        UBOOL bClip, UBOOL bHotKey)
{
    guard(UCanvas::DrawString);
    if (!*Text || !SceneNode)
        return 0;
    const FPlane Color = GetColor();
    if (InFont->NativeFontHandle)
    {
        INT EndX = X;
        Viewport->DrawString(PolyFlags, InFont, EndX, Y, *FString(Text).Left(Count), Color);
        return EndX - X;
    }

    FPages Pages(InFont, Viewport);
    INT Advance = 0;
    UBOOL IsUnderline = 0; // set after a hot key was drawn: the next pass of the loop underlines it
    INT HotKeyWidth = 0;
    for (INT i = 0; i < Count && Text[i]; i++)
    {
        TCHAR Shown = Text[i];
        UBOOL IsHotKey = 0;
        if (IsUnderline)
            Shown = '_';
        else if (bHotKey && Shown == '&')
        {
            if (!Text[i + 1])
                break;
            IsHotKey = Text[i + 1] != '&';
            if (IsHotKey)
                Shown = Text[i + 1];
        }

        INT Page;
        const FFontCharacter* Character = InFont->GetCharacter(Shown, Page);
        if (Character && !Character->USize && IsLowerCase(Shown))
            Character = InFont->GetCharacter(Shown - 32, Page);
        const UBOOL IsDrawn = Character && InFont->Pages(Page).Texture;
        INT Width = IsDrawn ? Character->USize : 0;
        if (IsUnderline)
            Width = Min(Width, HotKeyWidth);
        if (IsDrawn)
            DrawCharacter(Pages.Get(Page), *Character, Width, X + Advance, Y, bClip, Color, PolyFlags);
        if (IsUnderline)
            Advance += HotKeyWidth;
        else if (IsHotKey)
            HotKeyWidth = Width;
        else if (IsDrawn)
            Advance += appTrunc(Width + SpacingX);
        IsUnderline = IsHotKey;
    }
    return Advance;
    unguard;
}

// Clips a character's picture on one axis to the range from 0 to End, and adjusts its first texel.
static void ClipAxis(INT& Position, INT& Texel, INT& Length, INT End)
{
    if (Position < 0)
    {
        Texel -= Position;
        Length += Position;
        Position = 0;
    }
    Length = Min(Length, End - Position);
}

void UCanvas::DrawCharacter(FTextureInfo& Page, const FFontCharacter& Character, INT Width, INT X, INT Y,
                            UBOOL bClip, const FPlane& Color, DWORD PolyFlags)
{
    INT U = Character.StartU, V = Character.StartV, Height = Character.VSize;
    if (bClip)
    {
        ClipAxis(X, U, Width, appTrunc(ClipWidth));
        ClipAxis(Y, V, Height, appTrunc(ClipHeight));
    }
    if ((PolyFlags & PF_Invisible) || Width <= 0 || Height <= 0)
        return;
    X = appTrunc(X + OriginX);
    Y = appTrunc(Y + OriginY);
    ClipAxis(X, U, Width, SceneNode->X);
    ClipAxis(Y, V, Height, SceneNode->Y);
    if (Width > 0 && Height > 0)
        Viewport->RenDev->DrawTile(SceneNode, Page, FLOAT(X), FLOAT(Y), FLOAT(Width), FLOAT(Height), FLOAT(U),
                                   FLOAT(V), FLOAT(Width), FLOAT(Height), nullptr, Depth, Color,
                                   FPlane(0, 0, 0, 0), PolyFlags);
}

// ---- Native functions --------------------------------------------------------------------------------------

// Measures a text as if it began at the left edge, and drops the fractions of the pen's position.
void UCanvas::MeasureText(const FString& Text, FLOAT& XL, FLOAT& YL)
{
    const FLOAT SavedX = FLOAT(appTrunc(PenX)), SavedY = FLOAT(appTrunc(PenY));
    INT Width, Height;
    PenX = PenY = 0;
    WrappedStrLen(Font, Width, Height, *Text);
    PenX = SavedX;
    PenY = SavedY;
    XL = FLOAT(Width);
    YL = FLOAT(Height);
}

KV_FUNCTION(void, UCanvas, StrLen, (FFrame & Stack, const FString& Text, FLOAT& XL, FLOAT& YL))
{
    if (GetLocalFont(Font))
        MeasureText(Text, XL, YL);
    else
        Stack.Log(TEXT("StrLen: No font"));
}

KV_FUNCTION(void, UCanvas, TextSize, (FFrame & Stack, const FString& Text, FLOAT& XL, FLOAT& YL))
{
    if (!GetLocalFont(Font))
    {
        Stack.Log(TEXT("TextSize: No font"));
        return;
    }
    const FLOAT SavedWidth = FLOAT(appTrunc(ClipWidth));
    ClipWidth = 32767;
    MeasureText(Text, XL, YL);
    ClipWidth = SavedWidth;
}

KV_FUNCTION(void, UCanvas, DrawText,
            (FFrame & Stack, const FString& Text, std::optional<UBOOL> CR, std::optional<INT> MaxChars,
             std::optional<INT> Ignored))
{
    if (!GetLocalFont(Font))
    {
        Stack.Log(TEXT("DrawText: No font"));
        return;
    }
    INT XL = 0, YL = 0;
    if (DrawStyle != STYLE_None)
        WrappedPrint(DrawStyle, XL, YL, Font, bCenterText, *Text, MaxChars.value_or(0));
    PenX += XL;
    LineHeight = Max(LineHeight, FLOAT(YL));
    if (CR.value_or(1))
    {
        PenX = 0;
        PenY += LineHeight;
        LineHeight = 0;
    }
}

KV_FUNCTION(void, UCanvas, DrawTextClipped,
            (FFrame & Stack, const FString& Text, std::optional<UBOOL> bCheckHotKey))
{
    Font = GetLocalFont(Font);
    if (Font)
        DrawString(GetTextFlags(DrawStyle), Font, appTrunc(PenX), appTrunc(PenY), *Text, Text.Len(), 1,
                   bCheckHotKey.value_or(0));
    else
        Stack.Log(TEXT("DrawTextClipped: No font"));
}
