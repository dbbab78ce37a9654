#pragma once
// Packages: what the objects of a package file lie in.

#include "KvClass.h"

enum EPackageFlagBits : DWORD
{
    PKG_Downloadable = 0x0001,
    PKG_NotMapped = 0x0004,        // never numbered for the network
    PKG_HasBrokenImports = 0x0008, // something that it refers to is missing
    PKG_Need = 0x8000,             // used by the network layer
    PKG_Edited = 0x10000,          // newer than its file
    PKG_Whole = 0x20000,           // all that it has is loaded

    PKG_InMemory = PKG_Edited | PKG_Whole, // with either of these nothing looks into its file any more
};

// A package file's objects lie inside one of these, and groups of them inside further ones. A top-level
// package also owns the code module of its name.
class CORE_API KV_RECORD UPackage : public UObject
{
    KV_OBJECT_CLASS(UPackage, UObject, 0)
public:
    void* DllHandle;
    UBOOL AttemptedBind;
    DWORD PackageFlags;

    UPackage(); // loads the code module
    void Destroy() override;
    void Serialize(FArchive& Ar) override;

    void* GetDllExport(const TCHAR* ExportName, UBOOL Checked);
};
