// Models of single brushes, as the main window's menus work on them.

#include "KvEditorEngine.h"

// Of these operations on models, only the preparation of a mover does anything: it hands the actor
// to BuildMover and ignores the other arguments. The rest have empty bodies and leave the model as
// it is.
void UEditorEngine::ModelMergeFaces(UModel* Model, UBOOL bSameLook, UBOOL bRecord) {}

void UEditorEngine::ModelSeparateFaces(UModel* Model) {}

void UEditorEngine::ModelBuild(UModel* Model, INT Effort, INT Balance, UBOOL bZones, INT PortalBias) {}

void UEditorEngine::ModelRefresh(UModel* Model, UBOOL bRecord) {}

void UEditorEngine::ModelBuildPolys(UModel* Model) {}

void UEditorEngine::ModelPrepareMover(AActor* Mover, UModel* LevelModel, UBOOL bMoves, UBOOL bBuild,
                                      UBOOL bLight, UBOOL bRecord)
{
    guard(UEditorEngine::ModelPrepareMover);
    // The cast is unchecked, so Mover must be a brush.
    BuildMover(static_cast<ABrush*>(Mover));
    unguard;
}
