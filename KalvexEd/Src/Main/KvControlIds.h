#pragma once
// The numbers of controls that more than one file uses, such as a dialog and its test. The same number can
// belong to different controls in different windows. Windows whose controls no other file uses keep the
// numbers in their own file.

enum EControl : int
{
    // Fields and buttons that several dialogs have
    ID_NameEdit = 1065,
    ID_GroupEdit = 1066,
    ID_PackageEdit = 1067,
    ID_ImportedFile = 1068,
    ID_ImportAll = 3,
    ID_ImportSkip = 4,
    ID_CloseDialog = 1155,

    // Buttons of the button bar that choose the edit mode
    ID_ModeCamera = 19000,
    ID_ModeVertex = 19003,
    ID_ModeScale = 19001,
    ID_ModeRotate = 19002,
    ID_ModeTexturePan = 19006,
    ID_ModeTextureRotate = 19007,
    ID_ModeBrushClip = 19004,
    ID_ModeCutScene = 19026,

    // Buttons of the button bar that run commands
    ID_ClipBrushes = 19019,
    ID_SplitBrushes = 19020,
    ID_FlipClipPlane = 19021,
    ID_DeleteClipPlane = 19022,
    ID_AddBrush = 19008,
    ID_SubtractBrush = 19009,
    ID_IntersectBrush = 19010,
    ID_DeintersectBrush = 19011,
    ID_AddSpecial = 19012,
    ID_AddMover = 19013,
    ID_ShowSelectedOnly = 19015,
    ID_HideSelected = 19016,
    ID_ShowAllActors = 19017,
    ID_InvertSelection = 19018,
    ID_CameraSpeed = 19025,
    ID_CollapseGroup = 19023,   // collapses a group of the button bar
    ID_FirstUserButton = 19050, // first number for the user's own buttons; the last one is 19099
    ID_FirstBuilder = 19100,    // first number for the buttons of brush builders; the last one is 19199
    ID_FirstMoverType = 19200,  // rows of the menu that a right click on ID_AddMover opens
    ID_LastMoverType = 19250,

    // Controls of the bottom bar
    ID_CommandLabel = 19500,
    ID_CommandLine = 19501,
    ID_ShowLog = 19502,
    ID_SnapVertex = 19504,
    ID_DragGrid = 19505,
    ID_GridSize = 19506,
    ID_RotGrid = 19507,
    ID_Maximize = 19511,

    // Controls of the dialogs that import maps and brushes
    ID_ImportIntoMap = 1084,
    ID_ImportMergeFaces = 1108,
    ID_ImportSolid = 1083,
    ID_ImportNonsolid = 1084,

    // Buttons that choose a layout of the level's views
    ID_ViewLayout0 = 1174,
    ID_ViewLayout1 = 1177,
    ID_ViewLayout2 = 1178,
    ID_ViewLayout3 = 1179,

    // Surface properties: polygon flags, in the order of their check boxes
    ID_SurfaceMasked = 1055,
    ID_SurfaceInvisible = 1056,
    ID_SurfaceTwoSided = 1057,
    ID_SurfacePortal = 1058,
    ID_SurfaceMirror = 1059,
    ID_SurfaceNoBoundsReject = 1060,
    ID_SurfaceSpecialLit = 1061,
    ID_SurfaceUnlit = 1062,
    ID_SurfaceHighShadowDetail = 1063,
    ID_SurfaceLowShadowDetail = 1064,
    ID_SurfaceDirtyShadows = 1065,
    ID_SurfaceBrightCorners = 1066,
    ID_SurfaceNoSmooth = 1067,
    ID_SurfaceTranslucent = 1068,
    ID_SurfaceModulated = 1069,
    ID_SurfaceSpecialPoly = 1070,
    ID_SurfaceSmallWavy = 1071,
    ID_SurfaceFakeBackdrop = 1072,
    ID_SurfaceForceViewZone = 1073,
    ID_SurfaceUPan = 1074,
    ID_SurfaceVPan = 1075,

    // Surface properties: controls that align textures
    ID_SurfacePanU1 = 1038,
    ID_SurfacePanU4 = 1040,
    ID_SurfacePanU16 = 1041,
    ID_SurfacePanU64 = 1042,
    ID_SurfacePanV1 = 19000,
    ID_SurfacePanV4 = 19003,
    ID_SurfacePanV16 = 19005,
    ID_SurfacePanV64 = 19007,
    ID_SurfaceTurn45 = 19500,
    ID_SurfaceTurn90 = 1035,
    ID_SurfaceFlipU = 1036,
    ID_SurfaceFlipV = 1037,
    ID_SurfaceAlignFloor = 1039,
    ID_SurfaceAlignWallDirection = 1047,
    ID_SurfaceAlignWallPanning = 1048,
    ID_SurfaceUnalign = 1049,
    ID_SurfaceScale = 18000, // scales the texture equally in both directions
    ID_SurfaceApplyScale = 1054,
    ID_SurfaceScaleU = 1051,
    ID_SurfaceScaleV = 1052,
    ID_SurfaceApplyScaleUV = 1053,
    ID_SurfaceScaleRelative = 1091,

    // Surface properties: statistics about lighting
    ID_SurfaceStatsLights = 1166,
    ID_SurfaceStatsMeshels = 1168,
    ID_SurfaceStatsMeshSize = 1169,

    // Controls of the build options
    ID_BuildGeometry = 1073,
    ID_BuildVisibleOnly = 1077,
    ID_BuildBsp = 1074,
    ID_BspOptimization = 1128,
    ID_BspLame = 1120,
    ID_BspGood = 1121,
    ID_BspOptimal = 1122,
    ID_BspOptimizeGeometry = 1125,
    ID_BspZones = 1126,
    ID_BspBalance = 1123,
    ID_BspBalanceText = 1124,
    ID_BspMinimizeCuts = 1129,
    ID_BspBalanceTree = 1130,
    ID_BspPortalBias = 1131,
    ID_BspPortalBiasText = 1134,
    ID_BuildLighting = 1075,
    ID_BuildSelectedOnly = 1127,
    ID_BuildPaths = 1076,
    ID_BuildNewPaths = 28002,
    ID_Build = 28001,

    // Texts of the level's statistics
    ID_StatsBrushes = 1111,
    ID_StatsZones = 1112,
    ID_StatsPolys = 1113,
    ID_StatsNodes = 1114,
    ID_StatsRatio = 1115,
    ID_StatsMaxDepth = 1117,
    ID_StatsAverageDepth = 1118,
    ID_StatsLights = 1116,
    ID_StatsRefresh = 28000,

    // Controls of the dialog of a brush builder
    ID_BuilderProperties = 1078,
    ID_BuilderBuild = 28001,

    // Controls of the dialog that searches for actors
    ID_SearchEvent = 1159,
    ID_SearchTag = 1160,
    ID_FoundActors = 1157,

    // Controls of the dialog that scales the brightness of lights
    ID_ScaleLiteral = 1159,
    ID_ScalePercentage = 1160,
    ID_ScaleValue = 1161,

    // Controls of the dialog that replaces a texture by another one
    ID_OldTexture = 1180,
    ID_OldTextureView = 1178,
    ID_SetOldTexture = 1181,
    ID_NewTexture = 1183,
    ID_NewTextureView = 1080,
    ID_SetNewTexture = 1182,
    ID_ReplaceTexture = 1102,

    // Controls of the dialog that adds special brushes
    ID_SpecialPreset = 1081,
    ID_SpecialMasked = 1055,
    ID_SpecialTransparent = 1056,
    ID_SpecialZonePortal = 1057,
    ID_SpecialInvisible = 1058,
    ID_SpecialTwoSided = 1059,
    ID_SpecialSolid = 1083,
    ID_SpecialSemisolid = 1084,
    ID_SpecialNonsolid = 1085,

    // Controls that several browsers have
    ID_BrowserTabs = 19010,
    ID_Packages = 18100,
    ID_Groups = 18101,
    ID_AllGroups = 18107,

    // Controls that only one browser has
    ID_ClassTree = 18111,
    ID_ActorClassesOnly = 18119,
    ID_ClassPackages = 18116,
    ID_ActorGroups = 18120,
    ID_Meshes = 1095,
    ID_MeshSequences = 1093,
    ID_MeshTweenRate = 1194, // slider in the dialog WDlgTweenRate
    ID_Songs = 18118,
    ID_Sounds = 18102,
    ID_TextureFilter = 18109,

    // Controls of the script editor and its search dialog
    ID_Scripts = 18114,
    ID_FindText = 1106,
    ID_FindMatchCase = 1105,
    ID_Find = 1099,
    ID_FindNext = 1100,
    ID_FindPrevious = 1101,

    // Fields for the numbers that the 2D shape editor asks for
    ID_ExtrudeDepth = 1056,
    ID_ExtrudeCapHeight = 1057,
    ID_RevolveSidesPer360 = 1058,
    ID_RevolveSidesUsed = 1057,
    ID_CurveDetail = 1161,

    // Controls of the cut scene window
    ID_CutSceneView = 1187, // placeholder that sets the position of the cut scene's preview
    ID_CutSceneScrollBar = 18110,
    ID_CutScenePoints = 1188,
    ID_CutSceneAlwaysShowPath = 1189,
    ID_CutSceneShowOrientation = 1190,
    ID_CutSceneBackward = 1185,
    ID_CutScenePlay = 1184,
    ID_CutSceneForward = 1186,
    ID_CutSceneStop = 18104,
    ID_CutSceneSlider = 18127,
};
