// File channels. The client sends a package's GUID, and the server answers with the file. The end of the
// channel marks the end of the file.

#include "Engine.h"
#include "KvAnnouncedPackage.h"
#include "Net/KvChannel.h"
#include "Net/KvDownload.h"
#include "Net/KvNetDriver.h"
#include "Package/KvPackageVersions.h"

void UFileChannel::StaticConstructor()
{
    ChannelClasses[CHTYPE_File] = GetClass();
    ChType = CHTYPE_File;
}

// Destroys the channel and ends its download. The next download starts then, unless the connection is closed.
void UFileChannel::Destroy()
{
    guard(UFileChannel::Destroy);
    checktext(Connection, "Connection");
    if (RouteDestroy())
        return;
    checktext(Connection->Channels[ChIndex] == this, "Connection->Channels[ChIndex]==this");
    StopSending();
    if (UDownload* Ended = std::exchange(Download, nullptr))
    {
        if (Connection->State == USOCK_Closed)
            delete Ended;
        else
            Ended->Finish();
    }
    UChannel::Destroy();
    unguard;
}

FString UFileChannel::Describe()
{
    const TCHAR* File = Download ? Download->TempFilename : SourceFilename;
    return FString::Printf(TEXT("File='%s', %s=%i/%i "), File,
                           OpenedLocally ? TEXT("Received") : TEXT("Sent"),
                           Download ? Download->ReceivedBytes : SentBytes, Info.FileSize) +
           UChannel::Describe();
}

void UFileChannel::ReceivedBunch(FInBunch& Bunch)
{
    guard(UFileChannel::ReceivedBunch);
    checktext(!Closing, "!Closing");
    if (OpenedLocally)
    {
        if (Download)
            Download->ReceiveData(Bunch.GetData(), Bunch.GetNumBytes());
        if (Download && Download->HasFailed())
            Close();
        return;
    }
    if (!(SendFile ? ReceivedCommand(Bunch) : ReceivedRequest(Bunch)))
    {
        GLog->Log(NAME_DevNet, LocalizeError(TEXT("NetInvalid"), TEXT("Engine")));
        StopSending();
        Close();
    }
    unguard;
}

// ---- Serving file requests ---------------------------------------------------------------------------------

// Returns whether the client is already receiving a file. A client gets one file at a time, because each
// needs a file handle on the server.
static UBOOL IsSending(const UNetConnection* Connection)
{
    for (UChannel* Channel : Connection->OpenChannels)
        if (const UFileChannel* File = Cast<UFileChannel>(Channel); File && File->SendFile)
            return 1;
    return 0;
}

UBOOL UFileChannel::ReceivedRequest(FInBunch& Bunch)
{
    FGuid Guid;
    Bunch << Guid;
    const UNetDriver* Driver = Connection->Driver;
    if (Bunch.IsError() || !Driver->AllowDownloads || IsSending(Connection))
        return 0;
    const TArray<FPackageInfo>& List = Connection->PackageMap->List;
    for (INT i = 0; i < List.Num(); i++)
    {
        if (List(i).Guid != Guid || !List(i).FileName)
            continue;
        if (Driver->MaxDownloadSize > 0 && List(i).FileSize > Driver->MaxDownloadSize)
            return 0;
        if (!Driver->NotifyTarget->NotifySendingFile(Connection, Guid))
            continue;
        Info = List(i);
        // Clears the pointer to the package's linker, because other code can destroy the linker during the
        // transfer.
        Info.Linker = nullptr;
        PackageIndex = i;
        appStrncpy(SourceFilename, *Info.FileName, INT(std::size(SourceFilename)));
        SendFile = GFileManager->CreateFileReader(SourceFilename);
        if (!SendFile)
            return 0;
        GLog->Logf(NAME_DevNet, LocalizeProgress(TEXT("NetSend"), TEXT("Engine")), SourceFilename);
        // The client will refuse another version of the package. A compressed file has no GUID to compare.
        if (const FGuid Present = appReadPackageGuid(SourceFilename); Present != FGuid() && Present != Guid)
            GLog->Logf(NAME_Warning, LocalizeError(TEXT("NetReplaced"), TEXT("Engine")), SourceFilename);
        return 1;
    }
    return 0;
}

// Handles a client's request to skip a package. Ignores it after the client has joined: the package list
// determines the indices of all objects in network packets, and must not change then.
UBOOL UFileChannel::ReceivedCommand(FInBunch& Bunch)
{
    FString Command;
    Bunch << Command;
    if (Bunch.IsError() || Command != TEXT("SKIP") || Connection->LoginStep != LOGIN_Welcomed)
        return 0;
    SkipPackage(Connection->PackageMap, Info.Guid);
    StopSending();
    Close();
    return 1;
}

void UFileChannel::StopSending()
{
    delete std::exchange(SendFile, nullptr);
}

void UFileChannel::Tick()
{
    guard(UFileChannel::Tick);
    UChannel::Tick();
    Connection->BunchWritten = 1; // sends the packet in this tick
    static const UBOOL IsLan = ParseParam(appCmdLine(), TEXT("lanplay"));
    while (SendFile && IsNetReady(IsLan))
    {
        const INT Room = MaxSendBytes(), Left = Info.FileSize - SentBytes;
        if (!Room)
            break;
        TArray<BYTE> Data(Min(Room, Left));
        SendFile->Serialize(Data.GetData(), Data.Num());
        if (SendFile->IsError())
        {
            StopSending();
            Close();
            break;
        }
        FOutBunch Bunch(this, Room >= Left);
        Bunch.Serialize(Data.GetData(), Data.Num());
        Bunch.bReliable = 1;
        checktext(!Bunch.IsError(), "!Bunch.IsError()");
        SentBytes += Data.Num();
        SendBunch(&Bunch, 0);
        Connection->FlushNet();
        if (Closing)
            StopSending();
    }
    unguard;
}
