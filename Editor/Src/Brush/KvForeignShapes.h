#pragma once
// Reads shapes from text files of other modelling programs. Splits faces that don't fit into one polygon.
// Throws a message if a text can't be read.

#include "Engine.h"

TArray<FPoly> ReadDxf(const FString& Text); // reads DXF text: 3DFACE records, and POLYLINE records of meshes
TArray<FPoly> ReadAsc(const FString& Text); // reads ASC text: lists of vertices and faces
