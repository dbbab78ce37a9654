#pragma once
// Packages: the outermost objects, which contain everything that a package file holds.

#include "Object/KvClass.h"

enum EPackageFlagBits : DWORD
{
    PKG_Downloadable = 0x0001,
    PKG_NotMapped = 0x0004,        // the package isn't replicated, so it gets no network indices
    PKG_HasBrokenImports = 0x0008, // an object that the package refers to is missing
    PKG_Need = 0x8000,             // the client must still download the package
    PKG_Edited = 0x10000,          // the package was changed since it was last saved
    PKG_FullyLoaded = 0x20000,     // the package is completely loaded

    PKG_InMemory = PKG_Edited | PKG_FullyLoaded, // either flag prevents loading more objects from the file
};

// The outer of a package file's objects. Nested packages are groups. A top-level package also owns the code
// module of the same name.
class CORE_API KV_RECORD UPackage : public UObject
{
    KV_OBJECT_CLASS(UPackage, UObject, 0)
public:
    void* DllHandle;
    UBOOL AttemptedBind;
    DWORD PackageFlags;

    UPackage(); // loads the code module that has the package's name
    void Destroy() override;

    void* GetDllExport(const TCHAR* ExportName, UBOOL Checked);
};
