// The receiving end of an actor channel: spawns the actor, sets its properties, and runs function calls. The
// data is untrusted: it can change only what replication allows, and never more than one actor.
//
// The resulting events can destroy the actor at any time. The channel then has no actor any more.

#include <cmath>
#include "KvRemoteCall.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

// ---- Receiving the actor -----------------------------------------------------------------------------------

// Returns whether actors of the class can be received. Refuses classes with fewer than two fields: their
// field indices take no bits, so reading would never reach the end of the data.
static UBOOL CanReplicate(UPackageMap* Map, UClass* Class)
{
    const FClassNetCache* Cache = Map->GetClassNetCache(Class);
    return Cache && Cache->GetMaxIndex() > 1;
}

static AActor* SpawnReplicatedActor(ULevel* Level, UClass* Class, const FVector& Location)
{
    const UBOOL IsFinite =
        std::isfinite(Location.X) && std::isfinite(Location.Y) && std::isfinite(Location.Z);
    if (!IsFinite || Class->GetDefaultActor()->Role != ROLE_Authority)
        return nullptr;
    AActor* Actor =
        Level->SpawnActor(Class, NAME_None, nullptr, nullptr, Location, FRotator(0, 0, 0), nullptr, 1, 1);
    if (!Actor || Actor->GetClass() == Class)
        return Actor;
    // The level's script can replace each new actor by another one (see ASpawnNotify). If the other actor has
    // a different class, the server's data doesn't fit it, so it is destroyed.
    Level->DestroyActor(Actor, 1);
    return nullptr;
}

// Reads the opening bunch, which contains either a reference to an actor of the map, or a class and a
// location. Finds or spawns the actor.
UBOOL UActorChannel::ReceiveActor(FInBunch& Bunch)
{
    guard(InitialClientActor);
    // Marks the channel as unusable until a valid actor has been received. If this function returns early
    // because of invalid data, the mark remains, and the channel ignores all further data.
    Unusable = 1;
    if (!Bunch.bOpen)
    {
        GWarn->Logf(TEXT("New actor channel received non-open packet: %i/%i/%i"), Bunch.bOpen, Bunch.bClose,
                    Bunch.bReliable);
        return 0;
    }
    UObject* Object = nullptr;
    Bunch << Object;
    AActor* Received = Cast<AActor>(Object);
    UClass* Class = Received ? Received->GetClass() : Cast<UClass>(Object);
    const UBOOL IsMapActor = Received && (Received->bStatic || Received->bNoDelete) &&
                             Received->XLevel == Level && !Received->bDeleteMe;
    if (!Level || !Class || !Class->IsChildOf(AActor::StaticClass()) || (Received && !IsMapActor) ||
        !CanReplicate(Connection->PackageMap, Class))
    {
        GWarn->Log(TEXT("Received invalid actor class"));
        return 0;
    }
    if (!Received)
    {
        FVector Location(0, 0, 0);
        Bunch << Location.X << Location.Y << Location.Z;
        Received = Bunch.IsError() ? nullptr : SpawnReplicatedActor(Level, Class, Location);
    }
    if (!Received)
    {
        GWarn->Log(TEXT("Actor not spawned for new channel"));
        return 0;
    }
    GNull->Logf(NAME_DevNetTraffic, TEXT("      Spawn %s:"), Received->GetFullName());
    SetChannelActor(Received);
    Unusable = 0;
    return 1;
    unguard;
}

// ---- Receiving property values -----------------------------------------------------------------------------

// Returns whether a client may send this field to the server. Only the client that owns the actor may send
// anything. In addition, the field's replication condition must be true, which is an expression in script. It
// can read Role, the actor's role on this machine, and RemoteRole, its role on the other one. The condition
// must be evaluated from the client's point of view, so the two values are exchanged meanwhile.
static UBOOL MayClientSend(AActor* Actor, UField* Field, _WORD RepOffset)
{
    if (!Actor->bNetOwner)
        return 0;
    std::swap(Actor->Role, Actor->RemoteRole);
    const UBOOL Result = UActorChannel::EvaluateCondition(Actor, Field, RepOffset);
    std::swap(Actor->Role, Actor->RemoteRole);
    return Result;
}

void UActorChannel::ReceiveProperty(FInBunch& Bunch, UProperty* Property, INT Element)
{
    guard(ReceiveProperty);
    UBOOL IsWanted = 1;
    if (!Connection->Driver->ServerConnection)
    {
        guard(EvalPropertyCondition);
        IsWanted = MayClientSend(Actor, Property, Property->RepOffset);
        unguard;
        if (!IsWanted)
            GNull->Logf(NAME_DevNet, TEXT("Received unwanted property value %s in %s"), Property->GetName(),
                        Actor->GetFullName());
    }
    const INT ElementIndex = Property->RepIndex + Element;
    INT& LastInPacket = Retirements(ElementIndex).LastInPacket;
    if (IsWanted && Bunch.PacketId < LastInPacket)
    {
        GNull->Logf(NAME_DevNetTraffic, TEXT("Received out-of-date %s"), Property->GetName());
        IsWanted = 0;
    }

    const INT Position = Property->Offset + Element * Property->ElementSize;
    BYTE* Value = reinterpret_cast<BYTE*>(Actor) + Position;
    if (!IsWanted)
    {
        FValueCopy Unwanted(Property, Value);
        Property->NetSerializeItem(Bunch, Connection->PackageMap, Unwanted.Get());
        return;
    }
    LastInPacket = Bunch.PacketId;
    Property->NetSerializeItem(Bunch, Connection->PackageMap, Value);
    if (SentImage.Num())
        Property->CopySingleValue(&SentImage(Position), Value);
    UncertainList.RemoveItem(ElementIndex);
    GNull->Logf(NAME_DevNetTraffic, TEXT("         %s"), Property->GetName());
    unguardf((TEXT("(%s)"), Property->GetFullName()));
}

static FFieldNetCache* ReadField(FInBunch& Bunch, FClassNetCache* Cache)
{
    if (Bunch.AtEnd())
        return nullptr;
    const DWORD Index = Bunch.ReadInt(Cache->GetMaxIndex());
    return Bunch.IsError() ? nullptr : Cache->GetFromIndex(INT(Index));
}

// Receives property values up to the first field that isn't a property. Returns that field, or null at the
// end of the bunch. PreNetReceive saves old values in a global variable, so no other actor may receive values
// before PostNetReceive has read them.
FFieldNetCache* UActorChannel::ReceiveProperties(FInBunch& Bunch, FClassNetCache* Cache)
{
    FFieldNetCache* Field = ReadField(Bunch, Cache);
    UProperty* Property = Field ? Cast<UProperty>(Field->Field) : nullptr;
    if (!Property)
        return Field;
    Actor->PreNetReceive();
    while (Property)
    {
        BYTE Element = 0;
        if (Property->ArrayDim != 1)
            Bunch << Element;
        if (Element >= Property->ArrayDim || Bunch.IsError())
        {
            Field = nullptr;
            break;
        }
        ReceiveProperty(Bunch, Property, Element);
        Field = ReadField(Bunch, Cache);
        Property = Field ? Cast<UProperty>(Field->Field) : nullptr;
    }
    Actor->PostNetReceive();
    return Field;
}

// ---- Receiving function calls ------------------------------------------------------------------------------

// The number of calls that a server accepts from a client in one tick for the same actor, and ignores the others.
// Hundreds of calls fit into a packet. A flood of them could hold up the server, or end it, because script may make
// only a limited number of jumps in a tick. Players send a call in each frame, and few others.
static constexpr INT MaxCallsPerTick = 500;

// Counts a call that has arrived. Returns the number of calls in this tick.
INT UActorChannel::CountCall()
{
    const DOUBLE Now = Connection->Driver->NetTime.GetDouble();
    NumCalls = Now == CallTime ? NumCalls + 1 : 1;
    CallTime = Now;
    return NumCalls;
}

UBOOL UActorChannel::ReceiveCall(FInBunch& Bunch, UFunction* Declared)
{
    guard(RemoteCall);
    UFunction* Function = Actor->FindFunction(Declared->GetFName());
    if (!Function)
        return 0;
    UBOOL IsWanted = 1;
    if (!Connection->Driver->ServerConnection)
    {
        const UBOOL IsFlood = CountCall() > MaxCallsPerTick;
        guard(EvalRPCCondition);
        IsWanted = !IsFlood && MayClientSend(Actor, Declared, Declared->RepOffset);
        unguard;
        if (!IsWanted && !IsFlood)
            GLog->Logf(NAME_DevNet, TEXT("Received unwanted function %s in %s"), Function->GetName(),
                       Actor->GetFullName());
    }
    GNull->Logf(NAME_DevNetTraffic, TEXT("      Received RPC: %s"), Function->GetName());

    const FMemScope Scope(GMem);
    BYTE* Parms = new (GMem, 16) BYTE[Function->ParmsSize];
    appMemzero(Parms, Function->ParmsSize);
    SerializeCall(Bunch, Connection->PackageMap, Function, Parms);
    if (IsWanted && !Bunch.IsError())
    {
        AActor* const Called = Actor;
        Called->bNetCall = 1;
        Called->ProcessEvent(Function, Parms);
        Called->bNetCall = 0;
    }
    for (const UProperty* P = Function->ConstructorLink; P; P = P->ConstructorLinkNext)
        if (P->Offset < Function->ParmsSize)
            P->DestroyValue(Parms + P->Offset);
    return Actor && !Bunch.IsError();
    unguardf((TEXT("(%s)"), Declared->GetFullName()));
}

// ---- Processing received bunches ---------------------------------------------------------------------------

void UActorChannel::ReceivedBunch(FInBunch& Bunch)
{
    guard(UActorChannel::ReceivedBunch);
    checktext(!Closing, "!Closing");
    if (Unusable)
        return;
    UBOOL IsNew = !Actor;
    if (IsNew && !ReceiveActor(Bunch))
        return;
    IsNew = IsNew && !Actor->bStatic && !Actor->bNoDelete;
    GNull->Logf(NAME_DevNetTraffic, TEXT("      Actor %s:"), Actor->GetName());

    FClassNetCache* Cache = Connection->PackageMap->GetClassNetCache(ActorClass);
    Actor->bNetOwner = IsNetOwner();
    while (1)
    {
        const FFieldNetCache* Field = ReceiveProperties(Bunch, Cache);
        if (Actor && std::exchange(IsNew, 0))
            Actor->eventPostNetBeginPlay();
        if (!Actor)
            return;
        if (!Field)
            break;
        UFunction* Function = Cast<UFunction>(Field->Field);
        if (!Function)
        {
            GNull->Logf(TEXT("Invalid replicated field %i in %s"), Field->NetIndex, Actor->GetName());
            return;
        }
        if (!ReceiveCall(Bunch, Function))
            return;
    }

    if (Connection == Connection->Driver->ServerConnection && Connection->State == USOCK_Pending &&
        Actor->bNetOwner)
        if (APlayerPawn* Pawn = Cast<APlayerPawn>(Actor))
            Connection->HandleClientPlayer(Pawn);
    unguardf((TEXT("(Actor %s)"), Actor ? Actor->GetName() : TEXT("None")));
}
