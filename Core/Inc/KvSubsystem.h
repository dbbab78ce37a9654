#pragma once
// Small object classes that others derive from or hold: packages, subsystems, command-line tools, texts.

#include "KvClass.h"

enum EPackageFlagBits : DWORD
{
    PKG_Downloadable = 0x0001,
    PKG_NotMapped = 0x0004,        // never numbered for the network
    PKG_HasBrokenImports = 0x0008, // something that it refers to is missing
    PKG_Need = 0x8000,             // used by the network layer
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

// Part of the running program: gets time every frame and takes console commands.
class CORE_API KV_RECORD USubsystem : public UObject, public FExec
{
    KV_ABSTRACT_CLASS(USubsystem, UObject, CLASS_Transient | CLASS_Abstract)
public:
    virtual void Tick(FLOAT DeltaTime);

protected:
    USubsystem() {}
};
static_assert(sizeof(USubsystem) == 44); // the second base takes 4 bytes at its place

// A tool that runs from the command line.
class CORE_API KV_RECORD UCommandlet : public UObject
{
    KV_OBJECT_CLASS(UCommandlet, UObject, CLASS_Transient | CLASS_Abstract | CLASS_Localized)
public:
#include "KvCommandletMembers.h"

    void StaticConstructor();
    virtual INT Main(const TCHAR* Parms);
    INT eventMain(const FString& Parms);
    void execMain(FFrame& Stack, void* Result);

protected:
    UCommandlet() {}
};
static_assert(sizeof(UCommandlet) == 476);

// Stands for a language in the driver registry.
class CORE_API KV_RECORD ULanguage : public UObject
{
    KV_ABSTRACT_CLASS(ULanguage, UObject, CLASS_Transient | CLASS_Abstract)
public:
    ULanguage* SuperLanguage;

protected:
    ULanguage() {}
};

// A text that can be written to like a log; holds the source of scripts.
class CORE_API KV_RECORD UTextBuffer : public UObject, public FOutputDevice
{
    KV_OBJECT_CLASS(UTextBuffer, UObject, 0)
public:
    INT Pos; // selection and first visible line, for a script editor
    INT Top;
    FString Text;

    explicit UTextBuffer(const TCHAR* InText);
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Data, EName Event) override;

protected:
    UTextBuffer() {}
};
static_assert(sizeof(UTextBuffer) == 64);
