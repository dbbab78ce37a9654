/*
 * Runs editor commands and builds a test level from brushes. MakeHall starts an empty map,
 * subtracts the room, adds the pillars and then rebuilds, because AddBrush only places brushes in
 * the level. GEditor must exist before any of this is called.
 */
#pragma once
// Levels for the editor's benchmarks

#include "KvEditorEngine.h"

inline void Run(const TCHAR* Command)
{
    GEditor->Exec(Command);
    checkthat(!GEditor->LastError.Len());
}

inline ABrush* AddBrush(const FVector& Min, const FVector& Max, BYTE Operation)
{
    ULevel* Level = GEditor->EditLevel;
    ABrush* Brush = static_cast<ABrush*>(Level->SpawnActor(ABrush::StaticClass(), NAME_None, nullptr, nullptr,
                                                           FVector(0, 0, 0), FRotator(0, 0, 0), nullptr, 1));
    UModel* Model = new (Level->GetOuter(), NAME_None, RF_Undoable) UModel(Brush, 1);
    Model->Polys->PolyArray += MakeBox(Min, Max);
    Brush->BrushOperation = Operation;
    return Brush;
}

// Makes a hall with pillars of different heights.
inline void MakeHall(INT NumPillars)
{
    Run(TEXT("MAP NEW"));
    AddBrush(FVector(-4096, -4096, 0), FVector(4096, 4096, 512), BRUSH_Subtract);
    appSRand(1);
    for (INT i = 0; i < NumPillars; i++)
    {
        // A row holds 32 pillars, and 32 rows fit into the room, so NumPillars should be at most
        // 1024.
        const FVector Point(250 * (i % 32) - 3900 + appFrand(0, 100),
                            250 * (i / 32) - 3900 + appFrand(0, 100), 0);
        AddBrush(Point, Point + FVector(64, 64, appFrand(32, 512)), BRUSH_Add);
    }
    Run(TEXT("MAP REBUILD VISIBLEONLY=0"));
}
