// The network part of a level's tick. A client sends the moves of its player. A server sends each client the
// actors that are relevant to it, by priority, until the bandwidth is used up.

#include <algorithm>
#include "../Net/KvLogin.h"
#include "Game/KvGameEngine.h"
#include "KvClientView.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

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

// ---- Actors that are due for an update ---------------------------------------------------------------------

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
        constexpr DOUBLE Shift = 0.023;
        Last += Shift;
        Now += Shift;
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
        constexpr INT NumFixedActors = 2; // the level info and the builder brush
        const TArray<AActor*>& Actors = Level->Actors;
        List = new (GMem) FActorPriority[Actors.Num()];
        for (INT i = 0; i < Min(Actors.Num(), NumFixedActors); i++)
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
            constexpr FLOAT FirstSendDelay = 0.15f;
            if (Actor->bNetDelayFirstSend &&
                Actor->TimeToLive > Actor->GetClass()->GetDefaultActor()->TimeToLive - FirstSendDelay)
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
    constexpr DOUBLE MaxExtraSeconds = 0.2; // distributes the next tests of relevance over several ticks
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
            Channel->LastRelevantTime = Time + MaxExtraSeconds * appFrand();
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
