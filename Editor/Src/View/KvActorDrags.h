#pragma once
#include "KvDrag.h"

// The selected actors, moving or turning
class FActorDrag : public FDrag
{
public:
    FActorDrag(const FDragStart& InStart, const TCHAR* Change);

protected:
    struct FOld
    {
        AActor* Actor;
        FVector Location;
        FRotator Rotation;
        FBuiltFrom Built;
    };
    std::vector<FOld> Old;

    // What is next to the mouse: a corner of a brush, or the place of another actor
    FVector Held{0, 0, 0};
    INT iHeld = INDEX_NONE; // whose it is

    void Record();   // before the first movement
    void NoteMove(); // after each
    void Complete() override;

private:
    UBOOL bRecorded = 0;
};
