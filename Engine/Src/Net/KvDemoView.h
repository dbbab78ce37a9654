#pragma once
// Evaluates replication conditions for demos.

#include <utility>

#include "Actor/KvActor.h"
#include "Actor/KvZoneInfo.h"

// Prepares an actor for being recorded in a demo, as long as this object exists. A demo contains what a
// server would send to a client. Script decides that with replication conditions, which test the actor's Role
// and RemoteRole. On a client, the values of these two are swapped. So if a client records the demo, this
// object swaps them back while the conditions are evaluated.
class FDemoView
{
public:
    explicit FDemoView(AActor* InActor) : Actor(InActor), IsClient(InActor->Level->NetMode == NET_Client)
    {
        Actor->bNetDemoRecording = 1;
        Actor->bClientDemoRecording = IsClient;
        SwapRoles();
    }
    ~FDemoView()
    {
        SwapRoles();
        Actor->bNetDemoRecording = Actor->bClientDemoRecording = 0;
    }
    FDemoView(const FDemoView&) = delete;
    FDemoView& operator=(const FDemoView&) = delete;

private:
    void SwapRoles()
    {
        if (IsClient)
            std::swap(Actor->Role, Actor->RemoteRole);
    }

    AActor* const Actor;
    const UBOOL IsClient;
};
