// The life of scripted actors in a level: their events, their destruction, their owners, and the actors on
// which they stand (their bases).

#include "KvEngineTest.h"
#include "KvTestLevel.h"

using testing::ElementsAre;

// Small script classes log their own events here, a test level runs them, and the tests compare
// the log with the expected words, so the order of events counts as much as their number. Log
// keeps its lines until somebody clears them. Tests therefore empty it, by hand or through
// TakeScriptLog, before the step that they check. Level.Run lets time pass in frames, while calls
// through Level-> reach the ULevel itself.
class FActorLifeTest : public FEngineTest
{
protected:
    // Returns what scripts have logged since the last call.
    std::vector<std::string> TakeScriptLog()
    {
        // The words are copied before Lines is cleared. The clearing drops lines of every kind, so
        // a test that also checks warnings must read them before it calls this.
        std::vector<std::string> Words = Log.Of(NAME_ScriptLog);
        Log.Lines.clear();
        return Words;
    }
};

// Each tick takes 0.02 seconds.
TEST_F(FActorLifeTest, EventsComeOnceAndInTheirOrder)
{
    // The result is the class of the last text, here Hen. It spawns a Clock from its own Tick, so
    // the Clock's whole life, its birth included, happens inside ticks.
    UClass* Class =
        MakeClasses({TEXT("class Clock expands Actor;\n"
                          "void Spawned() { Log(\"Spawned\"); }\n"
                          "void PreBeginPlay() { Log(\"PreBeginPlay\"); }\n"
                          "void BeginPlay() { Log(\"BeginPlay\"); }\n"
                          "void PostBeginPlay() { Log(\"PostBeginPlay\"); }\n"
                          "void GainedChild(Actor Other) { Log(\"GainedChild\"); }\n"
                          "void Timer() { Log(\"Timer\"); Spawn(class'Chick', self); Destroy(); }\n"
                          "void LostChild(Actor Other) { Log(\"LostChild\"); }\n"
                          "void Destroyed() { Log(\"Destroyed\"); }\n"
                          "auto state Waiting\n"
                          "{\n"
                          "    void BeginState() { Log(\"BeginState\"); }\n"
                          "    void EndState() { Log(\"EndState\"); }\n"
                          "Begin:\n"
                          "    Sleep(0.04);\n"
                          "    Log(\"Awake\");\n"
                          "    SetTimer(0.03, true);\n"
                          "}\n"),
                     TEXT("class Chick expands Actor;\n"
                          "void Tick(float DeltaTime) { Log(\"Chick\"); Disable('Tick'); }\n"),
                     TEXT("class Hen expands Actor;\n"
                          "void Tick(float DeltaTime) { Spawn(class'Clock'); Disable('Tick'); }\n")});
    FTestLevel Level(Engine);
    Level.Spawn(FVector(0, 0, 0), Class);
    Log.Lines.clear();

    const auto Tick = [&]
    {
        Level.Run(0.02f, 0.02f);
        return TakeScriptLog();
    };
    // BeginState comes last, as a spawned actor enters its auto state after PostBeginPlay.
    EXPECT_THAT(Tick(), ElementsAre("Spawned", "PreBeginPlay", "BeginPlay", "PostBeginPlay", "BeginState"));
    EXPECT_THAT(Tick(), ElementsAre());
    // The state code falls asleep in the first tick. The second and third one make up its 0.04
    // seconds.
    EXPECT_THAT(Tick(), ElementsAre("Awake"));
    // The timer is set in the third tick and already counts it: 0.02 + 0.02 passes 0.03 here.
    // Destroy ends the state before Destroyed comes, and the owned Chick is taken away after that.
    // Chick still ticks in the tick in which it was spawned.
    EXPECT_THAT(Tick(), ElementsAre("Timer", "GainedChild", "EndState", "Destroyed", "LostChild", "Chick"));
    // The timer was set to repeat, but must not fire again for a destroyed actor.
    EXPECT_THAT(Tick(), ElementsAre());
}

// The actor of the map spawns another one before the level has started.
TEST_F(FActorLifeTest, ActorsSpawnedAtTheStartGetTheirEventsOnce)
{
    UClass* Nest = MakeClasses({TEXT("class Bird expands Actor;\n"
                                     "void PreBeginPlay() { Log(\"Egg\"); }\n"
                                     "void PostBeginPlay() { Log(\"Bird\"); }\n"
                                     "void SetInitialState() { Log(\"Flies\"); }\n"),
                                TEXT("class Nest expands Actor;\n"
                                     "void PostBeginPlay() { Log(\"Nest\"); Spawn(class'Bird'); }\n")});
    // The callback places the Nest before play begins. The log isn't cleared afterwards, so that
    // it shows all events of the start.
    FTestLevel Level(Engine, {}, [&](FTestLevel& Map) { Map.Spawn(FVector(0, 0, 0), Nest); });
    // Bird gets its events inside the Spawn call of Nest. When the start then comes to Bird
    // itself, it must not send them a second time.
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Nest", "Egg", "Bird", "Flies"));
}

TEST_F(FActorLifeTest, RefusedSpawnsAreLogged)
{
    UClass* Fixed = MakeClass(TEXT("class Fixed expands Actor;\ndefault\n{\n    bNoDelete=True\n}\n"));
    UClass* Solid = MakeClass(TEXT("class Solid expands Actor;\ndefault\n{\n    bCollideWorld=True\n}\n"));
    FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")});
    Log.Lines.clear();
    const auto Spawn = [&](UClass* Class) { return Level->SpawnActor(Class); };
    // The chain goes on only while the spawns return null. One that succeeds would also cut off
    // the later ones, and their warnings would be missing. Object is no actor class either, but
    // the check for abstract classes comes first.
    EXPECT_FALSE(Spawn(nullptr) || Spawn(UObject::StaticClass()) || Spawn(UTexture::StaticClass()) ||
                 Spawn(Fixed) || Spawn(Solid));
    EXPECT_THAT(Log.Of(NAME_Warning),
                ElementsAre("SpawnActor failed because no class was specified",
                            "SpawnActor failed because class Object is abstract",
                            "SpawnActor failed because Texture is not an actor class",
                            "SpawnActor failed because class Fixed has bStatic or bNoDelete",
                            "SpawnActor failed because Solid will not fit in location"));

    EXPECT_FALSE(Level->DestroyActor(Level->GetLevelInfo()));
    // The same class that found no room above fits at A, the one open cell of the map.
    AActor* Actor = Level.Spawn('A', Solid);
    // With this role the actor is a client's copy, which the level refuses to destroy unless the
    // second argument forces it. Once it is destroyed, a further call reports success even without
    // force.
    Actor->Role = ROLE_Simulated;
    EXPECT_FALSE(Level->DestroyActor(Actor));
    EXPECT_TRUE(Level->DestroyActor(Actor, 1));
    EXPECT_TRUE(Level->DestroyActor(Actor));
}

// A gate that script wants to destroy stays, as it belongs to the map for good.
TEST_F(FActorLifeTest, RefusedDestructionIsLogged)
{
    UClass* Class = MakeClass(TEXT("class Wall expands Mover;\nvoid Timer() { Destroy(); }\n"));
    AActor* Wall = nullptr;
    FTestLevel Level(Engine, {TEXT("###"), TEXT("#A#"), TEXT("###")},
                     [&](FTestLevel& Map)
                     { Wall = Map.AddMover(Map.GetPlace('A'), FVector(8, 8, 8), Class); });
    Log.Lines.clear();
    // Calling the event directly runs the script at once, without a timer or a tick.
    Wall->eventTimer();
    EXPECT_FALSE(Wall->bDeleteMe);
    EXPECT_THAT(Log.Of(NAME_ScriptWarning), ElementsAre(testing::HasSubstr("can't be destroyed")));
}

// A destroyed actor's memory stays valid until many are freed together. References of other actors are None
// from the end of the tick on.
TEST_F(FActorLifeTest, DestroyedActorsAreFreedManyAtATime)
{
    // The second level shows that references from outside the actor's own level are cleared as
    // well.
    FTestLevel Level(Engine), Other(Engine);
    AActor* Friend = Level.Spawn(FVector(0, 0, 0));
    AActor* Stranger = Other.Spawn(FVector(0, 0, 0));
    // PendingTouch serves as a plain reference to another actor here; no touch takes place.
    AActor* First = Friend->PendingTouch = Level.Spawn(FVector(0, 0, 0));
    Level->DestroyActor(First);
    EXPECT_EQ(Friend->PendingTouch, First);
    Level.Run(0.02f, 0.02f);
    EXPECT_FALSE(Friend->PendingTouch);
    // With First, this makes 127 destroyed actors. Last will be the 128th, with which the level
    // frees them all.
    for (INT i = 0; i < 126; i++)
        Level->DestroyActor(Level.Spawn(FVector(0, 0, 0)));
    AActor* Last = Level.Spawn(FVector(0, 0, 0));
    Friend->PendingTouch = Stranger->PendingTouch = Last;
    Friend->SetOwner(Last);
    Last->SetOwner(Friend); // refused: owners must not form a cycle
    EXPECT_FALSE(Last->Owner);
    Level.Run(0.02f, 0.02f);
    // 127 destroyed actors are still waiting after a tick, so their list isn't empty.
    EXPECT_TRUE(Level->FirstDeleted);
    Level->DestroyActor(Last);
    // The owner is let go at once, while the plain reference in PendingTouch lasts until the tick
    // ends.
    EXPECT_FALSE(Friend->Owner);
    EXPECT_EQ(Friend->PendingTouch, Last);
    Level.Run(0.02f, 0.02f);
    // An empty list means that the memory is gone. By then the actor of the other level must not
    // point to it any more, although that level hasn't ticked.
    EXPECT_FALSE(Level->FirstDeleted || Friend->PendingTouch || Stranger->PendingTouch);
}

// These classes don't call super.Destroyed, which removes the actor from its list.
TEST_F(FActorLifeTest, ListsGoOnBehindDestroyedActors)
{
    UClass* Loner = MakeClass(TEXT("class Loner expands Pawn; void Destroyed() {}\n"));
    UClass* Bubble = MakeClass(TEXT("class Bubble expands Inventory; void Destroyed() {}\n"));
    FTestLevel Level(Engine);
    const ALevelInfo* Info = Level->GetLevelInfo();
    AActor *Pawns[3], *Notifiers[3], *Items[3];
    for (INT i = 0; i < 3; i++)
    {
        Pawns[i] = Level.Spawn(FVector(i * 100.f, 0, 0), Loner);
        Notifiers[i] = Level.Spawn(FVector(0, 0, 0), ASpawnNotify::StaticClass());
        Items[i] = Level.Spawn(FVector(0, 0, 0), Bubble);
    }
    // The items are linked by hand: pawn, item 0, item 1, item 2.
    Pawns[0]->Inventory = static_cast<AInventory*>(Items[0]);
    Items[0]->Inventory = static_cast<AInventory*>(Items[1]);
    Items[1]->Inventory = static_cast<AInventory*>(Items[2]);
    // Two neighbours go from each list. Stepping over a single destroyed actor would not be enough
    // to reach the one that is left.
    for (AActor* Actor : {Pawns[1], Pawns[2], Notifiers[1], Notifiers[2], Items[0], Items[1]})
        Level->DestroyActor(Actor);
    Level.Run(0.02f, 0.02f);
    EXPECT_EQ(Info->FirstPawn, Pawns[0]);
    EXPECT_EQ(Info->SpawnNotify, Notifiers[0]);
    EXPECT_EQ(Pawns[0]->Inventory, Items[2]);
}

TEST_F(FActorLifeTest, ClassesForgetDestroyedActors)
{
    // Script writes the new actor into the defaults of the class, which no level owns. Writing to
    // More[1] makes the array grow to two entries. The new Keeper is destroyed at once, before it
    // could tick and spawn another one.
    UClass* Keeper =
        MakeClass(TEXT("class Keeper expands Actor; Actor Kept; array<Actor> More;\n"
                       "void Tick(float Seconds)\n{\n"
                       "    default.Kept = Spawn(class'Keeper');\n    default.More[1] = default.Kept;\n"
                       "    default.Kept.Destroy();\n}\n"));
    FTestLevel Level(Engine);
    AActor* Actor = Level.Spawn(FVector(0, 0, 0), Keeper);
    Level.Run(0.02f, 0.02f);
    UObject* Defaults = Keeper->GetDefaultObject();
    // The end of the tick doesn't clear references in class defaults. They stay until the memory
    // is freed.
    EXPECT_TRUE(Field<AActor*>(Defaults, TEXT("Kept")));
    // No living Keeper is left now, so the cleanup can't find the defaults through one.
    Level->DestroyActor(Actor);
    // The argument forces the cleanup, which would otherwise wait for more destroyed actors.
    Level->CleanupDestroyed(1);
    EXPECT_FALSE(Field<AActor*>(Defaults, TEXT("Kept")));
    EXPECT_FALSE(Field<TArray<AActor*>>(Defaults, TEXT("More"))(1));
}

// Bases can't form a cycle, and a base carries the actors that stand on it.
TEST_F(FActorLifeTest, BasesCarryTheirRiders)
{
    UClass* Raft = MakeClass(TEXT("class Raft expands Decoration;\n"
                                  "void Attach(Actor Other) { Log(\"Attach\"); }\n"
                                  "void Detach(Actor Other) { Log(\"Detach\"); }\n"
                                  "void BaseChange() { Log(\"BaseChange\"); }\n"));
    FTestLevel Level(Engine);
    AActor* Base = Level.Spawn(FVector(0, 0, 0), Raft);
    AActor* Rider = Level.Spawn(FVector(100, 0, 50), Raft);
    TakeScriptLog();
    // The 1 asks for events: the base gets Attach, and then the rider gets BaseChange. The reverse
    // call below would close a cycle, so it does nothing and logs nothing.
    Rider->SetBase(Base, 1);
    Base->SetBase(Rider, 1);
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Attach", "BaseChange"));
    FCheckResult Hit;
    Level->MoveActor(Base, FVector(10, 0, 0), FRotator(0, 16384, 0), Hit);
    // The base moves by 10 along X and makes a quarter turn (16384 of 65536). The rider's offset
    // (100, 0, 50) turns into (0, 100, 50), which gives (10, 100, 50).
    EXPECT_LT((Rider->Location - FVector(10, 100, 50)).Size(), 0.1f);
    EXPECT_EQ(Rider->Rotation.Yaw, 16384);
    // Riders are told when their base is destroyed, and end up without one.
    Level->DestroyActor(Base);
    EXPECT_THAT(TakeScriptLog(), ElementsAre("Detach", "BaseChange"));
    EXPECT_FALSE(Rider->Base);
}
