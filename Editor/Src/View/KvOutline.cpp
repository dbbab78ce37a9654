#include "KvOutline.h"

FBox GetBox(const TArray<AActor*>& Actors)
{
    FBox Box(0);
    for (AActor* Actor : Actors)
        if (HasShape(Actor))
            EachCorner(Actor, [&](const FVector& Corner) { Box += Corner; });
        else
            Box += Actor->Location;
    return Box;
}

void NoteActorChange(UEditorEngine& Editor, const TArray<AActor*>& Actors)
{
    for (AActor* Actor : Actors)
    {
        const UBOOL IsBuilder = Actor == Editor.EditLevel->Brush();
        if ((Actor->IsStaticBrush() && !IsBuilder) ||
            Actor->IsA(AZoneInfo::StaticClass())) // rules another zone now
            Editor.NoteBrushChange();
        if (Actor->LightType != LT_None && Actor->LightBrightness)
            Editor.NoteLightChange();
    }
}
