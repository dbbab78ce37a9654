#pragma once
// Helper functions with which commands and views work on actors.

#include <vector>
#include "KvEditorEngine.h"

// ---- Placed and selected actors

// Placed actors can be deleted, copied and hidden. The level info, the cameras and the builder brush are no
// placed actors. But the builder brush can be selected, moved and reshaped.
UBOOL IsPlacedActor(ULevel* Level, const AActor* Actor);
TArray<AActor*> GetSelectedPlacedActors(ULevel* Level);
TArray<AActor*> GetSelected(ULevel* Level); // the selected actors, including the builder brush

// Returns the selected actors that can be deleted, copied and hidden. Throws a message if only the builder
// brush is selected.
TArray<AActor*> GetActorsToChange(ULevel* Level);

// ---- Actor changes and rebuild requests

// The values of an actor that affect the level's geometry or light maps. If they differ before and after a
// change, the level must be rebuilt. For example, they include the location of a light. They don't include
// its colour, because light maps don't store it: it is applied when a view is drawn. A mover moves between
// several key positions, but its light and shadows are computed at only two of them. So only these two are
// included.
class FBuildInputs
{
public:
    explicit FBuildInputs(const AActor* Actor);
    bool operator==(const FBuildInputs&) const = default;

    enum ERebuild : INT
    {
        Nothing,
        Light,
        Geometry,
    };
    ERebuild Rebuild; // what must be rebuilt when the actor's values change

    // Returns a checksum of the actor's values. It shows whether the actor's light or shadow has changed. It
    // doesn't include IsHidden, because a brush that was hidden still casts its shadow until the geometry is
    // built again.
    DWORD GetSum() const;

private:
    std::vector<DOUBLE> Values;
    // Whether a brush is hidden in the editor. This matters only if the level's geometry is built from
    // visible brushes only (FBuildOptions::IgnoresHiddenBrushes).
    UBOOL IsHidden = 0;
};

// Call this for actors that were added, deleted or reshaped: geometry and light will be rebuilt.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor);

// Call this after changing values of an actor. The parameter Before holds the old values. Geometry and light
// are rebuilt only if they depend on a changed value, because a rebuild can take long.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor, const FBuildInputs& Before);

// Updates in which zone each actor is. Call this after a build, which renumbers the zones, and after a build was
// undone or rolled back.
void UpdateZones(ULevel* Level);

void ShiftActor(AActor* Actor, const FVector& Offset); // moves an actor; for a mover, moves all of its keys

// Chooses the point of a brush that is at its Location, in the brush's own coordinates. The polygons stay in
// place, and those of a mover at each of its keys.
void SetPrePivot(ABrush* Brush, const FVector& PrePivot);

// Call this before the polygons of the brush Old are replaced by these of New, which can be the same brush. A polygon
// that was made from an old one, such as a part of it, still has the old number as iLink. Adds a copy of the old surface
// for each of them. The next build then finds out which new surfaces are selected, and their light.
void PassOnSurfaces(const ABrush* Old, ABrush* New, const TArray<FPoly>& Polys);

void SetShape(ABrush* Brush, const TArray<FPoly>& Polys);

// Prepares polygons of the builder brush for a brush of the level. Polygons without a texture get the current
// one, aligned in world space.
TArray<FPoly> GetTexturedPolys(const UEditorEngine& Editor, ABrush* Brush, const TArray<FPoly>& Polys);

// Adds a brush without polygons, with the location, rotation and scale of the brush Other. Its other
// properties, such as its flags, are copied from the brush Template. Without a Template, they are the default
// values of Class.
ABrush* AddBrushLike(ULevel* Level, UClass* Class, ABrush* Other, ABrush* Template = nullptr);

void DeleteSelected(UEditorEngine& Editor);

// Adds the actors of a map text and selects only them. Logs mistakes in the text. Throws a message if the
// text has no actors.
TArray<AActor*> AddMapActors(UEditorEngine& Editor, const FString& Text, const TCHAR* Source,
                             FOutputDevice& Ar);
void LogMistakes(const TArray<struct FMapMistake>& Mistakes, const TCHAR* Source, FOutputDevice& Ar);
