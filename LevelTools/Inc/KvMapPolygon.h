#pragma once
// Polygons as text:
//
//     Begin Polygon Flags=8 Texture=VTextures.Water Item=Floor Base=(0,0,0) TextureU=(2,0,0) TextureV=(0,2,0) Pan=(0,0)
//     Vertex   832.0, 192.0, -16.0
//     End Polygon

#include "KvMapLine.h"

LEVELTOOLS_API FString DescribePolygon(const FPoly& Poly);

// Reads them line by line. What is wrong is thrown as a message.
class LEVELTOOLS_API FPolygonReader
{
public:
    // 0: the line doesn't belong to a polygon.
    UBOOL Read(const FString& Text, INT Number);
    TArray<FPoly> Take(); // all that were read since the last time
    INT Num() const { return Polys.Num(); }

    // Shapes that builders make: polygons without an area are left out, else they are mistakes, and textures are laid when the
    // brush is placed.
    UBOOL bIsSketch = 0;

private:
    void Begin(const FMapLine& Head);
    void End();

    TArray<FPoly> Polys;
    FPoly Poly;
    UBOOL bOpen = 0, bHasTexture = 0;
};
