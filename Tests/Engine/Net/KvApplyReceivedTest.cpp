// Tests how actors handle the values that the network has written into them.

#include "KvEngineTest.h"
#include "KvTestLevel.h"

class FNetReceiveTest : public FEngineTest
{
protected:
    template<class T>
    static void Receive(AActor* Actor, T&& Change)
    {
        Actor->PreNetReceive();
        Change();
        Actor->PostNetReceive();
    }
};

TEST_F(FNetReceiveTest, TheWorldKnowsWhereActorsAre)
{
    FTestLevel Level(Engine);
    AActor* Actor = Level.Spawn<ADecoration>(FVector(0, 0, 0));
    AActor* Carrier = Level.Spawn<ADecoration>(FVector(0, 0, -200));
    const auto IsFoundAt = [&](const FVector& Point)
    {
        const FMemScope Scope(GMem);
        return Level->Hash->ActorPointCheck(GMem, Point, FVector(1.f), 0) != nullptr;
    };
    const FVector New(900, 0, 0);
    Receive(Actor,
            [&]
            {
                Actor->Location = New;
                Actor->Rotation.Yaw = 512;
                Actor->CollisionRadius = 60;
                Actor->Base = Carrier;
                Actor->SimAnim = FPlane(5000, 10000, 0, -9000);
            });
    EXPECT_TRUE(IsFoundAt(New + FVector(50, 0, 0)));
    EXPECT_FALSE(IsFoundAt(FVector(0, 0, 0)));
    EXPECT_EQ(Actor->Rotation.Yaw, 512);
    EXPECT_EQ(Carrier->BasedCount, 1);
    EXPECT_FLOAT_EQ(Actor->AnimPosition, 0.5f);
    EXPECT_FLOAT_EQ(Actor->AnimSpeed, 2);
    EXPECT_FLOAT_EQ(Actor->AnimEndPosition, 0.9f);
    EXPECT_TRUE(Actor->bAnimLooping);
    Receive(Actor, [&] { Actor->bCollideActors = 0; });
    EXPECT_FALSE(IsFoundAt(New));

    // Received references never form a cycle, as loops along it would never end. An owner is refused. In a list of
    // inventory, the new link stays, and the old one that leads back is cut.
    Carrier->SetOwner(Actor);
    Receive(Actor, [&] { Actor->Owner = Carrier; });
    EXPECT_FALSE(Actor->Owner);
    AInventory* Items[3];
    for (AInventory*& Item : Items)
        Item = Level.Spawn<AInventory>(FVector(0, 0, 0));
    Receive(Items[0], [&] { Items[0]->Inventory = Items[1]; });
    Receive(Items[1], [&] { Items[1]->Inventory = Items[2]; });
    EXPECT_EQ(Items[0]->Inventory, Items[1]);
    Receive(Items[2], [&] { Items[2]->Inventory = Items[1]; });
    EXPECT_EQ(Items[2]->Inventory, Items[1]);
    EXPECT_FALSE(Items[1]->Inventory);
}

// Small position errors of a pawn that another player controls are corrected gradually.
TEST_F(FNetReceiveTest, OtherPlayersPawnsMoveSmoothly)
{
    FTestLevel Level(Engine);
    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 0));
    Pawn->Role = ROLE_Simulated;
    struct
    {
        FLOAT Speed, Error, Distance;
    } constexpr Cases[] = {{100, 20, 3}, {100, 80, 28}, {100, 120, 120}, {0, 20, 20}};
    for (const auto& [Speed, Error, Distance] : Cases)
    {
        Pawn->Velocity = FVector(Speed, 0, 0);
        const FLOAT Start = Pawn->Location.X;
        Receive(Pawn, [&] { Pawn->Location.X += Error; });
        EXPECT_NEAR(Pawn->Location.X - Start, Distance, 0.01f) << Speed << " " << Error;
    }
    // When the pawn stops, the server sends the last location only once.
    Pawn->Velocity = FVector(100, 0, 0);
    const FVector End = Pawn->Location + FVector(30, 0, 0);
    Receive(Pawn, [&] { Pawn->Location = End; });
    Receive(Pawn, [&] { Pawn->Velocity = FVector(0, 0, 0); });
    EXPECT_LT((Pawn->Location - End).Size(), 1);
}

// A lift moves a moment later on a client than on the server, which sends the locations of its riders.
TEST_F(FNetReceiveTest, ALiftAndItsRidersArriveTogetherOnAClient)
{
    const struct
    {
        UClass* Class;
        ENetRole Role;
        FLOAT Start, End;
    } Rides[] = {{APawn::StaticClass(), ROLE_Simulated, 108, 8},
                 {ADecoration::StaticClass(), ROLE_PlainProxy, 108, 8},
                 {ADecoration::StaticClass(), ROLE_PlainProxy, 8, 108}};
    for (const auto& [Class, Role, Start, End] : Rides)
    {
        AMover* Lift = nullptr;
        FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                         [&](FTestLevel& Room)
                         {
                             Lift = Room.AddMover(FVector(160, 128, Start), FVector(40, 40, 8));
                             Lift->KeyOffsets[1] = FVector(0, 0, End - Start);
                             Lift->MoverCollisionKind = 4;
                         });
        AActor* Rider = Level.Spawn(FVector(160, 128, Start + 32), Class);
        Rider->Role = Role;
        Rider->SetBase(Lift, 1);
        INT Key = 1;
        Lift->ProcessEvent(Lift->FindFunction(TEXT("MoveToKey")), &Key);
        for (INT i = 2; i < 20; i++)
        {
            Level.Run(0.1f, 0.1f);
            if (i <= 10)
                Receive(Rider, [&] { Rider->Location.Z = Start + (End - Start) * 0.1f * FLOAT(i) + 32; });
        }
        Receive(Rider, [] {}); // another value, with which a pawn takes the rest of its way
        EXPECT_NEAR(Lift->Location.Z, End, 0.1f) << Role;
        EXPECT_NEAR(Rider->Location.Z, End + 32, 2) << Role;
    }
}

// The server sends nothing when a lift stops because it would squeeze its rider. The client must see this, too.
TEST_F(FNetReceiveTest, ALiftStopsBelowARiderWhoHasNoRoom)
{
    AMover* Lift = nullptr;
    FTestLevel Level(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                     [&](FTestLevel& Room)
                     {
                         Lift = Room.AddMover(FVector(160, 128, 8), FVector(40, 40, 8));
                         Lift->KeyOffsets[1] = FVector(0, 0, 230);
                         Lift->MoverCollisionKind = 4;
                     });
    AActor* Rider = Level.Spawn<APawn>(FVector(160, 128, 40));
    Rider->Role = ROLE_Simulated;
    Rider->SetBase(Lift, 1);
    INT Key = 1;
    Lift->ProcessEvent(Lift->FindFunction(TEXT("MoveToKey")), &Key);
    Level.Run(2, 0.05f);
    EXPECT_LT(Lift->Location.Z, 230);
    EXPECT_GT(Rider->Location.Z, Lift->Location.Z);
}
