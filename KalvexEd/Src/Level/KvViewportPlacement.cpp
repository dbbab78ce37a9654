#include "KvViewportPlacement.h"
#include "Main/KvEditorGlobals.h"

static FLOAT RoundToPercent(FLOAT Fraction)
{
    return std::nearbyint(Fraction * 100) / 100;
}

void FViewportPlacement::SetFractions(const FWindowRect& Rect, const FWindowRect& Area)
{
    PctLeft = RoundToPercent(FLOAT(Rect.X) / Area.XL);
    PctTop = RoundToPercent(FLOAT(Rect.Y) / Area.YL);
    PctRight = RoundToPercent(FLOAT(Rect.XL) / Area.XL);
    PctBottom = RoundToPercent(FLOAT(Rect.YL) / Area.YL);
}

void FViewportPlacement::SetPixels(const FWindowRect& Rect)
{
    Left = FLOAT(Rect.X);
    Top = FLOAT(Rect.Y);
    Right = FLOAT(Rect.XL);
    Bottom = FLOAT(Rect.YL);
}

// Rounds the edges instead of the size, so that neighbouring views touch without a gap.
FWindowRect FViewportPlacement::GetFixedRect(const FWindowRect& Area) const
{
    const INT X = appRound(Area.XL * PctLeft), Y = appRound(Area.YL * PctTop);
    return {X, Y, appRound(Area.XL * (PctLeft + PctRight)) - X, appRound(Area.YL * (PctTop + PctBottom)) - Y};
}

// The part of a floating view's title bar that must stay visible, in pixels
constexpr INT MinVisibleWidth = 80, TitleHeight = 24;

FWindowRect FViewportPlacement::GetFloatingRect(const FWindowRect& Area) const
{
    FWindowRect Rect = {INT(Left), INT(Top), INT(Right), INT(Bottom)};
    const INT VisibleWidth = Min(Rect.X + Rect.XL, Area.XL) - Max(Rect.X, 0);
    if (VisibleWidth < Min(MinVisibleWidth, Rect.XL))
        Rect.X = Clamp(Rect.X, 0, Max(Area.XL - Rect.XL, 0));
    if (Rect.Y < 0 || Rect.Y + TitleHeight > Area.YL)
        Rect.Y = Clamp(Rect.Y, 0, Max(Area.YL - Rect.YL, 0));
    return Rect;
}

// ---- Reading and writing settings --------------------------------------------------------------------------

struct FPlacementKey
{
    const TCHAR* Name;
    FLOAT FViewportPlacement::*Value;
};
static constexpr FPlacementKey Keys[] = {
    {TEXT("PctLeft"), &FViewportPlacement::PctLeft},   {TEXT("PctTop"), &FViewportPlacement::PctTop},
    {TEXT("PctRight"), &FViewportPlacement::PctRight}, {TEXT("PctBottom"), &FViewportPlacement::PctBottom},
    {TEXT("Left"), &FViewportPlacement::Left},         {TEXT("Top"), &FViewportPlacement::Top},
    {TEXT("Right"), &FViewportPlacement::Right},       {TEXT("Bottom"), &FViewportPlacement::Bottom},
};

// Returns whether a view is visible along one axis. Start is the position of its left or upper edge, and Size
// is its width or height. Both are fractions of the frame's size.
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
void FViewportPlacement::Read(const TCHAR* Section)
{
    for (const FPlacementKey& Key : Keys)
        GConfig->GetFloat(Section, Key.Name, this->*Key.Value, GetEditorIni());
    const FViewportPlacement Defaults;
    if (!IsShown(PctLeft, PctRight) || !IsShown(PctTop, PctBottom))
    {
        PctLeft = Defaults.PctLeft;
        PctTop = Defaults.PctTop;
        PctRight = Defaults.PctRight;
        PctBottom = Defaults.PctBottom;
    }
    if (!IsPixelSize(Right, MinVisibleWidth) || !IsPixelSize(Bottom, TitleHeight))
    {
        Right = Defaults.Right;
        Bottom = Defaults.Bottom;
    }
}

void FViewportPlacement::Write(const TCHAR* Section) const
{
    for (const FPlacementKey& Key : Keys)
        GConfig->SetFloat(Section, Key.Name, this->*Key.Value, GetEditorIni());
}
