#pragma once
// Packages that come from a server, into the cache.

#include "Net/KvNetConnection.h"

class UFileChannel;

class ENGINE_API KV_RECORD UDownload : public UObject
{
    KV_ABSTRACT_CLASS(UDownload, UObject, CLASS_Abstract | CLASS_Transient | CLASS_Config)
public:
    UNetConnection* Connection;
    INT PackageIndex;
    FPackageInfo* Info;
    FStringNoInit Params; // as the server announces them
    INT Compression;
    FArchive* TempWriter;
    TCHAR TempFilename[256];
    TCHAR Error[256]; // empty while all is well
    INT ReceivedBytes;
    UBOOL SkipRequested;
    UBOOL Compressed;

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
