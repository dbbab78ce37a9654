/*
 * Draws text into views, above all the names of actors beside them. For each actor in the level,
 * DrawLabels asks HasLabel whether the switch for its class is on, projects its location to the
 * picture and passes name and position to DrawText. DescribeLocation only formats a point as text.
 */
#include "KvMarks.h"
#include "KvPick.h"

UBOOL GPawnsLabel, GTriggersLabel, GLightsLabel, GMoversLabel, GSlabelLabel;

void DrawText(FSceneNode* Frame, INT X, INT Y, const FVector& Color, const TCHAR* Text)
{
    UCanvas* Canvas = Frame->Viewport->Canvas;
    Canvas->SceneNode = Frame;
    Canvas->ScreenWidth = Frame->X;
    Canvas->ScreenHeight = Frame->Y;
    Canvas->Font = Canvas->PresetFont1;
    Canvas->DrawStyle = STYLE_Normal;
    constexpr INT Endless = 32767; // line width that prevents wrapping: long texts are cut at the border
    Canvas->SetClip(X, Y, Endless, Endless);
    // Prints the black shadow first, one pixel right and down, so that the coloured text then
    // covers it.
    for (const INT Shadow : {1, 0})
    {
        Canvas->PenX = Canvas->PenY = FLOAT(Shadow);
        Canvas->PenColor = FColor(FPlane(Shadow ? FVector(0.f) : Color, 1.f));
        Canvas->WrappedPrintText(Canvas->Font, 0, Text);
    }
}

FString DescribeLocation(const FVector& Point)
{
    const FVector Shown = Point.GridSnap(FVector(0.01f)); // hides rounding errors, such as -4.45153e-06
    // %g keeps six significant digits and drops trailing zeros: 128 stays "128", but 12345.67
    // becomes "12345.7".
    return FString::Printf(TEXT("%g  %g  %g"), Shown.X, Shown.Y, Shown.Z);
}

static UBOOL HasLabel(AActor* Actor)
{
    // Not static, because the table copies the switches and must follow their changes.
    const struct
    {
        const UClass* Class;
        UBOOL IsLabelled;
    } Kinds[] = {
        {APawn::StaticClass(), GPawnsLabel},
        {ATriggers::StaticClass(), GTriggersLabel},
        {ALight::StaticClass(), GLightsLabel},
        {AMover::StaticClass(), GMoversLabel},
        {ABrush::StaticClass(), 0},
        {AActor::StaticClass(), GSlabelLabel},
    };
    // The first matching class decides, so AMover must precede its base ABrush, and AActor, which
    // matches everything, must be last.
    for (const auto& Kind : Kinds)
        if (Actor->IsA(Kind.Class))
            return Kind.IsLabelled;
    return 0;
}

void DrawLabels(const UEditorEngine& Editor, FSceneNode* Frame)
{
    if (!(GPawnsLabel || GTriggersLabel || GLightsLabel || GMoversLabel || GSlabelLabel))
        return;
    const FViewProjection Projection(Frame->Viewport);
    for (AActor* Actor : Editor.EditLevel->Actors)
    {
        if (!IsShown(Editor, Frame->Viewport, Actor) || !HasLabel(Actor) ||
            !Projection.Shows(Actor->Location) ||
            (!Projection.IsOrtho && !IsInSight(Editor.EditLevel, Actor->Location, Projection.Coords.Origin)))
            continue;
        FString Text = Actor->GetName();
        // A tag equal to the class name adds nothing: Light3 tagged Light shows "Light3", but
        // tagged Lamp "Light3 (Lamp)".
        if (Actor->Tag != NAME_None && Actor->Tag != Actor->GetClass()->GetFName())
            Text += FString::Printf(TEXT(" (%s)"), *Actor->Tag);
        const FVector Point = Projection.ToPicture(Actor->Location);
        DrawText(Frame, INT(Point.X) + 8, INT(Point.Y) - 5,
                 Actor->bSelected ? ColorOfSelected : FVector(0.9f), *Text);
    }
}
