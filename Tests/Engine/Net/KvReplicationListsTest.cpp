// Tests which variables of native classes a server sends, and when.

#include <set>
#include "KvEngineTest.h"
#include "KvTestLevel.h"
#include "Package/KvCoreNet.h"

using testing::ElementsAre;

// A package map in which every object can be sent
class KV_EXPORT KV_RECORD UOpenMap : public UPackageMap
{
    KV_OBJECT_CLASS(UOpenMap, UPackageMap, CLASS_Transient)
public:
    UBOOL CanSerializeObject(UObject* Object) override { return 1; }
};
KV_IMPLEMENT_CLASS(UOpenMap)

// Tests which variables of an actor a server would send. The function Compare copies the actor's values to
// Sent, as if the client had received all of them. The function Change then changes one value in Sent. The
// actor's own value now differs from it, so the server must send this variable.
class FReplicationListsTest : public FEngineTest
{
protected:
    // Copies raw bytes, so the strings and other pointers in Sent are borrowed from the actor and
    // never freed. Call this after the last change to the actor: a field set later would differ
    // from Sent and could be listed too.
    void Compare(AActor* InActor)
    {
        Actor = InActor;
        const BYTE* Begin = reinterpret_cast<const BYTE*>(Actor);
        Sent.assign(Begin, Begin + Actor->GetClass()->Defaults.Num());
    }
    // Makes the stored value differ from the actor's. Numbers and object pointers get all their
    // bytes inverted, which can't give the old value; such a pointer may be compared but not
    // followed. A string would be read through its pointer, so it gets the bytes of OtherText, a
    // valid string, instead.
    void Change(const FRepElement& Element)
    {
        BYTE* Value = &Sent[Element.Property->Offset + Element.Index * Element.Property->ElementSize];
        // Several bool variables share a DWORD. Flipping just the bits of BitMask keeps the
        // neighbours equal, so they aren't listed.
        if (const auto* Bit = Cast<UBoolProperty>(Element.Property))
            *reinterpret_cast<DWORD*>(Value) ^= Bit->BitMask;
        else if (Element.Property->IsA(UStrProperty::StaticClass()))
            std::memcpy(Value, static_cast<const void*>(&OtherText), sizeof(FString));
        else
            for (INT i = 0; i < Element.Property->ElementSize; i++)
                Value[i] = BYTE(~Value[i]);
    }
    // The numbers are indices into the class's ReplicatedElements. GetOptimizedRepList writes them
    // to the buffer and returns the end of what it wrote, so the list must fit into 500 entries.
    std::vector<INT> GetList(INT Count)
    {
        INT Numbers[500];
        INT* const End = Actor->GetOptimizedRepList(Sent.data(), nullptr, Numbers, Map, Count);
        return {+Numbers, End};
    }
    std::string GetNames(INT Count)
    {
        std::string Names;
        for (const INT Number : GetList(Count))
            Names += " " + appToUtf8(Actor->GetClass()->ReplicatedElements(Number).Property->GetName());
        // Drops the leading space. An empty string has none, and substr(1) would throw there.
        return Names.substr(Names.empty() ? 0 : 1);
    }

    UPackageMap* Map = new (UObject::GetTransientPackage()) UOpenMap;
    const FString OtherText = TEXT("?");
    AActor* Actor;
    std::vector<BYTE> Sent;
};

// For native classes, C++ code replaces the replication conditions of script. A variable that this code omits
// is never sent.
TEST_F(FReplicationListsTest, EachMemberOfNativeClassesIsSentWhenItChanges)
{
    FTestLevel Level(Engine);
    USound* Sound = ConstructObject<USound>(USound::StaticClass());
    for (UClass* Class :
         {AActor::StaticClass(), APawn::StaticClass(), APlayerPawn::StaticClass(), AMover::StaticClass(),
          AZoneInfo::StaticClass(), ALevelInfo::StaticClass(), APlayerReplicationInfo::StaticClass(),
          AGameReplicationInfo::StaticClass(), AInventory::StaticClass(), APickup::StaticClass(),
          AAmmo::StaticClass(), AWeapon::StaticClass()})
    {
        AActor* Each = ConstructObject<AActor>(Class, Level->GetOuter());
        // These values open the conditions under which variables are sent, so that each variable
        // gets its chance in at least one of the combinations below.
        Each->AmbientSound = Sound;
        Each->LightType = LT_Steady;
        Each->Physics = PHYS_Rotating;
        Each->bCollideActors = Each->bReplicateInstigator = 1;
        Each->bNetFirstUpdate = Each->bNetOwner = Each->bNetDemoRecording = 1;
        Each->bHidden = Each->bCarried = Each->bOwnerAnimates = 0;
        EXPECT_GT(Class->ReplicatedElements.Num(), 70);
        for (INT i = 0; i < Class->ReplicatedElements.Num(); i++)
        {
            std::set<INT> Listed;
            // Tries one combination of roles and draw type. Compare runs after these fields are
            // set, so that Sent differs from the actor in element i alone.
            const auto CollectListed = [&](ENetRole Role, EDrawType DrawType)
            {
                Each->Role = Role;
                Each->RemoteRole = Role == ROLE_Authority ? ROLE_Simulated : ROLE_Authority;
                Each->DrawType = DrawType;
                Compare(Each);
                Change(Class->ReplicatedElements(i));
                for (const INT Number : GetList(0))
                    Listed.insert(Number);
            };
            for (const EDrawType DrawType : {DT_Mesh, DT_Sprite, DT_Brush})
                CollectListed(ROLE_Authority, DrawType);
            CollectListed(ROLE_Autonomous, DT_Mesh);
            // No single combination has to list the variable, but together they must, and none of
            // them may list another one.
            EXPECT_THAT(Listed, ElementsAre(i))
                << appToUtf8(Class->GetName()) << "."
                << appToUtf8(Class->ReplicatedElements(i).Property->GetName());
        }
    }
}

// After its first update, an actor sends only a short list of variables, which depends on its class, role and
// flags.
TEST_F(FReplicationListsTest, LaterUpdatesListFewVariables)
{
    // Bit i of a case's Flags switches the variable at position i, so this order must match the
    // enum below.
    constexpr const TCHAR* Flags[] = {TEXT("bNetFirstUpdate"), TEXT("bNetOwner"),
                                      TEXT("bReplicateOnChangeOnly"), TEXT("bSimulateFalling")};
    enum
    {
        First = 1,
        Owner = 2,
        OnChange = 4,
        Falling = 8
    };
    const struct
    {
        UClass* Class;
        INT Flags;
        ENetRole RemoteRole;
        const char* Names;
    } Cases[] = {
        {AWeapon::StaticClass(), OnChange | Owner, ROLE_Simulated, "bHidden"},
        {AWeapon::StaticClass(), Owner, ROLE_Simulated,
         "LightType bCollideWorld bHidden Inventory Sprite Base PlayerViewOffset PlayerViewMesh "
         "PlayerViewScale "
         "FlashCount bSteadyFlash3rd ThirdPersonMesh ThirdPersonScale AmmoType bLockedOn bHideWeapon"},
        {AAmmo::StaticClass(), Owner, ROLE_PlainProxy,
         "LightType bCollideWorld bHidden Inventory Location Sprite FlashCount bSteadyFlash3rd "
         "ThirdPersonMesh "
         "ThirdPersonScale NumCopies AmmoAmount"},
        {APickup::StaticClass(), Falling, ROLE_PlainProxy,
         "LightType bCollideWorld bHidden Location Sprite Physics Acceleration bBounce Velocity FlashCount "
         "bSteadyFlash3rd ThirdPersonMesh ThirdPersonScale"},
        {APawn::StaticClass(), 0, ROLE_Simulated, "bHidden Location Sprite Base Velocity Weapon bCanFly"},
        {AZoneInfo::StaticClass(), 0, ROLE_PlainProxy,
         "ZoneGravity ZoneVelocity AmbientBrightness AmbientHue AmbientSaturation TexUPanSpeed TexVPanSpeed "
         "bReverbZone FogColor Role RemoteRole AmbientSound"},
        {AGameReplicationInfo::StaticClass(), 0, ROLE_Simulated,
         "RemainingMinute bStopCountDown GameEndedComments NumPlayers"},
    };
    FTestLevel Level(Engine);
    APawn* Pawn = Level.Spawn<APawn>(FVector(0, 0, 0));
    for (const auto& Case : Cases)
    {
        AActor* Each = ConstructObject<AActor>(Case.Class, Level->GetOuter());
        Each->bHidden = Each->bOnlyOwnerSee = Each->bCarried = 0;
        Each->DrawType = DT_Sprite;
        Each->LightType = LT_None;
        Each->Role = ROLE_Authority;
        Each->RemoteRole = Case.RemoteRole;
        Each->Instigator = Pawn;
        // The cast gives null for other classes, so the pawn holds a weapon only in the weapon
        // cases.
        Pawn->Weapon = Cast<AWeapon>(Each);
        for (INT i = 0; i < INT(std::size(Flags)); i++)
        {
            DWORD& Word = Field<DWORD>(Each, Flags[i]);
            const DWORD Mask = static_cast<UBoolProperty*>(FindField(Case.Class, Flags[i]))->BitMask;
            // Changes just the flag's own bit in the shared DWORD. OnChange | Owner is 4 + 2 = 6,
            // which has bits 1 and 2 set: bNetOwner and bReplicateOnChangeOnly turn on, and the
            // other two turn off.
            Word = Case.Flags >> i & 1 ? Word | Mask : Word & ~Mask;
        }
        Compare(Each);
        // Every element now differs from Sent, so a variable missing from the result was left out
        // by the rules for its class, role and flags.
        for (const FRepElement& Element : Case.Class->ReplicatedElements)
            Change(Element);
        EXPECT_EQ(GetNames(1), Case.Names) << appToUtf8(Case.Class->GetName());
    }
}

// A client moves its copy of a mover by itself, even if the client joins in the middle of the move.
TEST_F(FReplicationListsTest, MoversMoveAsOnTheirServer)
{
    std::vector<AMover*> Movers;
    const auto MakeLevel = [&]
    {
        return FTestLevel(Engine, {TEXT("#####"), TEXT("#...#"), TEXT("#...#"), TEXT("#####")},
                          [&](FTestLevel& Room)
                          {
                              Movers.push_back(Room.AddMover(FVector(160, 128, 8), FVector(40, 40, 8)));
                              Movers.back()->KeyOffsets[1] = FVector(0, 0, 100);
                              Movers.back()->KeyTurns[1] = FRotator(0, 16384, 0);
                          });
    };
    // A braced list is evaluated from left to right, so Movers gets the server's mover first, then
    // those of the two clients.
    FTestLevel Levels[] = {MakeLevel(), MakeLevel(), MakeLevel()};
    AMover *ServerMover = Movers[0], *ClientMover = Movers[1], *LateClientMover = Movers[2];
    // Stands in for the network. Compare takes the receiver's current values as the state last
    // sent and points Actor at the receiver. Actor must then be switched to the server's mover, so
    // that the list holds what differs between the two.
    const auto Send = [&](AMover* To, UBOOL IsFirst)
    {
        Compare(To);
        Actor = ServerMover;
        Actor->bNetFirstUpdate = IsFirst;
        To->PreNetReceive();
        for (const INT Number : GetList(0))
        {
            const auto& [Property, Index] = ServerMover->GetClass()->ReplicatedElements(Number);
            const INT Position = Property->Offset + Index * Property->ElementSize;
            // Only structs and integers are copied. A copied object pointer could tie the client's
            // mover to an object of the server's level.
            if (Property->IsA(UStructProperty::StaticClass()) || Property->IsA(UIntProperty::StaticClass()))
                Property->CopySingleValue(reinterpret_cast<BYTE*>(To) + Position,
                                          reinterpret_cast<BYTE*>(ServerMover) + Position);
        }
        To->PostNetReceive();
    };
    const auto RunAndCompare = [&](std::initializer_list<AMover*> Copies)
    {
        for (FTestLevel& Level : Levels)
            Level.Run(0.4f, 0.05f);
        for (const AMover* Copy : Copies)
        {
            EXPECT_NEAR(Copy->Location.Z, ServerMover->Location.Z, 0.1f);
            EXPECT_NEAR(Copy->Rotation.Yaw, ServerMover->Rotation.Yaw, 20);
        }
    };
    for (INT Key : {1, 0})
    {
        ServerMover->ProcessEvent(ServerMover->FindFunction(TEXT("MoveToKey")), &Key);
        Send(ClientMover, 0);
        RunAndCompare({ClientMover});
        // The late client gets its first update 0.4 seconds into the move and must catch up from
        // there.
        Send(LateClientMover, 1);
        for (INT i = 0; i < 2; i++)
            RunAndCompare({ClientMover, LateClientMover});
        // After 3 x 0.4 = 1.2 seconds the move is over: the mover is at 8 + 100 = 108 for key 1
        // and back at 8 for key 0.
        EXPECT_EQ(ServerMover->Location.Z, 8 + 100 * Key);
    }
}
