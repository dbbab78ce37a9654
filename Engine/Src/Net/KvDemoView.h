#pragma once
// How a recording looks at the level.

#include <utility>

#include "Actor/KvActor.h"
#include "Actor/KvZoneInfo.h"

// While it lives, the conditions of an actor's script decide for a demo. A client's level is recorded as its server has it,
// so there the actor's roles change places.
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
