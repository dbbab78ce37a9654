#pragma once
// Polygons as text:
//
//     Begin Polygon Flags=8 Texture=VTextures.Water Item=Floor Base=(0,0,0) TextureU=(2,0,0) TextureV=(0,2,0) Pan=(0,0)
//     Vertex   832.0, 192.0, -16.0
//     End Polygon

#include "KvMapLine.h"

FString DescribePolygon(const FPoly& Poly);

// Reads them line by line. What is wrong is thrown as a message.
class FPolygonReader
{
public:
    // 0: the line doesn't belong to a polygon.
    UBOOL Read(const FString& Text, INT Number);
    TArray<FPoly> Take(); // all that were read since the last time

private:
    void Begin(const FMapLine& Head);
    void End();

    TArray<FPoly> Polys;
    FPoly Poly;
    UBOOL bOpen = 0, bHasTexture = 0;
};
