#pragma once
// Fills polygons that KvSoftSetUp.cpp has prepared, with SSE2.

#include "KvSoftPicture.h"

// Fills the rows from Top to Bottom of a polygon
void FillPolygon(const FSoftPicture::FTarget& Target, const FSoftPicture::FPrimitive& Primitive,
                 const FSoftPicture::FEdge* Edges, INT Top, INT Bottom);
void FillLine(const FSoftPicture::FTarget& Target, DWORD Color, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2);
void TintPixels(const FSoftPicture::FTarget& Target, const FLOAT (&Scale)[3], const FLOAT (&Add)[3]);
