// kvcc makepictures: draws the launcher's pictures as BMP files in the folder Help, and the editor's splash
// screen.

#include "Engine.h"
#include "../Pattern/KvPaper.h"

class KV_EXPORT KV_RECORD UMakePicturesCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UMakePicturesCommandlet, UCommandlet, CLASS_Transient)
public:
    void StaticConstructor()
    {
        HelpSummary = TEXT("Draws the launcher's pictures");
        bShowErrorCount = 1;
    }
    INT Main(const TCHAR* Parms) override;
};
KV_IMPLEMENT_CLASS(UMakePicturesCommandlet)

// Returns the colour of one pixel in a picture of a night sky over old stone, with a fire behind the hill. U
// and V are the pixel's location in the picture, from 0 to 1.
static FShade DrawNight(FLOAT U, FLOAT V)
{
    const FLOAT Hill = 0.72f + 0.12f * (Noise(U * 0.5f, 0.25f, 8, 3) - 0.5f) + 0.2f * std::abs(U - 0.5f);
    const FLOAT Fire = std::max(1 - std::hypot((U - 0.5f) * 2, (V - 0.74f) * 3), 0.f);
    if (V > Hill)
        return Ramp(Noise(U, V, 8, 60), {0x0C0B0A, 0x1F1A15, 0x3D3A36}) +
               FShade::Hex(0xFF7020) * (0.12f * Fire);
    return Ramp(Noise(U, V, 4, 50, 6) * 0.8f, {0x0A0E1A, 0x141A2C, 0x2B3550}) +
           FShade::Hex(0xFF7020) * (Fire * Fire);
}

static FShade DrawStone(FLOAT U, FLOAT V)
{
    const FLOAT Edge = std::min(std::min(U, 1 - U), std::min(V, 1 - V));
    return Ramp(Noise(U, V, 8, 5) * 0.5f, {0x0C0B0A, 0x1F1A15, 0x3D3A36}) *
           (0.5f + 2 * std::min(Edge, 0.25f));
}

// Returns the colour of one pixel in a picture that shows the floor plan of a tower, drawn on a grid. U and V
// are the pixel's location in the picture, from 0 to 1.
static FShade DrawPlan(FLOAT U, FLOAT V)
{
    // The picture is divided into a grid of 32 x 16 cells. X and Y are the pixel's location, measured in
    // cells.
    const FLOAT X = U * 32, Y = V * 16;
    const auto GetLine = [](FLOAT Position, FLOAT Width)
    { return std::abs(Position - std::round(Position)) < Width ? 1.f : 0.f; };
    const FLOAT Grid =
        std::max(GetLine(X, 0.03f) + GetLine(X / 4, 0.01f), GetLine(Y, 0.03f) + GetLine(Y / 4, 0.01f));
    const FLOAT Radius = std::hypot(X - 16, Y - 5);
    const UBOOL IsDoor = std::abs(Y - 5) < 0.8f && X > 16;
    const FLOAT Wall = Radius > 2.8f && Radius < 3.6f && !IsDoor ? 1.f : 0.f;
    return Ramp(Noise(U, V, 4, 7) * 0.5f, {0x0A1220, 0x14243E, 0x2B3550}) +
           FShade::Hex(0x2C4870) * (0.4f * Grid) + FShade::Hex(0xFF9040) * (0.35f * Wall);
}

// Draws the background of a button in the launcher, with a bright frame. U and V are coordinates from 0 to 1.
// Width and Height are the button's size in pixels. They are needed to convert the distance from the edge to
// pixels, so that the frame is 3 pixels thick on all sides of a button that isn't square.
template<INT Width, INT Height>
static FShade DrawButton(FLOAT U, FLOAT V)
{
    const FLOAT Edge = std::min(std::min(U, 1 - U) * Width, std::min(V, 1 - V) * Height);
    return Ramp(0.3f + 0.4f * Noise(U, V, 16, 5), {0x2B2926, 0x4B4842, 0x7A7367}) *
           (Edge < 3 ? 1.4f : 1.f - 0.3f * V);
}

INT UMakePicturesCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakePicturesCommandlet::Main);
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    const FShade Bright = FShade::Hex(0xFFF0C0), Quiet = FShade::Hex(0xB0A48E);
    FPaper Splash(512, 256, DrawNight), Maker(512, 256, DrawStone), Legal(512, 256, DrawStone),
        Logo(370, 80, DrawStone), Editor(512, 256, DrawPlan);
    Splash.Print(TEXT("Engine.HugeFont"), TEXT("WYLDMOOR"), 60, 2, Bright);
    Splash.Print(TEXT("Engine.LargeFont"), TEXT("The beacon is out"), 216, 1, Quiet);
    Maker.Print(TEXT("Engine.HugeFont"), TEXT("NORVIK"), 96, 2, Bright);
    Legal.Print(TEXT("Engine.LargeFont"), TEXT("Made with the Kalvex engine"), 100, 1, Bright);
    Legal.Print(TEXT("Engine.MiddleFont"), TEXT("Licences lie beside the game"), 136, 1, Quiet);
    Logo.Print(TEXT("Engine.HugeFont"), TEXT("WYLDMOOR"), 24, 1, Bright);
    Editor.Print(TEXT("Engine.HugeFont"), TEXT("KALVEX"), 146, 2, Bright);
    Editor.Print(TEXT("Engine.LargeFont"), TEXT("Level editor"), 216, 1, Quiet);
    return !(Splash.Save(TEXT("splashint")) && Maker.Save(TEXT("NorvikLogo1")) &&
             Legal.Save(TEXT("TelmarLegal")) && Logo.Save(TEXT("Logo")) &&
             Editor.Save(TEXT("EdSplash"), TEXT(".")) &&
             FPaper(640, 480, DrawNight).Save(TEXT("Background")) &&
             FPaper(200, 40, DrawButton<200, 40>).Save(TEXT("ButtonUp")) &&
             FPaper(150, 130, DrawButton<150, 130>).Save(TEXT("ButtonThumbUp")));
    unguard;
}
