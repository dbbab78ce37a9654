// The connection of a demo: writes its packets to a file, or reads them from it.

#include "Engine.h"
#include "Net/KvDemo.h"

// Creates the connection of a demo. The command line can simulate a bad network, to test network games. This
// function switches the simulation off for the demo, which would otherwise lose packets.
UDemoRecConnection::UDemoRecConnection(UNetDriver* InDriver, const FURL& InURL)
    : UNetConnection(InDriver, InURL)
{
    MaxPacket = PacketSize;
    AckInternally = 1;
    InitOut();
    PktLoss = PktOrder = PktDup = PktLag = 0;
}

FString UDemoRecConnection::LowLevelGetRemoteAddress()
{
    return FString();
}

FString UDemoRecConnection::LowLevelDescribe()
{
    return TEXT("Demo recording driver connection");
}

// Appends a packet to the demo's file. Does nothing while a demo is played.
void UDemoRecConnection::LowLevelSend(void* Data, INT Count)
{
    guard(UDemoRecConnection::LowLevelSend);
    UDemoRecDriver* Demo = GetDriver();
    if (Demo->ServerConnection || !Demo->FileAr)
        return;
    FTime Time = Demo->NetTime; // a copy, because writing a time to the file also rounds the variable
    *Demo->FileAr << Demo->FrameNum << Time << Count;
    Demo->FileAr->Serialize(Data, Count);
    unguard;
}

// ---- Spectator for demo playback ---------------------------------------------------------------------------

// Spawns a spectator at the map's first player start, in place of the recorded player.
static APlayerPawn* SpawnSpectator(ULevel* Level, FStringNoInit& ClassName)
{
    if (!ClassName.Len())
        ClassName = TEXT("Engine.Spectator");
    UClass* Class =
        UObject::StaticLoadClass(APlayerPawn::StaticClass(), nullptr, *ClassName, nullptr, LOAD_Fatal);
    checktext(Class, "SpectatorClass");
    FVector Location(0, 0, 0);
    FRotator Rotation(0, 0, 0);
    for (AActor* Actor : Level->Actors)
        if (Actor && Actor->IsA(APlayerStart::StaticClass()))
        {
            Location = Actor->Location;
            Rotation = Actor->Rotation;
            break;
        }
    return CastChecked<APlayerPawn>(
        Level->SpawnActor(Class, NAME_None, nullptr, nullptr, Location, Rotation, nullptr, 1));
}

void UDemoRecConnection::HandleClientPlayer(APlayerPawn* Pawn)
{
    guard(UDemoRecConnection::HandleClientPlayer);
    UDemoRecDriver* Demo = GetDriver();
    if (Demo->ThirdPerson)
        Pawn = SpawnSpectator(Pawn->XLevel, Demo->DemoSpectatorClass);
    Pawn->DemoMode = DEMO_Watched; // the event Possess reads this
    if (!Demo->ThirdPerson)
        UNetConnection::HandleClientPlayer(Pawn);
    else
    {
        BeginPlay(Pawn);
        Pawn->Physics = PHYS_Flying;
        Pawn->Role = ROLE_Authority;
        Pawn->bNetOwner = 1;
        Pawn->bAdmin = 1;
    }
    Pawn->DemoTitle = Pawn->Level->Title;
    const UConsole* Console = Pawn->XLevel->Engine->Client->Viewports(0)->Console;
    if (Console && Console->IsTimeDemo())
        Demo->NoFrameCap = 1;
    unguard;
}
