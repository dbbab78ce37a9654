// Actors whose events destroy, move or change actors at the worst moments.

#include <random>

#include "KvEngineTest.h"
#include "KvTestLevel.h"
#include "World/KvCollisionHash.h"

// Generates four script classes in which each event handler calls the same random function, Wreck,
// and lets them loose on each other in one room. A change made by Wreck can set off further events
// while the engine is still busy with the first, so calls nest. The test tops up the population,
// runs one tick and then calls Check, which compares the actor list with the base counts, the
// touch lists and the collision hash. MakeText must have delivered all four sources before the
// classes are made, because each names WildBarrel.
class FWreckersTest : public FEngineTest
{
protected:
    // Returns the source of a class whose events may destroy, move or change the actor itself or another
    // actor.
    static FString MakeText(const TCHAR* Name, const TCHAR* Base, const TCHAR* Defaults)
    {
        FString Text = FString::Printf(TEXT("class %s expands %s;\n"), Name, Base);
        // Only 14 of the 60 numbers do something, so most chains of events soon end. Still, 200
        // actors that each get one Tick make about 47 changes per tick. Without Other, Victim is
        // the actor itself: case 3 then takes its base away, and case 4 asks it to stand on
        // itself.
        Text += TEXT("void Wreck(Actor Other)\n"
                     "{\n"
                     "    local Actor Victim;\n"
                     "    local vector Place;\n"
                     "    Victim = self;\n"
                     "    if (Other != none && Rand(2) == 0)\n"
                     "        Victim = Other;\n"
                     "    Place.X = 100 + FRand() * 400;\n"
                     "    Place.Y = 100 + FRand() * 400;\n"
                     "    Place.Z = FRand() * 250 - 100;\n"
                     "    switch (Rand(60))\n"
                     "    {\n"
                     "        case 0: Victim.Destroy(); break;\n"
                     "        case 1: Victim.SetLocation(Place); break;\n"
                     "        case 2: Victim.SetCollisionSize(FRand() * 60, FRand() * 60); break;\n"
                     "        case 3: Victim.SetBase(Other); break;\n"
                     "        case 4: SetBase(Victim); break;\n"
                     "        case 5: Victim.SetOwner(Other); break;\n"
                     "        case 6: Victim.SetCollision(Rand(2) == 0, Rand(2) == 0, Rand(2) == 0); break;\n"
                     "        case 7: Spawn(class'WildBarrel', Victim, , Place); break;\n"
                     "        case 8: Victim.Move(VRand() * 50); break;\n"
                     "        case 9: Victim.SetPhysics(byte(Rand(12))); break;\n"
                     "        case 10: Victim.SetTimer(FRand() * 0.1, Rand(2) == 0); break;\n"
                     "        case 11: Victim.SetRotation(rotator(VRand())); break;\n"
                     "        case 12: Victim.GotoState('Wild'); break;\n"
                     "        case 13: Victim.Velocity = VRand() * 500; break;\n"
                     "    }\n"
                     "}\n");
        for (const TCHAR* Event :
             {TEXT("PreBeginPlay"), TEXT("BeginPlay"), TEXT("PostBeginPlay"), TEXT("Timer"),
              TEXT("Destroyed"), TEXT("Falling"), TEXT("BaseChange"), TEXT("Expired")})
            Text += FString::Printf(TEXT("void %s() { Wreck(none); }\n"), Event);
        for (const TCHAR* Event :
             {TEXT("Touch"), TEXT("UnTouch"), TEXT("Bump"), TEXT("Attach"), TEXT("Detach"),
              TEXT("GainedChild"), TEXT("LostChild"), TEXT("EncroachedBy")})
            Text += FString::Printf(TEXT("void %s(Actor Other) { Wreck(Other); }\n"), Event);
        // These events have signatures of their own. EncroachingOn answers at random, so that a
        // move may be refused or allowed after Wreck has already changed one of the actors. Once
        // an actor is in state Wild, its code wrecks again every 0.05 seconds.
        Text += TEXT("bool EncroachingOn(Actor Other) { Wreck(Other); return Rand(2) == 0; }\n"
                     "void ZoneChange(ZoneInfo NewZone) { Wreck(none); }\n"
                     "void HitWall(vector HitNormal, Actor Wall) { Wreck(none); }\n"
                     "void Landed(vector HitNormal) { Wreck(none); }\n"
                     "void Tick(float DeltaTime) { Wreck(none); }\n"
                     "state Wild { void BeginState() { Wreck(none); } void EndState() { Wreck(none); }\n"
                     "Begin: Sleep(0.05); Wreck(none); GotoState('Wild'); }\n");
        // Defaults must be empty or consist of whole lines, each with its line break, as the
        // closing brace follows directly.
        return Text + TEXT("default\n{\n    bCollideActors=True\n    bMayMove=True\n") + Defaults +
               TEXT("}\n");
    }

    // One sum is enough: an infinite or undefined part makes it infinite or undefined, and
    // opposite infinities add up to an undefined number.
    static bool IsNumber(const FVector& V) { return std::isfinite(V.X + V.Y + V.Z); }

    // Checks that the references between actors are consistent, and that none leads to a destroyed actor.
    static void Check(ULevel* Level)
    {
        // Riders are counted in a pass of their own, since a rider may come after its base in the
        // list. Who stands on the level itself isn't counted. With two barrels on a lift, the
        // lift's BasedCount must be 2; an actor without riders gets 0 from the map.
        std::map<const AActor*, INT> Riders;
        for (AActor* Actor : Level->Actors)
            if (Actor && Actor->Base && Actor->Base != Actor->Level)
                Riders[Actor->Base]++;
        for (AActor* Actor : Level->Actors)
        {
            if (!Actor)
                continue;
            const std::string Name = appToUtf8(Actor->GetName());
            // A null reference is fine, as an owner, a base or a place in the touch list may be
            // empty.
            const auto Lives = [&](const AActor* Other) { return !Other || !Other->bDeleteMe; };
            ASSERT_TRUE(Lives(Actor) && Lives(Actor->Owner) && Lives(Actor->Base)) << Name;
            ASSERT_TRUE(IsNumber(Actor->Location) && IsNumber(Actor->Velocity)) << Name;
            ASSERT_EQ(Actor->BasedCount, Riders[Actor]) << Name;
            for (AActor* Touched : Actor->Touching)
                ASSERT_TRUE(Lives(Touched) && Touched != Actor) << Name;
            const FMemScope Memory(GMem);
            INT NumFound = 0;
            // The hash must return a colliding actor exactly once at its present location, and any
            // other actor not at all. Thus 0 for a colliding actor means that its entry is lost,
            // and 2 that it is entered twice.
            for (const FCheckResult* Hit = Level->Hash->ActorRadiusCheck(GMem, Actor->Location, 1, 0); Hit;
                 Hit = Hit->Next)
            {
                ASSERT_TRUE(Lives(Hit->Actor));
                NumFound += Hit->Actor == Actor;
            }
            ASSERT_EQ(NumFound, Actor->bCollideActors) << Name;
        }
    }
};

TEST_F(FWreckersTest, LeaveALevelThatAgreesWithItself)
{
    const FString Texts[] = {
        MakeText(TEXT("WildBarrel"), TEXT("Decoration"),
                 TEXT("    bCollideWorld=True\n    Physics=PHYS_Falling\n    bBlockActors=True\n")),
        MakeText(TEXT("WildPawn"), TEXT("Pawn"),
                 TEXT("    bCollideWorld=True\n    bBlockActors=True\n    bBlockPlayers=True\n")),
        MakeText(TEXT("WildBall"), TEXT("Projectile"),
                 TEXT("    bCollideWorld=True\n    Physics=PHYS_Rolling\n    bBounce=True\n")),
        MakeText(TEXT("WildLift"), TEXT("Mover"), TEXT(""))};
    UClass* Classes[4];
    MakeClasses({*Texts[0], *Texts[1], *Texts[2], *Texts[3]});
    for (INT i = 0; i < 4; i++)
        Classes[i] = FindObject<UClass>(Package, i == 0   ? TEXT("WildBarrel")
                                                 : i == 1 ? TEXT("WildPawn")
                                                 : i == 2 ? TEXT("WildBall")
                                                          : TEXT("WildLift"));

    const auto Prepare = [&](FTestLevel& Room)
    {
        // The lifts are 64 units wide and 80 apart, which leaves gaps of 16. Each can rise by 150
        // while it makes a quarter turn. They exist from the start only: the loop below spawns
        // just the first three classes, so a destroyed lift isn't replaced.
        for (INT i = 0; i < 4; i++)
        {
            AMover* Lift = Room.AddMover(FVector(150 + 80 * i, 200, 20), FVector(32, 32, 8), Classes[3]);
            Lift->KeyOffsets[1] = FVector(0, 0, 150);
            Lift->KeyTurns[1] = FRotator(0, 16384, 0);
        }
    };
    FTestLevel Level(Engine,
                     {TEXT("##########"), TEXT("#........#"), TEXT("#..24....#"), TEXT("#........#"),
                      TEXT("#...~~~..#"), TEXT("#...~~~..#"), TEXT("#........#"), TEXT("#........#"),
                      TEXT("##########")},
                     Prepare);
    std::mt19937 Random(1);
    // By default, this is 150 ticks of 0.02 seconds, or 3 seconds of play. A value that isn't a
    // number gives 0, and then no tick runs.
    const INT NumTicks = std::getenv("KV_TICKS") ? std::atoi(std::getenv("KV_TICKS")) : 150;
    // A failed ASSERT in Check leaves only Check, so the loop has to ask for the failure itself.
    for (INT i = 0; i < NumTicks && !HasFatalFailure(); i++)
    {
        while (Level->Actors.Num() < 200)
            Level->SpawnActor(Classes[Random() % 3], NAME_None, nullptr, nullptr,
                              FVector(100 + Random() % 400, 100 + Random() % 400, 60));
        Level.Run(0.02f, 0.02f);
        Log.Lines.clear();
        Check(Level.Get());
    }
}
