#pragma once
// Maps as text. Each actor is a line, the level info first:
//
//     Class=LevelInfo Name=LevelInfo0 Title="Wyldmoor"
//     Class=Brush Name=Hall Operation=Subtract Box=(-384,-320,0,384,320,288) Texture=Bricks Floor=Slabs Ceiling=Planks
//     Class=Brush Name=Pillar1 Operation=Add Column=(-208,-176,30,0,288) Texture=Stone
//     Class=Brush Name=Passage Operation=Subtract X=(416,864) Outline=(-64,0, 64,0, 64,112, -64,112) Texture=Bricks
//     Class=Brush Name=PoolWater Operation=Sheet Box=(832,192,-16,1216,640,-16) Texture=Water Flags=Portal,Translucent
//     Class=Gate Name=Lift Tag=Lift Box=(1220,-76,0,1372,76,8) KeyOffsets(1)=(Z=384) MoveDuration=4
//
// A value is read as in a class's default block. Shapes are a box, an upright column of eight sides (X, Y, radius, bottom,
// top) and an outline drawn out along an axis; movers turn about the middle of theirs. On faces that look up and down,
// Floor and Ceiling with their own flags (FloorFlags, CeilingFlags) replace Texture and Flags. Fit stretches the texture
// over a face. What stands behind // is a comment.
//
// Exported maps have polygons in place of shapes, below the line of their actor. Both forms can be read.

#include "KvLevelBuilder.h"

// What is wrong with a line
struct FMapMistake
{
    INT Line, Column;
    FString Text;
};

// Makes the level "MyLevel" in the package. A line with a mistake makes no actor. Packages that the text names with a path are
// loaded; other classes and textures must be there.
LEVELTOOLS_API ULevel* ImportMap(UPackage* Package, const FString& Text, TArray<FMapMistake>& Mistakes);

// Adds a text's actors, but no level info, to an open level, and returns them. Nothing is built. Taken names get new ones; where
// the text's actors lead to each other, by references or by tags, so do the new ones.
LEVELTOOLS_API TArray<AActor*> AddMapText(ULevel* Level, const FString& Text, TArray<FMapMistake>& Mistakes);

// Writes a level, or some of its actors, as text. Reading that makes the same ones. Cameras stay out.
LEVELTOOLS_API FString ExportMap(const ULevel* Level);
LEVELTOOLS_API FString ExportActors(const TArray<AActor*>& Actors);
