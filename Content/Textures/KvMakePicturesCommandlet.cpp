// kvcc makepictures: draws the pictures that the launcher shows, as BMP files in the folder Help.

#include "Engine.h"
#include "KvPattern.h"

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

class FPaper
{
public:
    FPaper(INT InWidth, INT InHeight, FShade (*GetShade)(FLOAT U, FLOAT V)) : Width(InWidth), Height(InHeight)
    {
        for (INT Y = 0; Y < Height; Y++)
            for (INT X = 0; X < Width; X++)
                Shades.AddItem(GetShade((X + 0.5f) / Width, (Y + 0.5f) / Height));
    }

    // Text in a font of package Engine, its texels Size pixels wide, in the middle of a line that begins at Top
    void Print(const TCHAR* FontName, const TCHAR* Text, INT Top, INT Size, const FShade& Color)
    {
        UFont* Font = CastChecked<UFont>(
            UObject::StaticLoadObject(UFont::StaticClass(), nullptr, FontName, nullptr, LOAD_Fatal));
        INT Page, Length = 0;
        for (const TCHAR* Place = Text; *Place; Place++)
            if (const FFontCharacter* Character = Font->GetCharacter(*Place, Page))
                Length += Character->USize * Size;
        INT Left = (Width - Length) / 2;
        for (; *Text; Text++)
            if (const FFontCharacter* Character = Font->GetCharacter(*Text, Page))
            {
                UTexture* Texture = Font->Pages(Page).Texture;
                const BYTE* Texels = Texture->Mips(0).Load(Texture->Format);
                for (INT Y = 0; Y < Character->VSize * Size; Y++)
                    for (INT X = 0; X < Character->USize * Size; X++)
                        if (Texels[(Character->StartV + Y / Size) * Texture->USize + Character->StartU +
                                   X / Size])
                            Set(Left + X, Top + Y, Color);
                Left += Character->USize * Size;
            }
    }

    UBOOL Save(const TCHAR* Name) const
    {
        constexpr INT HeaderSize = 54, InfoSize = 40, Bits = 24;
        const INT RowSize = Align(Width * 3, 4);
        TArray<BYTE> File;
        FByteArrayWriter Ar(File);
        const auto Word = [&](_WORD Value) { Ar << Value; };
        const auto Long = [&](INT Value) { Ar << Value; };
        Word('B' | 'M' << 8);
        for (INT Value : {HeaderSize + RowSize * Height, 0, HeaderSize, InfoSize, Width, Height})
            Long(Value);
        Word(1);
        Word(Bits);
        for (INT Value : {0, RowSize * Height, 0, 0, 0, 0})
            Long(Value);
        for (INT Y = Height - 1; Y >= 0; Y--)
        {
            for (INT X = 0; X < Width; X++)
            {
                const FShade& Shade = Shades(Y * Width + X);
                for (FLOAT Part : {Shade.B, Shade.G, Shade.R})
                    File.AddItem(BYTE(appRound(std::clamp(Part, 0.f, 1.f) * 255)));
            }
            File.AddZeroed(RowSize - Width * 3);
        }
        return appSaveArrayToFile(File, *FString::Printf(TEXT("..\\Help\\%s.bmp"), Name));
    }

private:
    void Set(INT X, INT Y, const FShade& Color)
    {
        if (X >= 0 && Y >= 0 && X < Width && Y < Height)
            Shades(Y * Width + X) = Color;
    }

    INT Width, Height;
    TArray<FShade> Shades;
};

// Night over old stone, a fire behind the hill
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

// Size is that of the button: its frame is as thick on all sides.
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
        Logo(320, 96, DrawStone);
    Splash.Print(TEXT("Engine.HugeFont"), TEXT("WYLDMOOR"), 60, 2, Bright);
    Splash.Print(TEXT("Engine.LargeFont"), TEXT("The beacon is out"), 216, 1, Quiet);
    Maker.Print(TEXT("Engine.HugeFont"), TEXT("NORVIK"), 96, 2, Bright);
    Legal.Print(TEXT("Engine.LargeFont"), TEXT("Made with the Kalvex engine"), 100, 1, Bright);
    Legal.Print(TEXT("Engine.MiddleFont"), TEXT("Licences lie beside the game"), 136, 1, Quiet);
    Logo.Print(TEXT("Engine.HugeFont"), TEXT("WYLDMOOR"), 32, 1, Bright);
    return !(Splash.Save(TEXT("splashint")) && Maker.Save(TEXT("NorvikLogo1")) &&
             Legal.Save(TEXT("TelmarLegal")) && Logo.Save(TEXT("Logo")) &&
             FPaper(640, 480, DrawNight).Save(TEXT("Background")) &&
             FPaper(200, 40, DrawButton<200, 40>).Save(TEXT("ButtonUp")) &&
             FPaper(150, 130, DrawButton<150, 130>).Save(TEXT("ButtonThumbUp")));
    unguard;
}
