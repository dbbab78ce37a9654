// Connects a level's navigation points with the routes that pawns can take.

#include <algorithm>
#include <map>
#include <set>
#include <vector>
#include "KvLevelBuilder.h"
#include "Path/KvPathBuilder.h"

template<class T>
static TArray<T*> FindActors(ULevel* Level)
{
    TArray<T*> Found;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (T* Actor = Cast<T>(Level->Actors(i)); Actor && !Actor->bDeleteMe)
            Found.AddItem(Actor);
    return Found;
}

// Gives each item its own navigation point, so that bots can find a route to it.
static void MarkItems(ULevel* Level)
{
    for (AInventory* Item : FindActors<AInventory>(Level))
    {
        AActor* Spot = Level->SpawnActor(AInventorySpot::StaticClass(), NAME_None, nullptr, nullptr,
                                         Item->Location, FRotator(0, 0, 0), nullptr, 1);
        if (!Spot)
            continue;
        static_cast<AInventorySpot*>(Spot)->SpotItem = Item;
        Item->MarkerSpot = static_cast<AInventorySpot*>(Spot);
    }
}

// Disables the collision of movers while this object exists. Otherwise closed doors would separate the
// navigation network.
class FOpenDoors
{
public:
    explicit FOpenDoors(ULevel* Level) : Movers(FindActors<AMover>(Level))
    {
        for (AMover* Mover : Movers)
        {
            Collided.AddItem(Mover->bCollideActors);
            Mover->SetCollision(0, Mover->bBlockActors, Mover->bBlockPlayers);
        }
    }
    ~FOpenDoors()
    {
        for (INT i = 0; i < Movers.Num(); i++)
            Movers(i)->SetCollision(Collided(i), Movers(i)->bBlockActors, Movers(i)->bBlockPlayers);
    }
    FOpenDoors(const FOpenDoors&) = delete;
    FOpenDoors& operator=(const FOpenDoors&) = delete;

private:
    const TArray<AMover*> Movers;
    TArray<UBOOL> Collided;
};

// Moves those edges to the front without which the network would fall apart. A point has room for only 16
// edges in each direction, and the shortest ones are added first. So 17 items in a corner would fill each
// other's lists, and no route would lead to them.
static void PutBridgesFirst(TArray<FReachSpec>& Specs)
{
    using FEnds = std::pair<const AActor*, const AActor*>;
    std::set<FEnds> All, Bridges;
    for (const FReachSpec& Spec : Specs)
        All.insert({Spec.Start, Spec.End});
    std::map<const AActor*, const AActor*> Links; // each link leads to another point of the same group
    const auto GetGroup = [&](const AActor* Point)
    {
        while (Links.contains(Point))
            Point = Links[Point];
        return Point;
    };
    for (const FReachSpec& Spec : Specs)
        if (const AActor* A = GetGroup(Spec.Start), *B = GetGroup(Spec.End);
            A != B && All.contains({Spec.End, Spec.Start}))
        {
            Links[A] = B;
            Bridges.insert({Spec.Start, Spec.End});
            Bridges.insert({Spec.End, Spec.Start});
        }
    std::stable_partition(Specs.begin(), Specs.end(),
                          [&](const FReachSpec& Spec) {
                              return Bridges.contains({Spec.Start, Spec.End});
                          });
}

static TArray<FReachSpec> FindReachSpecs(ULevel* Level)
{
    constexpr FLOAT Range2 = 800 * 800;
    std::vector<ANavigationPoint*> Points;
    for (ANavigationPoint* Point : FindActors<ANavigationPoint>(Level))
        // The scout can't walk to or from a LiftCenter, because its lift may be elsewhere.
        // AddLiftsAndTeleporters adds these edges.
        if (!Point->IsA(ALiftCenter::StaticClass()))
            Points.push_back(Point);
    FPathBuilder Builder;
    Builder.getScout(Level);
    TArray<FReachSpec> Specs;
    std::set<std::pair<const AActor*, const AActor*>> Joined;
    const auto AddSpecs = [&]
    {
        for (size_t i = 0; i < Points.size(); i++)
        {
            GWarn->StatusUpdatef(INT(i), INT(Points.size()), TEXT("Joining points"));
            ANavigationPoint* Start = Points[i];
            for (ANavigationPoint* End : Points)
                if (FReachSpec Spec = {};
                    Start != End && (End->Location - Start->Location).SizeSquared() <= Range2 &&
                    !Joined.contains({Start, End}) && Spec.defineFor(Start, End, Builder.GetScoutPawn()))
                {
                    Specs.AddItem(Spec);
                    Joined.insert({Start, End});
                }
        }
    };
    {
        const FOpenDoors Doors(Level);
        AddSpecs();
    }
    if (FindActors<AMover>(Level).Num()) // a mover can also be a bridge, which carries pawns
        AddSpecs();
    Builder.ReleaseScout();
    std::stable_sort(Specs.begin(), Specs.end(),
                     [](const FReachSpec& A, const FReachSpec& B) { return A.Distance < B.Distance; });
    PutBridgesFirst(Specs);
    return Specs;
}

static UBOOL HasMoverBetween(ULevel* Level, const FReachSpec& Spec)
{
    FCheckResult Hit(1.f);
    return !Level->SingleLineCheck(Hit, nullptr, Spec.End->Location, Spec.Start->Location, TRACE_Movers);
}

static void AddSpecialReachSpec(ULevel* Level, ANavigationPoint* Start, ANavigationPoint* End)
{
    AddReachSpec(Level, {.Distance = appRound((End->Location - Start->Location).Size()),
                         .Start = Start,
                         .End = End,
                         .CollisionRadius = 18,
                         .CollisionHeight = 39,
                         .ReachFlags = REACH_Special,
                         .bPruned = 0});
}

static void AddLiftsAndTeleporters(ULevel* Level)
{
    for (ALiftCenter* Center : FindActors<ALiftCenter>(Level))
        for (ALiftExit* Exit : FindActors<ALiftExit>(Level))
            if (Center->LiftTag != NAME_None && Center->LiftTag == Exit->LiftTag)
            {
                AddSpecialReachSpec(Level, Center, Exit);
                AddSpecialReachSpec(Level, Exit, Center);
            }
    const TArray<ATeleporter*> Teleporters = FindActors<ATeleporter>(Level);
    for (ATeleporter* Start : Teleporters)
        for (ATeleporter* End : Teleporters)
            if (Start != End && Start->URL.Len() && Start->URL == *End->Tag)
                AddSpecialReachSpec(Level, Start, End);
}

void LinkPoints(ULevel* Level)
{
    guard(LinkPoints);
    const UBOOL WasEditor = std::exchange(GIsEditor, 1), HadCollision = Level->Hash != nullptr;
    FPathBuilder().undefinePaths(Level);
    MarkItems(Level);
    if (!HadCollision)
        Level->SetActorCollision(1);

    TArray<FReachSpec> Specs = FindReachSpecs(Level);
    AddLiftsAndTeleporters(Level);
    for (FReachSpec& Spec : Specs)
    {
        if (HasMoverBetween(Level, Spec))
            Spec.ReachFlags |= REACH_Door;
        AddReachSpec(Level, Spec);
    }
    ListNavigationPoints(Level);

    if (!HadCollision)
        Level->SetActorCollision(0);
    Level->CleanupDestroyed(1);
    GIsEditor = WasEditor;
    unguard;
}

void PlacePoints(ULevel* Level)
{
    guard(PlacePoints);
    Level->SetActorCollision(1);
    {
        const FOpenDoors Doors(Level);
        FPathBuilder().buildPaths(Level);
    }
    Level->SetActorCollision(0);
    LinkPoints(Level);
    unguard;
}
