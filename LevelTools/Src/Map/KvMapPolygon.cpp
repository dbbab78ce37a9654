/*
 * Writes polygons as text blocks and reads them back. Writing takes one call per polygon, while
 * the reader is fed line by line: a head line starts a polygon in Poly, vertex lines extend it,
 * and the end line checks it and adds it to Polys, which Take hands over. IsOpen links these
 * calls, as vertex and end lines count only after a head. Bad input aborts with appThrowf.
 */
#include "KvMapPolygon.h"

#include "KvMapShape.h"

// Returns the number with up to nine decimals, without trailing zeros.
static FString DescribeNumber(FLOAT Number)
{
    // One digit stays after the point: 2 is printed as 2.000000000 and cut to 2.0. A tiny negative
    // number such as -1e-12 would end as -0.0, so it loses its sign.
    FString Text = FString::Printf(TEXT("%.9f"), Number);
    INT Length = Text.Len();
    while (Length > 2 && (*Text)[Length - 1] == '0' && (*Text)[Length - 2] != '.')
        Length--;
    Text = Text.Left(Length);
    return Text == TEXT("-0.0") ? FString(TEXT("0.0")) : Text;
}

static FString DescribeVector(const FVector& Vector, const TCHAR* Separator)
{
    return DescribeNumber(Vector.X) + Separator + DescribeNumber(Vector.Y) + Separator +
           DescribeNumber(Vector.Z);
}

FString DescribePolygon(const FPoly& Poly)
{
    const auto Bracket = [](const FVector& Vector)
    { return FString(TEXT("(")) + DescribeVector(Vector, TEXT(",")) + TEXT(")"); };
    FString Text = FString::Printf(TEXT("Begin Polygon Flags=%i"), INT(Poly.PolyFlags));
    if (Poly.Texture)
        Text += FString::Printf(TEXT(" Texture=%s"), *DescribeName(Poly.Texture->GetPathName()));
    if (Poly.ItemName != NAME_None)
        Text += FString::Printf(TEXT(" Item=%s"), *DescribeName(*Poly.ItemName));
    Text += FString::Printf(TEXT(" Base=%s TextureU=%s TextureV=%s Pan=(%i,%i)\n"), *Bracket(Poly.Base),
                            *Bracket(Poly.TextureU), *Bracket(Poly.TextureV), Poly.PanU, Poly.PanV);
    for (INT i = 0; i < Poly.NumVertices; i++)
        Text += FString::Printf(TEXT("Vertex   %s\n"), *DescribeVector(Poly.Vertex[i], TEXT(", ")));
    return Text + TEXT("End Polygon\n");
}

// ---- Reading polygons --------------------------------------------------------------------------------------

static FVector ReadVector(const TArray<FLOAT>& Numbers)
{
    if (Numbers.Num() != 3)
        appThrowf(TEXT("a point or direction needs three numbers"));
    return FVector(Numbers(0), Numbers(1), Numbers(2));
}

void FPolygonReader::Begin(const FMapLine& Head)
{
    Poly.Init();
    Poly.PolyFlags = ReadPolyFlags(Head.Get(TEXT("Flags")));
    Poly.Texture = FindTexture(Head.Get(TEXT("Texture")));
    if (const FString Item = Head.Get(TEXT("Item")); Item.Len())
        Poly.ItemName = FName(*Item);
    HasTexture = Head.Find(TEXT("TextureU")) != nullptr;
    // A head with TextureU needs Base and TextureV as well, since ReadVector accepts nothing but
    // three numbers.
    if (HasTexture)
    {
        Poly.Base = ReadVector(Head.GetNumbers(TEXT("Base")));
        Poly.TextureU = ReadVector(Head.GetNumbers(TEXT("TextureU")));
        Poly.TextureV = ReadVector(Head.GetNumbers(TEXT("TextureV")));
    }
    if (const TArray<FLOAT> Pan = Head.GetNumbers(TEXT("Pan")); Pan.Num() == 2)
    {
        Poly.PanU = SWORD(Pan(0));
        Poly.PanV = SWORD(Pan(1));
    }
}

void FPolygonReader::End()
{
    // Degenerate polygons of a sketch are dropped silently; in other texts they are an error.
    if (IsSketch && (Poly.Fix() < 3 || Poly.CalcNormal(1)))
        return;
    if (Poly.NumVertices < 3 || Poly.CalcNormal(1))
        appThrowf(TEXT("the polygon has no area"));
    // AlignTexture chooses the texture's axes by the normal, so CalcNormal must have run before.
    if (!HasTexture && !IsSketch)
        AlignTexture(Poly, 0, 0);
    Polys.AddItem(Poly);
}

// Returns 0 if the line doesn't belong to a polygon, so that the caller can tell it apart.
UBOOL FPolygonReader::Read(const FString& Text, INT Number)
{
    const TCHAR* Rest = *Text;
    while (*Rest == ' ' || *Rest == '\t')
        Rest++;
    if (ParseCommand(&Rest, TEXT("BEGIN")) && ParseCommand(&Rest, TEXT("POLYGON")))
    {
        IsOpen = 1;
        Begin(FMapLine(Rest, Number));
    }
    else if (IsOpen && ParseCommand(&Rest, TEXT("VERTEX")))
    {
        // Vertex has a fixed size, so the check must come before the write.
        if (Poly.NumVertices == FPoly::MAX_VERTICES)
            appThrowf(TEXT("a polygon has %i vertices at most"), FPoly::MAX_VERTICES);
        Poly.Vertex[Poly.NumVertices++] = ReadVector(ReadNumbers(Rest));
    }
    else if (IsOpen && ParseCommand(&Rest, TEXT("END")))
    {
        IsOpen = 0;
        End();
    }
    else
        return 0;
    return 1;
}

TArray<FPoly> FPolygonReader::Take()
{
    TArray<FPoly> Result = std::exchange(Polys, {});
    // Polys and IsOpen are already reset when the error is raised, so nothing of this text gets
    // into the next one.
    if (std::exchange(IsOpen, 0))
        appThrowf(TEXT("a polygon has no end"));
    return Result;
}
