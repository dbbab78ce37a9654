#pragma once
// Packages that come from a server, into the cache.

#include "Net/KvNetConnection.h"

class UFileChannel;

constexpr DWORD PKG_Optional = 0x0002; // of a package: who joins may skip it

// Receives one package. Its connection runs one at a time; who fills it ends it with Finish.
class ENGINE_API KV_RECORD UDownload : public UObject
{
    KV_ABSTRACT_CLASS(UDownload, UObject, CLASS_Abstract | CLASS_Transient | CLASS_Config)
public:
    UNetConnection* Connection;
    INT PackageIndex;
    FPackageInfo Info;    // a copy, as the connection's list changes
    FStringNoInit Params; // as the server announces them; empty: it doesn't offer this way
    INT Compression;
    FArchive* TempWriter;
    TCHAR TempFilename[256];
    TCHAR Error[256]; // empty while all is well
    INT ReceivedBytes;
    UBOOL SkipRequested;
    UBOOL Compressed; // as FCodecFull does it, behind the kind and a name

    void StaticConstructor();
    void Serialize(FArchive& Ar) override;
    void Destroy() override;

    // What classes override; this order is that of the virtual table
    virtual UBOOL TrySkipFile();
    virtual void ReceiveFile(UNetConnection* InConnection, INT InPackageIndex,
                             const TCHAR* InParams = nullptr, INT InCompression = 0);
    virtual void ReceiveData(BYTE* Data, INT Count);
    virtual void Tick() {}
    virtual void DownloadError(const TCHAR* Text);
    virtual void DownloadDone();

    void Finish(); // also deletes it: the connection may begin the next one meanwhile
    UBOOL HasFailed() const { return Error[0] != 0; }

private:
    UBOOL OpenFile();
    UBOOL CloseFile();
    INT GetMaxBytes() const; // that the server may send
    UBOOL Decompress();
    void Store();
    void Fail(const TCHAR* Key, const TCHAR* Name = TEXT(""));
    void ShowProgress(const FString& Title, const FString& Text) const;
};

// Through a channel of the connection itself
class ENGINE_API KV_RECORD UChannelDownload : public UDownload
{
    KV_OBJECT_CLASS(UChannelDownload, UDownload, CLASS_Transient | CLASS_Config)
public:
    UFileChannel* Ch;

    void StaticConstructor();
    void Serialize(FArchive& Ar) override;
    void Destroy() override;
    UBOOL TrySkipFile() override;
    void ReceiveFile(UNetConnection* InConnection, INT InPackageIndex, const TCHAR* InParams = nullptr,
                     INT InCompression = 0) override;
};

// Deletes the oldest files of the download cache until Bytes more fit into LimitMB megabytes; 0 is no limit. Keeps files
// that open packages are read from, and those of the packages in the map. Returns whether the bytes fit: if not, nothing
// is deleted.
ENGINE_API UBOOL MakeCacheRoom(SQWORD Bytes, INT LimitMB, const UPackageMap* Needed);

// The bytes that a file takes on the disk, which hands out whole blocks
SQWORD GetDiskSize(INT FileSize);
