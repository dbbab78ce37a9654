// The network part of a level's tick. A client sends the moves of its player. A server sends each client the
// actors that are relevant to it, by priority, until the bandwidth is used up.

#include <algorithm>
#include "../Net/KvLogin.h"
#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Game/KvPlayerView.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"
#include "World/KvLightPath.h"

// ---- Client tick -------------------------------------------------------------------------------------------

void ULevel::TickNetClient(FLOAT DeltaSeconds)
{
    guard(ULevel::TickNetClient);
    const FCycleCounter Cycles(NetTickCycles);
    UNetConnection* Server = NetDriver->ServerConnection;
    if (Server->State == USOCK_Open)
    {
        guard(UpdateLocalActors);
        Server->ForEachChannel(
            [](UChannel* Open)
            {
                UActorChannel* Channel = Cast<UActorChannel>(Open);
                if (Channel && Channel->Actor && !Channel->Closing && Channel->Actor->GetPlayerPawn())
                    Channel->ReplicateActor();
            });
        unguard;
    }
    else if (Server->State == USOCK_Closed)
    {
        checktext(Engine->Client && Engine->Client->Viewports.Num(), "Engine->Client->Viewports.Num()");
        const UGameEngine* Game = Cast<UGameEngine>(Engine);
        const UBOOL IsLoggingIn = Game && Game->GPendingLevel;
        const FString Address = CanLogInAgain(Server) && !IsLoggingIn ? URL.String() : TEXT("?failed");
        Engine->SetClientTravel(Engine->Client->Viewports(0), *Address, 0, TRAVEL_Absolute);
    }
    unguard;
}

// ---- Relevance of actors to a client -----------------------------------------------------------------------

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

// Decides which actors a client can see
class FClientView
{
public:
    explicit FClientView(UNetConnection* InConnection);
    // iActor is the actor's index in the level's list.
    UBOOL IsRelevant(AActor* Actor, INT iActor) const;
    // a quick test for actors that are certainly irrelevant
    UBOOL IsSurelyIrrelevant(const AActor* Actor, INT iActor) const;

    INT GetPriority(AActor* Actor, UActorChannel* Channel) const;

    UNetConnection* Connection;
    APlayerPawn* Viewer;
    AActor* Target; // the pawn through whose eyes the client looks
    FVector Location, Direction;
    DOUBLE Time;

private:
    void LookAhead();
    FLOAT GetFacing(const AActor* Actor) const;
    // Window panes and invisible hulls are solid, but players see through them.
    UBOOL Sees(const FVector& Point) const { return HasLightPath(*Viewer->XLevel, Location, Point); }
    UBOOL IsHeard(const AActor* Actor) const;
    UBOOL IsKnownHidden(const AActor* Actor, INT iActor) const;
    UBOOL IsInSight(const AActor* Actor, INT iActor) const;

    UModel* Model;
    QWORD SeenZones;       // one bit for each zone of which the client may be able to see any part
    QWORD WarpedZones = 0; // the same for what the client sees through warp zones
};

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
    const FVector Speed = Viewer->Velocity + (Viewer->Base ? Viewer->Base->Velocity : FVector(0, 0, 0));
    const FVector Offset = Speed * (Connection->PassCount & 2 ? 0.4f : 0.9f);
    FCheckResult Hit;
    if (Viewer->XLevel->Model->LineCheck(Hit, nullptr, Location + Offset, Location, FVector(0, 0, 0), 0))
        Location += Offset;
    else
        Location += Offset * (0.99f * Hit.Time); // the viewpoint stops just in front of the wall
}

UBOOL FClientView::IsHeard(const AActor* Actor) const
{
    if (!Actor->AmbientSound)
        return 0;
    const FLOAT Radius = 25.f * (Actor->SoundRadius + 1);
    return (Actor->Location - Target->Location).SizeSquared() < 0.3f * Radius * Radius;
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

// ---- Priority and timing of updates ------------------------------------------------------------------------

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
    constexpr FLOAT MaxPriority = 2e9f;
    constexpr INT DelayFirstSendPenalty = 3000000;
    AActor* Sent = Channel && Channel->SentImage.Num()
                       ? reinterpret_cast<AActor*>(Channel->SentImage.GetData())
                       : nullptr;
    const FLOAT Age =
        Channel ? FLOAT(Time - Channel->LastReplicateTime) : Connection->Driver->SpawnPrioritySeconds;
    const FLOAT Urgency = (GetFacing(Actor) + 3) * Actor->GetNetPriority(Sent, Age, Connection->AverageLag);
    return appRound(Clamp(Urgency * 65536, -MaxPriority, MaxPriority)) -
           (Actor->bNetDelayFirstSend ? DelayFirstSendPenalty : 0);
}

// An actor that may need an update for a client
struct FActorPriority
{
    INT Priority;
    AActor* Actor;
    UActorChannel* Channel; // the actor's channel; null if the client doesn't have the actor
    INT iActor;             // the actor's index in the level's list

    bool operator<(const FActorPriority& Other) const { return Priority < Other.Priority; }
};

// Decides whether an actor's update is due: once per update interval. The clock of each actor is slightly
// shifted, so that not all updates are due in the same tick.
class FDueTimes
{
public:
    FDueTimes(DOUBLE InLast, DOUBLE InNow) : Last(InLast), Now(InNow) {}
    UBOOL IsDue(FLOAT Rate) const { return std::rint(Last * Rate) != std::rint(Now * Rate); }
    void Advance()
    {
        Last += 0.023;
        Now += 0.023;
    }

private:
    DOUBLE Last, Now;
};

// Collects all actors that are due for an update to one client
class FConsiderList
{
public:
    FConsiderList(ULevel* InLevel, FClientView& InView)
        : Level(InLevel)
        , View(InView)
        , Times(InView.Connection->LastPassTime, InView.Time)
        , MaxRate(InLevel->Engine->GetMaxTickRate())
    {
        guard(MakeConsiderList);
        const TArray<AActor*>& Actors = Level->Actors;
        List = new (GMem) FActorPriority[Actors.Num()];
        for (INT i = 0; i < Min(Actors.Num(), 2); i++)
            if (IsCandidate(Actors(i)))
                Add(i, FindChannel(Actors(i)));
        for (INT i = Level->FirstReplicatedActor; i < Actors.Num(); i++)
            if (IsCandidate(Actors(i)))
                Consider(i);
        unguard;
    }

    FActorPriority* List;
    INT Num = 0;

private:
    UBOOL IsCandidate(const AActor* Actor) const
    {
        return Actor && Actor->RelevancyTag != Level->RelevancyPass && Actor->RemoteRole != ROLE_None;
    }
    UActorChannel* FindChannel(AActor* Actor) const
    {
        UActorChannel** Channel = View.Connection->ActorChannelMap.Find(Actor);
        return Channel ? *Channel : nullptr;
    }
    void Add(INT iActor, UActorChannel* Channel)
    {
        AActor* Actor = Level->Actors(iActor);
        Actor->RelevancyTag = Level->RelevancyPass;
        List[Num++] = {View.GetPriority(Actor, Channel), Actor, Channel, iActor};
    }
    void Consider(INT iActor)
    {
        AActor* Actor = Level->Actors(iActor);
        if (Actor->bReplicateOnChangeOnly)
        {
            if (Times.IsDue(Actor->NetUpdateRate))
                ConsiderOnChange(iActor, FindChannel(Actor));
        }
        else if (!View.IsSurelyIrrelevant(Actor, iActor) || FindChannel(Actor))
        {
            // Delays the first update of a new actor, so that very short-lived actors are never sent.
            if (Actor->bNetDelayFirstSend &&
                Actor->TimeToLive > Actor->GetClass()->GetDefaultActor()->TimeToLive - 0.15f)
                return;
            const FLOAT Rate = Actor->UpdateFrequency(View.Viewer, View.Direction, View.Location);
            if (Rate >= MaxRate || Times.IsDue(Rate))
                Add(iActor, FindChannel(Actor));
        }
        Times.Advance();
    }
    // Considers an actor with bReplicateOnChangeOnly for an update. Skips it if the actor itself reports that
    // nothing has changed, and no earlier update was lost.
    void ConsiderOnChange(INT iActor, UActorChannel* Channel)
    {
        AActor* Actor = Level->Actors(iActor);
        if (Channel && Channel->SentImage.Num() && Channel->OpenResendDone && !Channel->ResendList.Num() &&
            Actor->CheckRecentChanges() &&
            Actor->NoVariablesToReplicate(reinterpret_cast<AActor*>(Channel->SentImage.GetData())))
            Channel->LastRelevantTime = View.Time;
        else
            Add(iActor, Channel);
    }

    ULevel* Level;
    FClientView& View;
    FDueTimes Times;
    FLOAT MaxRate;
};

// ---- Server tick -------------------------------------------------------------------------------------------

// Returns whether the actor is still relevant to the client. Closes the actor's channel if the actor has been
// irrelevant for long enough.
static UBOOL StaysRelevant(const FClientView& View, const FActorPriority& Candidate, UBOOL& IsRelevantNow)
{
    UActorChannel* Channel = Candidate.Channel;
    constexpr DOUBLE SureSeconds = 0.3;
    const DOUBLE Age = Channel ? View.Time - Channel->LastRelevantTime : 0;
    if (Channel && Age <= SureSeconds)
        return 1;
    IsRelevantNow = View.IsRelevant(Candidate.Actor, Candidate.iActor);
    if (IsRelevantNow || !Channel || Age < View.Connection->Driver->RelevantTimeout)
        return IsRelevantNow || Channel;
    Channel->Close();
    return 0;
}

INT ULevel::ServerTickClient(UNetConnection* Connection, FLOAT DeltaSeconds)
{
    guard(ULevel::ServerTickClient);
    checktext(Connection->State != USOCK_None, "Connection->State==USOCK_Pending || "
                                               "Connection->State==USOCK_Open || "
                                               "Connection->State==USOCK_Closed");
    constexpr DOUBLE SilentSeconds = 1.5;
    const DOUBLE Time = Connection->Driver->NetTime.GetDouble();
    if (!Connection->Actor || Connection->State != USOCK_Open || !Connection->IsNetReady(0) ||
        Time - Connection->RecvTime >= SilentSeconds)
        return 0;

    RelevancyPass++;
    Connection->PassCount++;
    for (AActor* Sent : Connection->SentOnceActors)
        Sent->RelevancyTag = RelevancyPass;
    FClientView View(Connection);
    if (!Connection->Actor) // finding the viewpoint runs script, which can destroy the pawn
        return 0;
    const FMemScope Scope(GMem);
    FConsiderList Due(this, View);
    Connection->LastPassTime = Time;

    guard(SortConsiderList);
    std::make_heap(Due.List, Due.List + Due.Num);
    unguard;
    INT NumReplicated = 0;
    guard(UpdateRelevant);
    for (; Due.Num && Connection->IsNetReady(0); Due.Num--)
    {
        std::pop_heap(Due.List, Due.List + Due.Num);
        const FActorPriority& Next = Due.List[Due.Num - 1];
        UBOOL IsRelevantNow = 0;
        if (Next.Actor->bDeleteMe || !StaysRelevant(View, Next, IsRelevantNow))
            continue;
        NumPV++;
        UActorChannel* Channel = Next.Channel ? Next.Channel : UActorChannel::Open(Connection, Next.Actor);
        if (!Channel || Channel->Closing)
            continue;
        if (IsRelevantNow)
            Channel->LastRelevantTime = Time + 0.2 * appFrand();
        if (!Channel->IsNetReady(0))
            continue;
        Channel->ReplicateActor();
        NumReplicated++;
    }
    unguard;
    return NumReplicated;
    unguard;
}

// Statistics that a client can request from the server with the message USERFLAG
enum EStatisticsFlags : INT
{
    STATS_Level = 1,
    STATS_Driver = 2,
};

static void SendStatistics(ULevel* Level)
{
    const auto ToMs = [](INT Cycles) { return DWORD(Cycles) * GSecondsPerCycle * 1000; };
    const UNetDriver* Driver = Level->NetDriver;
    if (std::ranges::none_of(Driver->ClientConnections, &UNetConnection::UserFlagWord))
        return;
    const INT NumClients = Driver->ClientConnections.Num();
    const INT NumActors =
        INT(std::ranges::count_if(Level->Actors, [](const AActor* Actor) { return Actor != nullptr; }));
    const FString LevelStatistics =
        FString::Printf(TEXT("r=%i cli=%i act=%03.1f (%i) net=%03.1f pv/c=%i rep/c=%i rpc/c=%i"),
                        appRound(Level->Engine->GetMaxTickRate()), NumClients, ToMs(Level->ActorTickCycles),
                        NumActors, ToMs(Level->NetTickCycles), Level->NumPV / NumClients,
                        Level->NumReps / NumClients, Level->NumRPC / NumClients);
    const FString DriverStatistics =
        FString::Printf(TEXT("snd=%02.1f recv=%02.1f"), ToMs(Driver->SendCycles), ToMs(Driver->RecvCycles));
    for (INT i = 0; i < Driver->ClientConnections.Num(); i++)
    {
        const UNetConnection* Client = Driver->ClientConnections(i);
        if (Client->Actor && Client->State == USOCK_Open && (Client->UserFlagWord & STATS_Level))
            Client->Actor->eventClientMessage(LevelStatistics, NAME_None, 0);
        if (Client->Actor && Client->State == USOCK_Open && (Client->UserFlagWord & STATS_Driver))
            Client->Actor->eventClientMessage(DriverStatistics, NAME_None, 0);
    }
}

void ULevel::TickNetServer(FLOAT DeltaSeconds)
{
    guard(ULevel::TickNetServer);
    const TArray<UNetConnection*>& Clients = NetDriver->ClientConnections;
    INT NumReplicated = 0;
    {
        const FCycleCounter Cycles(NetTickCycles);
        for (INT i = Clients.Num() - 1; i >= 0; i--)
            NumReplicated += ServerTickClient(Clients(i), DeltaSeconds);
    }
    if (appRound((TimeSeconds - FTime(DeltaSeconds)).GetDouble()) != appRound(TimeSeconds.GetDouble()))
        GLog->Logf(NAME_Title, LocalizeProgress(TEXT("RunningNet"), TEXT("Engine")), *GetLevelInfo()->Title,
                   *URL.Map, Clients.Num());
    if (NumReplicated)
        SendStatistics(this);
    unguard;
}
