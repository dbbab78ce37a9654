#pragma once
// Shapes from the texts of other modelling programs. A face that no polygon can hold becomes several. What can't be read is
// thrown as a message.

#include "Engine.h"

TArray<FPoly> ReadDxf(const FString& Text); // 3DFACE, and the meshes of POLYLINE
TArray<FPoly> ReadAsc(const FString& Text); // lists of vertices and faces
