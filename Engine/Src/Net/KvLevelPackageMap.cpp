// References to objects in network packets: objects of shared packages are sent as indices, and replicated
// actors as the index of their channel.

#include "Actor/KvActor.h"
#include "Net/KvChannel.h"

// Returns the object if it is an actor that exists on clients only through replication, else null
static AActor* CastToReplicatedActor(UObject* Object)
{
    AActor* Actor = Cast<AActor>(Object);
    return Actor && !Actor->bStatic && !Actor->bNoDelete ? Actor : nullptr;
}

static UActorChannel* FindChannel(const UNetConnection* Connection, AActor* Actor)
{
    UActorChannel* const* Channel = Connection->ActorChannelMap.Find(Actor);
    return Channel ? *Channel : nullptr;
}

UBOOL UPackageMapLevel::CanSerializeObject(UObject* Object)
{
    AActor* Actor = CastToReplicatedActor(Object);
    return !Actor || FindChannel(Connection, Actor);
}

// Writes a reference to an object. Returns whether the other end can already know the object.
static UBOOL WriteObject(UPackageMapLevel* Map, FArchive& Ar, UObject* Object)
{
    DWORD Number = 0; // channel 0 stands for no object
    BYTE IsChannel = 1;
    UBOOL Result = 1;
    if (AActor* Actor = CastToReplicatedActor(Object))
    {
        const UActorChannel* Channel = FindChannel(Map->Connection, Actor);
        Number = Channel ? Channel->ChIndex : 0;
        Result = Channel && Channel->OpenAcknowledged;
    }
    else if (const INT Index = Map->ObjectToIndex(Object); Index != INDEX_NONE)
    {
        Number = Index;
        IsChannel = 0;
    }
    Ar.SerializeBits(&IsChannel, 1);
    Ar.SerializeInt(Number, IsChannel ? MAX_CHANNELS : Map->GetMaxObjectIndex());
    return Result;
}

static UObject* ReadObject(UPackageMapLevel* Map, FArchive& Ar)
{
    DWORD Number = 0;
    BYTE IsChannel = 0;
    Ar.SerializeBits(&IsChannel, 1);
    Ar.SerializeInt(Number, IsChannel ? MAX_CHANNELS : Map->GetMaxObjectIndex());
    if (Ar.IsError())
        return nullptr;
    if (!IsChannel)
    {
        UObject* Object = Map->IndexToObject(INT(Number), 1);
        return CastToReplicatedActor(Object) ? nullptr : Object;
    }
    const UChannel* Channel = Number && Number < MAX_CHANNELS ? Map->Connection->Channels[Number] : nullptr;
    if (!Channel || Channel->ChType != CHTYPE_Actor || Channel->Closing)
        return nullptr;
    return static_cast<const UActorChannel*>(Channel)->Actor;
}

UBOOL UPackageMapLevel::SerializeObject(FArchive& Ar, UClass* Class, UObject*& Object)
{
    guard(UPackageMapLevel::SerializeObject);
    if (!Ar.IsLoading())
        return WriteObject(this, Ar, Object);
    Object = ReadObject(this, Ar);
    if (Object && !Object->IsA(Class))
    {
        GLog->Logf(NAME_DevNet, TEXT("Forged object: got %s, expecting %s"), Object->GetFullName(),
                   Class->GetFullName());
        Object = nullptr;
    }
    return 1;
    unguardf((TEXT("(%s %s)"), Class ? Class->GetFullName() : TEXT("None"),
              Object ? Object->GetFullName() : TEXT("None")));
}
