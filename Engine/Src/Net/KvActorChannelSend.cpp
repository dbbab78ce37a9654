// The sending end of an actor channel: sends changes of the actor.

#include "KvDemoView.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "Level/KvLevel.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"
#include "Script/KvVisit.h"
#include "View/KvViewport.h"

// ---- Actor ownership and demo check ------------------------------------------------------------------------

UPlayer* UActorChannel::GetOwningPlayer(AActor* InActor)
{
    const APlayerPawn* Pawn = Cast<APlayerPawn>(InActor->GetTopOwner());
    return Pawn ? Pawn->Player : nullptr;
}

UBOOL UActorChannel::IsNetOwner() const
{
    const UPlayer* Player = GetOwningPlayer(Actor);
    return Connection->Driver->ServerConnection ? Cast<UViewport>(Player) != nullptr : Player == Connection;
}

// Returns whether the channel writes to a demo file instead of sending data to a client.
static UBOOL IsDemo(const UActorChannel* Channel)
{
    return Channel->Connection->Driver == Channel->Level->DemoRecDriver;
}

// ---- Replication conditions --------------------------------------------------------------------------------

enum ECondition : BYTE
{
    CONDITION_Unknown = 0,
    CONDITION_False = 2,
    CONDITION_True = 3,
};

UBOOL UActorChannel::EvaluateCondition(AActor* InActor, UField* Field, _WORD RepOffset)
{
    const FScriptEntry Entry;
    FFrame Stack(InActor, Field->GetOwnerClass(), RepOffset, nullptr);
    UBOOL Result = 0;
    try
    {
        Stack.ReadValue(&Result, FValueType::Of<UBOOL>());
    }
    catch (const TCHAR* Message)
    {
        FVisit::Catch(Message);
    }
    return Result != 0;
}

// ---- Finding changed property values -----------------------------------------------------------------------

// The property values to send, without duplicates. Each is stored as its index in the class's
// ReplicatedElements.
class FChangedValues
{
public:
    explicit FChangedValues(INT NumElements)
        // The array has twice the size of the final list, because GetOptimizedRepList first writes its
        // results into it and can list the same property twice.
        : Indices(new (GMem) INT[2 * NumElements])
        , IsListed(new (GMem) BYTE[NumElements])
    {
        appMemzero(IsListed, NumElements);
    }
    void Add(INT ElementIndex)
    {
        if (!std::exchange(IsListed[ElementIndex], 1))
            Indices[Num++] = ElementIndex;
    }

    INT* const Indices;
    INT Num = 0;

private:
    BYTE* const IsListed;
};

// Returns whether a property still has the value that was sent last. An object that the other end can't know
// yet counts as null.
static UBOOL IsUnchanged(const UProperty* Property, INT Element, const void* Actor, const void* Sent,
                         UPackageMap* Map)
{
    if ((Property->ValueKind & ~VALUE_StaticArray) != VALUE_Object)
        return Property->Matches(Actor, Sent, Element);
    const INT Position = Property->Offset + Element * Property->ElementSize;
    const auto Read = [&](const void* Data)
    { return *reinterpret_cast<UObject* const*>(static_cast<const BYTE*>(Data) + Position); };
    UObject* Object = Read(Actor);
    return Read(Sent) == (Map->CanSerializeObject(Object) ? Object : nullptr);
}

// Finds the changed values of properties that are declared in script. Native code compares the other
// properties.
static void FindScriptChanges(UActorChannel* Channel, const FClassNetCache* Cache, const void* Sent,
                              FChangedValues& Changed)
{
    AActor* const Actor = Channel->Actor;
    for (const FFieldNetCache* Field : Cache->ReplicatedProperties)
    {
        UProperty* Property = static_cast<UProperty*>(Field->Field);
        BYTE& Condition = Channel->ConditionCache(Field->ConditionIndex);
        for (INT i = 0; i < Property->ArrayDim && Condition != CONDITION_False; i++)
        {
            if (IsUnchanged(Property, i, Actor, Sent, Channel->Connection->PackageMap))
                continue;
            if (Condition == CONDITION_Unknown)
                Condition = UActorChannel::EvaluateCondition(Actor, Property, Property->RepOffset)
                                ? CONDITION_True
                                : CONDITION_False;
            if (!Channel->Actor) // evaluating the replication condition has destroyed the actor
                return;
            if (Condition == CONDITION_True)
                Changed.Add(Property->RepIndex + i);
        }
    }
}

// Puts a value into Sent that differs from Value, so that the property counts as changed.
static void MakeDifferent(const UProperty* Property, BYTE* Sent, const BYTE* Value)
{
    switch (Property->ValueKind & ~VALUE_StaticArray)
    {
    case VALUE_Byte:
    case VALUE_Number:
    case VALUE_Plain:
        for (INT i = 0; i < Property->ElementSize; i++)
            Sent[i] = BYTE(~Value[i]);
        return;
    case VALUE_Bit:
    {
        const DWORD Mask = static_cast<const UBoolProperty*>(Property)->BitMask;
        DWORD& Word = *reinterpret_cast<DWORD*>(Sent);
        Word = (Word & ~Mask) | (~*reinterpret_cast<const DWORD*>(Value) & Mask);
        return;
    }
    case VALUE_Name:
        *reinterpret_cast<FName*>(Sent) =
            *reinterpret_cast<const FName*>(Value) == NAME_None ? NAME_Log : NAME_None;
        return;
    case VALUE_Object:
        *reinterpret_cast<UObject**>(Sent) =
            *reinterpret_cast<UObject* const*>(Value) == AActor::StaticClass() ? nullptr
                                                                               : AActor::StaticClass();
        return;
    case VALUE_String:
        *reinterpret_cast<FString*>(Sent) =
            *reinterpret_cast<const FString*>(Value) == TEXT("") ? TEXT("-") : TEXT("");
        return;
    case VALUE_Struct:
        for (TFieldCursor<UProperty> It(static_cast<const UStructProperty*>(Property)->Struct); It; ++It)
            for (INT i = 0; i < It->ArrayDim; i++)
                MakeDifferent(*It, Sent + It->Offset + i * It->ElementSize,
                              Value + It->Offset + i * It->ElementSize);
    }
}

static void FindChanges(UActorChannel* Channel, const FClassNetCache* Cache, FChangedValues& Changed)
{
    guard(FigureOutWhatNeedsReplicating);
    AActor* Actor = Channel->Actor;
    TArray<BYTE>& Image = Channel->SentImage.Num() ? Channel->SentImage : Channel->ActorClass->Defaults;
    for (const INT ElementIndex : Channel->UncertainList)
    {
        const auto& [Property, Index] = Channel->ActorClass->ReplicatedElements(ElementIndex);
        const INT Position = Property->Offset + Index * Property->ElementSize;
        MakeDifferent(Property, &Image(Position), reinterpret_cast<const BYTE*>(Actor) + Position);
    }
    const INT* End =
        Actor->GetOptimizedRepList(Image.GetData(), Channel->Retirements.GetData(), Changed.Indices,
                                   Channel->Connection->PackageMap, Channel->ReplicationCount++);
    for (const INT* ElementIndex = Changed.Indices; ElementIndex < End; ElementIndex++)
        Changed.Add(*ElementIndex);
    if (Actor->ShouldDoScriptReplication())
        FindScriptChanges(Channel, Cache, Image.GetData(), Changed);
    for (const INT ElementIndex : Channel->ResendList)
        Changed.Add(ElementIndex);
    unguard;
}

// ---- Sending actor data ------------------------------------------------------------------------------------

// Returns the field under which a property is sent. Role and RemoteRole are exchanged, because the other
// end's Role is this end's RemoteRole.
static FFieldNetCache* FindSentField(const UNetDriver* Driver, FClassNetCache* Cache, UProperty* Property)
{
    if (Property == Driver->RolePropertyRef)
        return Cache->GetFromField(Driver->RemotePropertyRef);
    if (Property == Driver->RemotePropertyRef)
        return Cache->GetFromField(Driver->RolePropertyRef);
    return Cache->GetFromField(Property);
}

// Writes changed property values into a bunch. Write returns 0 if the bunch is full before all values are
// written. The remaining values are sent with the actor's next update.
class FValueWriter
{
public:
    FValueWriter(UActorChannel* InChannel, FClassNetCache* InCache, FOutBunch& InBunch)
        : Channel(InChannel)
        , Cache(InCache)
        , Bunch(InBunch)
    {
    }

    UBOOL Write(FChangedValues& Changed)
    {
        guard(ReplicateThem);
        const INT Num = Changed.Num;
        for (Changed.Num = 0; Changed.Num < Num; Changed.Num++)
            if (!WriteValue(Changed.Indices[Changed.Num]))
                break;
        // Remembers the values that didn't fit into the bunch, to send them with the actor's next update.
        // Without this list, that update could miss them: some properties are compared only in the actor's
        // first update.
        for (INT i = Changed.Num; i < Num; i++)
            Channel->ResendList.AddUnique(Changed.Indices[i]);
        return Changed.Num == Num;
        unguard;
    }

private:
    UBOOL WriteValue(INT ElementIndex)
    {
        const FRepElement& Element = Channel->ActorClass->ReplicatedElements(ElementIndex);
        const UProperty* Property = Element.Property;
        const FFieldNetCache* Field = FindSentField(Channel->Connection->Driver, Cache, Element.Property);
        // Skips fields that the other end's older package lacks, and elements whose index doesn't fit into a
        // byte.
        if (!Field || Element.Index > 255)
            return 1;
        const INT Position = Property->Offset + Element.Index * Property->ElementSize;
        BYTE* Value = reinterpret_cast<BYTE*>(Channel->Actor) + Position;

        const FBitWriterMark Mark(Bunch);
        UBOOL IsComplete = WriteValue(Bunch, *Field, Element, Value);
        if (Bunch.IsError())
        {
            Mark.Pop(Bunch);
            // Skips a value that is too long even for a bunch of its own, so that it doesn't block the
            // following ones.
            FOutBunch Alone(Channel, 0);
            WriteValue(Alone, *Field, Element, Value);
            if (!Alone.IsError())
                return 0;
            GLog->Logf(NAME_DevNet, TEXT("%s of %s is too long to be sent"), Property->GetName(),
                       Channel->Actor->GetName());
            IsComplete = 1;
        }
        if (Channel->SentImage.Num())
        {
            BYTE* Sent = &Channel->SentImage(Position);
            Property->CopySingleValue(Sent, Value);
            Channel->UncertainList.RemoveItem(ElementIndex);
            if (!IsComplete)
            {
                // The other end may not know this actor yet. If it can't know the actor, it has received None.
                UObject*& Object = *reinterpret_cast<UObject**>(Sent);
                if (Channel->Connection->PackageMap->CanSerializeObject(Object))
                    Channel->UncertainList.AddItem(ElementIndex);
                else
                    Object = nullptr;
            }
        }
        Channel->Level->NumReps++;
        return 1;
    }
    UBOOL WriteValue(FOutBunch& Out, const FFieldNetCache& Field, const FRepElement& Element, BYTE* Value)
    {
        Out.WriteInt(Field.NetIndex, Cache->GetMaxIndex());
        if (Element.Property->ArrayDim != 1)
        {
            BYTE Index = BYTE(Element.Index);
            Out << Index;
        }
        return Element.Property->NetSerializeItem(Out, Channel->Connection->PackageMap, Value);
    }

    UActorChannel* Channel;
    FClassNetCache* Cache;
    FOutBunch& Bunch;
};

// Writes a reference to an actor of the map, or the data for spawning one.
static void WriteInitialData(UActorChannel* Channel, FOutBunch& Bunch)
{
    guard(SendInitialActorData);
    AActor* Actor = Channel->Actor;
    UObject* Object = Actor;
    if (!Actor->bStatic && !Actor->bNoDelete)
        Object = Actor->GetClass();
    Bunch << Object;
    if (Object != Actor)
        Bunch << Actor->Location.X << Actor->Location.Y << Actor->Location.Z;
    unguard;
}

// Called when the other end has acknowledged that the channel is open. Sends all values again that were sent
// unreliably before. They may have arrived earlier than the data that opens the channel, and the other end
// has ignored them then.
static void ResendAfterOpening(UActorChannel* Channel)
{
    if (std::exchange(Channel->OpenResendDone, 1))
        return;
    for (INT i = 0; i < Channel->Retirements.Num(); i++)
        if (const FPropertyRetirement& Sent = Channel->Retirements(i);
            Sent.LastOutPacket != INDEX_NONE && !Sent.SentReliably)
            Channel->ResendList.AddUnique(i);
}

static void NoteSent(UActorChannel* Channel, const FChangedValues& Changed, INT PacketId, UBOOL IsReliable)
{
    for (INT i = 0; i < Changed.Num; i++)
    {
        const INT ElementIndex = Changed.Indices[i];
        if (Channel->ResendList.Num())
            Channel->ResendList.RemoveItem(ElementIndex);
        Channel->Retirements(ElementIndex).LastOutPacket = PacketId;
        Channel->Retirements(ElementIndex).SentReliably = IsReliable;
    }
}

// Sends the actor's changed property values. Returns whether all of them were sent.
static UBOOL SendChanges(UActorChannel* Channel, FClassNetCache* Cache, FChangedValues& Changed,
                         UBOOL IsOpening)
{
    guard(DoSendBunch);
    if (!IsOpening && !Changed.Num)
        return 1;
    const UBOOL IsSentOnce = Channel->Actor->bNetTemp;
    FOutBunch Bunch(Channel, IsOpening && IsSentOnce);
    Bunch.bReliable = IsOpening && !IsSentOnce;
    if (IsOpening)
        WriteInitialData(Channel, Bunch);
    checktext(!Bunch.IsError(), "!Bunch.IsError()");
    const UBOOL IsComplete = FValueWriter(Channel, Cache, Bunch).Write(Changed);
    if (Bunch.GetNumBits())
    {
        NoteSent(Channel, Changed, Channel->SendBunch(&Bunch, 1), Bunch.bReliable);
        if (IsSentOnce)
            Channel->Connection->SentOnceActors.AddItem(Channel->Actor);
    }
    return IsComplete;
    unguard;
}

// Prepares the actor for being sent to one client. Replication conditions, which decide what is sent, read
// some members of the actor that depend on the client, such as bNetOwner. This function sets these members.
// It also clears the stored results of the conditions.
static void SetUpConditions(UActorChannel* Channel, UBOOL IsOwner, UBOOL IsOpening)
{
    guard(SetupInitial);
    AActor* Actor = Channel->Actor;
    Actor->bNetFirstUpdate = IsOpening;
    Actor->bNetOwner = IsOwner;
    // Only the machine of a pawn's player predicts the pawn's projectiles and effects. Other machines and
    // demos get them as simulated actors.
    const UBOOL IsForeign = Actor->Instigator && !Actor->Instigator->bNetOwner && !Actor->bNetOwner;
    if (Actor->RemoteRole == ROLE_Autonomous && (IsDemo(Channel) || IsForeign))
        Actor->RemoteRole = ROLE_Simulated;
    Actor->bNetSimulatedPawn = Actor->bPawnActor && Actor->RemoteRole == ROLE_Simulated;
    std::fill(Channel->ConditionCache.begin(), Channel->ConditionCache.end(), CONDITION_Unknown);
    unguard;
}

void UActorChannel::ReplicateActor()
{
    guard(UActorChannel::ReplicateActor);
    checkthat(Actor);
    checktext(!Closing, "!Closing");
    const UBOOL IsOpening = OpenedInPacket == INDEX_NONE;
    // Sends nothing while too much of the data that was sent before is unacknowledged. The channel keeps such
    // data, to send it again if it is lost, and has no room for more.
    if (NumOutRec >= RELIABLE_BUFFER - 1)
        return;
    if (!IsOpening && OpenAcknowledged)
        ResendAfterOpening(this);
    FClassNetCache* Cache = Connection->PackageMap->GetClassNetCache(ActorClass);
    checktext(Cache, "ClassCache");

    UBOOL IsOwner = IsNetOwner();
    if (IsDemo(this))
        IsOwner = Level->GetLevelInfo()->NetMode != NET_Client || Cast<UViewport>(GetOwningPlayer(Actor));
    const ENetRole RemoteRole = Actor->RemoteRole;
    SetUpConditions(this, IsOwner, IsOpening);
    // The initial data of a new actor contains its location: marks the location as sent.
    if (IsOpening && SentImage.Num() && !Actor->bStatic && !Actor->bNoDelete)
        reinterpret_cast<AActor*>(SentImage.GetData())->Location = Actor->Location;

    const FMemScope Scope(GMem);
    FChangedValues Changed(Retirements.Num());
    AActor* const Sent = Actor;
    FindChanges(this, Cache, Changed);
    if (Actor && SendChanges(this, Cache, Changed, IsOpening))
        LastReplicateTime = Connection->Driver->NetTime.GetDouble();
    Sent->bNetOwner = 0;
    Sent->RemoteRole = RemoteRole;
    unguardf((TEXT("(Actor %s)"), Actor ? Actor->GetName() : TEXT("None")));
}

void UActorChannel::RecordActor()
{
    guard(UActorChannel::RecordActor);
    const FDemoView View(Actor);
    ReplicateActor();
    unguard;
}

// ---- Lost packets ------------------------------------------------------------------------------------------

void UActorChannel::ReceivedNak(INT NakPacketId)
{
    guard(UActorChannel::ReceivedNak);
    for (INT i = Retirements.Num() - 1; i >= 0; i--)
        if (Retirements(i).LastOutPacket == NakPacketId && !Retirements(i).SentReliably)
            ResendList.AddUnique(i);
    Super::ReceivedNak(NakPacketId);
    unguard;
}
