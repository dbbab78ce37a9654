#pragma once
// Reads and writes polygons as text:
//
//     Begin Polygon Flags=8 Texture=VTextures.Water Item=Floor Base=(0,0,0) TextureU=(2,0,0) TextureV=(0,2,0) Pan=(0,0)
//     Vertex   832.0, 192.0, -16.0
//     End Polygon

#include "KvMapLine.h"

LEVELTOOLS_API FString DescribePolygon(const FPoly& Poly);

// Reads polygons line by line. Throws an error message if a line is invalid.
class LEVELTOOLS_API FPolygonReader
{
public:
    // Reads a line of a map text. Returns 0 if it doesn't belong to a polygon.
    UBOOL Read(const FString& Text, INT Number);
    TArray<FPoly> Take(); // returns the polygons read since the last call
    INT Num() const { return Polys.Num(); }

    // For shapes made by brush builders: skips polygons without an area, which are errors otherwise. Textures
    // are aligned later, when the brush is added to the level.
    UBOOL IsSketch = 0;

private:
    void Begin(const FMapLine& Head);
    void End();

    TArray<FPoly> Polys;
    FPoly Poly;
    UBOOL IsOpen = 0, HasTexture = 0;
};
