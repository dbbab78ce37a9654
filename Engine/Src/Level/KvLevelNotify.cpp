// A level's answers to its network driver, above all for logins.
//
// A client logs in with the text messages HELLO, LOGIN and JOIN, each once and in this order. Between the
// last two it compares its packages with the server's. After a refusal, its messages are ignored.

#include "../Net/KvAnnouncedPackage.h"
#include "../Net/KvLogin.h"
#include "Base/KvPassword.h"
#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

constexpr INT UNKNOWN_VERSION = 219; // engine version assumed for clients that don't send theirs
constexpr INT MIN_NET_SPEED = 2000;  // minimum speed of a client's connection, in bytes per second

// ---- Connections, channels and files -----------------------------------------------------------------------

EAcceptConnection ULevel::NotifyAcceptingConnection()
{
    guard(ULevel::NotifyAcceptingConnection);
    checktext(NetDriver, "NetDriver");
    if (NetDriver->ServerConnection)
    {
        GLog->Log(NAME_DevNet, TEXT("NotifyAcceptingConnection: Client refused"));
        return ACCEPTC_Reject;
    }
    // While the server changes to another level, it ignores new clients. They repeat their request, and the
    // next level answers it.
    if (GetLevelInfo()->NextURL.Len())
    {
        GLog->Logf(NAME_DevNet, TEXT("NotifyAcceptingConnection: Server %s refused"), GetName());
        return ACCEPTC_Ignore;
    }
    GLog->Logf(NAME_DevNet, TEXT("NotifyAcceptingConnection: Server %s accept"), GetName());
    return ACCEPTC_Accept;
    unguard;
}

void ULevel::NotifyAcceptedConnection(UNetConnection* Connection)
{
    guard(ULevel::NotifyAcceptedConnection);
    checktext(NetDriver, "NetDriver!=NULL");
    checktext(!NetDriver->ServerConnection, "NetDriver->ServerConnection==NULL");
    GLog->Logf(NAME_NetComeGo, TEXT("Open %s %s %s"), GetName(), appTimestamp(),
               *Connection->LowLevelGetRemoteAddress());
    unguard;
}

UBOOL ULevel::NotifyAcceptingChannel(UChannel* Channel)
{
    guard(ULevel::NotifyAcceptingChannel);
    checktext(Channel, "Channel");
    checktext(Channel->Connection, "Channel->Connection");
    checktext(Channel->Connection->Driver, "Channel->Connection->Driver");
    if (Channel->Connection->Driver->ServerConnection)
    {
        if (Channel->ChType == CHTYPE_Actor)
            return 1;
        GLog->Logf(NAME_DevNet, TEXT("Client refusing unwanted channel of type %i"), Channel->ChType);
        return 0;
    }
    if (Channel->ChType == CHTYPE_Control && Channel->ChIndex == 0)
    {
        GLog->Logf(NAME_DevNet, TEXT("NotifyAcceptingChannel Control %i server %s: Accepted"),
                   Channel->ChIndex, GetFullName());
        return 1;
    }
    if (Channel->ChType == CHTYPE_File)
    {
        GLog->Logf(NAME_DevNet, TEXT("NotifyAcceptingChannel File %i server %s: Accepted"), Channel->ChIndex,
                   GetFullName());
        return 1;
    }
    GLog->Logf(NAME_DevNet, TEXT("NotifyAcceptingChannel %i %i server %s: Refused"), Channel->ChType,
               Channel->ChIndex, GetFullName());
    return 0;
    unguard;
}

UBOOL ULevel::NotifySendingFile(UNetConnection* Connection, FGuid)
{
    guard(ULevel::NotifySendingFile);
    if (Connection->Driver->ServerConnection)
    {
        GLog->Log(NAME_DevNet, TEXT("Server requested file: Refused"));
        return 0;
    }
    GLog->Log(NAME_DevNet, TEXT("Client requested file: Allowed"));
    return 1;
    unguard;
}

void ULevel::NotifyReceivedFile(UNetConnection*, INT, const TCHAR*, UBOOL)
{
    guard(ULevel::NotifyReceivingFile);
    GError->Log(TEXT("Level received unexpected file"));
    unguard;
}

// ---- Messages from clients ---------------------------------------------------------------------------------

static void ReadHello(ULevel* Level, UNetConnection* Client, const TCHAR* Line)
{
    INT MinVersion = UNKNOWN_VERSION, Version = UNKNOWN_VERSION;
    Parse(Line, TEXT("MINVER="), MinVersion);
    Parse(Line, TEXT("VER="), Version);
    Client->PeerReportedVersion = Version;
    if (Version < MIN_NET_VERSION || MinVersion > NET_VERSION)
    {
        Client->Logf(TEXT("UPGRADE MINVER=%i VER=%i"), MIN_NET_VERSION, NET_VERSION);
        RefuseLogin(Client);
        return;
    }
    Client->PeerNetVersion = Min(Version, NET_VERSION);
    Client->Challenge = appCreateGuid().A;
    Client->LoginStep = LOGIN_Challenged;
    const AGameInfo* Game = Level->GetLevelInfo()->Game;
    Client->Logf(TEXT("CHALLENGE VER=%i CHALLENGE=%i STATS=%i"), Client->PeerNetVersion, Client->Challenge,
                 Game && Game->bStatLogging ? 1 : 0);
    Client->FlushNet();
}

static void ReadNetSpeed(ULevel* Level, UNetConnection* Client, const TCHAR* Line)
{
    if (const INT Rate = appAtoi(Line); Rate >= MIN_NET_SPEED)
        Client->CurrentNetSpeed = Min(Rate, Level->NetDriver->MaxClientRate);
    GLog->Logf(TEXT("Client netspeed is %i"), Client->CurrentNetSpeed);
}

static void ReadHave(ULevel*, UNetConnection* Client, const TCHAR* Line)
{
    FGuid Guid;
    Parse(Line, TEXT("GUID="), Guid);
    for (FPackageInfo& Info : Client->PackageMap->List)
        if (Info.Guid == Guid)
            Parse(Line, TEXT("GEN="), Info.RemoteGeneration);
}

static void ReadSkip(ULevel*, UNetConnection* Client, const TCHAR* Line)
{
    FGuid Guid;
    Parse(Line, TEXT("GUID="), Guid);
    SkipPackage(Client->PackageMap, Guid);
}

static void ReadLogin(ULevel* Level, UNetConnection* Client, const TCHAR* Line)
{
    INT Response = 0;
    if (!Parse(Line, TEXT("RESPONSE="), Response) ||
        Response != Level->Engine->ChallengeResponse(Client->Challenge))
    {
        Client->Log(TEXT("FAILURE CHALLENGE"));
        RefuseLogin(Client);
        return;
    }
    const TCHAR* Key = TEXT("URL=");
    const TCHAR* Address = appStrfind(Line, Key);
    Client->URL = FURL(nullptr, Address ? Address + appStrlen(Key) : TEXT(""), TRAVEL_Absolute);
    GLog->Logf(NAME_DevNet, TEXT("Login request: %s"), *appHidePasswords(Client->URL.String()));
    FString Error, FailCode;
    Level->GetLevelInfo()->Game->eventPreLogin(Client->URL.GetOptions(), Client->LowLevelGetRemoteAddress(),
                                               Error, FailCode);
    if (Error.Len())
    {
        GLog->Logf(NAME_DevNet, TEXT("PreLogin failure: %s (%s)"), *Error, *FailCode);
        Client->Logf(TEXT("FAILURE %s"), *Error);
        if (FailCode.Len())
            Client->Logf(TEXT("FAILCODE %s"), *FailCode);
        RefuseLogin(Client);
        return;
    }
    // A guest without an ID would count as the host, or as another such guest.
    if (!*Client->URL.GetOption(TEXT("Id="), TEXT("")))
        Client->URL.AddOption(*(FString(TEXT("Id=")) + appCreateGuid().String()));
    Client->LoginStep = LOGIN_Welcomed;
    Level->WelcomePlayer(Client);
}

// Spawns the pawn of a client that joins the game. Refuses the client if one of the package files that both
// machines use is closed on the server. Client and server refer to objects by numbers. The server computes
// these numbers from the tables in the package files, which it can read only while the files are open.
//
// The level's own file can be closed although the game goes on: if the host had returned to this level, and then it
// couldn't be stored again.
static APlayerPawn* Join(ULevel* Level, UNetConnection* Client, FString& Error)
{
    for (const FPackageInfo& Info : Client->PackageMap->List)
        if (!Info.Linker)
        {
            Error = LocalizeError(TEXT("NetListen"), TEXT("Engine"));
            return nullptr;
        }
    Client->PackageMap->Compute();
    return Level->SpawnPlayActor(Client, ROLE_Autonomous, Client->URL, Error);
}

// Closes the old connection of a player who joins again after his game has crashed. The server would notice that only
// later. Until then, he would see his old pawn.
static void CloseOldConnection(UNetConnection* Client)
{
    const FString Id = Client->URL.GetOption(TEXT("Id="), TEXT(""));
    const UNetDriver* Driver = Client->Driver;
    for (INT i = Driver->ClientConnections.Num() - 1; i >= 0; i--)
        if (UNetConnection* Old = Driver->ClientConnections(i);
            Old != Client && Old->LoginStep == LOGIN_Joined &&
            Id == Old->URL.GetOption(TEXT("Id="), TEXT("")))
            delete Old;
}

static void ReadJoin(ULevel* Level, UNetConnection* Client, const TCHAR*)
{
    GLog->Logf(NAME_DevNet, TEXT("Join request: %s"), *appHidePasswords(Client->URL.String()));
    CloseOldConnection(Client);
    FString Error;
    if (!Join(Level, Client, Error))
    {
        GLog->Logf(NAME_DevNet, TEXT("Join failure: %s"), *Error);
        Client->Logf(TEXT("FAILURE %s"), *Error);
        RefuseLogin(Client);
        return;
    }
    Client->LoginStep = LOGIN_Joined;
    Client->State = USOCK_Open;
    const APlayerReplicationInfo* Info = Client->Actor->PlayerReplicationInfo;
    GLog->Logf(NAME_DevNet, TEXT("Join succeeded: %s"), Info ? *Info->PlayerName : TEXT(""));
}

void ULevel::WelcomePlayer(UNetConnection* Connection, const TCHAR* Optional)
{
    guard(ULevel::WelcomePlayer);
    Connection->PackageMap->Copy(Connection->Driver->SharedMap);
    Connection->SendPackageMap();
    FString Welcome = FString::Printf(TEXT("WELCOME LEVEL=%s LONE=%i"), *QuoteIfNeeded(GetOuter()->GetName()),
                                      GetLevelInfo()->bLonePlayer ? 1 : 0);
    if (*Optional)
        Welcome += FString(TEXT(" ")) + Optional;
    Connection->Log(*Welcome);
    Connection->FlushNet();
    unguard;
}

// ---- Dispatch of text messages -----------------------------------------------------------------------------

static void ReadServerLine(UEngine* Engine, const TCHAR* Text)
{
    GLog->Logf(NAME_DevNet, TEXT("Level client received: %s"), Text);
    if (!ParseCommand(&Text, TEXT("FAILURE")))
        return;
    checktext(Engine->Client->Viewports.Num(), "Engine->Client->Viewports.Num()");
    // Other reasons are those of a server that refuses the player at the end of his login, such as a lack of room.
    const TCHAR* URL =
        appStrcmp(Text, SERVER_ENDED) == 0 ? TEXT("?failed?reason=ServerEnded") : TEXT("?failed");
    Engine->SetClientTravel(Engine->Client->Viewports(0), URL, 0, TRAVEL_Absolute);
}

void ULevel::NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text)
{
    guard(ULevel::NotifyReceivedText);
    const TCHAR* Line = Text;
    if (Connection->LoginStep == LOGIN_Refused)
        return;
    if (ParseCommand(&Line, TEXT("USERFLAG")))
    {
        Connection->UserFlagWord = appAtoi(Line);
        return;
    }
    if (Connection->Driver->ServerConnection)
    {
        ReadServerLine(Engine, Text);
        return;
    }
    GLog->Logf(NAME_DevNet, TEXT("Level server received: %s"), *appHidePasswords(Text));

    constexpr INT Always = INDEX_NONE;
    static constexpr struct
    {
        const TCHAR* Name;
        INT Step; // the login step in which the message is accepted
        void (*Read)(ULevel* Level, UNetConnection* Client, const TCHAR* Line);
    } Lines[] = {
        {TEXT("HELLO"), LOGIN_None, ReadHello},       {TEXT("NETSPEED"), Always, ReadNetSpeed},
        {TEXT("LOGIN"), LOGIN_Challenged, ReadLogin}, {TEXT("HAVE"), LOGIN_Welcomed, ReadHave},
        {TEXT("SKIP"), LOGIN_Welcomed, ReadSkip},     {TEXT("JOIN"), LOGIN_Welcomed, ReadJoin},
    };
    for (const auto& [Name, Step, Read] : Lines)
        if (ParseCommand(&Line, Name))
        {
            if (Step == Always || Step == Connection->LoginStep)
                Read(this, Connection, Line);
            return;
        }
    unguard;
}
