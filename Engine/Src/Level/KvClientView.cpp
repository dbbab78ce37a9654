#include "KvClientView.h"
#include "Net/KvNetDriver.h"
#include "View/KvPlayerView.h"
#include "World/KvLightPath.h"

static UBOOL IsInZones(const FPointRegion& Region, QWORD Zones)
{
    return Zones >> Region.ZoneNumber % MAX_ZONES & 1;
}

static const APawn* GetPawn(const AActor* Actor)
{
    return Actor->bPawnActor ? Cast<APawn>(Actor) : nullptr;
}

// Returns the point of a pawn that others can see above a low wall or the edge of a pool.
static FVector GetHead(const APawn* Pawn)
{
    return Pawn->Location + FVector(0, 0, Pawn->EyeHeight);
}

// ---- Viewpoint ---------------------------------------------------------------------------------------------

FClientView::FClientView(UNetConnection* InConnection)
    : Connection(InConnection)
    , Viewer(InConnection->Actor)
    , Time(InConnection->Driver->NetTime.GetDouble())
    , Model(Viewer->XLevel->Model)
{
    const FPlayerView View(Viewer);
    Target = View.Actor;
    Location = View.Location;
    if (Connection->PassCount & 1)
        LookAhead();
    Direction = Viewer->Rotation.Vector();

    if (const INT NumNew = Viewer->XLevel->Actors.Num() - Connection->HidingNodes.Num(); NumNew > 0)
        Connection->HidingNodes.AddZeroed(NumNew);
    const INT Zone = Model->PointRegion(Viewer->Level, Location).ZoneNumber;
    SeenZones = Zone ? Model->Zones[Zone].Visibility | 1 : ~QWORD(0);
    for (const FZoneProperties& Properties : Model->Zones)
        if (const AWarpZoneInfo* Warp = Cast<AWarpZoneInfo>(Properties.ZoneActor);
            Warp && Warp->OtherZone && IsInZones(Warp->Region, SeenZones))
            WarpedZones |= Model->Zones[Warp->OtherZone->Region.ZoneNumber % MAX_ZONES].Visibility;
}

// Moves the viewpoint ahead, so that actors exist on the client before they come into view.
void FClientView::LookAhead()
{
    constexpr FLOAT ShortTime = 0.4f, LongTime = 0.9f; // how far ahead in seconds, in turn
    const FVector Speed = Viewer->Velocity + (Viewer->Base ? Viewer->Base->Velocity : FVector(0, 0, 0));
    const FVector Offset = Speed * (Connection->PassCount & 2 ? ShortTime : LongTime);
    FCheckResult Hit;
    if (Viewer->XLevel->Model->LineCheck(Hit, nullptr, Location + Offset, Location, FVector(0, 0, 0), 0))
        Location += Offset;
    else
        Location += Offset * (0.99f * Hit.Time); // the viewpoint stops just in front of the wall
}

// ---- Relevance ---------------------------------------------------------------------------------------------

// Returns whether a line crosses the polygon of a solid BSP node. Then the line is blocked, and the BSP tree
// needn't be searched. The polygon's vertices can be in either order.
static UBOOL IsBlockedByNode(const UModel* Model, INT iNode, const FVector& Start, const FVector& End)
{
    if (!Model->Nodes.IsValidIndex(iNode))
        return 0;
    const FBspNode& Node = Model->Nodes(iNode);
    const FLOAT Before = Node.Plane.PlaneDot(Start), Behind = Node.Plane.PlaneDot(End);
    if (Before * Behind >= 0 || !Node.IsSolid())
        return 0;
    const FVector Point = Start + (End - Start) * (Before / (Before - Behind));
    const FVert* Corners = &Model->Verts(Node.iFirstVert);
    FVector Last = Model->Points(Corners[Node.NumVertices - 1].iPoint) - Point;
    FLOAT FirstSide = 0;
    for (INT i = 0; i < Node.NumVertices; i++)
    {
        const FVector Next = Model->Points(Corners[i].iPoint) - Point;
        const FLOAT Side = (Last ^ Next) | Node.Plane;
        if (!i)
            FirstSide = Side;
        if (Side * FirstSide <= 0)
            return 0;
        Last = Next;
    }
    return 1;
}

UBOOL FClientView::IsHeard(const AActor* Actor) const
{
    if (!Actor->AmbientSound)
        return 0;
    constexpr FLOAT UnitsPerStep = 25; // world units for each step of SoundRadius
    constexpr FLOAT LoudPart2 = 0.3f;  // square of the part of the radius in which the sound is loud enough
    const FLOAT Radius = UnitsPerStep * (Actor->SoundRadius + 1);
    return (Actor->Location - Target->Location).SizeSquared() < LoudPart2 * Radius * Radius;
}

// A quick test whether an actor is certainly invisible: its zone can't be seen, or the wall that hid it the
// last time still hides it. For movers, only the zone counts, because a mover's location can be inside of its
// own walls.
UBOOL FClientView::IsKnownHidden(const AActor* Actor, INT iActor) const
{
    const auto IsHidden = [&](const FVector& Point, const FPointRegion& Region)
    {
        return !IsInZones(Region, SeenZones) ||
               (!Actor->Brush && IsBlockedByNode(Model, Connection->HidingNodes(iActor), Location, Point));
    };
    const APawn* Pawn = GetPawn(Actor);
    return !IsInZones(Actor->Region, WarpedZones) && IsHidden(Actor->Location, Actor->Region) &&
           (!Pawn || IsHidden(GetHead(Pawn), Pawn->HeadRegion));
}

UBOOL FClientView::IsInSight(const AActor* Actor, INT iActor) const
{
    // Number of replication passes from one search for a hiding wall to the next. In a replication pass, the
    // server selects the actors to send to a client. It leaves out actors that a wall hides from the client's
    // player. To recognise them quickly in later passes, it searches for this wall and stores it. The search
    // is slow and doesn't always find a wall, so it doesn't run in every pass.
    constexpr INT SearchInterval = 4;
    if (IsKnownHidden(Actor, iActor))
        return 0;
    const APawn* Pawn = GetPawn(Actor);
    if (Actor->Brush || IsInZones(Actor->Region, WarpedZones) || Sees(Actor->Location) ||
        (Pawn && Sees(GetHead(Pawn))))
        return 1;
    if ((Connection->PassCount + iActor) % SearchInterval == 0)
    {
        FCheckResult Hit;
        Model->LineCheck(Hit, nullptr, Actor->Location, Location, FVector(0, 0, 0), 0);
        const FVector Behind = Hit.Location + (Actor->Location - Location).SafeNormal() * 2.f;
        if (const FBspNode* Node = Hit.BspNode(0); Node && !HasLightPath(*Viewer->XLevel, Behind, Behind))
            Connection->HidingNodes(iActor) = INT(Node - &Model->Nodes(0));
    }
    return 0;
}

UBOOL FClientView::IsSurelyIrrelevant(const AActor* Actor, INT iActor) const
{
    return !Actor->Owner && !Actor->AmbientSound && !Actor->bReplicateOnChangeOnly &&
           Actor->Instigator != Target && Actor != Target && Actor != Viewer && IsKnownHidden(Actor, iActor);
}

UBOOL FClientView::IsRelevant(AActor* Actor, INT iActor) const
{
    if (Actor->bReplicateOnChangeOnly || Actor->IsOwnedBy(Target) || Actor->IsOwnedBy(Viewer) ||
        Actor->Instigator == Target || IsHeard(Actor))
        return 1;
    if (Actor->Owner && Actor->Owner->bPawnActor && static_cast<APawn*>(Actor->Owner)->Weapon == Actor)
        return IsRelevant(Actor->Owner, iActor);
    if ((Actor->bHidden || Actor->bOnlyOwnerSee) && !Actor->bBlockPlayers && !Actor->AmbientSound)
        return 0;
    return IsInSight(Actor, iActor);
}

// ---- Priority ----------------------------------------------------------------------------------------------

// Returns 1 for an actor in the centre of the view, -1 for one directly behind
FLOAT FClientView::GetFacing(const AActor* Actor) const
{
    if (Actor->bReplicateOnChangeOnly)
        return 0;
    if (Actor == Viewer->Weapon)
        return 1;
    if (Actor->RemoteRole < ROLE_Simulated && Actor->Physics != PHYS_None)
        return 0;
    const FVector Offset = Actor->Location - Location;
    const FLOAT Ahead = Offset | Direction;
    return Ahead > 0 ? Ahead / Offset.Size() : Ahead < 0 ? -1 : 0;
}

INT FClientView::GetPriority(AActor* Actor, UActorChannel* Channel) const
{
    // An actor in the centre of the view has the weight 4, and one behind the player has 2.
    constexpr FLOAT SideWeight = 3;
    constexpr FLOAT Precision = 65536, MaxPriority = 2e9f; // the priority is a fixed-point number
    constexpr INT DelayFirstSendPenalty = 3000000;
    AActor* Sent = Channel && Channel->SentImage.Num()
                       ? reinterpret_cast<AActor*>(Channel->SentImage.GetData())
                       : nullptr;
    const FLOAT Age =
        Channel ? FLOAT(Time - Channel->LastReplicateTime) : Connection->Driver->SpawnPrioritySeconds;
    const FLOAT Urgency =
        (GetFacing(Actor) + SideWeight) * Actor->GetNetPriority(Sent, Age, Connection->AverageLag);
    return appRound(Clamp(Urgency * Precision, -MaxPriority, MaxPriority)) -
           (Actor->bNetDelayFirstSend ? DelayFirstSendPenalty : 0);
}
