// Recording and playing demos of a level.

#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Net/KvChannel.h"
#include "Net/KvDemo.h"
#include "Net/KvPendingLevel.h"

// ---- Recording ---------------------------------------------------------------------------------------------

// Returns whether a demo contains an actor: on a server, everything that it would send to a client; on a
// client, what it has received.
static UBOOL IsRecorded(const ULevel* Level, INT Index, const UNetConnection* Connection, UBOOL IsClient)
{
    const AActor* Actor = Level->Actors(Index);
    // Actors before FirstDynamicActor are left out, except zone infos.
    if (!Actor || (Index < Level->FirstDynamicActor && !Actor->IsA(AZoneInfo::StaticClass())))
        return 0;
    // On a client, an actor without a remote role still counts if its own role is neither none nor
    // authority, because another machine then controls it.
    if (Actor->RemoteRole == ROLE_None &&
        !(IsClient && Actor->Role != ROLE_None && Actor->Role != ROLE_Authority))
        return 0;
    // A bNetTemp actor is recorded only until it is in SentOnceActors. The cast is needed just for
    // the search, which changes nothing.
    if (Actor->bNetTemp && Connection->SentOnceActors.IndexOf(const_cast<AActor*>(Actor)) != INDEX_NONE)
        return 0;
    // Rejects just one combination: an actor that isn't static although its class is by default.
    return Actor->bStatic || !Actor->GetClass()->GetDefaultActor()->bStatic;
}

INT ULevel::TickDemoRecord(FLOAT DeltaSeconds)
{
    guard(ULevel::TickDemo);
    // The demo is treated as a client, so the driver must already have its first client connection
    // here.
    UNetConnection* Connection = DemoRecDriver->ClientConnections(0);
    const UBOOL IsClient = GetLevelInfo()->NetMode == NET_Client;
    for (INT i = 0; i < Actors.Num(); i++)
    {
        if (!IsRecorded(this, i, Connection, IsClient))
            continue;
        UActorChannel* Channel = UActorChannel::Open(Connection, Actors(i));
        // An actor whose channel isn't ready is passed over, and gets another chance on the next
        // call.
        if (Channel && Channel->IsNetReady(0)) // Channel is null if all channels are in use
            Channel->RecordActor();
    }
    return 1;
    unguard;
}

// ---- Playback ----------------------------------------------------------------------------------------------

INT ULevel::TickDemoPlayback(FLOAT DeltaSeconds)
{
    guard(ULevel::TickDemoPlayback);
    const EConnectionState State = DemoRecDriver->ServerConnection->State;
    // Runs once per connection attempt, because it resets the value it tests. A connection that
    // closes at once also gets here, so the progress message doesn't stay on the screen.
    if (GetLevelInfo()->ProgressAction == PROGRESS_Connecting && State != USOCK_Pending)
    {
        for (ULevel* Level : {this, CastChecked<UGameEngine>(Engine)->GEntry})
            Level->GetLevelInfo()->ProgressAction = PROGRESS_None;
        Engine->SetProgress(TEXT(""), TEXT(""), 0);
    }
    // The end of playback shows as a closed connection. The first viewport then travels to the
    // entry level, so one must exist.
    if (State == USOCK_Closed)
    {
        checktext(Engine->Client && Engine->Client->Viewports.Num(), "Engine->Client->Viewports.Num()");
        Engine->SetClientTravel(Engine->Client->Viewports(0), TEXT("?entry"), 0, TRAVEL_Absolute);
    }
    return 1;
    unguard;
}

void ULevel::PlayDemo(const FURL& DemoURL, FOutputDevice& Ar)
{
    UGameEngine* Game = CastChecked<UGameEngine>(Engine);
    if (!Game->GetFirstViewport())
    {
        Ar.Logf(TEXT("Demo playback failed: %s"), LocalizeError(TEXT("DemoUnseen"), TEXT("Engine")));
        return;
    }
    // Must come before GPendingLevel is replaced below. An earlier pending level is therefore
    // cancelled even if this demo can't be opened.
    Game->CancelPending();
    auto* Pending = new (GetTransientPackage()) UDemoPlayPendingLevel(Game, DemoURL);
    // The constructor reports success by leaving a driver here. On success the engine keeps the
    // pending level; otherwise it is deleted below, after its error text has been read.
    if (Pending->DemoRecDriver)
    {
        Game->GPendingLevel = Pending;
        return;
    }
    Ar.Logf(TEXT("Demo playback failed: %s"), *Pending->Error);
    delete Pending;
}
