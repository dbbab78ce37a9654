// Opens a demo: reads which map and packages it needs, and checks that they are installed. Meanwhile, a
// pending level takes the place of the demo's level, which is loaded afterwards.

#include "Engine.h"
#include "KvAnnouncedPackage.h"
#include "Net/KvDemo.h"
#include "Net/KvPendingLevel.h"

UDemoPlayPendingLevel::UDemoPlayPendingLevel(UEngine* InEngine, const FURL& InURL)
    : UPendingLevel(InEngine, InURL)
{
    guard(UDemoPlayPendingLevel::UDemoPlayPendingLevel);
    DemoRecDriver = MakeConfigured<UNetDriver>(TEXT("DemoRecordingDevice"));
    if (!DemoRecDriver->InitConnect(this, URL, Error))
        delete std::exchange(DemoRecDriver, nullptr);
    unguard;
}

void UDemoPlayPendingLevel::Tick(FLOAT DeltaTime)
{
    guard(UDemoPlayPendingLevel::Tick);
    checkthat(DemoRecDriver);
    checkthat(DemoRecDriver->ServerConnection);
    DemoRecDriver->TickDispatch(DeltaTime);
    DemoRecDriver->TickFlush();
    if (DemoRecDriver->ServerConnection->State == USOCK_Closed)
        Refuse(FString::Printf(LocalizeError(TEXT("DemoDamaged"), TEXT("Engine")), *URL.Map));
    unguard;
}

// Stores the reason why the demo can't be played, unless there is an earlier one.
void UDemoPlayPendingLevel::Refuse(const FString& Reason)
{
    if (!Success && !Error.Len())
        Error = Reason;
}

void UDemoPlayPendingLevel::NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text)
{
    guard(UDemoPlayPendingLevel::NotifyReceivedText);
    GLog->Logf(NAME_DevNet, TEXT("DemoPlayPendingLevel received: %s"), Text);
    if (Success || Error.Len())
        return;
    if (ParseCommand(&Text, TEXT("USES")))
    {
        if (!AddAnnouncedPackage(Connection->PackageMap, Text))
            Refuse(FString::Printf(LocalizeError(TEXT("DemoDamaged"), TEXT("Engine")), *URL.Map));
    }
    else if (ParseCommand(&Text, TEXT("WELCOME")))
        ReceiveWelcome(Connection->PackageMap, Text);
    unguard;
}

// Checks that the map and all other packages of the demo are installed. Refuses the demo if one is missing.
void UDemoPlayPendingLevel::ReceiveWelcome(const UPackageMap* Map, const TCHAR* Text)
{
    URL.Map.Empty();
    Parse(Text, TEXT("LEVEL="), URL.Map);
    FString Missing = IsAnnounced(Map, URL.Map) ? FString() : URL.Map;
    for (const FPackageInfo& Info : Map->List)
        if (TCHAR File[256]; !appFindPackageFile(Info.Package->GetName(), &Info.Guid, File))
        {
            Missing = Info.Package->GetName();
            break;
        }
    if (Missing.Len() || !URL.Map.Len())
    {
        Refuse(FString::Printf(TEXT("Don't have package for demo: %s"), *Missing));
        GLog->Log(*Error);
        return;
    }
    if (appStrfind(Text, TEXT("SERVERDEMO"))) // a server has recorded the demo, without a player of its own
        CastChecked<UDemoRecDriver>(DemoRecDriver)->ThirdPerson = 1;
    DemoRecDriver->NetTime = FTime(0);
    Success = 1;
}
