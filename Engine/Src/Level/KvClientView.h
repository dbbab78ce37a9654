#pragma once
// Decides which actors a server sends to a client, and in which order.

#include "Engine.h"
#include "Net/KvChannel.h"
#include "World/KvLightPath.h"

// What the player of a client sees and hears during one replication pass
class FClientView
{
public:
    explicit FClientView(UNetConnection* InConnection);
    // iActor is the actor's index in the level's list.
    UBOOL IsRelevant(AActor* Actor, INT iActor) const;
    // a quick test for actors that are certainly irrelevant
    UBOOL IsSurelyIrrelevant(const AActor* Actor, INT iActor) const;
    // Returns how urgent an update of the actor is. Channel is null if the client doesn't have the actor.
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
