#pragma once
// Downloads of packages from a server into the cache.

#include "Net/KvNetConnection.h"

class UFileChannel;

constexpr DWORD PKG_Optional = 0x0002; // package flag: a client may skip the download

// Receives one package. A connection runs one download at a time. The subclass that receives the data calls
// Finish at the end.
class ENGINE_API KV_RECORD UDownload : public UObject
{
    KV_ABSTRACT_CLASS(UDownload, UObject, CLASS_Abstract | CLASS_Transient | CLASS_Config)
public:
    UNetConnection* Connection;
    INT PackageIndex;
    FPackageInfo Info;    // a copy, as the connection's list changes
    FStringNoInit Params; // announced by the server; empty if it doesn't offer this method
    INT Compression;
    FArchive* TempWriter;
    TCHAR TempFilename[256];
    TCHAR Error[256]; // empty if there was no error
    INT ReceivedBytes;
    UBOOL SkipRequested;
    UBOOL Compressed; // the data is encoded by FCodecFull and begins with the kind and a name

    void StaticConstructor();
    void Serialize(FArchive& Ar) override;
    void Destroy() override;

    // Virtual functions for subclasses. Their order is that of the virtual table.
    virtual UBOOL TrySkipFile();
    virtual void ReceiveFile(UNetConnection* InConnection, INT InPackageIndex,
                             const TCHAR* InParams = nullptr, INT InCompression = 0);
    virtual void ReceiveData(BYTE* Data, INT Count);
    virtual void Tick() {}
    virtual void DownloadError(const TCHAR* Text);
    virtual void DownloadDone();

    void Finish(); // also deletes this object; the connection may start the next download
    UBOOL HasFailed() const { return Error[0] != 0; }

private:
    UBOOL OpenFile();
    UBOOL CloseFile();
    INT GetMaxBytes() const; // maximum size that the server may send
    UBOOL Decompress();
    void Store();
    void Fail(const TCHAR* Key, const TCHAR* Name = TEXT(""));
    void ShowProgress(const FString& Title, const FString& Text) const;
};

// A download through a channel of the game's own connection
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

// Makes room for Bytes more in the download cache, which may hold LimitMB megabytes (0: any size), by
// deleting the oldest files. Keeps files that open packages are read from, and those of the packages in the
// map. If there is not enough room even then, returns 0 and deletes nothing.
ENGINE_API UBOOL MakeCacheRoom(SQWORD Bytes, INT LimitMB, const UPackageMap* Needed);

// Returns the disk space that a file occupies, in whole blocks.
SQWORD GetDiskSize(INT FileSize);
