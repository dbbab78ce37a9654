#include "KvViewportPlace.h"
#include "Main/KvEditorGlobals.h"

static FLOAT CutToPercent(FLOAT Share)
{
    return std::nearbyint(Share * 100) / 100;
}

void FViewportPlace::MeasureShares(const FWindowRect& Rect, const FWindowRect& Area)
{
    PctLeft = CutToPercent(FLOAT(Rect.X) / Area.XL);
    PctTop = CutToPercent(FLOAT(Rect.Y) / Area.YL);
    PctRight = CutToPercent(FLOAT(Rect.XL) / Area.XL);
    PctBottom = CutToPercent(FLOAT(Rect.YL) / Area.YL);
}

void FViewportPlace::SetPixels(const FWindowRect& Rect)
{
    Left = FLOAT(Rect.X);
    Top = FLOAT(Rect.Y);
    Right = FLOAT(Rect.XL);
    Bottom = FLOAT(Rect.YL);
}

// Rounds the edges instead of the size, so that neighbouring views touch without a gap.
FWindowRect FViewportPlace::GetFixed(const FWindowRect& Area) const
{
    const INT X = appRound(Area.XL * PctLeft), Y = appRound(Area.YL * PctTop);
    return {X, Y, appRound(Area.XL * (PctLeft + PctRight)) - X, appRound(Area.YL * (PctTop + PctBottom)) - Y};
}

// The part of a floating view's title bar that must stay visible, in pixels
constexpr INT Reach = 80, TitleHeight = 24;

FWindowRect FViewportPlace::GetFloating(const FWindowRect& Area) const
{
    FWindowRect Rect = {INT(Left), INT(Top), INT(Right), INT(Bottom)};
    const INT Seen = Min(Rect.X + Rect.XL, Area.XL) - Max(Rect.X, 0);
    if (Seen < Min(Reach, Rect.XL))
        Rect.X = Clamp(Rect.X, 0, Max(Area.XL - Rect.XL, 0));
    if (Rect.Y < 0 || Rect.Y + TitleHeight > Area.YL)
        Rect.Y = Clamp(Rect.Y, 0, Max(Area.YL - Rect.YL, 0));
    return Rect;
}

// ---- Settings ----------------------------------------------------------------------------------------------

struct FPlaceKey
{
    const TCHAR* Name;
    FLOAT FViewportPlace::*Value;
};
static constexpr FPlaceKey Keys[] = {
    {TEXT("PctLeft"), &FViewportPlace::PctLeft},   {TEXT("PctTop"), &FViewportPlace::PctTop},
    {TEXT("PctRight"), &FViewportPlace::PctRight}, {TEXT("PctBottom"), &FViewportPlace::PctBottom},
    {TEXT("Left"), &FViewportPlace::Left},         {TEXT("Top"), &FViewportPlace::Top},
    {TEXT("Right"), &FViewportPlace::Right},       {TEXT("Bottom"), &FViewportPlace::Bottom},
};

// Returns whether a view with this start and size, as fractions of the frame, is visible.
static UBOOL IsShown(FLOAT Start, FLOAT Size)
{
    return Start >= 0 && Start < 1 && Size > 0 && Size <= 1;
}
static UBOOL IsPixelSize(FLOAT Size, INT Least)
{
    constexpr INT Most = 32767; // the largest width and height of a window, in pixels
    return Size >= Least && Size <= Most;
}

// Reads the view's position from the settings. Replaces invalid values by the defaults: the user couldn't
// reach a view outside the frame or without a size.
void FViewportPlace::Read(const TCHAR* Section)
{
    for (const FPlaceKey& Key : Keys)
        GConfig->GetFloat(Section, Key.Name, this->*Key.Value, GetEditorIni());
    const FViewportPlace New;
    if (!IsShown(PctLeft, PctRight) || !IsShown(PctTop, PctBottom))
    {
        PctLeft = New.PctLeft;
        PctTop = New.PctTop;
        PctRight = New.PctRight;
        PctBottom = New.PctBottom;
    }
    if (!IsPixelSize(Right, Reach) || !IsPixelSize(Bottom, TitleHeight))
    {
        Right = New.Right;
        Bottom = New.Bottom;
    }
}

void FViewportPlace::Write(const TCHAR* Section) const
{
    for (const FPlaceKey& Key : Keys)
        GConfig->SetFloat(Section, Key.Name, this->*Key.Value, GetEditorIni());
}
