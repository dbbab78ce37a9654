// Commands that add, copy, change and delete actors.

#include "KvEditorTest.h"
#include "KvLightUpdate.h"
#include "KvMapText.h"

class FActorCommandTest : public FEditorTest
{
protected:
    TArray<AActor*> GetSelected()
    {
        TArray<AActor*> Selected;
        for (AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && Actor->bSelected)
                Selected.AddItem(Actor);
        return Selected;
    }
    template<class T>
    T* Find(const TCHAR* Name)
    {
        return FindObject<T>(Editor->EditLevel->GetOuter(), Name);
    }
    void SelectAlone(AActor* Actor)
    {
        Editor->DeselectAll();
        Actor->bSelected = 1;
    }

    // Stands in for the editor's property windows, which edit objects.
    struct FWindows : FEditorWindows
    {
        TArray<UObject*> Edited;
        FString ChosenObject;
        INT Reported = 0, Refreshed = 0;
        void RefreshProperties() override { Refreshed++; }
        TArray<UObject*> GetEditedObjects(void*) override { return Edited; }
        void AssignChosenObject(const TCHAR* Path) override { ChosenObject = Path; }
        void Report(EEditorReport Report, void*) override { Reported = Report; }
    } Windows;
};

// The test's room has its floor at Z 0 and its ceiling at Z 256. Its walls are at -512 and 512 along X and Y.
TEST_F(FActorCommandTest, NewActorsStandBeforeTheSurface)
{
    const struct
    {
        FVector Hit, Normal;
        FLOAT Grid;
        // Expected location of the new light. It is at least 22 units, the light's collision radius, away
        // from the surface.
        FVector Location;
    } Cases[] = {
        {{203, 203, 0}, {0, 0, 1}, 16, {208, 208, 32}},
        {{203, 203, 0}, {0, 0, 1}, 64, {192, 192, 64}},
        {{204, 204, 7.6e-6f}, {0, 0, 1}, 2, {204, 204, 22}}, // the clicked point is rounded
        {{203, 203, 256}, {0, 0, -1}, 64, {192, 192, 192}},
        {{512, 200, 100}, {-1, 0, 0}, 32, {480, 192, 96}},
        {{203, 203, 0}, {0, 0, 1}, 256, {203, 203, 22}}, // not snapped: the next grid point is in the ceiling
        // A click in an orthographic view hits no surface, so the normal is 0.
        {{100, 100, 100}, {0, 0, 0}, 64, {128, 128, 128}},
        {{100, 100, 0}, {0, 0, 0}, 64, {128, 128, 1.05f * 22}}, // clicked on the floor: the light is above it
    };
    const FVector Extent =
        FindObject<UClass>(ANY_OUTER, TEXT("Light"))->GetDefaultActor()->GetCylinderExtent();
    ASSERT_EQ(Extent, FVector(22.f));
    for (const auto& Case : Cases)
    {
        Editor->ClickLocation = Case.Hit;
        Editor->ClickNormal = Case.Normal;
        Editor->DragGrid = FVector(Case.Grid);
        Run(TEXT("ACTOR ADD CLASS=LIGHT"));
        ASSERT_EQ(GetSelected().Num(), 1);
        EXPECT_EQ(GetSelected()(0)->Location, Case.Location) << Case.Grid;
    }
    for (const TCHAR* Class : {TEXT("Nobody"), TEXT("Texture"), TEXT("Brush"), TEXT("LevelInfo")})
    {
        const INT Num = Editor->EditLevel->Actors.Num();
        Editor->Exec(*FString::Printf(TEXT("ACTOR ADD CLASS=%s"), Class));
        EXPECT_NE(Editor->LastError, TEXT(""));
        EXPECT_EQ(Editor->EditLevel->Actors.Num(), Num);
    }
}

// The menu of "Add Mover Brush" lists only classes directly below Mover. Others are added like actors.
TEST_F(FActorCommandTest, AMoverGetsTheShapeOfTheBuilderBrush)
{
    MakeClass(TEXT("class Hatch expands Mover;"));
    MakeClass(TEXT("class WoodenHatch expands Hatch;"));
    SetBox(FVector(200, 0, 0), FVector(264, 64, 16));
    Run(TEXT("ACTOR ADD CLASS=WoodenHatch"));
    ASSERT_EQ(GetSelected().Num(), 1);
    EXPECT_EQ(FString(GetSelected()(0)->GetClass()->GetName()), TEXT("WoodenHatch"));
    EXPECT_EQ(GetSelected()(0)->Brush->Polys->PolyArray.Num(), 6);
}

// The builder brush has the menu of an actor, but the commands in it apply only to actors of the level.
TEST_F(FActorCommandTest, TheBuilderBrushIsNoActorYet)
{
    SelectAlone(Editor->EditLevel->Brush());
    for (const TCHAR* Command :
         {TEXT("DUPLICATE"), TEXT("DELETE"), TEXT("EDIT CUT"), TEXT("EDIT COPY"), TEXT("MAP BRUSH GET"),
          TEXT("MAP SETBRUSH CSGOPER=2"), TEXT("ACTOR SETASDEFAULT"), TEXT("ACTOR SETTODEFAULT")})
        EXPECT_NE(ExpectFailure(Command).InStr(TEXT("builder brush is no part of the level")), INDEX_NONE)
            << appToUtf8(Command);
}

// The level info, the builder brush, cameras and hidden actors can't be selected.
TEST_F(FActorCommandTest, OnlyVisibleActorsAreSelected)
{
    const auto Count = [&](const TCHAR* Command)
    {
        Run(Command);
        FStringOutputDevice Answer;
        Editor->Get(TEXT("ACTOR"), TEXT("NUMSELECTED"), Answer);
        EXPECT_EQ(appAtoi(*Answer), GetSelected().Num()) << appToUtf8(Command);
        return GetSelected().Num();
    };
    INT NumAll = 0;
    for (INT i = 2; i < Editor->EditLevel->Actors.Num(); i++)
        NumAll += Editor->EditLevel->Actors(i) != nullptr;
    Editor->EditLevel->SpawnActor(ACamera::StaticClass(), NAME_None, nullptr, nullptr, FVector(0, 0, 99));
    Editor->EditLevel->Brush()->bSelected = 1;
    EXPECT_EQ(Count(TEXT("ACTOR SELECT ALL")), NumAll);
    EXPECT_EQ(Count(TEXT("ACTOR SELECT OFCLASS CLASS=Actor")), NumAll);
    // OFCLASS selects only actors of exactly this class, and none of derived classes
    EXPECT_EQ(Count(TEXT("ACTOR SELECT OFCLASS CLASS=NavigationPoint")), 0);
    EXPECT_EQ(Count(TEXT("ACTOR SELECT OFCLASS CLASS=PathNode")), 2);
    Editor->EditLevel->Brush()->bSelected = 1;
    EXPECT_EQ(Count(TEXT("ACTOR SELECT INVERT")), NumAll - 2);
    EXPECT_EQ(Count(TEXT("MAP SELECT SUBTRACTS")), 1);
    EXPECT_EQ(Count(TEXT("ACTOR HIDE SELECTED")), 0);
    // "Search for Actors" lists hidden actors, too.
    const FString Align =
        FString::Printf(TEXT("CAMERA ALIGN NAME=%s"), Editor->EditLevel->Actors(2)->GetName());
    EXPECT_NE(ExpectFailure(*Align).InStr(TEXT("is hidden")), INDEX_NONE);
    EXPECT_EQ(GetSelected().Num(), 0);
    EXPECT_EQ(Count(TEXT("ACTOR SELECT ALL")), NumAll - 1);
    EXPECT_EQ(Count(TEXT("ACTOR SELECT OFCLASS CLASS=Light")), 1);
    EXPECT_EQ(Count(TEXT("ACTOR HIDE UNSELECTED")), 1);
    EXPECT_EQ(Count(TEXT("ACTOR SELECT ALL")), 1);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(Count(TEXT("ACTOR SELECT ALL")), NumAll - 1);
    Run(TEXT("ACTOR UNHIDE ALL"));
    EXPECT_EQ(Count(TEXT("ACTOR SELECT ALL")), NumAll);
    EXPECT_FALSE(Editor->EditLevel->Brush()->bHiddenInEditor);
}

// ---- Copying and pasting -----------------------------------------------------------------------------------

// Pastes a lift with its trigger and its navigation points twice into another map. Each trigger must call its
// own lift, and each path must lead over one lift only.
TEST_F(FActorCommandTest, CopiesReferToEachOther)
{
    UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
    Run(TEXT("MAP NEW"));
    appClipboardCopy(
        TEXT("Class=Gate Name=Lift Tag=Lift Box=(-64,-64,0,64,64,8) KeyOffsets(1)=(Z=200) MoveDuration=1\n")
            TEXT("Class=Trigger Name=Caller Location=(90,0,40) Event=Lift Kind=Class'Engine.Actor'\n")
                TEXT("Class=LiftCenter Name=OnLift Location=(0,0,50) BaseTag=Lift LiftTag=Lift\n")
                    TEXT("Class=LiftExit Name=Below Location=(100,0,41) LiftTag=Lift\n"));
    Run(TEXT("EDIT PASTE"));
    EXPECT_EQ(GetSelected().Num(), 4);
    // Shows the lift at its upper keyframe while it is copied. The copies must still have both keyframes.
    Run(TEXT("ACTOR KEYFRAME NUM=1"));
    Run(TEXT("EDIT COPY"));
    Run(TEXT("MAP NEW"));
    Run(TEXT("MAP GRID X=256 Y=256 Z=256"));
    Run(TEXT("EDIT PASTE"));
    Run(TEXT("EDIT PASTE"));
    Run(TEXT("ACTOR SELECT ALL"));
    Run(TEXT("ACTOR KEYFRAME NUM=0"));
    SetBox(FVector(-512, -512, 0), FVector(512, 512, 512));
    Run(TEXT("BRUSH SUBTRACT"));
    Run(TEXT("PATHS DEFINE"));

    ULevel* Level = Editor->EditLevel;
    TArray<AMover*> Lifts;
    TArray<AActor*> Callers;
    for (AActor* Actor : Level->Actors)
    {
        if (AMover* Lift = Cast<AMover>(Actor))
            Lifts.AddItem(Lift);
        else if (Actor && Actor->GetClass()->GetFName() == FName(TEXT("Trigger")))
            Callers.AddItem(Actor);
        if (const ALiftCenter* Center = Cast<ALiftCenter>(Actor))
        {
            INT NumLifts = 0;
            for (const FReachSpec& Way : Level->ReachSpecs)
                NumLifts += Way.Start == Center && Way.End->IsA(ALiftExit::StaticClass()) &&
                            (Way.ReachFlags & REACH_Special);
            EXPECT_EQ(NumLifts, 1);
        }
    }
    ASSERT_EQ(Lifts.Num(), 2);
    ASSERT_EQ(Callers.Num(), 2);
    EXPECT_EQ(Lifts(1)->Location - Lifts(0)->Location, FVector(256, 256, 0));

    GIsEditor = 0;
    GIsScriptable = 1;
    Level->SetActorCollision(1);
    Level->MeasureZones();
    Level->BeginPlay(TEXT(""));
    Level->ArrangeActors();
    for (INT i = 0; i < 2; i++)
    {
        Callers(i)->eventTouch(Level->GetLevelInfo());
        for (INT Frame = 0; Frame < 20; Frame++)
            Level->Tick(LEVELTICK_All, 0.1f);
        EXPECT_EQ(Lifts(0)->Location.Z, 204) << i;
        EXPECT_EQ(Lifts(1)->Location.Z, i ? 204 : 4) << i;
    }
}

// Copies get a place of their own. There is none so far away, where a step of the grid is less than a number can tell.
TEST_F(FActorCommandTest, ActorsFarOutsideTheWorldAreCopied)
{
    Run(TEXT("ACTOR ADD CLASS=Light"));
    AActor* Light = GetSelected()(0);
    Light->Location = FVector(1e30f, 1e30f, 0);
    Run(TEXT("ACTOR DUPLICATE"));
    ASSERT_EQ(GetSelected().Num(), 1);
    EXPECT_NE(GetSelected()(0), Light);
}

TEST_F(FActorCommandTest, WhatIsNoMapIsNotPasted)
{
    const DWORD Before = GetLevelChecksum(Editor->EditLevel);
    for (const TCHAR* Text :
         {TEXT(""), TEXT("Dear Sir or Madam,\n(unreadable)"), TEXT("Class=Nothing Name=Lift")})
    {
        appClipboardCopy(Text);
        Editor->Exec(TEXT("EDIT PASTE"));
        EXPECT_NE(Editor->LastError, TEXT(""));
        EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
        EXPECT_FALSE(Editor->UndoTracker->CanUndo());
    }
}

// ---- Property changes --------------------------------------------------------------------------------------

TEST_F(FActorCommandTest, DefaultsAreSetFromActorsAndAppliedToThem)
{
    MakeClass(TEXT("class Lamp expands Light;"));
    Run(TEXT("ACTOR ADD CLASS=Lamp"));
    AActor* Light = GetSelected()(0);
    const BYTE Default = Light->GetClass()->GetDefaultActor()->LightRadius;
    const FVector Point = Light->Location;
    Light->LightRadius = Default + 5;
    Light->Tag = FName(TEXT("Beacon"));
    Run(TEXT("ACTOR SETASDEFAULT"));
    EXPECT_EQ(Light->GetClass()->GetDefaultActor()->LightRadius, Default + 5);
    EXPECT_EQ(Light->GetClass()->GetDefaultActor()->Tag, FName(NAME_None));
    Light->LightRadius = 1;
    for (const TCHAR* Command : {TEXT("ACTOR SETTODEFAULT"), TEXT("ACTOR SETTOCLASSDEFAULT CLASS=\"Lamp\"")})
    {
        Run(Command);
        EXPECT_EQ(Light->LightRadius, Default + 5);
        EXPECT_EQ(Light->Location, Point);
        EXPECT_EQ(Light->Tag, FName(TEXT("Beacon")));
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(Light->LightRadius, 1);
    }
    Run(TEXT("ACTOR SELECT ALL"));
    Editor->Exec(TEXT("ACTOR SETASDEFAULT"));
    EXPECT_NE(Editor->LastError, TEXT(""));
}

// After a change of defaults, undoing an older step must not give an actor the old default as a value of its own.
TEST_F(FActorCommandTest, UndoKeepsChangedDefaults)
{
    MakeClass(TEXT("class Lamp expands Light;"));
    Run(TEXT("ACTOR ADD CLASS=Lamp; ACTOR DUPLICATE"));
    AActor* Lamp = GetSelected()(0);
    UClass* Class = Lamp->GetClass();
    const FVector Place = Lamp->Location;
    Run(TEXT("ACTOR MIRROR X=-1; ACTOR DELETE; ACTOR ADD CLASS=Lamp"));
    GetSelected()(0)->LightRadius = 77;
    Run(TEXT("ACTOR SETASDEFAULT; TRANSACTION UNDO; TRANSACTION UNDO"));
    EXPECT_EQ(Lamp->LightRadius, 77);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(Lamp->LightRadius, 77);
    EXPECT_EQ(Lamp->Location, Place);
    EXPECT_EQ(Lamp->GetClass(), Class);
}

// Resetting an actor must not break what it belongs to, such as a cut scene or a pair of warp zones.
TEST_F(FActorCommandTest, ConnectionsBetweenActorsAreNoDefaults)
{
    UObject::LoadPackage(nullptr, TEXT("VGame"), LOAD_Fatal);
    Run(TEXT("MAP NEW"));
    appClipboardCopy(TEXT("Class=InterpolationPoint PointNumber=2 LookTags(0)=Tower\n"
                          "Class=WarpZoneInfo OtherSide=Cellar\nClass=Gate Box=(-8,-8,-8,8,8,8) KeyCount=3\n"
                          "Class=Teleporter URL=Cellar\nClass=Ride FirstPoint=Flight\n"));
    Run(TEXT("EDIT PASTE; ACTOR SETTODEFAULT"));
    const std::string Map = appToUtf8(*ExportMap(Editor->EditLevel));
    for (const char* Value : {"PointNumber=2", "LookTags(0)=Tower", "OtherSide=Cellar", "KeyCount=3",
                              "URL=\"Cellar\"", "FirstPoint=Flight"})
        EXPECT_THAT(Map, testing::HasSubstr(Value));
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=WarpZoneInfo; ACTOR SETASDEFAULT"));
    const AActor* Default = GetSelected()(0)->GetClass()->GetDefaultActor();
    EXPECT_EQ(static_cast<const AWarpZoneInfo*>(Default)->OtherSide, FName(NAME_None));
}

TEST_F(FActorCommandTest, EditingPropertiesIsOneUndoStepAndUpdatesGeometry)
{
    Editor->Windows = &Windows;
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Brush"));
    for (AActor* Brush : GetSelected())
        Windows.Edited.AddItem(Brush);
    ASSERT_EQ(Windows.Edited.Num(), 2); // the brushes of the level: the room and its pillar
    const DWORD Before = GetLevelChecksum(Editor->EditLevel);
    Editor->NotifyPreChange(&Windows);
    for (UObject* Brush : Windows.Edited)
    {
        Brush->Modify();
        static_cast<ABrush*>(Brush)->Location.X += 1000;
        Brush->PostEditChange();
    }
    Editor->NotifyPostChange(&Windows);
    FCheckResult Hit;
    EXPECT_TRUE(Editor->EditLevel->Model->PointCheck(Hit, nullptr, FVector(1200, 0, 50), FVector(0.f), 0));
    EXPECT_FALSE(Editor->EditLevel->Model->PointCheck(Hit, nullptr, FVector(200, 0, 50), FVector(0.f), 0));
    Windows.Refreshed = 0;
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_GT(Windows.Refreshed, 0) << "their lists show the values that were undone";
    EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());

    // If a brush isn't static any more, it no longer shapes the geometry. It doesn't become a mover either.
    Editor->NotifyPreChange(&Windows);
    for (UObject* Brush : Windows.Edited)
    {
        Brush->Modify();
        static_cast<ABrush*>(Brush)->bStatic = 0;
    }
    Editor->NotifyPostChange(&Windows);
    EXPECT_EQ(Editor->EditLevel->Model->Surfs.Num(), 0);
    Run(TEXT("TRANSACTION UNDO"));

    // Changes a default value of a class. Actors that had the old default must get the new one. The value is
    // stored in the package of the class, not in the level. So the package must be marked as edited, and the
    // level must get no undo step.
    UClass* Class = MakeClass(TEXT("class Lamp expands Light;"));
    Run(TEXT("ACTOR ADD CLASS=Lamp"));
    Editor->UndoTracker->Forget(Editor->EditLevel);
    EXPECT_FALSE(Package->PackageFlags & PKG_Edited);
    Windows.Edited.Empty();
    Windows.Edited.AddItem(Class->GetDefaultObject());
    Editor->NotifyPreChange(&Windows);
    Class->GetDefaultActor()->LightHue += 3;
    Editor->NotifyPostChange(&Windows);
    EXPECT_TRUE(Package->PackageFlags & PKG_Edited);
    EXPECT_EQ(GetSelected()(0)->LightHue, Class->GetDefaultActor()->LightHue);
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());

    // The button beside a mesh property takes the mesh that is selected in the browser.
    Editor->NotifyExec(&Windows, TEXT("USECURRENT CLASS=SkeletalMesh"));
    EXPECT_EQ(Windows.Reported, REPORT_UseCurrent);
    FStringOutputDevice Answer;
    Editor->Get(TEXT("OBJ"), TEXT("BROWSECLASS"), Answer);
    EXPECT_EQ(Answer, TEXT("Mesh"));
    Editor->Set(TEXT("OBJ"), TEXT("NOTECURRENT"), TEXT("CLASS=Mesh OBJECT=VMeshes.Crate"));
    EXPECT_EQ(Windows.ChosenObject, TEXT("VMeshes.Crate"));
    static FEditorWindows Nobody;
    Editor->Windows = &Nobody;
}

// Lighting a large level takes long. Changes that don't affect light, such as the level's title, must keep
// the light maps.
TEST_F(FActorCommandTest, LightStaysUntilItsCauseChanges)
{
    Editor->Windows = &Windows;
    Run(TEXT("BRUSH ADDMOVER; SELECT NONE"));
    ULevel* Level = Editor->EditLevel;
    const auto IsDark = [&]
    { return !Level->Model->LightBits.Num() && Level->Model->Surfs(0).iLightMap != INDEX_NONE; };
    const auto Edit = [&](AActor* Actor, const auto& Change)
    {
        Windows.Edited = {};
        Windows.Edited.AddItem(Actor);
        Editor->NotifyPreChange(&Windows);
        Actor->Modify();
        Change();
        Editor->NotifyPostChange(&Windows);
    };
    // Returns whether a change has updated the light. If lighting takes too long, the level is shown fully
    // bright, which counts as well.
    const auto IsLitAgain = [&](AActor* Actor, const auto& Change)
    {
        // This command lights the level with the selected lights only. None is selected, so the level becomes
        // dark.
        Run(TEXT("LIGHT APPLY SELECTED=1"));
        EXPECT_TRUE(IsDark());
        Edit(Actor, Change);
        return !IsDark();
    };
    AActor* Light = Find<AActor>(TEXT("Light0"));
    ABrush* Room = static_cast<ABrush*>(Level->Actors(2));
    AMover* Door = static_cast<AMover*>(Level->Actors.Last());
    EXPECT_FALSE(IsLitAgain(Level->GetLevelInfo(), [&] { Level->GetLevelInfo()->Title = TEXT("Cellar"); }));
    EXPECT_FALSE(IsLitAgain(Light, [&] { Light->LightHue += 9; }));
    // The light still has the default radius of its class. So changing this default value changes the light,
    // too.
    AActor* Defaults = Light->GetClass()->GetDefaultActor();
    EXPECT_FALSE(IsLitAgain(Defaults, [&] { Defaults->LightHue += 9; }));
    EXPECT_TRUE(IsLitAgain(Defaults, [&] { Defaults->LightRadius += 9; }));
    // Undo doesn't restore default values. So this light is no undo step, and the next undo reverses the command before.
    FString LastStep;
    EXPECT_TRUE(Editor->UndoTracker->CanUndo(&LastStep));
    EXPECT_EQ(LastStep, TEXT("Rebuild Lighting"));
    EXPECT_FALSE(IsLitAgain(Room, [&] { Room->Tag = FName(TEXT("Room"), NAMEFIND_AddNative); }));
    EXPECT_FALSE(IsLitAgain(Door, [&] { Door->MoveDuration = 9; }));
    EXPECT_FALSE(IsLitAgain(Door, [&] { Door->KeyOffsets[1].Z = 99; }));
    SelectAlone(Door);
    Run(TEXT("ACTOR KEYFRAME NUM=1"));
    EXPECT_TRUE(IsDark());
    EXPECT_TRUE(IsLitAgain(Light, [&] { Light->LightRadius -= 9; }));
    EXPECT_TRUE(IsLitAgain(Room, [&] { Room->PolyFlags |= PF_HighShadowDetail; }));
    EXPECT_TRUE(IsLitAgain(Door, [&] { Door->WorldRaytraceKey = 0; }));
    EXPECT_TRUE(IsLitAgain(Door, [&] { Door->bSpecialLit = 1; }));

    // Without lamps, the level is fully bright until it has ambient light. That of a sky reaches no room.
    SelectAlone(Light);
    Run(TEXT("ACTOR DELETE; ACTOR ADD CLASS=SkyZoneInfo"));
    Edit(Level->Actors.Last(),
         [&] { CastChecked<AZoneInfo>(Level->Actors.Last())->AmbientBrightness = 140; });
    Run(TEXT("BRUSH ADD"));
    EXPECT_TRUE(HasBrightSurfaces(Level));
    Edit(Level->GetLevelInfo(), [&] { Level->GetLevelInfo()->AmbientBrightness = 48; });
    EXPECT_FALSE(HasBrightSurfaces(Level));
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_FALSE(HasBrightSurfaces(Level));
    static FEditorWindows Nobody;
    Editor->Windows = &Nobody;
}
