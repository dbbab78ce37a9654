// Actor channels: the link between a channel and its actor.

#include "Actor/KvPawn.h"
#include "Level/KvLevel.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

void UActorChannel::StaticConstructor()
{
    ChannelClasses[CHTYPE_Actor] = GetClass();
    ChType = CHTYPE_Actor;
}

void UActorChannel::Init(UNetConnection* InConnection, INT InChIndex, UBOOL InOpenedLocally)
{
    guard(UActorChannel::Init);
    Super::Init(InConnection, InChIndex, InOpenedLocally);
    const UNetDriver* Driver = Connection->Driver;
    Level = Driver->NotifyTarget->NotifyGetLevel();
    LastRelevantTime = Driver->NetTime.GetDouble();
    LastReplicateTime = LastRelevantTime - Driver->SpawnPrioritySeconds;
    unguard;
}

// ---- Attaching and detaching actors ------------------------------------------------------------------------

UActorChannel* UActorChannel::Open(UNetConnection* InConnection, AActor* InActor)
{
    guard(UActorChannel::Open);
    if (UActorChannel** Known = InConnection->ActorChannelMap.Find(InActor))
        return *Known;
    UPackageMap* Map = InConnection->PackageMap;
    if (Map->ObjectToIndex(InActor->GetClass()) == INDEX_NONE)
        return nullptr;
    if ((InActor->bStatic || InActor->bNoDelete) && Map->ObjectToIndex(InActor) == INDEX_NONE)
        return nullptr;
    UActorChannel* Channel = static_cast<UActorChannel*>(InConnection->CreateChannel(CHTYPE_Actor, 1));
    if (Channel)
        Channel->SetChannelActor(InActor);
    return Channel;
    unguard;
}

// Initialises SentImage with the class defaults. Two kinds of values are always sent, because the other end can start
// with others: config members can have other defaults there, and actors of the map begin as the map has them.
static void InitSentImage(UActorChannel* Channel)
{
    UClass* Class = Channel->ActorClass;
    TArray<BYTE>& Image = Channel->SentImage;
    Image.AddZeroed(Class->Defaults.Num());
    UObject::InitProperties(Image.GetData(), Image.Num(), Class, nullptr, 0);
    const UBOOL IsInMap = Channel->Actor->bStatic || Channel->Actor->bNoDelete;
    for (INT i = 0; i < Class->ReplicatedElements.Num(); i++)
        if (IsInMap || (Class->ReplicatedElements(i).Property->PropertyFlags & PROP_Config))
            Channel->UncertainList.AddItem(i);
}

// Attaches an actor to this channel. Detaches it from an older channel: the server can open a new channel for
// an actor before the closing of the old one has arrived here.
void UActorChannel::SetChannelActor(AActor* InActor)
{
    guard(UActorChannel::SetChannelActor);
    checktext(!Closing, "!Closing");
    checktext(!Actor, "Actor==NULL");
    if (UActorChannel** Old = Connection->ActorChannelMap.Find(InActor))
        (*Old)->ForgetActor();
    Actor = InActor;
    ActorClass = Actor->GetClass();
    Connection->ActorChannelMap.Set(Actor, this);

    const FClassNetCache* Cache = Connection->PackageMap->GetClassNetCache(ActorClass);
    checktext(Cache, "ClassCache");
    ConditionCache.AddZeroed(Cache->GetRepConditionCount());
    if (!Actor->bNetTemp)
        InitSentImage(this);
    Retirements.Add(ActorClass->ReplicatedElements.Num());
    unguard;
}

// Called when the other end loses an actor. Its references to this actor become None then, and stay so if it gets the
// actor again. So they count as changed.
static void DistrustReferences(const UNetConnection* Connection, const AActor* Lost)
{
    for (UChannel* Open : Connection->OpenChannels)
    {
        UActorChannel* Channel = Cast<UActorChannel>(Open);
        for (INT i = 0; Channel && Channel->SentImage.Num() && i < Channel->Retirements.Num(); i++)
        {
            const auto& [Property, Index] = Channel->ActorClass->ReplicatedElements(i);
            const BYTE* Sent = &Channel->SentImage(Property->Offset + Index * Property->ElementSize);
            if ((Property->ValueKind & ~VALUE_StaticArray) == VALUE_Object &&
                *reinterpret_cast<AActor* const*>(Sent) == Lost)
                Channel->UncertainList.AddUnique(i);
        }
    }
}

// Removes a channel from ActorChannelMap, in which the connection finds the channel of an actor. Does nothing
// for a closing channel: it was removed when it began to close, and its pointer to the actor may be invalid
// by now.
static void RemoveFromChannelMap(UActorChannel* Channel)
{
    if (!Channel->Actor || Channel->Closing)
        return;
    UActorChannel** Entry = Channel->Connection->ActorChannelMap.Find(Channel->Actor);
    if (Entry && *Entry == Channel)
        Channel->Connection->ActorChannelMap.Remove(Channel->Actor);
    // Only the end that sends the actor must know this. The other end keeps actors that are sent only once: these have
    // no SentImage. When a connection ends, the classes of other channels may be destroyed already.
    if (Channel->OpenedLocally && Channel->SentImage.Num() && Channel->Connection->State == USOCK_Open)
        DistrustReferences(Channel->Connection, Channel->Actor);
}

void UActorChannel::ForgetActor()
{
    RemoveFromChannelMap(this);
    Actor = nullptr;
    Unusable = 1;
}

// ---- Closing, destruction and status text ------------------------------------------------------------------

void UActorChannel::SetClosingFlag()
{
    guard(UActorChannel::SetClosingFlag);
    RemoveFromChannelMap(this);
    Super::SetClosingFlag();
    unguard;
}

void UActorChannel::Close()
{
    guard(UActorChannel::Close);
    Super::Close();
    ForgetActor();
    unguard;
}

// Destroys the actor that a client has received through this channel, because the channel is being destroyed.
// If the actor is the local player's pawn, closes the connection instead. Keeps actors with bNetTemp, such as
// projectiles: the server sends them only once and then closes their channel, but they live on at the client.
// Also keeps all actors while the level itself is being destroyed.
static void DestroyReplicatedActor(UActorChannel* Channel)
{
    guard(DestroyChannelActor);
    AActor* Actor = Channel->Actor;
    ULevel* Level = Channel->Level;
    if (!Actor || !Level || Actor->bNetTemp || ((Actor->GetFlags() | Level->GetFlags()) & RF_DestroyCalled))
        return;
    checktext(Actor->IsValid(), "!Actor || Actor->IsValid()");
    checktext(Level->IsValid(), "Level->IsValid()");
    if (static_cast<const AActor*>(Channel->Connection->Actor) == Actor)
        Channel->Connection->State = USOCK_Closed;
    else
        Level->DestroyActor(Actor, 1);
    unguard;
}

void UActorChannel::Destroy()
{
    guard(UActorChannel::Destroy);
    checkthat(Connection);
    if (RouteDestroy())
        return;
    checktext(Connection->Channels[ChIndex] == this, "Connection->Channels[ChIndex]==this");
    SetClosingFlag();
    if (SentImage.Num())
    {
        checkthat(ActorClass);
        ExitProperties(SentImage.GetData(), ActorClass);
        SentImage.Empty();
    }
    if (Connection->Driver->ServerConnection)
        DestroyReplicatedActor(this);
    else if (Actor && !OpenAcknowledged)
        Connection->SentOnceActors.RemoveItem(Actor); // the client may lack the actor: sends it again
    Super::Destroy();
    unguard;
}

void UActorChannel::Tick()
{
    guard(UActorChannel::Tick);
    Super::Tick();
    unguard;
}

FString UActorChannel::Describe()
{
    if (Closing || !Actor)
        return FString(TEXT("Actor=None ")) + Super::Describe();
    return FString::Printf(TEXT("Actor=%s (Role=%i RemoteRole=%i) "), Actor->GetFullName(), Actor->Role,
                           Actor->RemoteRole) +
           Super::Describe();
}
