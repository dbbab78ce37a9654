/*
 * Rebuilds a model from brushes: empties it, divides space into a tree, forms zones, then writes
 * the finished tree into it.
 */
#include "KvLevelBuilder.h"
#include "Build/KvTree.h"

void BuildModel(UModel* Model, const TArray<FBuildBrush>& Brushes, const FBuildOptions& Options)
{
    guard(BuildModel);
    Model->UObject::Modify();
    Model->EmptyModel(1, 0);
    Model->RootOutside = Options.bRootOutside;
    const FBrushSpace Space(Brushes, Options.bRootOutside);
    FSpaceTree Tree(Space, Options);
    Tree.MakeZones(Options.bZones);
    WriteModel(Model, Brushes, Space, Tree);
    unguard;
}
