#pragma once
// Every command that changes the level, for tests that undo it. What stands before the last ";" of a row only prepares it.
//
// A new command needs a row here, and nothing else to be tested with all others. "@" is the test's folder.

#include "KvEditorTest.h"

static const TCHAR* const GEditorChanges[] = {
    // ---- Maps
    TEXT("MAP EXPORT FILE=@Part.t3d; MAP IMPORTADD FILE=@Part.t3d"),

    // ---- Building
    TEXT("LIGHT APPLY SELECTED=1; MAP REBUILD VISIBLEONLY=0"),
    TEXT("BSP REBUILD OPTIMAL BALANCE=80 PORTALBIAS=10"),
    TEXT("SELECT NONE; LIGHT APPLY SELECTED=1 VISIBLEONLY=0"),
    TEXT("ACTOR ADD CLASS=PathNode; PATHS DEFINE"),
    TEXT("PATHS BUILD"),

    // ---- Brushes
    TEXT("BRUSH SUBTRACT"),
    TEXT("BRUSH ADD FLAGS=32"),
    TEXT("BRUSH FROM INTERSECTION"),

    // ---- Actors
    TEXT("ACTOR ADD CLASS=Light"),
    TEXT("ACTOR SELECT ALL; ACTOR DELETE"),
    TEXT("ACTOR SELECT OFCLASS CLASS=PathNode; ACTOR DELETE"),
    TEXT("ACTOR SELECT ALL; ACTOR DUPLICATE"),

    // ---- Surfaces
    TEXT("POLY SELECT ALL; POLY TEXPAN U=16"),
};
