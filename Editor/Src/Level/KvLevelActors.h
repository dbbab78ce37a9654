#pragma once
// Helper functions with which commands and views work on actors.

#include <vector>
#include "KvEditorEngine.h"

// ---- Which ones

// A "thing" is an actor that can be deleted, copied and hidden. The level info, the cameras and the builder
// brush are no things. But the builder brush can be selected, moved and reshaped.
UBOOL IsThing(ULevel* Level, const AActor* Actor);
TArray<AActor*> GetSelectedThings(ULevel* Level);
TArray<AActor*> GetSelected(ULevel* Level); // the selected actors, including the builder brush

// Returns the selected actors that can be deleted, copied and hidden. Throws a message if only the builder
// brush is selected.
TArray<AActor*> GetThingsToChange(ULevel* Level);

// ---- Changing them

// The values of an actor from which geometry and light are built. Comparing them shows whether a change needs
// a rebuild. They include a light's location, but not its colour, which is applied only when a view is drawn.
// For a mover, only the keys at which it is lit count.
class FBuiltFrom
{
public:
    explicit FBuiltFrom(const AActor* Actor);
    bool operator==(const FBuiltFrom&) const = default;

    enum EPart : INT
    {
        Nothing,
        Light,
        Geometry,
    };
    EPart Part; // what must be rebuilt when the actor's values change

    DWORD GetSum() const; // checksum of the actor's values that affect geometry or light, except bHidden

private:
    std::vector<DOUBLE> Values;
    UBOOL bHidden = 0; // the actor is hidden, which matters only for builds with the option bVisibleOnly
};

// Call this for actors that were added, deleted or reshaped: geometry and light will be rebuilt.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor);

// Call this after changing values of an actor. The parameter Before holds the old values. Geometry and light
// are rebuilt only if they depend on a changed value, because a rebuild can take long.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor, const FBuiltFrom& Before);

void MoveWhole(AActor* Actor, const FVector& Way); // moves an actor; for a mover, moves all of its keys
void SetShape(ABrush* Brush, const TArray<FPoly>& Polys);

// Prepares polygons of the builder brush for a brush of the level. Polygons without a texture get the current
// one, aligned in world space.
TArray<FPoly> DressPolys(const UEditorEngine& Editor, ABrush* Brush, const TArray<FPoly>& Polys);

// Adds a brush without polygons, with the location, rotation and scale of the brush Other. Its other
// properties, such as its flags, are copied from the brush Template. Without a Template, they are the default
// values of Class.
ABrush* AddBrushLike(ULevel* Level, UClass* Class, ABrush* Other, ABrush* Template = nullptr);

void DeleteSelected(UEditorEngine& Editor);

// Adds the actors of a map text and selects only them. Logs mistakes in the text. Throws a message if the
// text has no actors.
TArray<AActor*> AddMapActors(UEditorEngine& Editor, const FString& Text, const TCHAR* Source,
                             FOutputDevice& Ar);
void TellMistakes(const TArray<struct FMapMistake>& Mistakes, const TCHAR* Source, FOutputDevice& Ar);
