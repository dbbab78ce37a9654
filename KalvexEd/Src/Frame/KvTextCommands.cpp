// Commands of the main window that only send a text command, such as "BRUSH ADD", to the editor engine
// (UEditorEngine).

#include "KvFrameCommands.h"
#include "Main/KvCommandIds.h"

// Each row pairs a command id with the exact text for the editor engine. Some texts stand under
// two ids, because two menus offer the same action: CMD_SelectNone and CMD_SelectNothing, or
// CMD_ShowActorProperties and CMD_ActorProperties. Change such rows together. Similar names can
// still differ, as CMD_Duplicate sends "DUPLICATE" but CMD_ActorDuplicate sends "ACTOR DUPLICATE".
// The three rows for solid, semisolid and nonsolid brushes all clear 40, which is 32 + 8, and set
// 0, 32 or 8. So each names both bits to clear, and a brush does not keep the bit of its former
// kind.
static constexpr FTextCommand Texts[] = {
    // Commands that edit and select
    {CMD_Undo, TEXT("TRANSACTION UNDO")},
    {CMD_Redo, TEXT("TRANSACTION REDO")},
    {CMD_Cut, TEXT("EDIT CUT")},
    {CMD_Copy, TEXT("EDIT COPY")},
    {CMD_Paste, TEXT("EDIT PASTE")},
    {CMD_Duplicate, TEXT("DUPLICATE")},
    {CMD_Delete, TEXT("DELETE")},
    {CMD_SelectNone, TEXT("SELECT NONE")},
    {CMD_SelectAllActors, TEXT("ACTOR SELECT ALL")},
    {CMD_SelectAllSurfaces, TEXT("POLY SELECT ALL")},

    // Commands that select surfaces
    {CMD_SelectMatchingGroups, TEXT("POLY SELECT MATCHING GROUPS")},
    {CMD_SelectMatchingItems, TEXT("POLY SELECT MATCHING ITEMS")},
    {CMD_SelectMatchingBrush, TEXT("POLY SELECT MATCHING BRUSH")},
    {CMD_SelectMatchingTexture, TEXT("POLY SELECT MATCHING TEXTURE")},
    {CMD_SelectAdjacentAll, TEXT("POLY SELECT ADJACENT ALL")},
    {CMD_SelectAdjacentCoplanars, TEXT("POLY SELECT ADJACENT COPLANARS")},
    {CMD_SelectAdjacentWalls, TEXT("POLY SELECT ADJACENT WALLS")},
    {CMD_SelectAdjacentFloors, TEXT("POLY SELECT ADJACENT FLOORS")},
    {CMD_SelectAdjacentSlants, TEXT("POLY SELECT ADJACENT SLANTS")},
    {CMD_SelectReverse, TEXT("POLY SELECT REVERSE")},
    {CMD_SelectionMemorize, TEXT("POLY SELECT MEMORY SET")},
    {CMD_SelectionRecall, TEXT("POLY SELECT MEMORY RECALL")},
    {CMD_SelectionUnion, TEXT("POLY SELECT MEMORY UNION")},
    {CMD_SelectionIntersection, TEXT("POLY SELECT MEMORY INTERSECTION")},
    {CMD_SelectionXor, TEXT("POLY SELECT MEMORY XOR")},

    // Commands of the "View" menu
    {CMD_ShowActorProperties, TEXT("HOOK ACTORPROPERTIES")},

    // Commands of the "Brush" menu
    {CMD_BrushClip, TEXT("BRUSHCLIP")},
    {CMD_BrushClipSplit, TEXT("BRUSHCLIP SPLIT")},
    {CMD_BrushClipFlip, TEXT("BRUSHCLIP FLIP")},
    {CMD_BrushClipDelete, TEXT("BRUSHCLIP DELETE")},
    {CMD_ResetLocation, TEXT("ACTOR RESET LOCATION")},
    {CMD_ResetPivot, TEXT("ACTOR RESET PIVOT")},
    {CMD_ResetRotation, TEXT("ACTOR RESET ROTATION")},
    {CMD_ResetScaling, TEXT("ACTOR RESET SCALE")},
    {CMD_ResetAll, TEXT("ACTOR RESET ALL")},
    {CMD_BrushAdd, TEXT("BRUSH ADD")},
    {CMD_BrushSubtract, TEXT("BRUSH SUBTRACT")},
    {CMD_BrushIntersect, TEXT("BRUSH FROM INTERSECTION")},
    {CMD_BrushDeintersect, TEXT("BRUSH FROM DEINTERSECTION")},
    {CMD_BrushAddMover, TEXT("BRUSH ADDMOVER")},

    // Commands of the "Build" menu
    {CMD_PlayMap, TEXT("HOOK PLAYMAP")},
    {CMD_PurgeUnusedTextures, TEXT("POLY PURGEUNUSEDTEXTURES")},

    // Commands of the level's context menu
    {CMD_Grid1, TEXT("MAP GRID X=1 Y=1 Z=1")},
    {CMD_Grid2, TEXT("MAP GRID X=2 Y=2 Z=2")},
    {CMD_Grid4, TEXT("MAP GRID X=4 Y=4 Z=4")},
    {CMD_Grid8, TEXT("MAP GRID X=8 Y=8 Z=8")},
    {CMD_Grid16, TEXT("MAP GRID X=16 Y=16 Z=16")},
    {CMD_Grid32, TEXT("MAP GRID X=32 Y=32 Z=32")},
    {CMD_Grid64, TEXT("MAP GRID X=64 Y=64 Z=64")},
    {CMD_Grid128, TEXT("MAP GRID X=128 Y=128 Z=128")},
    {CMD_Grid256, TEXT("MAP GRID X=256 Y=256 Z=256")},
    {CMD_PivotHere, TEXT("PIVOT HERE")},
    {CMD_PivotSnapped, TEXT("PIVOT SNAPPED")},

    // Commands of a surface's context menu
    {CMD_AlignFloor, TEXT("POLY TEXALIGN FLOOR")},
    {CMD_AlignWallDirection, TEXT("POLY TEXALIGN WALLDIR")},
    {CMD_AlignWallPanning, TEXT("POLY TEXALIGN WALLPAN")},
    {CMD_AlignDefault, TEXT("POLY TEXALIGN DEFAULT")},
    {CMD_ApplyTexture, TEXT("POLY SETTEXTURE")},

    // Commands of an actor's context menu
    {CMD_ActorProperties, TEXT("HOOK ACTORPROPERTIES")},
    {CMD_ActorResetToDefaults, TEXT("ACTOR SETTODEFAULT")},
    {CMD_ActorSetAsDefault, TEXT("ACTOR SETASDEFAULT")},
    {CMD_MoverKey0, TEXT("ACTOR KEYFRAME NUM=0")},
    {CMD_MoverKey1, TEXT("ACTOR KEYFRAME NUM=1")},
    {CMD_MoverKey2, TEXT("ACTOR KEYFRAME NUM=2")},
    {CMD_MoverKey3, TEXT("ACTOR KEYFRAME NUM=3")},
    {CMD_MoverKey4, TEXT("ACTOR KEYFRAME NUM=4")},
    {CMD_MoverKey5, TEXT("ACTOR KEYFRAME NUM=5")},
    {CMD_MoverKey6, TEXT("ACTOR KEYFRAME NUM=6")},
    {CMD_MoverKey7, TEXT("ACTOR KEYFRAME NUM=7")},
    {CMD_MirrorX, TEXT("ACTOR MIRROR X=-1")},
    {CMD_MirrorY, TEXT("ACTOR MIRROR Y=-1")},
    {CMD_MirrorZ, TEXT("ACTOR MIRROR Z=-1")},
    {CMD_ApplyTransform, TEXT("ACTOR APPLYTRANSFORM")},
    {CMD_SendToFirst, TEXT("MAP SENDTO FIRST")},
    {CMD_SendToLast, TEXT("MAP SENDTO LAST")},
    {CMD_ToBuilderBrush, TEXT("MAP BRUSH GET")},
    {CMD_FromBuilderBrush, TEXT("MAP BRUSH PUT")},
    {CMD_BrushSolid, TEXT("MAP SETBRUSH CLEARFLAGS=40 SETFLAGS=0")},
    {CMD_BrushSemisolid, TEXT("MAP SETBRUSH CLEARFLAGS=40 SETFLAGS=32")},
    {CMD_BrushNonsolid, TEXT("MAP SETBRUSH CLEARFLAGS=40 SETFLAGS=8")},
    {CMD_BrushAdditive, TEXT("MAP SETBRUSH CSGOPER=1")},
    {CMD_BrushSubtractive, TEXT("MAP SETBRUSH CSGOPER=2")},
    {CMD_SelectAll, TEXT("ACTOR SELECT ALL")},
    {CMD_SelectNothing, TEXT("SELECT NONE")},
    {CMD_SelectAdds, TEXT("MAP SELECT ADDS")},
    {CMD_SelectSubtracts, TEXT("MAP SELECT SUBTRACTS")},
    {CMD_SelectSemisolids, TEXT("MAP SELECT SEMISOLIDS")},
    {CMD_SelectNonsolids, TEXT("MAP SELECT NONSOLIDS")},
    {CMD_ActorDuplicate, TEXT("ACTOR DUPLICATE")},
    {CMD_ActorDelete, TEXT("ACTOR DELETE")},

    // The editor engine can send the command REPORT_Play to the main window, to start the game with the map.
    // It does the same as CMD_PlayMap, the command of the menu item "Play Level".
    {REPORT_Play, TEXT("HOOK PLAYMAP")},
};
// This object is the only user of Texts in the file: its constructor hands the rows over, so a new
// text command needs a row above but no function. Texts is constexpr and therefore complete before
// any constructor of a static object runs, whatever the order of the source files. Commands that
// need code of their own go into a list of FFrameAction instead, which the other command files
// pass as the second argument.
static const FFrameTables Tables(Texts);
