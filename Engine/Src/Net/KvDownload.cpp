// Downloads of packages from a server. Received data is written to a temporary file, which enters the
// download cache when it is complete.

#include <memory>

#include <unistd.h>

#include "Engine.h"
#include "KvCacheIndex.h"
#include "Net/KvChannel.h"
#include "Net/KvCodec.h"
#include "Net/KvDownload.h"
#include "Net/KvNetDriver.h"
#include "Package/KvPackageVersions.h"

static constexpr FLOAT SecondsShown = 4;

// ---- Setup, serialisation and destruction ------------------------------------------------------------------

void UDownload::StaticConstructor()
{
    new (GetClass(), TEXT("Params"), RF_Public) UStrProperty(CPP_PROPERTY(Params), TEXT("Download"), 0);
}

void UDownload::Serialize(FArchive& Ar)
{
    guard(UDownload::Serialize);
    UObject::Serialize(Ar);
    Ar << Connection << Info.Package;
    unguard;
}

void UDownload::Destroy()
{
    guard(UDownload::Destroy);
    if (TempWriter)
    {
        CloseFile();
        GFileManager->Delete(TempFilename);
    }
    if (Connection && Connection->ActiveDownload == this)
        Connection->ActiveDownload = nullptr;
    Connection = nullptr;
    UObject::Destroy();
    unguard;
}

void UDownload::Finish()
{
    guard(UDownload::Finish);
    if (Connection->ActiveDownload == this)
        Connection->ActiveDownload = nullptr;
    DownloadDone();
    delete this;
    unguard;
}

// ---- Receiving data ----------------------------------------------------------------------------------------

void UDownload::ReceiveFile(UNetConnection* InConnection, INT InPackageIndex, const TCHAR*, INT)
{
    guard(UDownload::ReceiveFile);
    Connection = InConnection;
    PackageIndex = InPackageIndex;
    Info = Connection->PackageMap->List(PackageIndex);
    Info.Linker = nullptr; // forgets the package's linker, which can be closed during the download
    unguard;
}

// Creates the temporary file of the download. Its name contains this process's id, so that other running
// games don't delete the file as a leftover.
UBOOL UDownload::OpenFile()
{
    GFileManager->MakeDirectory(*GSys->CachePath, 1);
    appCreateTempFilename(*FString::Printf(TEXT("%s\\%i-"), *GSys->CachePath, getpid()), TempFilename);
    TempWriter = GFileManager->CreateFileWriter(TempFilename);
    return TempWriter != nullptr;
}

// Closes the download's temporary file, and returns whether all data was written.
UBOOL UDownload::CloseFile()
{
    const std::unique_ptr<FArchive> File(std::exchange(TempWriter, nullptr));
    return !File || File->Close();
}

// Returns the maximum number of bytes to receive. A compressed download can be larger than its file, as
// incompressible data grows slightly.
INT UDownload::GetMaxBytes() const
{
    return Compressed ? INT(Min<SQWORD>(SQWORD(Info.FileSize) * 2 + 1024, MAX_ARRAY_SIZE)) : Info.FileSize;
}

void UDownload::ReceiveData(BYTE* Data, INT Count)
{
    guard(UDownload::ReceiveData);
    if (!ReceivedBytes && !TempWriter)
    {
        GLog->Logf(NAME_DevNet, TEXT("Receiving package '%s'"), Info.Package->GetName());
        OpenFile();
    }
    if (!TempWriter)
        return Fail(TEXT("NetOpen"));
    if (Count > GetMaxBytes() - ReceivedBytes)
        return Fail(TEXT("NetSize"));
    if (Count > 0)
        TempWriter->Serialize(Data, Count);
    if (TempWriter->IsError())
        return Fail(TEXT("NetWrite"), TempFilename);
    ReceivedBytes += Count;

    const TCHAR* Title = Info.PackageFlags & PKG_Optional ? TEXT("ReceiveOptionalFile") : TEXT("ReceiveFile");
    const FLOAT Percent = 100.f * FLOAT(ReceivedBytes) / FLOAT(Max(Info.FileSize, 1));
    ShowProgress(FString::Printf(LocalizeProgress(Title, TEXT("Engine")), Info.Package->GetName()),
                 FString::Printf(LocalizeProgress(TEXT("ReceiveSize"), TEXT("Engine")), Info.FileSize / 1024,
                                 Percent));
    unguard;
}

// Returns 0 the second time: a player who cancels again wants to leave, instead of waiting for an answer of the
// server that may never come.
UBOOL UDownload::TrySkipFile()
{
    guard(UDownload::TrySkipFile);
    if (!TempWriter || SkipRequested || !(Info.PackageFlags & PKG_Optional))
        return 0;
    SkipRequested = 1;
    return 1;
    unguard;
}

void UDownload::ShowProgress(const FString& Title, const FString& Text) const
{
    Connection->Driver->NotifyTarget->NotifyProgress(*Title, *Text, SecondsShown);
}

void UDownload::DownloadError(const TCHAR* Text)
{
    guard(UDownload::DownloadError);
    appStrncpy(Error, Text, INT(std::size(Error)));
    unguard;
}

void UDownload::Fail(const TCHAR* Key, const TCHAR* Name)
{
    DownloadError(*FString::Printf(LocalizeError(Key, TEXT("Engine")), Name));
}

// ---- Decompressing and storing the file --------------------------------------------------------------------

// Decompresses the downloaded file, which starts with the kind of compression and the original file name.
UBOOL UDownload::Decompress()
{
    const FString Packed = TempFilename;
    UBOOL IsWhole = 0;
    {
        const std::unique_ptr<FArchive> In(GFileManager->CreateFileReader(*Packed));
        if (!In || !OpenFile())
            Fail(TEXT("NetOpen"));
        else
        {
            INT Kind = 0;
            FString Name;
            FCodecFull Codec;
            Codec.MaxDecodedSize = GetMaxBytes();
            *In << Kind;
            IsWhole = Codec.AddDownloadCodecs(Kind) && (*In << Name, !In->IsError()) &&
                      Codec.Decode(*In, *TempWriter);
            if (!CloseFile())
                Fail(TEXT("NetWrite"), TempFilename);
            else if (!IsWhole)
                Fail(TEXT("NetSize"));
        }
    }
    GFileManager->Delete(*Packed);
    return !HasFailed();
}

// Moves the downloaded file into the download cache, if it is the package that the server has announced.
void UDownload::Store()
{
    const FString Guid = Info.Guid.String();
    if (!ReceivedBytes)
        return Fail(TEXT("NetRefused"), Info.Package->GetName());
    if (Compressed && !Decompress())
        return;
    if (GFileManager->FileSize(TempFilename) != Info.FileSize || !appIsPackageFile(TempFilename, Info.Guid))
        return Fail(TEXT("NetSize"));
    if (!GFileManager->Move(*(GSys->CachePath * Guid + GSys->CacheExt), TempFilename))
        return Fail(TEXT("NetMove"));
    FCacheIndex().SetName(Guid, Info.FileName ? appGetFilePart(*Info.FileName) : Info.Package->GetName());
}

// Called when the server has closed the download. If the whole file arrived before the server got the request
// to skip it, server and client ignore the request.
void UDownload::DownloadDone()
{
    guard(UDownload::DownloadDone);
    if (!CloseFile())
        Fail(TEXT("NetWrite"), TempFilename);
    const TCHAR* Name = Info.Package->GetName();
    const UBOOL IsSkipped = SkipRequested && ReceivedBytes < Info.FileSize;
    if (IsSkipped)
    {
        GLog->Logf(TEXT("Skipped download of '%s'"), Name);
        Error[0] = 0;
    }
    else if (!HasFailed())
        Store();
    if (TempFilename[0])
        GFileManager->Delete(TempFilename);
    if (!HasFailed())
        ShowProgress(TEXT("Success"),
                     FString::Printf(IsSkipped ? TEXT("Skipped '%s'") : TEXT("Received '%s'"), Name));
    Connection->Driver->NotifyTarget->NotifyReceivedFile(Connection, PackageIndex, Error, IsSkipped);
    unguard;
}

// ---- Downloads through a network channel -------------------------------------------------------------------

void UChannelDownload::StaticConstructor()
{
    Params = TEXT("Enabled");
}

void UChannelDownload::Serialize(FArchive& Ar)
{
    guard(UChannelDownload::Serialize);
    UDownload::Serialize(Ar);
    Ar << Ch;
    unguard;
}

void UChannelDownload::Destroy()
{
    guard(UChannelDownload::Destroy);
    if (Ch && Ch->Download == this)
        Ch->Download = nullptr;
    Ch = nullptr;
    UDownload::Destroy();
    unguard;
}

void UChannelDownload::ReceiveFile(UNetConnection* InConnection, INT InPackageIndex, const TCHAR* InParams,
                                   INT InCompression)
{
    guard(UChannelDownload::ReceiveFile);
    UDownload::ReceiveFile(InConnection, InPackageIndex, InParams, InCompression);
    Ch = static_cast<UFileChannel*>(Connection->CreateChannel(CHTYPE_File, 1));
    if (!Ch)
    {
        DownloadError(LocalizeError(TEXT("ChAllocate"), TEXT("Engine")));
        return Finish();
    }
    Ch->Download = this;
    Ch->PackageIndex = PackageIndex;
    Ch->Info = Info;
    FOutBunch Bunch(Ch, 0);
    Bunch << Info.Guid;
    Bunch.bReliable = 1;
    checktext(!Bunch.IsError(), "!Bunch.IsError()");
    Ch->SendBunch(&Bunch, 0);
    unguard;
}

UBOOL UChannelDownload::TrySkipFile()
{
    guard(UChannelDownload::TrySkipFile);
    if (!Ch || Ch->Closing || !UDownload::TrySkipFile())
        return 0;
    FOutBunch Bunch(Ch, 0);
    FString Command = TEXT("SKIP");
    Bunch << Command;
    Bunch.bReliable = 1;
    checktext(!Bunch.IsError(), "!Bunch.IsError()");
    Ch->SendBunch(&Bunch, 0);
    return 1;
    unguard;
}
