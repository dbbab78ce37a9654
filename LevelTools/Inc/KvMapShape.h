#pragma once
// Creates brushes from the short forms of shapes in map texts: boxes, columns, extruded outlines and sheets
// (single polygons).

#include "KvMapLine.h"

// What a brush does to the level: adds solid space, removes it, or adds a single polygon
enum class EMapOperation
{
    Add,
    Subtract,
    Sheet,
};
EMapOperation ReadOperation(const FMapLine& Line); // throws an error message if a brush operation is unknown

// Returns the polygons of the shape that a line of a map text describes, with their textures and flags.
// Returns no polygons if the line describes no shape. Throws an error message if the shape is invalid.
TArray<FPoly> MakeShape(const FMapLine& Line);

// FindTexture accepts texture names with or without the package. ReadPolyFlags accepts polygon flags as names
// or as one number.
UTexture* FindTexture(const FString& Name);
DWORD ReadPolyFlags(const FString& Text);

// Aligns the texture with the world's axes, in the same way on all parallel faces. IsRoom: the face is seen
// from inside the brush. IsFitted stretches the texture over the whole face.
LEVELTOOLS_API void AlignTexture(FPoly& Poly, UBOOL IsRoom, UBOOL IsFitted);
