#pragma once
// What commands and views do with actors.

#include <vector>
#include "KvEditorEngine.h"

// ---- Which ones

// The builder brush can be selected to be moved and shaped, but it is none of the level's things, which are deleted, copied and
// hidden. Neither are the level info and cameras.
UBOOL IsThing(ULevel* Level, const AActor* Actor);
TArray<AActor*> GetSelectedThings(ULevel* Level);
TArray<AActor*> GetSelected(ULevel* Level); // with the builder brush

// The selected things that a command works on. Throws a message if only the builder brush is selected.
TArray<AActor*> GetThingsToChange(ULevel* Level);

// ---- Changing them

// What geometry and light are made from, as far as it is one actor's: where a light stands, but not its colour, which views add.
// A mover counts as it stands while it is lit.
class FBuiltFrom
{
public:
    explicit FBuiltFrom(const AActor* Actor);
    bool operator==(const FBuiltFrom&) const = default;

    enum EPart : INT
    {
        Nothing,
        OwnLight, // of a mover
        Light,
        Geometry,
    };
    EPart Part; // of the level that follows from it

    DWORD GetSum() const; // of all values but bHidden: another one after a change

private:
    std::vector<DOUBLE> Values;
    UBOOL bHidden = 0; // brushes can be left out of the level then
};

// To be told of actors that came or went, or have another shape: geometry and light have to follow.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor);

// The same for other changes: most leave both as they are, and a large level is without light until somebody asks for it anew.
void NoteActorChange(UEditorEngine& Editor, AActor* Actor, const FBuiltFrom& Before);

void MoveWhole(AActor* Actor, const FVector& Way); // a mover with all its keys
void SetShape(ABrush* Brush, const TArray<FPoly>& Polys);

// Polygons of the builder brush for a brush of the level: where they have no texture they get the current one, laid as one
// sees it there.
TArray<FPoly> DressPolys(const UEditorEngine& Editor, ABrush* Brush, const TArray<FPoly>& Polys);

// A new brush without polygons that stands like another one. It may take all other values from a template.
ABrush* AddBrushLike(ULevel* Level, UClass* Class, ABrush* Other, ABrush* Template = nullptr);

void DeleteSelected(UEditorEngine& Editor);

// Adds what a map text holds, and selects that alone. Mistakes are told; if nothing comes of the text, the first one is thrown.
TArray<AActor*> AddMapActors(UEditorEngine& Editor, const FString& Text, const TCHAR* Source,
                             FOutputDevice& Ar);
void TellMistakes(const TArray<struct FMapMistake>& Mistakes, const TCHAR* Source, FOutputDevice& Ar);
