// Opens a level to players on other machines.

#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Net/KvNetDriver.h"
#include "Object/KvTypedValue.h"

// Spawns the actor that a setting describes by its class and the values of variables: "Pack.Class Name=Value
// ...".
static void SpawnServerActor(ULevel* Level, const FString& Setting)
{
    // ParseToken moves this pointer forward, so the loop below continues after the class name.
    const TCHAR* Text = *Setting;
    const FString ClassName = ParseToken(Text, 1);
    GLog->Logf(TEXT("Spawning: %s"), *ClassName);
    AActor* Actor = Level->SpawnActor(
        UObject::StaticLoadClass(AActor::StaticClass(), nullptr, *ClassName, nullptr, LOAD_Fatal));
    FString Token, Name, Value;
    // SpawnActor has already run the spawn events, so these see the default values and not the
    // ones set here. If spawning failed, the settings are skipped.
    while (Actor && ParseToken(Text, Token, 1))
    {
        if (!Token.Split(TEXT("="), &Name, &Value))
            continue;
        // Only variables marked PROP_Config can be set. With "Pack.Class Size=7", a variable Size
        // without that flag keeps its value, and no warning is logged.
        for (TFieldCursor<UProperty> It(Actor->GetClass()); It; ++It)
            if ((It->PropertyFlags & PROP_Config) && Name == It->GetName())
                if (const FString Fault =
                        appReadTypedValue(*It, Value, reinterpret_cast<BYTE*>(Actor) + It->Offset))
                    GLog->Logf(NAME_Warning, TEXT("Setting ignored for %s: %s"), *ClassName, *Fault);
    }
}

UBOOL ULevel::Listen(FString& Error)
{
    guard(ULevel::Listen);
    // A level can listen only once at a time, and only if it has a linker.
    if (NetDriver || !GetLinker())
    {
        Error = LocalizeError(NetDriver ? TEXT("NetAlready") : TEXT("NetListen"), TEXT("Engine"));
        return 0;
    }
    NetDriver = MakeConfigured<UNetDriver>(TEXT("NetworkDevice"));
    if (!NetDriver->InitListen(this, URL, Error))
    {
        GLog->Logf(TEXT("Failed to listen: %s"), *Error);
        // Clears the field, so that a later call isn't refused as already listening.
        delete std::exchange(NetDriver, nullptr);
        return 0;
    }
    UGameEngine* Game = CastChecked<UGameEngine>(Engine);
    Game->BuildServerMasterMap(NetDriver, this);
    for (const FString& Setting : Game->ServerActors)
        SpawnServerActor(this, Setting);
    // Set after the server actors have spawned, so their spawn events still see the previous mode.
    // A server with a client of its own is a listen server.
    GetLevelInfo()->NetMode = Engine->Client ? NET_Listen : NET_Dedicated;
    GetLevelInfo()->NextSwitchCountdown = NetDriver->ServerTravelPause;
    return 1;
    unguard;
}
