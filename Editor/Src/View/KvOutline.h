#pragma once
// The outlines of actors, as views show them and the mouse holds them.

#include <cfloat>
#include "../Command/KvEditorCommand.h"

inline UBOOL HasShape(AActor* Actor)
{
    return Actor->IsBrush() && Actor->Brush && Actor->Brush->Polys && Actor->Brush->Polys->PolyArray.Num();
}

// Every corner of a brush's polygons, in the world. Those that meet there all tell it.
template<class T>
void EachCorner(AActor* Brush, const T& Visit)
{
    const FCoords ToWorld = Brush->ToWorld();
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Visit(Poly.Vertex[i].TransformPointBy(ToWorld));
}

// The edges of a brush. Other actors are a cross, as large as they are.
template<class T>
void EachEdge(AActor* Actor, const T& Visit)
{
    if (HasShape(Actor))
    {
        const FCoords ToWorld = Actor->ToWorld();
        for (const FPoly& Poly : Actor->Brush->Polys->PolyArray)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Visit(Poly.Vertex[i].TransformPointBy(ToWorld),
                      Poly.Vertex[(i + 1) % Poly.NumVertices].TransformPointBy(ToWorld));
        return;
    }
    const FLOAT Radius = Actor->CollisionRadius, Height = Actor->CollisionHeight;
    for (const FVector& Half : {FVector(Radius, 0, 0), FVector(0, Radius, 0), FVector(0, 0, Height)})
        Visit(Actor->Location - Half, Actor->Location + Half);
}

// Around all corners and places; not valid without any actor
FBox GetBox(const TArray<AActor*>& Actors);
