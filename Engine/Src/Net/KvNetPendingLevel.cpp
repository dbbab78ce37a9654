// The client's side of a login, and the download of missing packages.
//
// Client and server exchange text messages. The server is untrusted: only plain package names are loaded.

#include "../Game/KvPlayerSecrets.h"
#include "Engine.h"
#include "KvAnnouncedPackage.h"
#include "KvLogin.h"
#include "Net/KvChannel.h"
#include "Net/KvDownload.h"
#include "Net/KvNetDriver.h"
#include "Net/KvPendingLevel.h"
#include "Script/KvServerScript.h"

UNetPendingLevel::UNetPendingLevel(UEngine* InEngine, const FURL& InURL) : UPendingLevel(InEngine, InURL)
{
    guard(UNetPendingLevel::UNetPendingLevel);
    NetDriver = MakeConfigured<UNetDriver>(TEXT("NetworkDevice"));
    if (!NetDriver->InitConnect(this, URL, Error))
    {
        delete std::exchange(NetDriver, nullptr);
        return;
    }
    UNetConnection* Server = NetDriver->ServerConnection;
    Server->Logf(TEXT("HELLO REVISION=0 MINVER=%i VER=%i"), MIN_NET_VERSION, NET_VERSION);
    Server->FlushNet();
    unguard;
}

void UNetPendingLevel::Tick(FLOAT DeltaTime)
{
    guard(UNetPendingLevel::Tick);
    checktext(NetDriver, "NetDriver");
    checktext(NetDriver->ServerConnection, "NetDriver->ServerConnection");
    // The time-out for new connections is long, because a client may be loading the map meanwhile. A silent server
    // is probably off.
    constexpr FLOAT MaxSilence = 60;
    const UNetConnection* Server = NetDriver->ServerConnection;
    const UBOOL IsOff = NetDriver->NetTime.GetDouble() - Server->RecvTime > MaxSilence;
    if ((Server->State == USOCK_Closed || IsOff) && !Error.Len())
    {
        Error = LocalizeError(TEXT("NoAnswer"), TEXT("Engine"));
        return;
    }
    NetDriver->TickDispatch(DeltaTime);
    NetDriver->TickFlush();
    unguard;
}

void UNetPendingLevel::SendJoin()
{
    JoinSent = 1;
    NetDriver->ServerConnection->Logf(TEXT("JOIN"));
    NetDriver->ServerConnection->FlushNet();
}

// ---- Server message handlers -------------------------------------------------------------------------------

static void Fail(UPendingLevel& Level, const FString& Text)
{
    if (!Level.Error.Len())
        Level.Error = Text;
}

static void ReadUpgrade(UPendingLevel& Level, UNetConnection*, const TCHAR* Line)
{
    INT MinVersion = 0;
    Parse(Line, TEXT("MINVER="), MinVersion);
    Level.Error = LocalizeError(MinVersion > NET_VERSION ? TEXT("ClientOutdated") : TEXT("ServerOutdated"),
                                TEXT("Engine"));
}

static void ReadFailure(UPendingLevel& Level, UNetConnection*, const TCHAR*)
{
    Level.Error = LocalizeError(TEXT("RejectedByServer"), TEXT("Engine"));
}

static void ReadFailureCode(UPendingLevel& Level, UNetConnection*, const TCHAR* Line)
{
    Level.FailCode = Line;
    FURL Refused = Level.URL;
    Refused.RemoveOption(TEXT("Password="));
    Level.FailCodeURL = Refused.String();
}

static void ReadUserFlag(UPendingLevel&, UNetConnection* Server, const TCHAR* Line)
{
    Server->UserFlagWord = appAtoi(Line);
}

// Adds a package that the server uses to the client's list. The server first announces all packages, and then
// sends the message WELCOME. At that moment the client checks the whole list, and finds out which packages it
// must download. A package that is announced later would miss these checks, so it is ignored.
static void ReadPackage(UPendingLevel& Level, UNetConnection* Server, const TCHAR* Line)
{
    if (Level.Success)
        return;
    FPackageInfo* Info = AddAnnouncedPackage(Server->PackageMap, Line);
    if (!Info)
    {
        Fail(Level, FString::Printf(LocalizeError(TEXT("PackageName"), TEXT("Engine")), Line));
        return;
    }
    Parse(Line, TEXT("FNAME="), Info->FileName);
    Info->FileName = appGetFilePart(*Info->FileName);
}

// Adds a download method that the server offers, if its class is installed here. The class can belong to a mod that
// isn't loaded yet. Only names of the form PACKAGE.CLASS are loaded: others could make the loader read settings or open
// other files.
static void ReadDownloadManager(UPendingLevel&, UNetConnection* Server, const TCHAR* Line)
{
    UNetConnection::DownloadOffer Offer = {};
    Parse(Line, TEXT("CLASS="), Offer.ClassName);
    Parse(Line, TEXT("PARAMS="), Offer.Params);
    ParseUBOOL(Line, TEXT("COMPRESSION="), Offer.Compression);
    FString Package, Name;
    if (!Offer.ClassName.Split(TEXT("."), &Package, &Name) || !IsPackageName(Package) || !IsPackageName(Name))
        return;
    Offer.Class = UObject::StaticLoadClass(UDownload::StaticClass(), nullptr, *Offer.ClassName, nullptr,
                                           LOAD_NoWarnDevice | LOAD_NoLogLine);
    if (Offer.Class && !(Offer.Class->ClassFlags & CLASS_Abstract))
        Server->DownloadOffers.AddItem(Offer);
}

// ---- Login request -----------------------------------------------------------------------------------------

static UBOOL FitsIntoPacket(UNetConnection* Connection, FString Line)
{
    FOutBunch Bunch(Connection->Channels[0], 0);
    Bunch << Line;
    return !Bunch.IsError();
}

static const APlayerPawn* GetLocalPlayer(const UEngine* Engine)
{
    const UViewport* Viewport = Engine->GetFirstViewport();
    return Viewport ? Viewport->Actor : nullptr;
}

// Returns the secret text from which the player's IDs are computed. A server recognises a returning player by his ID.
// The text is created once on each computer, so that two players with copied settings have different IDs. If the user
// runs a second game at the same time, that one gets a temporary text. The first game locks the folder above the user's
// files, which nothing else locks.
static FString GetIdSecret()
{
    static const FString NewId = appCreateGuid().String();
    static const UBOOL IsFirst = appLockFolder(*(FString(appUserDir()) * TEXT(".."))) != nullptr;
    const TCHAR *Section = TEXT("PlayerIds"), *Key = appComputerName();
    if (!IsFirst)
        return NewId;
    if (FString Id; GConfig->GetString(Section, Key, Id))
        return Id;
    GConfig->SetString(Section, Key, *NewId);
    GConfig->Flush(0); // now, because the game can crash
    return NewId;
}

static void ReadChallenge(UPendingLevel& Level, UNetConnection* Server, const TCHAR* Line)
{
    if (!Server->Channels[0] || Server->Channels[0]->Closing)
        return;
    Parse(Line, TEXT("VER="), Server->PeerNetVersion);
    Parse(Line, TEXT("CHALLENGE="), Server->Challenge);
    INT KeepsStats = 0;
    Parse(Line, TEXT("STATS="), KeepsStats);
    if (KeepsStats == 1)
        Level.URL.AddOption(*(FString(TEXT("Checksum=")) +
                              GetPlayerChecksum(GetLocalPlayer(Level.Engine), GetStatsSecret())));

    FURL Request = Level.URL;
    Request.Host.Empty();
    // The login request doesn't need the port, because the server knows its own port. The request contains
    // the URL as text, and this text names the port only if it isn't the default one. So setting the default
    // port removes the port from the request.
    Request.Port = FURL::DefaultPort;
    // Each server gets another ID: whoever runs it could otherwise take this player's place on other servers.
    const FString Address = FString::Printf(TEXT("%s:%i"), *Level.URL.Host.Locs(), Level.URL.Port);
    if (const FString Secret = GetIdSecret())
        Request.AddOption(*(FString(TEXT("Id=")) + GetChecksum(Secret, Address)));
    Level.URL.RemoveOption(TEXT("Game="));
    const FString Login =
        FString::Printf(TEXT("LOGIN RESPONSE=%i URL=%s"), Level.Engine->ChallengeResponse(Server->Challenge),
                        *Request.String());
    if (!FitsIntoPacket(Server, Login))
    {
        Fail(Level, LocalizeError(TEXT("LoginTooLong"), TEXT("Engine")));
        return;
    }
    Server->Logf(TEXT("NETSPEED %i"), Server->CurrentNetSpeed);
    Server->Log(*Login);
    Server->FlushNet();
}

// ---- Package checks and downloads --------------------------------------------------------------------------

// Returns whether a native code library with the package's name is installed. Some packages consist of such a
// library alone. They have no package file, so there is nothing to download.
static UBOOL HasModule(const FPackageInfo& Info)
{
    return GFileManager->FileSize(*(FString(Info.Package->GetName()) + DLLEXT)) > 0;
}

static UBOOL IsAvailable(const FPackageInfo& Info)
{
    TCHAR Path[256];
    return appFindPackageFile(Info.Package->GetName(), &Info.Guid, Path) || HasModule(Info);
}

// Returns whether the game would load a file from a server in place of a package that belongs to installed
// native code. This must not happen, because the script of such a package must fit the native code. The game
// searches for the package's file by the GUID that the server has announced for it. This GUID can belong to a
// wrong file in two cases:
// - The download cache already contains a file with this GUID.
// - The server has announced the same GUID for a second package, which the client lacks. The client would
//   download that package, and then use its file for both.
static UBOOL WouldReplaceCode(const FPackageInfo& Info, const TArray<FPackageInfo>& All)
{
    if (!HasModule(Info))
        return 0;
    TCHAR Path[256];
    if (appFindPackageFile(Info.Package->GetName(), &Info.Guid, Path))
        return appIsDownloaded(Path);
    for (const FPackageInfo& Other : All)
        if (Other.Guid == Info.Guid && !IsAvailable(Other))
            return 1;
    return 0;
}

// Searches for an installed package with native code of which the server has another version. Returns the
// name of its file, or an empty text. The client can't join the server in that case: it would have to load
// the server's version beside the installed one, which is impossible for packages with native code.
static FString FindMismatchedModule(const UPackageMap* Map)
{
    TCHAR Path[256];
    for (const FPackageInfo& Info : Map->List)
        if (const TCHAR* Name = Info.Package->GetName(); HasModule(Info) &&
                                                         !appFindPackageFile(Name, &Info.Guid, Path) &&
                                                         appFindPackageFile(Name, nullptr, Path))
            return appGetFilePart(Path);
    return FString();
}

// Checks the total size of the packages that the client must download. If they are larger than the client's
// settings allow, or don't fit into the download cache, returns an error message, otherwise an empty text.
// Counts whole disk blocks, because many tiny files take much more space than their contents.
static FString CheckSize(const UNetDriver* Driver, const UPackageMap* Map)
{
    constexpr SQWORD Megabyte = 1024 * 1024;
    SQWORD Size = 0;
    for (const FPackageInfo& Info : Map->List)
        if (Info.PackageFlags & PKG_Need)
            Size += GetDiskSize(Info.FileSize);
    const INT SizeMB = INT((Size + Megabyte - 1) / Megabyte);
    if (Driver->MaxJoinMB > 0 && SizeMB > Driver->MaxJoinMB)
        return FString::Printf(LocalizeError(TEXT("JoinSize"), TEXT("Engine")), SizeMB, Driver->MaxJoinMB);
    if (Size && !MakeCacheRoom(Size, Driver->MaxCacheMB, Map))
        return FString::Printf(LocalizeError(TEXT("CacheSize"), TEXT("Engine")), SizeMB);
    return FString();
}

// Marks the packages that the client must download. Returns the reason why it can't join the server, or an empty text.
static FString CheckPackages(UPendingLevel& Level, UPackageMap* Map)
{
    for (const FPackageInfo& Info : Map->List)
        if (WouldReplaceCode(Info, Map->List))
            return FString::Printf(LocalizeError(TEXT("PackageIsCode"), TEXT("Engine")),
                                   Info.Package->GetName());
    if (const FString File = FindMismatchedModule(Map))
        return FString::Printf(LocalizeError(TEXT("OtherCode"), TEXT("Engine")), *File);
    for (FPackageInfo& Info : Map->List)
    {
        if (IsAvailable(Info))
            continue;
        Level.NeededFiles++;
        Info.PackageFlags |= PKG_Need;
        if (!Level.NetDriver->AllowDownloads || !(Info.PackageFlags & PKG_Downloadable))
            return FString::Printf(TEXT("Downloading '%s' not allowed"), Info.Package->GetName());
    }
    return CheckSize(Level.NetDriver, Map);
}

static void ReadWelcome(UPendingLevel& Level, UNetConnection* Server, const TCHAR* Line)
{
    if (Level.Success || Level.Error.Len())
        return;
    GLog->Logf(NAME_DevNet, TEXT("Welcomed by server: %s"), Line);
    FString Map;
    Parse(Line, TEXT("LEVEL="), Map);
    ParseUBOOL(Line, TEXT("LONE="), Level.Lone);
    Parse(Line, TEXT("CHALLENGE="), Server->Challenge);
    if (!IsAnnounced(Server->PackageMap, Map))
    {
        Fail(Level, FString::Printf(LocalizeError(TEXT("PackageName"), TEXT("Engine")), *Map));
        return;
    }
    Level.URL.Map = Map;
    if (const FString Fault = CheckPackages(Level, Server->PackageMap))
    {
        Fail(Level, Fault);
        RefuseLogin(Server);
        return;
    }
    static_cast<UNetPendingLevel&>(Level).ReceiveNextFile(Server);
    Level.Success = 1;
}

void UNetPendingLevel::ReceiveNextFile(UNetConnection* Connection)
{
    guard(UNetPendingLevel::ReceiveNextFile);
    if (Connection->State == USOCK_Closed)
        return;
    const TArray<FPackageInfo>& List = Connection->PackageMap->List;
    for (INT i = 0; i < List.Num(); i++)
        if (List(i).PackageFlags & PKG_Need)
        {
            Connection->ReceiveFile(i);
            return;
        }
    delete std::exchange(Connection->ActiveDownload, nullptr);
    unguard;
}

void UNetPendingLevel::NotifyReceivedFile(UNetConnection* Connection, INT PackageIndex, const TCHAR* Text,
                                          UBOOL Skipped)
{
    guard(UNetPendingLevel::NotifyReceivedFile);
    TArray<FPackageInfo>& List = Connection->PackageMap->List;
    checktext(List.IsValidIndex(PackageIndex), "Connection->PackageMap->List.IsValidIndex(PackageIndex)");
    FPackageInfo& Info = List(PackageIndex);
    if (*Text && Connection->DownloadOffers.Num() < 2)
    {
        Fail(*this, FString::Printf(LocalizeError(TEXT("DownloadFailed"), TEXT("Engine")),
                                    Info.Package->GetName(), Text));
        return;
    }
    if (*Text)
        Connection->DownloadOffers.Remove(0); // tries the next download method
    else
    {
        checktext(Connection == NetDriver->ServerConnection, "Connection==NetDriver->ServerConnection");
        checktext(Info.PackageFlags & PKG_Need, "Info.PackageFlags&PKG_Need");
        Info.PackageFlags &= ~PKG_Need;
        NeededFiles--;
        if (Skipped)
            List.Remove(PackageIndex);
    }
    ReceiveNextFile(Connection);
    unguard;
}

UBOOL UNetPendingLevel::TrySkipFile()
{
    UDownload* Download = NetDriver->ServerConnection->ActiveDownload;
    return Download && Download->TrySkipFile();
}

UBOOL UNetPendingLevel::NotifySendingFile(UNetConnection*, FGuid)
{
    GLog->Log(NAME_DevNet, LocalizeError(TEXT("RequestDenied"), TEXT("Engine")));
    return 0;
}

// ---- Server message dispatch -------------------------------------------------------------------------------

void UNetPendingLevel::NotifyReceivedText(UNetConnection* Connection, const TCHAR* Text)
{
    guard(UNetPendingLevel::NotifyReceivedText);
    checktext(Connection == NetDriver->ServerConnection, "Connection==NetDriver->ServerConnection");
    GLog->Logf(NAME_DevNet, TEXT("PendingLevel received: %s"), Text);
    static constexpr struct
    {
        const TCHAR* Name;
        void (*Read)(UPendingLevel& Level, UNetConnection* Server, const TCHAR* Line);
    } Lines[] = {
        {TEXT("UPGRADE"), ReadUpgrade},       {TEXT("FAILURE"), ReadFailure},
        {TEXT("FAILCODE"), ReadFailureCode},  {TEXT("USES"), ReadPackage},
        {TEXT("USERFLAG"), ReadUserFlag},     {TEXT("CHALLENGE"), ReadChallenge},
        {TEXT("DLMGR"), ReadDownloadManager}, {TEXT("WELCOME"), ReadWelcome},
    };
    for (const auto& [Name, Read] : Lines)
        if (ParseCommand(&Text, Name))
        {
            Read(*this, Connection, Text);
            return;
        }
    unguard;
}
