#pragma once
// Shapes that people write: boxes, columns, outlines and sheets.

#include "KvMapLine.h"

// What a brush does to the level
enum class EMapOperation
{
    Add,
    Subtract,
    Sheet,
};
EMapOperation ReadOperation(const FMapLine& Line); // throws a message

// The polygons of a line's shape, with their textures and flags; none without a shape. Throws a message.
TArray<FPoly> MakeShape(const FMapLine& Line);

// What polygons look like. A texture's name stands with or without its package; flags by their names, or as one number.
UTexture* FindTexture(const FString& Name);
DWORD ReadPolyFlags(const FString& Text);

// Lays the texture on the face along the world's axes: the same way on all faces that look alike.
// Rooms are seen from inside.
LEVELTOOLS_API void LayTexture(FPoly& Poly, UBOOL IsRoom, UBOOL IsFitted);
