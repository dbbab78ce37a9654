#pragma once
// Evaluates replication conditions for demos.

#include <utility>

#include "Actor/KvActor.h"
#include "Actor/KvZoneInfo.h"

// While an FDemoView exists, replication conditions of its actor are evaluated for a demo. A client's demo
// contains the level as the server has it, so the actor's roles are exchanged.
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
