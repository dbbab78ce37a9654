#pragma once
// Maps as text. Each actor is one line, the level info first:
//
//     Class=LevelInfo Name=LevelInfo0 Title="Wyldmoor"
//     Class=Brush Name=Hall Operation=Subtract Box=(-384,-320,0,384,320,288) Texture=Bricks Floor=Slabs Ceiling=Planks
//     Class=Brush Name=Pillar1 Operation=Add Column=(-208,-176,30,0,288) Texture=Stone
//     Class=Brush Name=Passage Operation=Subtract X=(416,864) Outline=(-64,0, 64,0, 64,112, -64,112) Texture=Bricks
//     Class=Brush Name=PoolWater Operation=Sheet Box=(832,192,-16,1216,640,-16) Texture=Water Flags=Portal,Translucent
//     Class=Gate Name=Lift Tag=Lift Box=(1220,-76,0,1372,76,8) KeyOffsets(1)=(Z=384) MoveDuration=4
//
// Values have the same form as in a class's default block. There are three shapes: a box, an upright column
// with eight sides (X, Y, radius, bottom, top), and an outline extruded along an axis. A mover rotates about
// the centre of its shape. For faces that point up or down, Floor and Ceiling replace Texture, and FloorFlags
// and CeilingFlags replace Flags. Fit stretches the texture over each face. Text after // is a comment.
//
// Exported maps have polygons instead of shapes, in the lines below their actor. Both forms can be read.

#include "KvLevelBuilder.h"

// An error in a map text
struct FMapMistake
{
    INT Line, Column;
    FString Text;
};

// Creates the level "MyLevel" in the package and builds it. A line with an error creates no actor. Packages
// are loaded if the text names their objects by path; all other classes and textures must already be in
// memory.
LEVELTOOLS_API ULevel* ImportMap(UPackage* Package, const FString& Text, TArray<FMapMistake>& Mistakes);

// Adds the text's actors to an open level and returns them. Skips the level info and builds nothing. Actors
// whose names are taken get new names. References and tags that connect the text's actors are changed
// accordingly, so that the new actors stay connected to each other.
LEVELTOOLS_API TArray<AActor*> AddMapText(ULevel* Level, const FString& Text, TArray<FMapMistake>& Mistakes);

// ExportMap and ExportActors return a text that recreates the actors when imported. Cameras are left out.
LEVELTOOLS_API FString ExportMap(const ULevel* Level);
LEVELTOOLS_API FString ExportActors(const TArray<AActor*>& Actors);
