#pragma once
// Corners and edges of actors, for drawing and dragging.

#include <cfloat>
#include "../Level/KvLevelActors.h"

inline UBOOL HasShape(AActor* Actor)
{
    return Actor->IsBrush() && Actor->Brush && Actor->Brush->Polys && Actor->Brush->Polys->PolyArray.Num();
}

// Calls Visit for each corner of a brush's polygons, in world space. Corners that several polygons share are
// visited repeatedly.
template<class T>
void ForEachCorner(AActor* Brush, const T& Visit)
{
    const FCoords ToWorld = Brush->ToWorld();
    for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Visit(Poly.Vertex[i].TransformPointBy(ToWorld));
}

// Calls Visit for each edge of a brush, in world space. Other actors have three crossing lines in place of
// edges, with the size of their collision cylinder.
template<class T>
void ForEachEdge(AActor* Actor, const T& Visit)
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

// Returns a box around the actors. For a brush, the box contains all corners of its polygons. For any other
// actor, it contains only the actor's location. The box is invalid if there are no actors.
FBox GetBox(const TArray<AActor*>& Actors);
