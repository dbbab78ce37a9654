#include "KvRemoteCall.h"
#include "KvDemoView.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

// ---- Call serialisation and sending ------------------------------------------------------------------------

// Writes or reads the parameters of a remote function call. A boolean takes one bit. Any other value begins
// with a bit that tells whether the value is non-zero; a zero takes no further bits.
void SerializeCall(FArchive& Ar, UPackageMap* Map, const UFunction* Function, BYTE* Parms)
{
    for (const UProperty* Parm : Function->Parms)
    {
        if (Map->ObjectToIndex(const_cast<UProperty*>(Parm)) == INDEX_NONE)
            continue;
        BYTE* Value = Parms + Parm->Offset;
        if (Parm->ValueKind != VALUE_Bit)
        {
            BYTE IsNonZero = Ar.IsSaving() && !Parm->Identical(Value, nullptr);
            Ar.SerializeBits(&IsNonZero, 1);
            if (!IsNonZero)
                continue;
        }
        Parm->NetSerializeItem(Ar, Map, Value);
    }
}

// Searches the list of replicated fields of the actor's class for a function. The NetIndex of the result
// stands for the function in network packets. Returns null if the list doesn't contain the function, because
// the other end doesn't know it. MaxIndex receives the length of the list, which determines how many bits the
// index takes in a packet.
static const FFieldNetCache* FindField(UNetConnection* Connection, AActor* Actor, UFunction* Declared,
                                       INT& MaxIndex)
{
    FClassNetCache* Cache = Connection->PackageMap->GetClassNetCache(Actor->GetClass());
    MaxIndex = Cache ? Cache->GetMaxIndex() : 0;
    return Cache ? Cache->GetFromField(Declared) : nullptr;
}

static void SendCall(UActorChannel* Channel, const FFieldNetCache& Field, INT MaxIndex, UFunction* Function,
                     BYTE* Parms)
{
    FOutBunch Bunch(Channel, 0);
    Bunch.WriteInt(Field.NetIndex, MaxIndex);
    SerializeCall(Bunch, Channel->Connection->PackageMap, Function, Parms);
    Bunch.bReliable = (Function->FunctionFlags & FUNC_Reliable) != 0;
    if (Bunch.IsError())
        GLog->Log(NAME_DevNet, TEXT("RPC bunch overflowed"));
    else
        Channel->SendBunch(&Bunch, 1);
}

// ---- Calls to other machines -------------------------------------------------------------------------------

static UFunction* FindDeclaration(UFunction* Function)
{
    while (UFunction* Overridden = Function->GetSuperFunction())
        Function = Overridden;
    return Function;
}

// Returns the connection for a remote call: from a server to the player who owns the actor, from a client to
// the server. Null if there is none.
static UNetConnection* FindReceiver(AActor* Actor)
{
    if (Actor->Role == ROLE_Authority)
        return Cast<UNetConnection>(UActorChannel::GetOwningPlayer(Actor));
    const UNetDriver* Driver = Actor->XLevel->NetDriver;
    return Driver ? Driver->ServerConnection : nullptr;
}

// Returns the actor's channel. If the other end doesn't know the actor yet, sends it first.
static UActorChannel* FindChannel(UNetConnection* Connection, AActor* Actor)
{
    if (Connection->State == USOCK_Closed)
        return nullptr;
    const UBOOL IsServer = Actor->Level->NetMode != NET_Client;
    UActorChannel** Known = Connection->ActorChannelMap.Find(Actor);
    UActorChannel* Channel = Known ? *Known : IsServer ? UActorChannel::Open(Connection, Actor) : nullptr;
    if (Channel && Channel->OpenedInPacket == INDEX_NONE && IsServer)
        Channel->ReplicateActor();
    return Channel && !Channel->Closing && Channel->OpenedInPacket != INDEX_NONE ? Channel : nullptr;
}

static UBOOL CallRemotely(AActor* Actor, UFunction* Function, void* Parms, FFrame* Stack)
{
    guard(AActor::ProcessRemoteFunction);
    // Calls that aren't sent to another machine return this value: 0 runs the function on this machine, and 1
    // ignores the call. It is ignored if another machine controls the actor and the function isn't declared
    // as simulated.
    const UBOOL Absorb = Actor->Role <= ROLE_Simulated && !(Function->FunctionFlags & FUNC_Simulated);
    ULevel* Level = Actor->XLevel;
    if (Level->IsPlayingDemo())
        return Absorb;
    if (Level->IsRecordingDemo())
        Actor->ProcessDemoRecFunction(Function, Parms, Stack);
    if (Actor->Level->NetMode == NET_Alone)
        return 0;
    // Actors that are sent once can't receive calls, because their channel ends with its first bunch.
    if (!(Function->FunctionFlags & FUNC_Net) || Actor->bNetTemp)
        return Absorb;
    UNetConnection* Connection = FindReceiver(Actor);
    UFunction* Declared = FindDeclaration(Function);
    if (!Connection || !UActorChannel::EvaluateCondition(Actor, Declared, Declared->RepOffset))
        return Absorb;

    if (!(Function->FunctionFlags & FUNC_Reliable) && !Connection->IsNetReady(0))
        return 1;
    Level->NumRPC++;
    INT MaxIndex;
    const FFieldNetCache* Field = FindField(Connection, Actor, Declared, MaxIndex);
    if (!Field)
        return 1;
    // Reads the parameters before the connection is used. Reading them runs script, which can close the
    // connection.
    if (Stack)
        Stack->ReadParms(Function, Parms);
    if (Actor->bDeleteMe)
        return 1;
    if (UActorChannel* Channel = FindChannel(Connection, Actor))
        SendCall(Channel, *Field, MaxIndex, Function, static_cast<BYTE*>(Parms));
    return 1;
    unguardf((TEXT("(%s)"), Function->GetFullName()));
}

// Called for every function call in script, so the local case must be fast.
UBOOL AActor::ProcessRemoteFunction(UFunction* Function, void* Parms, FFrame* Stack)
{
    if ((Function->FunctionFlags & FUNC_Static) || bDeleteMe || !Level || !XLevel)
        return 0;
    if (Level->NetMode == NET_Alone && !XLevel->DemoRecDriver) [[likely]]
        return 0;
    return CallRemotely(this, Function, Parms, Stack);
}

// ---- Calls recorded in demos -------------------------------------------------------------------------------

// Returns whether a call of this function must be written into the demo that is being recorded. A demo is a
// recording of the network packets that a server sends to a client. So it contains only the calls that a
// server would send.
static UBOOL IsRecorded(AActor* Actor, UFunction* Declared)
{
    // Here a client records the demo. On a client, only actors that the client itself has spawned have the
    // role Authority. The server doesn't know these actors, so it never sends calls of their functions. The
    // demo contains only what a server sends, so it must not contain such calls.
    if (Actor->Level->NetMode == NET_Client && Actor->Role == ROLE_Authority)
        return 0;
    const FDemoView View(Actor);
    const UBOOL Result = UActorChannel::EvaluateCondition(Actor, Declared, Declared->RepOffset);
    Actor->bNetCall = 0;
    return Result;
}

void AActor::ProcessDemoRecFunction(UFunction* Function, void* Parms, FFrame* Stack)
{
    guard(AActor::ProcessDemoRecFunction);
    if ((Function->FunctionFlags & (FUNC_Static | FUNC_Net)) != FUNC_Net || bNetTemp)
        return;
    UFunction* Declared = FindDeclaration(Function);
    const TArray<UNetConnection*>& Connections = XLevel->DemoRecDriver->ClientConnections;
    if (!Connections.Num() || Connections(0)->State == USOCK_Closed || !IsRecorded(this, Declared))
        return;
    UNetConnection* Connection = Connections(0);
    XLevel->NumRPC++;
    INT MaxIndex;
    const FFieldNetCache* Field = FindField(Connection, this, Declared, MaxIndex);
    if (!Field)
        return;

    // The demo needs the values of the parameters, so this code reads them from the script. Afterwards, the
    // function is also called as usual, which reads the parameters from the script once more. So Stack->Code
    // is set back to the first parameter.
    if (Stack)
    {
        BYTE* const Code = Stack->Code;
        Stack->ReadParms(Function, Parms);
        Stack->Code = Code;
    }
    UActorChannel* Channel = bDeleteMe ? nullptr : UActorChannel::Open(Connection, this);
    if (Channel && Channel->OpenedInPacket == INDEX_NONE)
        Channel->RecordActor();
    if (Channel && !Channel->Closing && Channel->OpenedInPacket != INDEX_NONE)
        SendCall(Channel, *Field, MaxIndex, Function, static_cast<BYTE*>(Parms));
    unguardf((TEXT("(%s/%s)"), GetName(), Function->GetFullName()));
}
