#pragma once
// Downloads of packages from a server into the cache.

#include "Net/KvNetConnection.h"

class UFileChannel;

constexpr DWORD PKG_Optional = 0x0002; // package flag: a client may skip the download

// Downloads one package. A connection runs only one download at a time. Each subclass gets the data in its
// own way, and must call Finish at the end.
class ENGINE_API KV_RECORD UDownload : public UObject
{
    KV_ABSTRACT_CLASS(UDownload, UObject, CLASS_Abstract | CLASS_Transient | CLASS_Config)
public:
    UNetConnection* Connection;
    INT PackageIndex;
    // The package to download; a copy, because the entry in the connection's package map can change.
    FPackageInfo Info;
    FStringNoInit Params; // the server's parameters for this download method; empty if it isn't offered
    INT Compression;
    FArchive* TempWriter;
    TCHAR TempFilename[256];
    TCHAR Error[256]; // error message if the download has failed, else empty
    INT ReceivedBytes;
    UBOOL SkipRequested;
    // Whether the downloaded data is compressed. Compressed data begins with an EDownloadCodecs value and a
    // file name; FCodecFull decodes the rest.
    UBOOL Compressed;

    void StaticConstructor();
    void Serialize(FArchive& Ar) override;
    void Destroy() override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    virtual UBOOL TrySkipFile();
    virtual void ReceiveFile(UNetConnection* InConnection, INT InPackageIndex,
                             const TCHAR* InParams = nullptr, INT InCompression = 0);
    virtual void ReceiveData(BYTE* Data, INT Count);
    virtual void Tick() {}
    virtual void DownloadError(const TCHAR* Text);
    virtual void DownloadDone();

    // ends the download and deletes this object; the connection may then start the next download
    void Finish();
    UBOOL HasFailed() const { return Error[0] != 0; }

private:
    UBOOL OpenFile();
    UBOOL CloseFile();
    INT GetMaxBytes() const; // returns the maximum size of the whole download, in bytes
    UBOOL Decompress();
    void Store();
    void Fail(const TCHAR* Key, const TCHAR* Name = TEXT(""));
    void ShowProgress(const FString& Title, const FString& Text) const;
};

// Downloads a package from the game server, through a file channel of the game's connection.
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

// Frees space for another Bytes bytes in the download cache by deleting the oldest files. LimitMB is the
// cache's maximum size in megabytes; 0 means unlimited. Keeps the files of open packages and of the packages
// in Needed. If deleting all other files wouldn't free enough space, deletes nothing and returns 0.
ENGINE_API UBOOL MakeCacheRoom(SQWORD Bytes, INT LimitMB, const UPackageMap* Needed);

// Returns how many bytes a file occupies on the disk: its size, rounded up to a multiple of the disk's block
// size.
SQWORD GetDiskSize(INT FileSize);
