// kvcc maketextures: makes the game's textures.

#include "Engine.h"
#include "KvTexturePictures.h"
#include "Texture/KvQuantizer.h"

KV_MAKER(UMakeTexturesCommandlet, "Makes the game's textures")

static BYTE ToByte(FLOAT Value)
{
    return BYTE(appRound(std::clamp(Value, 0.f, 1.f) * 255));
}

static UTexture* MakeTexture(UPackage* Package, const FPictureRecipe& Recipe, INT Frame)
{
    const FString Name = Frame ? FString::Printf(TEXT("%s_%i"), Recipe.Name, Frame) : FString(Recipe.Name);
    UTexture* Texture = new (Package, *Name, RF_Public) UTexture;
    Texture->Format = TEXFMT_Palette8;
    Texture->Init(Recipe.Size, Recipe.Size);
    Texture->PostLoad();
    TArray<FColor> Texels;
    for (INT V = 0; V < Recipe.Size; V++)
        for (INT U = 0; U < Recipe.Size; U++)
        {
            const FShade Shade = Recipe.GetShade((U + 0.5f) / Recipe.Size, (V + 0.5f) / Recipe.Size, Frame);
            Texels.AddItem(FColor(ToByte(Shade.R), ToByte(Shade.G), ToByte(Shade.B), 255));
        }
    SetPaletteTexels(Texture, Texels, *FString::Printf(TEXT("%sPalette"), Texture->GetName()));
    Texture->CreateMips(1, 1);
    return Texture;
}

// Makes the gesture that opens the gate in the game: the player draws the letter L with the mouse. The
// gesture is stored as a list of points along this line. Both axes run from 0 to 1, and Y points down.
static void MakeGateSign(UPackage* Package)
{
    constexpr INT NumSteps = 25;
    auto* Sign = new (Package, TEXT("GateSign"), RF_Public) UGesture;
    for (INT i = 0; i <= NumSteps; i++)
        Sign->Points.AddItem(FVector(0, FLOAT(i) / NumSteps, 0));
    for (INT i = 1; i <= NumSteps; i++)
        Sign->Points.AddItem(FVector(FLOAT(i) / NumSteps, 1, 0));
}

INT UMakeTexturesCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeTexturesCommandlet::Main);
    constexpr FLOAT WaterRate = 8;
    // Package Engine declares the variables that a texture has. Variables without a declaration aren't saved,
    // so the package must be loaded first.
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    UPackage* Package = CreatePackage(nullptr, TEXT("VTextures"));
    for (const FPictureRecipe* Recipe = Pictures; Recipe->Name; Recipe++)
    {
        UTexture *First = nullptr, *Last = nullptr;
        for (INT Frame = 0; Frame < Recipe->NumFrames; Frame++)
        {
            UTexture* Texture = MakeTexture(Package, *Recipe, Frame);
            (Last ? Last->NextFrame : First) = Texture;
            Last = Texture;
        }
        if (Recipe->NumFrames > 1)
        {
            Last->NextFrame = First;
            First->MinFrameRate = First->MaxFrameRate = WaterRate;
        }
    }

    auto* Clock = new (Package, TEXT("Clock"), RF_Public) UScriptedTexture;
    Clock->BaseTexture = FindObject<UTexture>(Package, TEXT("ClockFace"));
    Clock->Format = TEXFMT_Palette8;
    Clock->Palette = Clock->BaseTexture->Palette;
    Clock->Init(Clock->BaseTexture->USize, Clock->BaseTexture->VSize);
    MakeGateSign(Package);
    return !SavePackage(Package, nullptr, RF_Public, TEXT("..\\Textures\\VTextures.kvtx"), GWarn, nullptr, 1);
    unguard;
}
