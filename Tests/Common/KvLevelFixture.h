/*
 * Builds a small level in memory, to which tests add actors and doors and then trace lines through
 * it. The constructor makes the model and the collision hash before any actor, because Add and
 * AddDoor enter actors into that hash.
 */
#pragma once

#include "KvWorldFixture.h"

// A level without a map file: one room, divided by a wall from X -16 to 16, with a doorway in its middle.
class FLevelTest : public FWorldTest
{
protected:
    FLevelTest()
    {
        // The order matters, as each brush changes the result of those before it: the wall fills
        // part of the room, then the doorway, 96 wide and 128 high, is cut from the wall.
        CutRoom();
        Add(MakeBox(FVector(-16, -512, 0), FVector(16, 512, 256)));
        Cut(MakeBox(FVector(-16, -48, 0), FVector(16, 48, 128)));
        Level = new (Package) ULevel;
        Level->Model = Build();
        Level->Hash = GNewCollisionHash();
        LevelInfo = Add<ALevelInfo>(FVector(0.f));
    }
    // The level object isn't deleted here, so its pointer is cleared too.
    ~FLevelTest() override { delete std::exchange(Level->Hash, nullptr); }

    using FWorldTest::Add;
    template<class T = AActor>
    T* Add(const FVector& Location, FLOAT Radius = 0)
    {
        T* Actor = new (Package) T;
        Actor->XLevel = Level;
        Actor->Location = Location;
        Actor->CollisionRadius = Actor->CollisionHeight = Radius;
        Level->Actors.AddItem(Actor);
        // An actor without a radius stays out of the hash, so collision checks through the hash
        // don't find it.
        if (Radius)
            Hash(Actor);
        return Actor;
    }
    // Adds a door, centred at Location and rotated by 90 degrees.
    AMover* AddDoor(const FVector& Location, const FVector& Extent)
    {
        AMover* Door = Add<AMover>(Location);
        UModel* Model = new (Package) UModel(Door, 1);
        // Extent is half the door's size, around the origin. The quarter turn below swaps its X
        // and Y.
        Model->Polys->PolyArray += MakeBox(-Extent, Extent);
        BuildMover(Door);
        Door->KeyBase = Door->Location = Location;
        Door->KeyBaseRot = Door->Rotation = FRotator(0, 16384, 0);
        Hash(Door);
        return Door;
    }
    void Hash(AActor* Actor)
    {
        Actor->bCollideActors = 1;
        Level->Hash->AddActor(Actor);
    }

    std::vector<AActor*> HitsAlong(const FVector& Start, const FVector& End,
                                   const FVector& Extent = FVector(0.f))
    {
        std::vector<AActor*> Result;
        FLOAT LastTime = 0;
        for (const FCheckResult* Hit = Level->MultiLineCheck(GMem, End, Start, Extent, 1, LevelInfo, 0); Hit;
             Hit = Hit->Next)
        {
            // Hits must come in the order in which the line meets them.
            EXPECT_GE(Hit->Time, LastTime);
            LastTime = Hit->Time;
            Result.push_back(Hit->Actor);
        }
        return Result;
    }

    ULevel* Level;
};
