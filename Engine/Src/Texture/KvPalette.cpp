// Colours and palettes.

#include "Texture/KvPalette.h"

// ---- Colours -----------------------------------------------------------------------------------------------

static BYTE ToByte(FLOAT Value)
{
    // Splits 0 to 1 into 256 equal steps: 0.3 becomes 76.3 and then 76. The inner clamp keeps huge
    // values from overflowing the integer, and the outer one brings 1.0, which lands just above
    // 255, back into range.
    return BYTE(Clamp(appRound(Clamp(Value, -1.f, 2.f) * 256.f - 0.5f), 0, 255));
}

FColor::FColor(const FPlane& Plane)
    : R(ToByte(Plane.X))
    , G(ToByte(Plane.Y))
    , B(ToByte(Plane.Z))
    , A(ToByte(Plane.W))
{
}

FColor FColor::Brighten(INT Amount) const
{
    // An Amount of 12 halves the channels, 0 keeps them and negative values scale them up. The
    // result's alpha is 0.
    const FVector Brightened = Plane() * (1.f - Amount / 24.f);
    return FColor(FPlane(Brightened.X, Brightened.Y, Brightened.Z, 0));
}

FPlane FGetHSV(BYTE H, BYTE S, BYTE V)
{
    FLOAT Brightness = V * 1.4f / 255.f;
    // Lifts dark values more than bright ones. The 0.01 avoids a division by zero for V = 0, and V
    // = 255 gives about 0.82.
    Brightness = Clamp(Brightness * 0.7f / (FLOAT(appSqrt(Brightness)) + 0.01f), 0.f, 1.f);
    // Hue runs from red at 0 through green at 85 and blue at 170 back to red at 255.
    const FVector Hue = H <= 85    ? FVector((85 - H) / 85.f, H / 85.f, 0)
                        : H <= 170 ? FVector(0, (170 - H) / 85.f, (H - 85) / 85.f)
                                   : FVector((H - 170) / 85.f, 0, (255 - H) / 84.f);
    // S works as whiteness: 0 gives the pure hue, and 255 gives white.
    const FVector Color = (Hue + (FVector(1, 1, 1) - Hue) * (S / 255.f)) * Brightness;
    return FPlane(Color.X, Color.Y, Color.Z, 0);
}

// ---- Palettes ----------------------------------------------------------------------------------------------

void UPalette::Serialize(FArchive& Ar)
{
    guard(UPalette::Serialize);
    static constexpr INT LastVerWithoutAlpha = 65;
    UObject::Serialize(Ar);
    Ar << Colors;
    if (Ar.Ver() <= LastVerWithoutAlpha)
        for (FColor& Color : Colors)
            Color.A = 255;
    if (Ar.IsLoading())
        Complete();
    unguard;
}

// Extends or shortens the palette to exactly 256 colours, because texels are used as indices without a check.
void UPalette::Complete()
{
    if (Colors.Num() > ColorCount)
        Colors.Remove(ColorCount, Colors.Num() - ColorCount);
    while (Colors.Num() < ColorCount)
        Colors.AddItem(FColor(0, 0, 0, 255));
}

// Returns the entry with the smallest weighted squared distance, where green counts most and blue
// least. Alpha is ignored, and the lowest index wins a tie. Callers pass 1 as First to keep entry
// 0 out of the search.
BYTE UPalette::BestMatch(FColor Color, INT First)
{
    INT Best = First, BestScore = MAXINT;
    for (INT i = First; i < ColorCount; i++)
    {
        const FColor Entry = Colors(i);
        const INT R = Color.R - Entry.R, G = Color.G - Entry.G, B = Color.B - Entry.B;
        const INT Score = 4 * R * R + 8 * G * G + B * B;
        if (Score < BestScore)
        {
            BestScore = Score;
            Best = i;
        }
    }
    return BYTE(Best);
}

// Deletes this palette if an identical one exists in the same outer object, so the caller must go
// on with the returned pointer only. Alpha is part of the comparison.
UPalette* UPalette::ReplaceWithExisting()
{
    guard(UPalette::ReplaceWithExisting);
    for (FObjectCursor It(StaticClass()); It; ++It)
    {
        UPalette* Other = static_cast<UPalette*>(*It);
        if (Other == this || Other->GetOuter() != GetOuter() || Other->Colors.Num() != Colors.Num() ||
            appMemcmp(Other->Colors.GetData(), Colors.GetData(), Colors.Num() * sizeof(FColor)) != 0)
            continue;
        GLog->Logf(TEXT("Replaced palette %s with %s"), GetName(), Other->GetName());
        delete this;
        return Other;
    }
    return this;
    unguard;
}

void UPalette::FixPalette()
{
    guard(UPalette::FixPalette);
    static constexpr INT RampCount = 8, RampLength = 28, FirstShade = 16;
    // The entries are rearranged in place, so the colours are read from a copy.
    const TArray<FColor> Old = Colors;
    for (FColor& Color : Colors)
        Color = Old(0);
    // Interleaves the ramps, so that entries 16 to 239 hold the eight ramps' first colours, then
    // their second ones, and so on. Step 3 of ramp 2 moves from 67 to 42. Ramp 0 starts at 1
    // because entry 0 is the background of the unused entries.
    for (INT Ramp = 0; Ramp < RampCount; Ramp++)
        for (INT Step = 0; Step < RampLength; Step++)
            Colors(FirstShade + Ramp + RampCount * Step) = Old(Ramp ? 32 * Ramp + Step : 1 + Step);
    // The sum wraps around in a byte: entry 239 gets 255, and entry 240 gets 0.
    for (INT i = 0; i < ColorCount; i++)
        Colors(i).A = BYTE(i + FirstShade);
    Colors(0).A = 0;
    unguard;
}
