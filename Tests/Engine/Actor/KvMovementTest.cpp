// Actors move through a level in the same way at any frame rate.

#include "KvEngineTest.h"
#include "KvMathTest.h"
#include "KvTestLevel.h"

constexpr FLOAT Rates[] = {10, 60, 200};

// Provides the script classes and the camera ride that several tests share. Walkers move by
// themselves once the level ticks, while stones stay where they are until a test sets their
// physics.
class FMovementTest : public FEngineTest
{
protected:
    // A pawn that always walks along X
    UClass* MakeWalker()
    {
        // Acceleration is set anew in each tick, so nothing that resets it can stop the pawn for
        // long. CollisionHeight is half of the height: on a floor at 0 the pawn's centre rests at
        // 39 + 2.5 = 41.5, as it keeps 2.5 units above the floor.
        return MakeClass(TEXT("class Walker expands Pawn;\n"
                              "void Tick(float DeltaTime) { Acceleration = vect(2000, 0, 0); }\n"
                              "auto state Walking { Begin: SetPhysics(PHYS_Walking); }\n"
                              "default\n{\n    CollisionRadius=18\n    CollisionHeight=39\n}\n"));
    }

    UClass* MakeStone()
    {
        // No physics is set here. On a floor at 0 a stone comes to rest at 20 + 2.5 = 22.5.
        return MakeClass(TEXT("class Stone expands Actor;\n"
                              "default\n{\n    bMayMove=True\n    bCollideActors=True\n"
                              "    bCollideWorld=True\n    CollisionRadius=20\n    CollisionHeight=20\n}\n"));
    }

    // Sends a new pawn from Start to a point of a path, and returns the pawn. Rate is the part of the way that the pawn
    // covers per second.
    static AActor* StartRide(FTestLevel& Level, const FVector& Start, AInterpolationPoint* Target, FLOAT Rate,
                             UClass* ManagerClass = AInterpolationManager::StaticClass())
    {
        AActor* Camera = Level.Spawn<APawn>(Start);
        AInterpolationManager* Manager = Level.Spawn<AInterpolationManager>(FVector(0, 0, 0), ManagerClass);
        // The manager moves its owner, so the pawn must own it before the ride begins.
        Manager->SetOwner(Camera);
        Manager->Target = Target;
        Manager->Rate = Rate;
        // Starts the ride, and is therefore set after the target and the rate.
        Camera->bKeyInterpolating = 1;
        return Camera;
    }
};

TEST_F(FMovementTest, APawnClimbsStepsDropsOffAndStopsAtAWall)
{
    UClass* Walker = MakeWalker();
    for (const FLOAT Rate : Rates)
    {
        FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A..24..B#"), TEXT("##########")});
        APawn* Pawn = Level.Spawn<APawn>('A', Walker);
        Level.Run(1, 1 / Rate);
        // After a second the pawn stands on the cell marked 4, whose floor lies 32 units high:
        // 41.5 + 32 = 73.5.
        EXPECT_NEAR(Pawn->Location.Z, 73.5f, 0.01f) << Rate;
        Level.Run(2, 1 / Rate);
        // Back on the low floor, the pawn stops at the wall that begins at X = 576. Its radius of
        // 18 and a gap of 2.5 leave 555.5.
        EXPECT_THAT(Pawn->Location, IsNear(FVector(555.5f, 96, 41.5f))) << Rate;
    }
}

TEST_F(FMovementTest, APawnClimbsOnlyMarkedWallsUpToItsMountHeight)
{
    UClass* Walker = MakeWalker();
    const struct
    {
        // The limit lies between 60 and 70 units. The last wall is low enough but lacks the flag,
        // so it stops the pawn.
        FLOAT Height;
        DWORD PolyFlags;
        UBOOL CanClimb;
    } Walls[] = {{60, PF_Mountable, 1}, {70, PF_Mountable, 0}, {60, 0, 0}};
    for (const auto& [Height, PolyFlags, CanClimb] : Walls)
        for (const FLOAT Rate : Rates)
        {
            FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A.....B.#"), TEXT("##########")},
                             [&](FTestLevel& Room)
                             {
                                 // The block fills the room up to its far end, so a pawn that has
                                 // climbed it stays on top.
                                 ABrush* Wall = Room.Fill(FVector(256, 64, 0), FVector(576, 128, Height));
                                 for (FPoly& Poly : Wall->Brush->Polys->PolyArray)
                                     Poly.PolyFlags |= PolyFlags;
                             });
            APawn* Pawn = Level.Spawn<APawn>('A', Walker);
            Level.Run(2, 1 / Rate);
            // On top of the wall the centre is at 41.5 + 60 = 101.5, in front of it at 41.5.
            EXPECT_NEAR(Pawn->Location.Z, 41.5f + (CanClimb ? Height : 0), 0.1f) << Height << " " << Rate;
        }
}

TEST_F(FMovementTest, OnAWallFrictionCountsTwiceAndWeakCurrentsAndSlowWalkingDont)
{
    for (UClass* Class : {APawn::StaticClass(), APlayerPawn::StaticClass()})
        for (const FLOAT Rate : Rates)
        {
            FTestLevel Level(Engine, {TEXT("#####"), TEXT("#A..#"), TEXT("#####")});
            // The level info is a zone info itself, and its values apply to this room.
            AZoneInfo* Zone = Level->GetLevelInfo();
            Zone->ZoneVelocity = FVector(250, 0, 0);
            APawn* Pawn = Level.Spawn<APawn>('A', Class);
            Pawn->setPhysics(PHYS_Spider);
            // Slow walking must not change the friction on a wall, and neither may the current of
            // 250 push the pawn.
            Pawn->bIsWalking = 1;
            Pawn->Velocity = FVector(200, 0, 0);
            Level.Run(1 / Rate, 1 / Rate);
            // Friction takes away twice the speed times ZoneGroundFriction per second, which is 2
            // * 200 = 400 times the friction. One frame at rate 10 takes 40 times the friction.
            EXPECT_NEAR(Pawn->Velocity.X, 200 - 400 / Rate * Zone->ZoneGroundFriction, 0.1f) << Rate;
        }
}

TEST_F(FMovementTest, ThingsFallAtTheSpeedOfTheLevel)
{
    UClass* Crate = MakeClass(TEXT("class Crate expands Decoration;\n"
                                   "auto state Falls { Begin: SetPhysics(PHYS_Falling); }\n"));
    // One second of fall at a gravity of 950 covers 950 / 2 = 475 units. With a dilation of 0.1,
    // ten seconds are needed for the same way, and with 0 nothing falls.
    const struct
    {
        FLOAT Height, Dilation, Seconds, Fall;
    } Falls[] = {{600, 1, 1, 475}, {11000, 1, 1, 475}, {11000, 0.1f, 10, 475}, {600, 0, 1, 0}};
    for (const auto& [Height, Dilation, Seconds, Fall] : Falls)
        for (const FLOAT Rate : Rates)
        {
            // The room is too low for these heights, so a shaft is cut above the cell of A.
            FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")},
                             [](FTestLevel& Room)
                             { Room.Cut(FVector(64, 64, 0), FVector(128, 128, 12000)); });
            // Set before the crate is spawned, so that its whole fall runs at this speed.
            Level->GetLevelInfo()->TimeDilation = Dilation;
            AActor* Actor = Level.Spawn(FVector(96, 96, Height), Crate);
            Actor->setPhysics(PHYS_Falling);
            Level.Run(Seconds, 1 / Rate);
            // The tolerance is half a percent of the way. For a fall of 0 it is 0 as well: the
            // crate must not move at all.
            EXPECT_NEAR(Actor->Location.Z, Height - Fall, 0.005f * Fall)
                << Height << " " << Dilation << " " << Rate;
        }
}

TEST_F(FMovementTest, ABodyBouncesDownASteepSlope)
{
    for (const FLOAT Rate : Rates)
    {
        FTestLevel Level(
            Engine, {TEXT("######"), TEXT("#....#"), TEXT("######")},
            [](FTestLevel& Room)
            {
                // The outline is a triangle that rises by 100 over 128 units, about 38 degrees,
                // and is drawn out along Y over the whole room. Its high end leans against the
                // wall, and its foot leaves flat floor free at the other side.
                TArray<FVector> Outline;
                for (const FVector& Corner : {FVector(192, 0, 0), FVector(320, 0, 100), FVector(320, 0, 0)})
                    Outline.AddItem(Corner);
                Room.AddBrush(MakePrism(Outline, FVector(0, 192, 0)), BRUSH_Add);
            });
        // At X = 280 the slope is 68.75 high, so the body drops onto it and not onto the floor.
        ACarcass* Body = Level.Spawn<ACarcass>(FVector(280, 96, 130));
        Body->bMayMove = Body->bCollideWorld = Body->bBounceOnSlopes = 1;
        Body->setPhysics(PHYS_Falling);
        Level.Run(10, 1 / Rate);
        // The body must come to rest on the flat floor at the end, not on the slope, and must not
        // go on bouncing.
        EXPECT_EQ(Body->Physics, PHYS_None) << Rate;
        EXPECT_NEAR(Body->Location.Z, 24, 1) << Rate;
    }
}

TEST_F(FMovementTest, ATriggerIsTouchedAndLeftOnce)
{
    UClass* Walker = MakeWalker();
    // The two plates below extend this class by name, so it must be made first.
    MakeClass(TEXT("class Plate expands Trigger;\n"
                   "int NumTouches, NumUnTouches;\n"
                   "void Touch(Actor Other) { NumTouches++; }\n"
                   "void UnTouch(Actor Other) { NumUnTouches++; }\n"));
    // The walker passes the middle of the round plate, and one end of the long one.
    const std::pair<UClass*, FLOAT> Plates[] = {
        {MakeClass(TEXT("class RoundPlate expands Plate;\n"
                        "default\n{\n    CollisionRadius=40\n    CollisionHeight=40\n}\n")),
         96},
        {MakeClass(TEXT("class LongPlate expands Plate;\n"
                        "default\n{\n    CollisionShape=COLLIDE_Box\n    CollisionRadius=30\n"
                        "    CollisionRadiusY=200\n    CollisionHeight=40\n}\n")),
         246}};
    for (const auto& [Plate, Y] : Plates)
        for (const FLOAT Rate : Rates)
        {
            AActor* Trigger = nullptr;
            FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A.....B.#"), TEXT("##########")},
                             [&](FTestLevel& Room) { Trigger = Room.Spawn(FVector(300, Y, 40), Plate); });
            APawn* Pawn = Level.Spawn<APawn>('A', Walker);
            Level.Run(0.7f, 1 / Rate);
            // After 0.7 seconds the walker is inside the plate, and both actors list the touch.
            EXPECT_TRUE(Trigger->IsTouching(Pawn) && Pawn->IsTouching(Trigger));
            Level.Run(1.3f, 1 / Rate);
            // After two seconds the walker has left the plate. A second touch would mean that it
            // was lost and found again on the way.
            EXPECT_EQ(Field<INT>(Trigger, TEXT("NumTouches")), 1) << appToUtf8(Plate->GetName()) << Rate;
            EXPECT_EQ(Field<INT>(Trigger, TEXT("NumUnTouches")), 1) << appToUtf8(Plate->GetName()) << Rate;
        }
}

// At one place are more triggers than an actor can touch at a time.
TEST_F(FMovementTest, ManyTriggersFireOnceEach)
{
    UClass* Walker = MakeWalker();
    // Counting in script shows touches that were left out as well as repeated ones.
    UClass* Plate = MakeClass(TEXT("class Plate expands Trigger;\n"
                                   "int NumTouches, NumUnTouches;\n"
                                   "void Touch(Actor Other) { NumTouches++; }\n"
                                   "void UnTouch(Actor Other) { NumUnTouches++; }\n"
                                   "default\n{\n    CollisionRadius=40\n    CollisionHeight=40\n}\n"));
    for (const FLOAT Rate : Rates)
    {
        std::vector<AActor*> Triggers;
        FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A.....B.#"), TEXT("##########")},
                         [&](FTestLevel& Room)
                         {
                             // The centres lie between X = 280 and 305, far closer than the radius
                             // of 40. The walker is therefore inside all six at once, though it
                             // can list only four.
                             for (INT i = 0; i < 6; i++)
                                 Triggers.push_back(Room.Spawn(FVector(280 + 5 * i, 96, 40), Plate));
                         });
        Level.Spawn<APawn>('A', Walker);
        Level.Run(2, 1 / Rate);
        for (AActor* Trigger : Triggers)
            for (const TCHAR* Count : {TEXT("NumTouches"), TEXT("NumUnTouches")})
                EXPECT_EQ(Field<INT>(Trigger, Count), 1) << Rate << " " << Trigger->Location.X;
    }
}

// An actor lists only four others that it touches: triggers, balls that fly, monsters and players. The last letter is the
// fifth one.
TEST_F(FMovementTest, AFifthTouchReplacesLessImportantOnes)
{
    // The first word is the order of the touches, the second one the letters left, in alphabetical
    // order. A fifth touch drops all triggers at once: TBTM and then B leaves BBM. Otherwise one
    // less important actor makes room, so BBBB and P leaves BBBP. Without a less important one the
    // newcomer is refused, as with MMMM and B.
    for (const auto& [Touches, Expected] :
         {std::pair("TBTMB", "BBM"), std::pair("TTTTT", "T"), std::pair("BBBBP", "BBBP"),
          std::pair("MBMMM", "MMMM"), std::pair("MMMMB", "MMMM"), std::pair("MMMMM", "MMMM"),
          std::pair("PMMMP", "MMPP"), std::pair("PPPPP", "PPPP")})
    {
        FTestLevel Level(Engine);
        AActor* Actor = Level.Spawn(FVector(0, 0, 0));
        std::map<const AActor*, char> Letters;
        for (const char* Letter = Touches; *Letter; Letter++)
        {
            const UBOOL IsPawn = *Letter == 'M' || *Letter == 'P';
            AActor* Other =
                Level.Spawn(FVector(0, 0, 0), IsPawn ? APawn::StaticClass() : AActor::StaticClass());
            // Physics alone tells a trigger from a ball here. Monsters and players differ by
            // bIsPlayer.
            Other->Physics = *Letter == 'T' ? PHYS_None : PHYS_Falling;
            if (IsPawn)
                static_cast<APawn*>(Other)->bIsPlayer = *Letter == 'P';
            Letters[Other] = *Letter;
            // Called directly, so the order is that of the letters and doesn't depend on
            // collisions.
            Actor->BeginTouch(Other);
        }
        std::string Touched;
        for (const auto& [Other, Letter] : Letters)
            if (Actor->IsTouching(Other))
                Touched += Letter;
        // The map is ordered by address, which differs from run to run, so the letters are sorted
        // before they are compared.
        std::sort(Touched.begin(), Touched.end());
        EXPECT_EQ(Touched, Expected) << Touches;
    }
}

// Signs vanish when their touch ends, for example because the pawn touches a fifth one.
TEST_F(FMovementTest, ActorsThatVanishWhenATouchEndsLeaveNoTrace)
{
    UClass* Sign = MakeClass(
        TEXT("class Sign expands Actor;\n"
             "int NumTouches;\n"
             "void Touch(Actor Other) { NumTouches++; }\n"
             "void UnTouch(Actor Other) { Destroy(); }\n"
             "default\n{\n    bCollideActors=True\n    CollisionRadius=40\n    CollisionHeight=40\n}\n"));
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#A.B#"), TEXT("#####")});
    APawn* Pawn = Level.Spawn<APawn>('A');
    // The pawn stays at B after the first round. The later signs appear around it, and must still
    // count one touch each.
    for (INT Round = 0; Round < 3; Round++)
    {
        std::vector<AActor*> Signs;
        for (INT i = 0; i < 5; i++)
            Signs.push_back(Level.Spawn('B', Sign));
        // The fifth touch pushes out earlier signs, which destroy themselves in UnTouch while the
        // list of touches is being changed.
        Level->FarMoveActor(Pawn, Level.GetPlace('B') + FVector(0, 0, 45));
        // Some signs are destroyed by now, but their memory is valid until the cleanup below, so
        // their counters can still be read.
        for (AActor* Each : Signs)
            EXPECT_EQ(Field<INT>(Each, TEXT("NumTouches")), 1) << Round;
        // Frees the destroyed signs. The pawn must not keep a reference to them into the next
        // round.
        Level->CleanupDestroyed(1);
    }
}

// A signpost turns to each side, and says when it has arrived. Script gets negative angles for half of all directions.
TEST_F(FMovementTest, ATurnEndsOnceInAnyDirection)
{
    // The direction travels in Velocity, as Trigger has no parameter for it. At 50000 units per
    // second, even half a turn (32768) takes less than 0.7 seconds.
    UClass* Signpost =
        MakeClass(TEXT("class Signpost expands Actor;\n"
                       "int NumTurns;\n"
                       "void Point(vector Way) { DesiredRotation = rotator(Way); }\n"
                       "void Trigger(Actor Other, Pawn Who) { Point(Velocity); }\n"
                       "void EndedRotation() { NumTurns++; }\n"
                       "default\n{\n    Physics=PHYS_Rotating\n    bMayMove=True\n"
                       "    bRotateToDesired=True\n    RotationRate=(Pitch=50000,Yaw=50000)\n}\n"));
    FTestLevel Level(Engine);
    AActor* Post = Level.Spawn(FVector(0, 0, 0), Signpost);
    INT NumTurns = 0;
    // The second direction has the yaw -16384, which is the same as 49152. A turn that compares
    // these numbers as they are would never arrive.
    for (const FVector& Way : {FVector(0, 1, 0), FVector(0, -1, 0), FVector(1, 0, -1), FVector(-1, -1, 1)})
    {
        Post->Velocity = Way;
        Post->eventTrigger(nullptr, nullptr);
        // Velocity has done its work as a parameter and is cleared, so that it doesn't remain as a
        // speed.
        Post->Velocity = FVector(0, 0, 0);
        Level.Run(2, 1 / 30.f);
        // The expected number grows by one with each direction. A missing EndedRotation fails
        // here, and so does a repeated one.
        EXPECT_EQ(Field<INT>(Post, TEXT("NumTurns")), ++NumTurns) << testing::PrintToString(Way);
    }
}

// A falling stone touches the gate just before it lands. The gate then moves the stone into the air
// elsewhere, where it must go on falling.
TEST_F(FMovementTest, WhatIsMovedElsewhereAsItLandsGoesOnFalling)
{
    // The gate reaches up to 1 + 2.5 = 3.5, while the stone's lower side comes to rest at 2.5. The
    // stone thus meets it in the last unit of its fall.
    UClass* Gate = MakeClass(TEXT("class Gate expands Trigger;\n"
                                  "void Touch(Actor Other) { Other.SetLocation(vect(300, 96, 150)); }\n"
                                  "default\n{\n    CollisionRadius=30\n    CollisionHeight=2.5\n}\n"));
    FTestLevel Level(Engine, {TEXT("########"), TEXT("#......#"), TEXT("########")},
                     [&](FTestLevel& Room) { Room.Spawn(FVector(96, 96, 1), Gate); });
    AActor* Stone = Level.Spawn(FVector(96, 96, 120), MakeStone());
    Stone->setPhysics(PHYS_Falling);
    Level.Run(2, 0.05f);
    // The stone has fallen again, from 150 to 22.5. If the interrupted landing had ended its fall,
    // it would hang in the air.
    EXPECT_THAT(Stone->Location, IsNear(FVector(300, 96, 22.5f)));
}

// A stone flies up through a spring. The spring throws it when the movement has ended: a velocity that is set
// earlier is replaced by that of the movement.
TEST_F(FMovementTest, ASpringThrowsWhoeverHasTouchedIt)
{
    UClass* Stones = MakeStone();
    // Touch puts the spring at the head of the stone's PendingTouch list and keeps the former head
    // as its own next entry. PostTouch then comes after the movement. The 900 is there to be lost:
    // if it survived, the speed would be too high.
    UClass* Spring =
        MakeClass(TEXT("class Spring expands Trigger;\n"
                       "void Touch(Actor Other)\n{\n    Other.Velocity.Z = 900;\n"
                       "    PendingTouch = Other.PendingTouch;\n    Other.PendingTouch = self;\n}\n"
                       "void PostTouch(Actor Other) { Other.Velocity.Z += 500; }\n"
                       "default\n{\n    CollisionRadius=30\n    CollisionHeight=5\n}\n"));
    for (const FLOAT Rate : Rates)
    {
        // The spring's lower side is at 121 and the stone's top starts at 120, so even the
        // shortest frame brings them together.
        FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")},
                         [&](FTestLevel& Room) { Room.Spawn(FVector(96, 96, 126), Spring); });
        AActor* Stone = Level.Spawn(FVector(96, 96, 100), Stones);
        Stone->setPhysics(PHYS_Falling);
        Stone->Velocity.Z = 300;
        Level.Run(1 / Rate, 1 / Rate);
        // 300 from the start and 500 from the spring, less the gravity of one frame: 800 - 95 =
        // 705 at rate 10.
        EXPECT_NEAR(Stone->Velocity.Z, 800 - 950 / Rate, 0.1f) << Rate;
    }
}

TEST_F(FMovementTest, ARideTakesItsTime)
{
    // Clearing the target ends the ride at this point.
    UClass* Stop = MakeClass(TEXT("class Stop expands InterpolationPoint;\n"
                                  "int NumEnds;\n"
                                  "void InterpolateEnd(InterpolationManager M, bool bForward)\n"
                                  "{ NumEnds++; M.Target = none; }\n"));
    // The owner is moved away at the very end of the ride, to show that this jump isn't taken for
    // movement.
    UClass* Guide = MakeClass(TEXT("class Guide expands InterpolationManager;\n"
                                   "void FinishedInterpolation(InterpolationPoint Point)\n"
                                   "{\n    Owner.SetLocation(vect(0, 900, 0));\n    bResetStart = true;\n"
                                   "    Super.FinishedInterpolation(Point);\n}\n"));
    for (const FLOAT Tangent : {100, 0})
    {
        const auto Prepare = [&](FTestLevel& Level)
        {
            AInterpolationPoint* From = Level.Spawn<AInterpolationPoint>(FVector(0, 0, 0), Stop);
            AInterpolationPoint* To = Level.Spawn<AInterpolationPoint>(FVector(300, 0, 0), Stop);
            // Points with the same tag form one path, in the order of their PointNumber.
            From->Tag = To->Tag = TEXT("Way");
            To->PointNumber = 1;
            From->OutTangent = FVector(Tangent, 0, 0);
            To->InTangent = FVector(-Tangent, 0, 0);
        };
        FTestLevel Level(Engine, {}, Prepare);
        // Actors(3) is To, the second point that Prepare spawns. Any actor placed before the
        // points would shift this index.
        AActor* Camera = StartRide(Level, FVector(0, 0, 0),
                                   static_cast<AInterpolationPoint*>(Level->Actors(3)), 0.5f, Guide);
        Level.Run(1, 0.05f);
        // A rate of 0.5 takes two seconds for the way. It is symmetrical with and without
        // tangents, so half of the time is half of the 300 units.
        EXPECT_NEAR(Camera->Location.X, 150, 0.1f);
        Level.Run(1, 0.05f);
        EXPECT_NEAR(Camera->Location.X, 300, 0.1f);
        Level.Run(1, 0.05f);
        // The extra second shows that the end is told once and isn't repeated while the camera
        // stands still.
        EXPECT_EQ(Field<INT>(Level->Actors(3), TEXT("NumEnds")), 1);
        EXPECT_FALSE(Camera->bKeyInterpolating);
        EXPECT_EQ(Camera->Location, FVector(0, 900, 0));
        EXPECT_EQ(Camera->Velocity, FVector(0, 0, 0)); // the jump at the end is no speed
    }
}

// The camera pauses at the second of three points, and then moves on to the first one.
TEST_F(FMovementTest, ARideBackGoesOnAfterAPause)
{
    AInterpolationPoint* Last = nullptr;
    const auto Prepare = [&](FTestLevel& Level)
    {
        for (INT i = 0; i < 3; i++)
        {
            Last = Level.Spawn<AInterpolationPoint>(FVector(300.f * i, 0, 0));
            Last->PointNumber = i;
        }
        // Last is the third point here, as the loop has overwritten it twice.
        Last->PauseTimes[0] = 0.5f;
    };
    FTestLevel Level(Engine, {}, Prepare);
    // A negative rate leads towards the lower point numbers, at one section of the path per
    // second.
    AActor* Camera = StartRide(Level, FVector(300, 0, 0), Last, -1);
    Level.Run(0.4f, 0.05f);
    // 0.4 seconds are less than the pause of 0.5, so the camera must not have moved at all.
    EXPECT_EQ(Camera->Location.X, 300);
    Level.Run(0.6f, 0.05f);
    // About half a second is left after the pause, enough for roughly half of the 300 units. The
    // check accepts 90 to 150.
    EXPECT_NEAR(Camera->Location.X, 120, 30);
}

// The path turns by 90 degrees in 10 seconds. One camera first looks elsewhere, and turns smoothly. The other one has a
// speed, and must not jerk when it starts.
TEST_F(FMovementTest, ARideTurnsAlikeAtEveryFrameRate)
{
    for (const UBOOL IsSmooth : {0, 1})
    {
        // Prepare fills this anew for each level, so the pointers belong to the latest one.
        AInterpolationPoint* Points[3];
        const auto Prepare = [&](FTestLevel& Level)
        {
            for (INT i = 0; i < 3; i++)
            {
                Points[i] = Level.Spawn<AInterpolationPoint>(FVector(1000.f * i, 0, 0));
                Points[i]->PointNumber = i;
                Points[i]->Rotation.Yaw = 16384 * i;
                Points[i]->RotationLag = IsSmooth ? 0.04f : 0;
                // 1000 units in ten seconds are 100 per second, so the ride with a speed takes as
                // long as the one with a rate of 0.1.
                Points[i]->PointSpeed = IsSmooth ? 0 : 100;
            }
        };
        for (const FLOAT Rate : Rates)
        {
            FTestLevel Level(Engine, {}, Prepare);
            AActor* Camera = StartRide(Level, FVector(0, 0, 0), Points[1], 0.1f);
            // The smooth ride starts 22.5 degrees off the path.
            Camera->Rotation.Yaw = IsSmooth ? -4096 : 0;
            Level.Run(0.1f, 1 / Rate);
            // After a hundredth of the ride, the path itself has turned by about 164 units. A jump
            // towards the next point would go far beyond 1000.
            EXPECT_LT(Camera->Rotation.Yaw, 1000) << Rate;
            Level.Run(9.8f, 1 / Rate);
            // After 9.9 seconds the path is at about 16220, so the tolerance leaves room for the
            // lag of the smooth ride.
            EXPECT_NEAR(Camera->Rotation.Yaw, 16384, 500) << Rate;
        }
    }
}

// The camera turns from one actor to another one, and passes between them.
TEST_F(FMovementTest, ASmoothRideKeepsItsWayToTurn)
{
    AInterpolationPoint* To = nullptr;
    const auto Prepare = [&](FTestLevel& Level)
    {
        for (INT i = 0; i < 2; i++)
        {
            To = Level.Spawn<AInterpolationPoint>(FVector(1000.f * i, 0, 0));
            To->PointNumber = i;
            To->bSmoothRotation = 1;
            // The first point looks at the actor at Y = 300, the second one at that at Y = -300.
            // Halfway, at X = 500, these lie in exactly opposite directions, and both ways to turn
            // are equally long. A camera that changed its mind there would jump.
            To->LookTags[0] = i ? TEXT("Left") : TEXT("Right");
            Level.Spawn<AActor>(FVector(500, i ? -300 : 300, 0))->Tag = To->LookTags[0];
        }
    };
    FTestLevel Level(Engine, {}, Prepare);
    AActor* Camera = StartRide(Level, FVector(0, 0, 0), To, 0.5f);
    // The first frame may turn the camera to its target freely, so it isn't checked.
    Level.Run(0.05f, 0.05f);
    while (Camera->Location.X < 990)
    {
        const FVector Direction = Camera->Rotation.Vector();
        Level.Run(0.05f, 0.05f);
        // The product of two unit vectors above 0.9 means a turn of less than 26 degrees in one
        // frame.
        EXPECT_GT(Camera->Rotation.Vector() | Direction, 0.9f) << Camera->Location.X;
    }
}

TEST_F(FMovementTest, ALiftCarriesWhoeverStandsOnIt)
{
    UClass* Class = MakeClass(TEXT("class Platform expands Mover;\n"
                                   "int NumArrivals;\n"
                                   "void KeyFrameReached() { NumArrivals++; }\n"));
    for (const FLOAT Rate : Rates)
    {
        AMover* Lift = nullptr;
        FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                         [&](FTestLevel& Room)
                         {
                             Lift = Room.AddMover(FVector(160, 128, 8), FVector(40, 40, 8), Class);
                             // The second key lies 100 units above the first one and a quarter
                             // turn further.
                             Lift->KeyOffsets[1] = FVector(0, 0, 100);
                             Lift->KeyTurns[1] = FRotator(0, 16384, 0);
                         });
        APawn* Pawn = Level.Spawn<APawn>(FVector(180, 128, 60));
        Pawn->setPhysics(PHYS_Falling);
        Level.Run(0.5f, 1 / Rate);
        // The pawn has landed by now, and whoever stands on a mover has it as base. Without this,
        // the lift would not carry it.
        EXPECT_EQ(Pawn->Base, Lift);
        const FVector Start = Pawn->Location;

        // Starts the move by hand. The key, the start and the rate are set before
        // bKeyInterpolating, which sets the lift going.
        Lift->setPhysics(PHYS_MovingBrush);
        Lift->TargetKey = 1;
        Lift->MoveFromPos = Lift->Location;
        Lift->MoveRate = 2;
        Lift->bKeyInterpolating = 1;
        Level.Run(0.25f, 1 / Rate);
        // A MoveRate of 2 takes half a second, so the lift is halfway now: 8 + 50 = 58. The
        // tolerance is a little more than the way of one frame, 200 / Rate.
        EXPECT_NEAR(Lift->Location.Z, 58, 21 / Rate * 10);
        Level.Run(0.5f, 1 / Rate);
        EXPECT_THAT(Lift->Location, IsNear(FVector(160, 128, 108)));
        // The pawn stood 20 units from the axis along X. The quarter turn brings it 20 units along
        // Y instead, from 128 to 148, and the lift has raised it by 100.
        EXPECT_LT((Pawn->Location - FVector(160, 148, Start.Z + 100)).Size(), 1) << Rate;
        EXPECT_EQ(Field<INT>(Lift, TEXT("NumArrivals")), 1);
    }
}

// A pawn walks through a low door, with a hat and another pawn on its head.
TEST_F(FMovementTest, WhoStandsOnSomebodyIsNotCarriedIntoAWall)
{
    UClass* Walker = MakeWalker();
    UClass* Hats = MakeClass(TEXT("class Hat expands Decoration;\n"
                                  "default\n{\n    CollisionRadius=5\n    CollisionHeight=5\n"
                                  "    bBlockActors=False\n    bBlockPlayers=False\n}\n"));
    for (const FLOAT Rate : Rates)
    {
        // The beam leaves 100 units free. The carrier's head is at 41.5 + 39 = 80.5 and passes
        // below it, while the rider stands far higher.
        FTestLevel Level(Engine, {TEXT("##########"), TEXT("#A.....B.#"), TEXT("##########")},
                         [](FTestLevel& Room) { Room.Fill(FVector(320, 64, 100), FVector(384, 128, 256)); });
        APawn* Carrier = Level.Spawn<APawn>('A', Walker);
        AActor* Hat = Level.Spawn(Carrier->Location + FVector(0, 0, 65), Hats);
        // The hat is attached by hand, without events. It blocks nobody, so it can't hold up
        // either pawn.
        Hat->SetBase(Carrier, 0);
        // The carrier's head at 80.5, the gap of 2.5 and half of the rider's height give 122.
        APawn* Rider = Level.Spawn<APawn>(FVector(96, 96, 122));
        Rider->SetCollisionSize(18, 39);
        Rider->setPhysics(PHYS_Walking);
        // Walking looks for a floor and finds the carrier. The rest of the test means nothing
        // without this base, so it stops here if it is missing.
        ASSERT_EQ(Rider->Base, Carrier);
        Level.Run(3, 1 / Rate);
        EXPECT_GT(Carrier->Location.X, 500) << Rate;
        // The beam begins at X = 320. Radius and gap hold the rider at about 299.5, while its
        // carrier walks on.
        EXPECT_NEAR(Rider->Location.X, 300, 10) << Rate;
        // The hat must follow exactly, as it is moved by the same way as its base in each step.
        EXPECT_EQ(Hat->Location.X, Carrier->Location.X) << Rate;
    }
}
