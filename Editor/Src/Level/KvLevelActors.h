#pragma once
// Helper functions with which commands and views work on actors.

#include <vector>
#include "KvEditorEngine.h"

// ---- Which ones

// A "thing" is an actor that can be deleted, copied and hidden. The level info, the cameras and the builder
// brush are no things. But the builder brush can be selected, moved and reshaped.
UBOOL IsPlacedActor(ULevel* Level, const AActor* Actor);
TArray<AActor*> GetSelectedPlacedActors(ULevel* Level);
TArray<AActor*> GetSelected(ULevel* Level); // the selected actors, including the builder brush

// Returns the selected actors that can be deleted, copied and hidden. Throws a message if only the builder
// brush is selected.
TArray<AActor*> GetActorsToChange(ULevel* Level);

// ---- Changing them

// The values of an actor from which geometry and light are built. Comparing them shows whether a change needs
// a rebuild. They include a light's location, but not its colour, which is applied only when a view is drawn.
// For a mover, only the keys at which it is lit count.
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

    DWORD GetSum() const; // checksum of the actor's values that affect geometry or light, except bHidden

private:
    std::vector<DOUBLE> Values;
    UBOOL bHidden = 0; // the actor is hidden, which matters only for builds with the option bVisibleOnly
};

// Call this for actors that were added, deleted or reshaped: geometry and light will be rebuilt.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor);

// Call this after changing values of an actor. The parameter Before holds the old values. Geometry and light
// are rebuilt only if they depend on a changed value, because a rebuild can take long.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor, const FBuildInputs& Before);

void ShiftActor(AActor* Actor, const FVector& Offset); // moves an actor; for a mover, moves all of its keys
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
