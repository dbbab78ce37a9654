// The collision hash: divides space into cubes of 256 units, with a list of actors for each.

#include <cfloat>
#include "Engine.h"

// Links an actor to one cube of the collision hash. Each link belongs to two lists: that of the hash bucket
// to which the cube is assigned, and that of the actor.
struct FCollisionLink
{
    AActor* Actor; // the actor of this entry in the collision hash; null if the entry is unused
    FCollisionLink* Next;
    // Identifies the cube of space to which this entry of the collision hash belongs. A query searches one
    // cube after the other. The hash bucket of a cube can also contain entries of other cubes, and the query
    // skips these by their CellKey. In rare cases, two cubes in a bucket have the same key. The query then
    // tests some actors needlessly.
    INT CellKey;
    // The address of the pointer that leads to this link in the hash bucket's list: the head of the list, or
    // Next of the previous link. Removing this link changes that pointer.
    FCollisionLink** Previous;
    FCollisionLink* NextOfActor;
};

// The range of the collision hash's cubes that a box covers
struct FCubeRange
{
    INT Low[3], High[3];

    static constexpr INT NumCubes = 16384; // number of the collision hash's cubes along each axis
    // Returns the index of the cube that contains a coordinate, along one axis. The collision hash divides
    // space into cubes of 256 units. Cube 0 is at the lower edge of the world. Coordinates below the first
    // cube or above the last one give the index of that cube, and NaN gives 0.
    static INT GetCube(FLOAT Coordinate)
    {
        const FLOAT Cube = (Coordinate + 32768.f) * (1.f / 256.f);
        return !(Cube > 0.f) ? 0 : appRound(Min(Cube, FLOAT(NumCubes - 1)));
    }

    FCubeRange(const FVector& Min, const FVector& Max)
    {
        for (INT i = 0; i < 3; i++)
        {
            Low[i] = GetCube(Min.Component(i));
            // Makes the range contain at least one cube on each axis, even if the box has invalid coordinates
            // (NaN). Otherwise a range could be empty on the Z axis, but huge on the X and Y axes. Num would
            // then return 0, but a loop over the range would still run through all values of X and Y, which
            // takes long.
            High[i] = ::Max(GetCube(Max.Component(i)), Low[i]);
        }
    }
    SQWORD Num() const
    {
        SQWORD Result = 1;
        for (INT i = 0; i < 3; i++)
            Result *= Max(High[i] - Low[i] + 1, 0);
        return Result;
    }
};

class FCollisionHash : public FCollisionHashBase
{
public:
    FCollisionHash();
    ~FCollisionHash() override;
    void Tick() override {}
    void AddActor(AActor* Actor) override;
    void RemoveActor(AActor* Actor, UBOOL bFullScan) override;
    FCheckResult* ActorLineCheck(FMemStack& Mem, FVector End, FVector Start, FVector Extent,
                                 BYTE ExtraNodeFlags) override;
    FCheckResult* ActorPointCheck(FMemStack& Mem, FVector Location, FVector Extent,
                                  DWORD ExtraNodeFlags) override;
    FCheckResult* ActorRadiusCheck(FMemStack& Mem, FVector Location, FLOAT Radius,
                                   DWORD ExtraNodeFlags) override;
    FCheckResult* ActorEncroachmentCheck(FMemStack& Mem, AActor* Actor, FVector Location, FRotator Rotation,
                                         DWORD ExtraNodeFlags) override;
    void CheckActorNotReferenced(AActor* Actor) override;

private:
    static constexpr INT NumBuckets = 16384;
    static constexpr INT LinksPerBlock = 1024;
    // An actor that covers more cubes of the collision hash than this isn't stored in each of them. It is
    // stored in the list LargeActors, which every query searches.
    static constexpr INT MaxCubesOfActor = 2048;

    static void ShuffleTables();
    static FCubeRange GetCubes(AActor* Actor);

    FCollisionLink*& GetHashLink(INT X, INT Y, INT Z, INT& CellKey)
    {
        CellKey = X + Y * 256 + Z * 65536;
        return Buckets[HashX[X] ^ HashY[Y] ^ HashZ[Z]];
    }
    void AddLink(AActor* Actor, FCollisionLink*& Head, INT CellKey);
    void AllocateLinks();

    // These functions search the collision hash, and call Visit once for each actor in a part of space.
    template<class TVisit>
    void ForEachActor(const FCubeRange& Cubes, TVisit&& Visit);
    template<class TVisit>
    void ForEachActorAlong(const FVector& Start, const FVector& End, const FVector& Extent, TVisit&& Visit);
    template<class TVisit>
    void VisitCubes(const FCubeRange& Cubes, TVisit& Visit);
    template<class TVisit>
    void VisitAll(TVisit& Visit);
    template<class TVisit>
    static void VisitOnce(AActor* Actor, TVisit& Visit)
    {
        if (Actor->CollisionTag == CollisionTag)
            return;
        Actor->CollisionTag = CollisionTag;
        // An actor can still be in the collision hash after its flags have changed, so the flags are checked
        // here.
        if (Actor->bCollideActors && !Actor->bDeleteMe)
            Visit(Actor);
    }

    FCollisionLink* Buckets[NumBuckets] = {};
    // Actors that are too large for the collision grid: every query tests them.
    FCollisionLink* LargeActors = nullptr;
    // For each actor, its entries in the collision grid; the index is the actor's index in the object table.
    TArray<FCollisionLink*> ActorLinks;
    FCollisionLink* FreeLinks = nullptr;
    TArray<FCollisionLink*> LinkBlocks;

    static INT HashX[NumBuckets], HashY[NumBuckets], HashZ[NumBuckets];
    static INT Inited;
    static INT CollisionTag; // number of the current collision query; each visited actor stores it
};

INT FCollisionHash::HashX[NumBuckets], FCollisionHash::HashY[NumBuckets], FCollisionHash::HashZ[NumBuckets];
INT FCollisionHash::Inited = 0;
INT FCollisionHash::CollisionTag = 0;

FCollisionHashBase* GNewCollisionHash()
{
    void* Memory = appMalloc(sizeof(FCollisionHash), TEXT("FCollisionHash"));
    return Memory ? new (Memory) FCollisionHash : nullptr;
}

void FCollisionHash::ShuffleTables()
{
    for (INT i = 0; i < NumBuckets; i++)
        HashX[i] = HashY[i] = HashZ[i] = i;
    for (INT i = 0; i < NumBuckets; i++)
        for (INT* Table : {HashX, HashY, HashZ})
            std::swap(Table[i], Table[appRand() % NumBuckets]);
}

FCollisionHash::FCollisionHash()
{
    guard(FCollisionHash::FCollisionHash);
    if (!Inited)
        ShuffleTables();
    Inited = 1;
    unguard;
}

FCollisionHash::~FCollisionHash()
{
    for (FCollisionLink* Block : LinkBlocks)
        appFree(Block);
}

// ---- Adding and removing actors ----------------------------------------------------------------------------

FCubeRange FCollisionHash::GetCubes(AActor* Actor)
{
    const FBox Box = Actor->GetPrimitive()->GetCollisionBoundingBox(Actor, 1);
    return FCubeRange(Box.Min, Box.Max);
}

void FCollisionHash::AllocateLinks()
{
    FCollisionLink* Block = static_cast<FCollisionLink*>(
        appMalloc(LinksPerBlock * sizeof(FCollisionLink), TEXT("FCollisionLink")));
    LinkBlocks.AddItem(Block);
    for (INT i = 0; i < LinksPerBlock; i++)
        Block[i] = {nullptr, i + 1 < LinksPerBlock ? Block + i + 1 : nullptr, 0, nullptr, nullptr};
    FreeLinks = Block;
}

void FCollisionHash::AddLink(AActor* Actor, FCollisionLink*& Head, INT CellKey)
{
    if (!FreeLinks)
        AllocateLinks();
    FCollisionLink* Link = std::exchange(FreeLinks, FreeLinks->Next);
    FCollisionLink*& OfActor = ActorLinks(Actor->GetIndex());
    *Link = {Actor, Head, CellKey, &Head, OfActor};
    if (Head)
        Head->Previous = &Link->Next;
    Head = OfActor = Link;
}

void FCollisionHash::AddActor(AActor* Actor)
{
    guard(FCollisionHash::AddActor);
    checkthat(Actor->bCollideActors);
    if (Actor->bDeleteMe)
        return;
    CheckActorNotReferenced(Actor);
    if (Actor->GetIndex() >= ActorLinks.Num())
        ActorLinks.AddZeroed(Actor->GetIndex() + 1 - ActorLinks.Num());

    const FCubeRange Cubes = GetCubes(Actor);
    if (Cubes.Num() > MaxCubesOfActor)
        AddLink(Actor, LargeActors, 0);
    else
        for (INT X = Cubes.Low[0]; X <= Cubes.High[0]; X++)
            for (INT Y = Cubes.Low[1]; Y <= Cubes.High[1]; Y++)
                for (INT Z = Cubes.Low[2]; Z <= Cubes.High[2]; Z++)
                {
                    INT CellKey;
                    FCollisionLink*& Head = GetHashLink(X, Y, Z, CellKey);
                    AddLink(Actor, Head, CellKey);
                }
    Actor->HashLocation = Actor->Location;
    unguard;
}

// Removes the actor from the collision hash. ActorLinks lists the places where the hash stores the actor. So
// the search through the whole hash, for which bFullScan asks, is never necessary.
void FCollisionHash::RemoveActor(AActor* Actor, UBOOL bFullScan)
{
    guard(FCollisionHash::RemoveActor);
    checkthat(Actor->bCollideActors);
    if (Actor->bDeleteMe)
        return;
    if (!(Actor->Location == Actor->HashLocation))
        GLog->Logf(TEXT("%s moved without proper hashing"), Actor->GetFullName());
    CheckActorNotReferenced(Actor);
    unguard;
}

void FCollisionHash::CheckActorNotReferenced(AActor* Actor)
{
    guard(FCollisionHash::CheckActorNotReferenced);
    if (!ActorLinks.IsValidIndex(Actor->GetIndex()))
        return;
    FCollisionLink* Link = std::exchange(ActorLinks(Actor->GetIndex()), nullptr);
    while (Link)
    {
        *Link->Previous = Link->Next;
        if (Link->Next)
            Link->Next->Previous = Link->Previous;
        Link->Actor = nullptr;
        Link->Next = std::exchange(FreeLinks, Link);
        Link = Link->NextOfActor;
    }
    unguard;
}

// ---- Collision queries -------------------------------------------------------------------------------------

template<class TVisit>
void FCollisionHash::VisitCubes(const FCubeRange& Cubes, TVisit& Visit)
{
    for (INT X = Cubes.Low[0]; X <= Cubes.High[0]; X++)
        for (INT Y = Cubes.Low[1]; Y <= Cubes.High[1]; Y++)
            for (INT Z = Cubes.Low[2]; Z <= Cubes.High[2]; Z++)
            {
                INT CellKey;
                for (FCollisionLink* Link = GetHashLink(X, Y, Z, CellKey); Link; Link = Link->Next)
                    if (Link->CellKey == CellKey)
                        VisitOnce(Link->Actor, Visit);
            }
}

template<class TVisit>
void FCollisionHash::VisitAll(TVisit& Visit)
{
    for (FCollisionLink* Block : LinkBlocks)
        for (INT i = 0; i < LinksPerBlock; i++)
            if (Block[i].Actor)
                VisitOnce(Block[i].Actor, Visit);
}

template<class TVisit>
void FCollisionHash::ForEachActor(const FCubeRange& Cubes, TVisit&& Visit)
{
    CollisionTag++;
    if (Cubes.Num() > SQWORD(LinkBlocks.Num()) * LinksPerBlock)
        return VisitAll(Visit);
    VisitCubes(Cubes, Visit);
    for (FCollisionLink* Link = LargeActors; Link; Link = Link->Next)
        VisitOnce(Link->Actor, Visit);
}

// Visits the collision hash's cubes along a line, layer by layer along the line's longest axis.
template<class TVisit>
void FCollisionHash::ForEachActorAlong(const FVector& Start, const FVector& End, const FVector& Extent,
                                       TVisit&& Visit)
{
    const FVector Delta = End - Start;
    const FVector Size(std::fabs(Delta.X), std::fabs(Delta.Y), std::fabs(Delta.Z));
    const INT Axis = Size.X >= Size.Y && Size.X >= Size.Z ? 0 : Size.Y >= Size.Z ? 1 : 2;
    const FBox Whole = FBox(Start, Start) + End;
    const FCubeRange Cubes(Whole.Min - Extent, Whole.Max + Extent);
    constexpr FLOAT ShortLine = 512.f;
    // An extent as large as a level covers so many cubes in each layer that visiting them would take seconds.
    if (Size.Component(Axis) <= ShortLine ||
        FCubeRange(Start - Extent, Start + Extent).Num() > MaxCubesOfActor ||
        Cubes.High[Axis] - Cubes.Low[Axis] >= LinkBlocks.Num() * LinksPerBlock)
        return ForEachActor(Cubes, Visit);

    CollisionTag++;
    for (INT i = Cubes.Low[Axis]; i <= Cubes.High[Axis]; i++)
    {
        // Returns where the line reaches a given coordinate on its longest axis, as a fraction of the line: 0
        // is its start, and 1 is its end. Cube is the coordinate, measured in cubes of the collision hash.
        // They have a size of 256 units, and the origin of the world is at 128. So a Cube of 129 means the
        // coordinate 256.
        const auto TimeAt = [&](FLOAT Cube)
        {
            const FLOAT Position = (Cube - 128.f) * 256.f;
            return Clamp((Position - Start.Component(Axis)) / Delta.Component(Axis), 0.f, 1.f);
        };
        const FLOAT Reach = 0.51f + Extent.Component(Axis) / 256.f;
        const FVector A = Start + Delta * TimeAt(i > 0 ? i - Reach : -FLT_MAX);
        const FVector B = Start + Delta * TimeAt(i < FCubeRange::NumCubes - 1 ? i + Reach : FLT_MAX);
        const FBox Part = FBox(A, A) + B;
        FCubeRange Layer(Part.Min - Extent, Part.Max + Extent);
        Layer.Low[Axis] = Layer.High[Axis] = i;
        VisitCubes(Layer, Visit);
    }
    for (FCollisionLink* Link = LargeActors; Link; Link = Link->Next)
        VisitOnce(Link->Actor, Visit);
}

FCheckResult* FCollisionHash::ActorPointCheck(FMemStack& Mem, FVector Location, FVector Extent,
                                              DWORD ExtraNodeFlags)
{
    guard(FCollisionHash::ActorPointCheck);
    FCheckResult* Result = nullptr;
    ForEachActor(FCubeRange(Location - Extent, Location + Extent),
                 [&](AActor* Actor)
                 {
                     FCheckResult TestHit(1.f);
                     if (Actor->GetPrimitive()->PointCheck(TestHit, Actor, Location, Extent, 0))
                         return;
                     checktext(TestHit.Actor == Actor, "TestHit.Actor==Link->Actor");
                     TestHit.Next = Result;
                     Result = new (Mem) FCheckResult(TestHit);
                 });
    return Result;
    unguard;
}

FCheckResult* FCollisionHash::ActorRadiusCheck(FMemStack& Mem, FVector Location, FLOAT Radius,
                                               DWORD ExtraNodeFlags)
{
    guard(FCollisionHash::ActorRadiusCheck);
    FCheckResult* Result = nullptr;
    ForEachActor(FCubeRange(Location - FVector(Radius), Location + FVector(Radius)),
                 [&](AActor* Actor)
                 {
                     if ((Actor->Location - Location).SizeSquared() >= Radius * Radius)
                         return;
                     Result = new (Mem) FCheckResult(1.f, Result);
                     Result->Actor = Actor;
                 });
    return Result;
    unguard;
}

FCheckResult* FCollisionHash::ActorEncroachmentCheck(FMemStack& Mem, AActor* Actor, FVector Location,
                                                     FRotator Rotation, DWORD ExtraNodeFlags)
{
    guard(FCollisionHash::ActorEncroachmentCheck);
    checktext(Actor, "Actor!=NULL");
    const TScopedValue<FVector> Moved(Actor->Location, Location);
    const TScopedValue<FRotator> Turned(Actor->Rotation, Rotation);
    FCheckResult* Result = nullptr;
    FCheckResult** Tail = &Result;
    ForEachActor(GetCubes(Actor),
                 [&](AActor* Other)
                 {
                     FCheckResult TestHit(1.f);
                     if (Other == Actor || Other->IsMovingBrush() ||
                         Actor->GetPrimitive()->PointCheck(TestHit, Actor, Other->Location,
                                                           Other->GetCylinderExtent(), 0))
                         return;
                     TestHit.Actor = Other;
                     TestHit.Primitive = nullptr;
                     TestHit.Next = nullptr;
                     *Tail = new (Mem) FCheckResult(TestHit);
                     Tail = &(*Tail)->Next;
                 });
    return Result;
    unguard;
}

FCheckResult* FCollisionHash::ActorLineCheck(FMemStack& Mem, FVector End, FVector Start, FVector Extent,
                                             BYTE ExtraNodeFlags)
{
    guard(FCollisionHash::ActorLineCheck);
    FCheckResult* Result = nullptr;
    ForEachActorAlong(
        Start, End, Extent,
        [&](AActor* Actor)
        {
            FCheckResult TestHit(0.f);
            if (Actor->GetPrimitive()->LineCheck(TestHit, Actor, End, Start, Extent, ExtraNodeFlags))
                return;
            TestHit.Next = Result;
            Result = new (Mem) FCheckResult(TestHit);
        });
    return Result;
    unguard;
}
