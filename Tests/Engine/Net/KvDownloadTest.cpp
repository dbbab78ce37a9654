/*
 * Runs package downloads between a server and a client that share one process, joined by an
 * in-memory network driver whose losses and delays a test can set. The fixture opens the
 * connection, gives both ends the same two packages and advances both drivers tick by tick. A
 * typical test requests a file on the client's connection, lets ticks pass, then checks the
 * results recorded in ClientNotify and the files in the cache folder. The two ends keep separate
 * package lists, so a test can spoil one side alone.
 */
#include "KvEngineTest.h"
#include "KvMemoryNet.h"
#include "Net/KvCodec.h"
#include "Net/KvDownload.h"

using testing::Contains;
using testing::HasSubstr;
using testing::Pair;

// Records the result of each download, and then requests the next file.
class FDownloadNotify : public FTestNotify
{
public:
    std::vector<std::string> Files;
    std::string Progress;
    UBOOL IsSending = 1;
    INT NumWanted = 0;

    UBOOL NotifySendingFile(UNetConnection*, FGuid) override { return IsSending; }
    void NotifyReceivedFile(UNetConnection* Connection, INT Index, const TCHAR* Error, UBOOL Skipped) override
    {
        Files.push_back(std::to_string(Index) + (Skipped ? " skipped" : " " + appToUtf8(Error)));
        // One entry is added per result, so the count is also the index of the next file. With
        // NumWanted = 2, the result of file 0 makes the count 1 and requests file 1, whose result
        // ends the chain.
        if (INT(Files.size()) < NumWanted)
            Connection->ReceiveFile(INT(Files.size()));
    }
    void NotifyProgress(const TCHAR* Title, const TCHAR* Text, FLOAT) override
    {
        Progress = appToUtf8(Title) + ": " + appToUtf8(Text);
    }
};

// A kind of download that sends files compressed
class KV_EXPORT KV_RECORD UPackedDownload : public UChannelDownload
{
    KV_OBJECT_CLASS(UPackedDownload, UChannelDownload, CLASS_Transient)
public:
    UPackedDownload() { Compressed = 1; }
};
KV_IMPLEMENT_CLASS(UPackedDownload)

static const char* const Damaged = "0 The file is damaged, or was replaced while the server was running";

// Both ends of a connection with the same list of packages
class FDownloadTest : public FEngineTest
{
protected:
    FDownloadTest()
    {
        GSys->CachePath = appFromHostPath((Scratch / "Cache").string());
        GSys->CacheExt = TEXT(".kvxx");
        Server = UMemoryNetDriver::Listen(&ServerNotify);
        Client = UMemoryNetDriver::Connect(&ClientNotify);
        Client->ServerConnection->Logf(TEXT("HELLO"));
        Run(3);
        Sender = Server->ClientConnections(0);
        Receiver = Client->ServerConnection;
        Sender->LoginStep = LOGIN_Welcomed;
        Sender->CurrentNetSpeed = 100000;
        UObject::BeginLoad();
        // The order counts: tests address VGame as package 0 and Core as package 1.
        for (const TCHAR* Name : {TEXT("VGame"), TEXT("Core")})
            Sender->PackageMap->List.AddItem(
                FPackageInfo(UObject::GetPackageLinker(nullptr, Name, LOAD_Fatal)));
        UObject::EndLoad();
        Receiver->PackageMap->List = Sender->PackageMap->List;
    }
    // Both ends read their packets before either one flushes, so what a flush sends is read in the
    // next tick at the earliest.
    void Run(INT NumTicks)
    {
        constexpr FLOAT TickTime = 0.05f;
        for (; NumTicks; NumTicks--)
        {
            Server->TickDispatch(TickTime);
            Client->TickDispatch(TickTime);
            Server->TickFlush();
            Client->TickFlush();
        }
    }
    // Gives up after 500 ticks, or 25 simulated seconds. An old entry in Files would end the loop
    // at once, so tests clear the list between downloads.
    void Receive()
    {
        Receiver->ReceiveFile(0);
        for (INT i = 0; i < 500 && ClientNotify.Files.empty(); i++)
            Run(1);
    }
    // Lists packages, unfinished downloads and the index cache.ini alike. The order of the names
    // is unspecified, so tests compare either an empty list or just the size.
    std::vector<std::string> GetCache() const
    {
        std::vector<std::string> Names;
        if (Exists("Cache"))
            for (const auto& File : std::filesystem::directory_iterator(Scratch / "Cache"))
                Names.push_back(File.path().filename());
        return Names;
    }
    static std::string ReadWhole(const TCHAR* Filename)
    {
        TArray<BYTE> Bytes;
        appLoadFileToArray(Bytes, Filename);
        return std::string(Bytes.begin(), Bytes.end());
    }

    FDownloadNotify ServerNotify, ClientNotify;
    UMemoryNetDriver *Server, *Client;
    UNetConnection *Sender, *Receiver;
};

TEST_F(FDownloadTest, PackagesComeOneByOneIntoTheCache)
{
    GMemoryLine.LossPercent = 10;
    GMemoryLine.MaxDelay = 2;
    ClientNotify.NumWanted = 2;
    Receive();
    for (INT i = 0; i < 500 && ClientNotify.Files.size() < 2; i++)
        Run(1);
    EXPECT_EQ(ClientNotify.Files, (std::vector<std::string>{"0 ", "1 "}));
    EXPECT_EQ(ClientNotify.Progress, "Success: Received 'Core'");
    EXPECT_EQ(GetCache().size(), 3u);
    for (const FPackageInfo& Info : Sender->PackageMap->List)
    {
        TCHAR Found[256];
        // The name matches no package, so the search can only succeed through the GUID.
        ASSERT_TRUE(appFindPackageFile(TEXT("NoSuchName"), &Info.Guid, Found));
        EXPECT_TRUE(ReadWhole(Found) == ReadWhole(*Info.FileName));
        EXPECT_NE(ReadFile("Cache/cache.ini").find(appToUtf8(*Info.Guid.String()) + "="), std::string::npos);
    }
    Run(50);
    EXPECT_EQ(Receiver->OpenChannels.Num(), 1);
    EXPECT_EQ(Sender->OpenChannels.Num(), 1);
}

TEST_F(FDownloadTest, FailuresLeaveNothingBehind)
{
    FPackageInfo &Sent = Sender->PackageMap->List(0), &Announced = Receiver->PackageMap->List(0);
    const FPackageInfo Good = Sent;
    // Each entry breaks one condition and gives the only result that the client may report. The
    // entry that redirects CachePath must stay last, as the loop restores the other changes but
    // not this path.
    const struct
    {
        const char* Error;
        std::function<void()> Spoil;
    } Cases[] = {
        {"0 The server doesn't send VGame", [&] { Server->AllowDownloads = 0; }},
        {"0 The server doesn't send VGame", [&] { ServerNotify.IsSending = 0; }},
        {"0 The server doesn't send VGame", [&] { Server->MaxDownloadSize = 1000; }},
        {"0 The server doesn't send VGame", [&] { Announced.Guid.A++; }},
        {"0 The server doesn't send VGame", [&] { Sent.FileName.Empty(); }},
        {Damaged, [&] { Announced.FileSize--; }},
        {Damaged, [&] { Sent.FileSize--; }},
        {Damaged, [&] { Sent.FileSize++; }}, // announced size: larger than the sent file
        {Damaged,
         [&] {
             // Both lists agree on this GUID, so the server finds the package and sends it. The
             // client then rejects the file, whose content carries another GUID.
             Sent.Guid = Announced.Guid = FGuid{1, 2, 3, 4};
         }},
        {"0 The file can't be opened", [&] { WriteFile("File", ""), GSys->CachePath *= TEXT("..\\File"); }},
    };
    for (const auto& [Error, Spoil] : Cases)
    {
        Spoil();
        Receive();
        EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{Error});
        EXPECT_EQ(GetCache(), std::vector<std::string>{});
        Run(10);
        EXPECT_EQ(Receiver->OpenChannels.Num(), 1);
        EXPECT_EQ(Receiver->ActiveDownload, nullptr);
        ClientNotify.Files.clear();
        Server->AllowDownloads = ServerNotify.IsSending = 1;
        Server->MaxDownloadSize = 0;
        Sent = Announced = Good;
    }
}

// A mod's author compiles a new version while players join the server.
TEST_F(FDownloadTest, TheServersLogTellsThatItsFileWasReplaced)
{
    FPackageInfo& Sent = Sender->PackageMap->List(0);
    const std::string NewVersion = ReadWhole(*Sender->PackageMap->List(1).FileName);
    WriteFile("VGame.kv", ReadWhole(*Sent.FileName));
    Sent.FileName = appFromHostPath((Scratch / "VGame.kv").string());
    Receive();
    EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{"0 "});
    EXPECT_THAT(Log.Lines, testing::Not(Contains(Pair(NAME_Warning, HasSubstr("VGame")))));
    std::filesystem::remove_all(Scratch / "Cache");
    ClientNotify.Files.clear();
    // The bytes of Core now stand under the name of VGame, while the server's list still describes
    // the old file.
    WriteFile("VGame.kv", NewVersion);
    Receive();
    EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{Damaged});
    EXPECT_THAT(Log.Lines, Contains(Pair(NAME_Warning, HasSubstr("Restart the server"))));
}

TEST_F(FDownloadTest, TheOldestFilesLeaveAFullCacheButForThoseInUse)
{
    Receive();
    FGuid Guid = Sender->PackageMap->List(0).Guid;
    const std::string InUse = appToUtf8(*(Guid.String() + TEXT(".kvxx")));
    UObject::BeginLoad();
    // No file name is given, so the cached file is found by its GUID. The linker then keeps it in
    // use.
    UObject::GetPackageLinker(UObject::CreatePackage(nullptr, TEXT("Copy")), nullptr,
                              LOAD_Fatal | LOAD_SkipVerify, nullptr, &Guid);
    UObject::EndLoad();
    constexpr INT KB = 1024;
    const FGuid Old{2}, Middle{3}, Young{4};
    const auto GetFile = [](const FGuid& Guid)
    { return "Cache/" + appToUtf8(*(Guid.String() + TEXT(".kvxx"))); };
    const auto SetAge = [&](const std::string& File, INT Hours)
    {
        std::filesystem::last_write_time(Scratch / File, std::filesystem::file_time_type::clock::now() -
                                                             std::chrono::hours(Hours));
    };
    // The files are written in another order than their ages, so that this order can't decide what
    // is deleted. The ages are 10 - A hours: 8 for Old, 7 for Middle, 6 for Young.
    for (const FGuid& Each : {Young, Old, Middle})
    {
        WriteFile(GetFile(Each), std::string(600 * KB, 'x'));
        SetAge(GetFile(Each), 10 - Each.A);
    }
    // By age alone, this file would be the first to go.
    SetAge("Cache/" + InUse, 99);

    UPackageMap* Needed =
        ConstructObject<UPackageMap>(UPackageMap::StaticClass(), UObject::GetTransientPackage());
    // The limit of 2 megabytes is 2048 KB, and the three large files take 1800 KB. Another 100 KB
    // fits, so nothing is deleted.
    EXPECT_TRUE(MakeCacheRoom(100 * KB, 2, Needed));
    EXPECT_EQ(GetCache().size(), 5u); // the cache holds four packages and its index
    // 1800 + 700 KB is too much, but deleting Old brings this down to 1900 KB, so Middle can stay.
    EXPECT_TRUE(MakeCacheRoom(700 * KB, 2, Needed));
    EXPECT_FALSE(Exists(GetFile(Old)));
    EXPECT_TRUE(Exists(GetFile(Middle)));

    Needed->List(Needed->List.AddItem(FPackageInfo())).Guid = Middle;
    // Middle is now needed and can't be deleted. Even without Young, 600 + 1500 = 2100 KB would
    // exceed the limit, whereas the 1300 KB requested below give 1900 KB and fit.
    EXPECT_FALSE(MakeCacheRoom(1500 * KB, 2, Needed));
    EXPECT_TRUE(Exists(GetFile(Young))); // this file is kept, as deleting it wouldn't make enough room
    EXPECT_TRUE(MakeCacheRoom(1300 * KB, 2, Needed));
    EXPECT_FALSE(Exists(GetFile(Young)));
    EXPECT_TRUE(Exists(GetFile(Middle)));
    EXPECT_TRUE(Exists("Cache/" + InUse));
    EXPECT_NE(ReadFile("Cache/cache.ini").find(appToUtf8(*Guid.String())), std::string::npos);
}

// A client can skip the download of a package that is marked as optional. Client and server then remove this
// package from their package lists. They also use these lists to number the objects in network packets, so
// the lists must not change once the client has joined the game. From then on, the server ignores requests to
// skip a package.
TEST_F(FDownloadTest, OnlyOptionalPackagesAreSkippedAndOnlyBeforeTheGame)
{
    // LOGIN_Joined comes first, as this pass must find and leave both packages in the server's
    // list. The other pass removes one for good.
    for (const ELoginStep Step : {LOGIN_Joined, LOGIN_Welcomed})
    {
        ClientNotify.Files.clear();
        Sender->LoginStep = Step;
        Receiver->PackageMap->List(0).PackageFlags &= ~PKG_Optional;
        Receiver->ReceiveFile(0);
        // The download must have begun by now but not ended, since the lines below need an
        // ActiveDownload.
        Run(4);
        EXPECT_FALSE(Receiver->ActiveDownload->TrySkipFile());
        Receiver->ActiveDownload->Info.PackageFlags |= PKG_Optional;
        EXPECT_TRUE(Receiver->ActiveDownload->TrySkipFile());
        EXPECT_FALSE(Receiver->ActiveDownload->TrySkipFile()); // so a second CANCEL leaves the server
        Run(4);
        EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{"0 skipped"});
        EXPECT_EQ(Sender->PackageMap->List.Num(), Step == LOGIN_Joined ? 2 : 1);
        EXPECT_EQ(GetCache(), std::vector<std::string>{});
    }
}

TEST_F(FDownloadTest, ClosedConnectionsBeginNoOtherFile)
{
    // If deleting the connection reported a result, the notification would request file 1 through
    // the very connection that is going away.
    ClientNotify.NumWanted = 2;
    Receiver->ReceiveFile(0);
    Run(4);
    EXPECT_EQ(GetCache().size(), 1u);
    delete Receiver;
    EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{});
    EXPECT_EQ(GetCache(), std::vector<std::string>{});
}

TEST_F(FDownloadTest, TheCollectorEndsDownloadsWithTheirConnections)
{
    Receiver->ReceiveFile(0);
    Run(4);
    // Rooting spares the engine, while the collector destroys the connections. Sender and Receiver
    // must not be used afterwards, so the checks look at the notification object and the disk.
    Engine->AddToRoot();
    UObject::CollectGarbage(RF_Native);
    EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{});
    EXPECT_EQ(GetCache(), std::vector<std::string>{});
}

TEST_F(FDownloadTest, CompressedFilesAreUnpacked)
{
    FPackageInfo& Sent = Sender->PackageMap->List(0);
    std::string Content = ReadWhole(*Sent.FileName).substr(0, 1000); // the file's start, which holds the GUID
    // The unsigned product wraps around at 32 bits. The top byte is taken because the low bits of
    // such a generator repeat after short periods.
    for (DWORD Random = 1; Content.size() < 20000; Random = Random * 1664525 + 1013904223)
        Content += char(Random >> 24); // compression makes random bytes longer
    WriteFile("Noise", Content);
    Sent.FileName = appFromHostPath((Scratch / "Noise").string());
    // The client expects the unpacked size, 20000 bytes, whereas the server's entry gets the size
    // of the packed file below.
    Receiver->PackageMap->List(0).FileSize = INT(Content.size());
    Receiver->DownloadOffers.AddItem({UPackedDownload::StaticClass(), TEXT("Packed"), TEXT(""), 1});
    // The client doesn't know the kind 1. It comes last, since the count of cached files below
    // then relies on an index left by the earlier kinds.
    constexpr INT Kinds[] = {DOWNLOAD_Sorted, DOWNLOAD_SortedTwice, 1};
    for (const INT Kind : Kinds)
    {
        TArray<BYTE> Packed;
        FByteArrayWriter Writer(Packed);
        FString Name = TEXT("VGame.kv");
        INT Number = Kind;
        Writer << Number << Name;
        FCodecFull Codec;
        Codec.AddDownloadCodecs(Kind);
        const std::unique_ptr<FArchive> File(GFileManager->CreateFileReader(*Sent.FileName));
        Codec.Encode(*File, Writer);
        // For the known kinds the packed file is the longer one, so the client must accept more
        // bytes than its list announces.
        EXPECT_TRUE(Kind == 1 || Packed.Num() > INT(Content.size()));
        const FString PackedFile = appFromHostPath((Scratch / "Packed").string());
        appSaveArrayToFile(Packed, *PackedFile);

        const FPackageInfo Good = Sent;
        Sent.FileName = PackedFile;
        Sent.FileSize = Packed.Num();
        Receive();
        // The next pass reads its input through Sent.FileName, so the unpacked file must be back
        // in place.
        Sent = Good;
        const UBOOL IsKnown = Kind != 1;
        EXPECT_EQ(ClientNotify.Files, std::vector<std::string>{IsKnown ? "0 " : Damaged});
        const std::string Cached = "Cache/" + appToUtf8(*(Sent.Guid.String() + TEXT(".kvxx")));
        EXPECT_TRUE(ReadFile(Cached) == (IsKnown ? Content : "(no file)"));
        EXPECT_EQ(GetCache().size(), IsKnown ? 2 : 1) << "with the index";
        std::filesystem::remove(Scratch / Cached);
        ClientNotify.Files.clear();
    }
}

// Bunches that a client may send instead of a valid request
TEST_F(FDownloadTest, BadRequestsEndTheirChannel)
{
    const auto Send = [&](UChannel* Channel, const std::string& Bytes)
    {
        FOutBunch Bunch(Channel, 0);
        Bunch.Serialize(const_cast<char*>(Bytes.data()), INT(Bytes.size()));
        Bunch.bReliable = 1;
        Channel->SendBunch(&Bunch, 0);
    };
    // This is a tenth of the fixture's speed, so that the first download still runs when the later
    // requests come.
    Sender->CurrentNetSpeed = 10000;
    const FGuid& Guid = Sender->PackageMap->List(0).Guid;
    const std::string Request(reinterpret_cast<const char*>(&Guid), sizeof(Guid));
    UChannel* First = Receiver->CreateChannel(CHTYPE_File, 1);
    Send(First, Request);
    Run(2);
    Send(Receiver->CreateChannel(CHTYPE_File, 1), "short");
    Send(Receiver->CreateChannel(CHTYPE_File, 1), Request); // refused: the first download still runs
    Run(10);
    // The connection's own channel and First are left, so both refused requests have lost theirs.
    EXPECT_EQ(Receiver->OpenChannels.Num(), 2);
    Send(First, "\x7F\xFF\xFF");
    Run(10);
    EXPECT_EQ(Receiver->OpenChannels.Num(), 1);
    EXPECT_EQ(Sender->OpenChannels.Num(), 1);
}
