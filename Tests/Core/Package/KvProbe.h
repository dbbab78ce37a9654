#pragma once
// A native class that records when its objects are loaded. Its data is in a lazy array, which loads at its
// first use.

#include "KvPackageFixture.h"

class KV_EXPORT KV_RECORD UProbe : public UObject
{
    KV_OBJECT_CLASS(UProbe, UObject, 0)
public:
    UObject* Partner;
    TLazyArray<BYTE> Data;

    void Serialize(FArchive& Ar) override
    {
        UObject::Serialize(Ar);
        Ar << Partner << Data;
        if (Ar.IsLoading())
            Read.push_back(appToUtf8(GetName()));
    }

    static inline std::vector<std::string> Read;
};

class FProbeTest : public FPackageTest
{
protected:
    FProbeTest()
    {
        // UProbe's package needs a file on disk, or else packages with UProbe objects can't be loaded
        EXPECT_TRUE(Save(NewPackage(TEXT("PackageTest"))));
        Log.Lines.clear();
    }

    static UProbe* NewProbe(UObject* Outer, const TCHAR* Name, UObject* Partner = nullptr)
    {
        UProbe* Probe = new (Outer, Name, RF_Public | RF_KeepUnref) UProbe;
        Probe->Partner = Partner;
        return Probe;
    }
    static UProbe* Load(const TCHAR* Name, DWORD Flags = 0)
    {
        return LoadObject<UProbe>(nullptr, Name, nullptr, Flags);
    }
};
