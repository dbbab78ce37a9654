/*
 * Finds actors by how their name, event and tag begin, changes the brightness of selected lights,
 * and swaps one texture for another. Both edits run inside ChangeLevel and record each actor or
 * array item just before they change it, so that undo can restore the old value.
 */
#include "KvLevelEdits.h"

// ---- Finding actors ----------------------------------------------------------------------------------------

static UBOOL BeginsWith(const TCHAR* Text, const FString& Start)
{
    // An empty Start compares zero characters and so matches any text. A caller can thus leave a
    // filter blank. Case is ignored.
    return appStrnicmp(Text, *Start, Start.Len()) == 0;
}

TArray<AActor*> FindActors(ULevel* Level, const FString& Name, const FString& Event, const FString& Tag)
{
    guard(FindActors);
    TArray<AActor*> Found;
    for (AActor* Actor : Level->Actors)
        if (Actor && BeginsWith(Actor->GetName(), Name) && BeginsWith(*Actor->Event, Event) &&
            BeginsWith(*Actor->Tag, Tag))
            Found.AddItem(Actor);
    return Found;
    unguard;
}

// ---- Scaling light brightness ------------------------------------------------------------------------------

UBOOL ScaleLights(UEditorEngine& Editor, INT Amount, UBOOL IsPercent)
{
    guard(ScaleLights);
    UBOOL WasFound = 0;
    Editor.ChangeLevel(TEXT("Scale Lights"),
                       [&]
                       {
                           for (AActor* Actor : Editor.EditLevel->Actors)
                           {
                               if (!Actor || !Actor->bSelected || !Actor->LightRadius)
                                   continue;
                               WasFound = 1;
                               // A percentage is relative to the old value: 200 with 50 percent
                               // gives 300, which the clamp cuts to 255. A bare cast to BYTE would
                               // wrap it to 44.
                               const SQWORD Old = Actor->LightBrightness,
                                            More = IsPercent ? Amount * Old / 100 : Amount;
                               Actor->Modify();
                               Actor->LightBrightness = BYTE(Clamp<SQWORD>(Old + More, 0, 255));
                           }
                       });
    return WasFound;
    unguard;
}

// ---- Replacing textures ------------------------------------------------------------------------------------

template<class T>
static void ReplaceTexture(TTransArray<T>& Faces, UTexture* Old, UTexture* New)
{
    for (INT i = 0; i < Faces.Num(); i++)
        if (Faces(i).Texture == Old)
        {
            // Must come before the assignment, so that the undo record holds the old texture.
            Faces.ModifyItem(i);
            Faces(i).Texture = New;
        }
}

void ReplaceTexture(UEditorEngine& Editor, UTexture* Old, UTexture* New)
{
    guard(ReplaceTexture);
    if (Old == New)
        return;
    Editor.ChangeLevel(TEXT("Replace Textures"),
                       [&]
                       {
                           ReplaceTexture(Editor.EditLevel->Model->Surfs, Old, New);
                           for (const AActor* Actor : Editor.EditLevel->Actors)
                               if (UModel* Model = Actor ? Actor->Brush : nullptr)
                               {
                                   // A brush keeps its texture both in its surfaces and in its
                                   // polygons. Geometry is built from the polygons, so a rebuild
                                   // would bring the old texture back if they were left out.
                                   ReplaceTexture(Model->Surfs, Old, New);
                                   if (Model->Polys)
                                       ReplaceTexture(Model->Polys->PolyArray, Old, New);
                               }
                       });
    unguard;
}
