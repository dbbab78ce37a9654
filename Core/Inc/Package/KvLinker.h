#pragma once
// Package files: their tables, and the linkers that read and write them.

#include "Package/KvPackage.h"

constexpr DWORD PACKAGE_FILE_TAG = 0x9E2A83C1;

CORE_API FString GetPackageName(const TCHAR* Filename); // returns the name of the package in a file

// The sizes of a package's tables at one of its earlier saves.
struct FGenerationInfo
{
    INT ExportCount;
    INT NameCount;

    FGenerationInfo() = default;
    FGenerationInfo(INT InExportCount, INT InNameCount) : ExportCount(InExportCount), NameCount(InNameCount)
    {
    }
    friend FArchive& operator<<(FArchive& Ar, FGenerationInfo& Info)
    {
        return Ar << Info.ExportCount << Info.NameCount;
    }
};

// The header of a package file, which tells where the file's tables are.
struct CORE_API FKalvexfileSummary
{
    DWORD Tag = 0;
    DWORD FileVersion = 0; // low 16 bits: package version; high 16 bits: licensee version
    DWORD PackageFlags = 0;
    INT NameCount = 0;
    INT NameOffset = 0;
    INT ExportCount = 0;
    INT ExportOffset = 0;
    INT ImportCount = 0;
    INT ImportOffset = 0;
    FGuid Guid;
    // The number of objects and names in each version of this file, oldest first; the last entry is for the
    // current version. Older versions are listed only if their table indices are still valid in this file.
    TArray<FGenerationInfo> Generations;

    INT GetFileVersion() const { return FileVersion & 0xFFFF; }
    INT GetFileVersionLicensee() const { return FileVersion >> 16; }
    void SetFileVersions(INT Package, INT Licensee) { FileVersion = DWORD(Licensee) << 16 | DWORD(Package); }
    friend CORE_API FArchive& operator<<(FArchive& Ar, FKalvexfileSummary& Summary);
};

// File offset of the package's GUID. A package that was built from sources has a GUID computed from its
// content, so a mismatch reveals damage.
constexpr INT PACKAGE_GUID_OFFSET = 36;
CORE_API FGuid appGetContentGuid(const TCHAR* Filename);

// An import: an object of another package that this file refers to. Object references in files are numbers: 0
// for none, k for export k-1, -k for import k-1.
struct CORE_API FObjectImport
{
    FName ClassPackage;
    FName ClassName;
    INT PackageIndex = 0; // the object that contains this one: another import, or 0 for a top-level package
    FName ObjectName;

    // Members that are used only in memory, and aren't stored in the file
    UObject* XObject = nullptr; // the imported object; valid until the current loading operation ends
    ULinkerLoad* SourceLinker = nullptr;
    INT SourceIndex = INDEX_NONE; // the object's index in the export table of SourceLinker
    UBOOL MustResolveAgain = 0; // the import was resolved before, but must be resolved again at its next use
    UBOOL IsMissing = 0;        // the imported object's package can't be found

    FObjectImport() = default;
    explicit FObjectImport(UObject* InObject);
    friend CORE_API FArchive& operator<<(FArchive& Ar, FObjectImport& Import);
};

// An export: an object that the file contains.
struct CORE_API FObjectExport
{
    // The object's class, as a number: k means export k-1 of this file, and -k means import k-1. 0 means that
    // the object itself is a class.
    INT ClassIndex = 0;
    INT SuperIndex = 0;
    INT PackageIndex = 0; // the object that contains this one: another export, or 0 for the package itself
    FName ObjectName;
    DWORD ObjectFlags = 0;
    INT SerialSize = 0;
    INT SerialOffset = 0;

    // Members that are used only in memory, and aren't stored in the file
    UObject* _Object = nullptr;
    INT _NextInBucket = INDEX_NONE;

    FObjectExport() = default;
    explicit FObjectExport(UObject* InObject);
    friend CORE_API FArchive& operator<<(FArchive& Ar, FObjectExport& Export);
};

// Connects one package file with the objects in memory.
class CORE_API KV_RECORD ULinker : public UObject
{
    KV_OBJECT_CLASS(ULinker, UObject, CLASS_Transient)
public:
    UObject* LinkerRoot; // the package that the file contains
    FKalvexfileSummary Summary;
    TArray<FName> NameMap;
    TArray<FObjectImport> ImportMap;
    TArray<FObjectExport> ExportMap;
    INT Success; // 1 once the package file is open
    FString Filename;
    DWORD ContextMask; // which objects this program loads: RF_LoadClient, RF_LoadServer, RF_LoadEditor

    ULinker(UObject* InRoot, const TCHAR* InFilename);
    void Serialize(FArchive& Ar) override;

    FName GetExportClassName(INT i);
    FName GetExportClassPackage(INT i);
    FString GetImportFullName(INT i);
    FString GetExportFullName(INT i, const TCHAR* FakeRoot = nullptr);

protected:
    ULinker() {}
};

// Reads a package file and creates its objects on demand. It is also the archive from which the objects load
// their data.
class CORE_API KV_RECORD ULinkerLoad : public ULinker, public FArchive
{
    KV_OBJECT_CLASS(ULinkerLoad, ULinker, CLASS_Transient)
public:
    DWORD LoadFlags;
    UBOOL ImportsVerified;
    INT ExportBuckets[256]; // hash table by class and name: index of each chain's first export
    TArray<FLazyLoader*> LazyLoaderList;
    FArchive* FileReader = nullptr; // reads the package file; deleted with the linker
    // A second reader of the package file. It has a position of its own, so that data can be streamed from
    // the file while FileReader loads objects. StreamAr makes this reader at the first call. It is deleted
    // with the linker.
    FArchive* StreamReader = nullptr;

    ULinkerLoad(UObject* InParent, const TCHAR* InFilename, DWORD InLoadFlags);

    // Functions that override those of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;

    // Find the objects of other packages that this file refers to
    void Verify();
    void VerifyImport(INT i);

    // Functions that find the objects in this file, and create them in memory. Several objects in a file can
    // have the same name, if different objects contain them. So Create first searches among the objects that
    // Group contains. If the wanted object isn't there, Create searches the whole file.
    INT FindExportIndex(FName ClassName, FName ClassPackage, FName ObjectName, INT ExportPackage);
    UObject* Create(UClass* ObjectClass, FName ObjectName, DWORD InLoadFlags, UBOOL Required,
                    const UObject* Group = nullptr);
    UObject* CreateExport(INT Index);
    UObject* CreateImport(INT Index);
    UObject* IndexToObject(INT Index);
    void LoadAllObjects();
    void DetachExport(INT i);

    // Functions that override those of FArchive
    void Serialize(void* V, INT Length) override;
    void Preload(UObject* Object) override;
    FArchive& operator<<(UObject*& Object) override;
    FArchive& operator<<(FName& Name) override;
    INT Tell() override;
    INT TotalSize() override;
    void Seek(INT Pos) override;
    void AttachLazyLoader(FLazyLoader* LazyLoader) override;
    void DetachLazyLoader(FLazyLoader* LazyLoader) override;
    FArchive* StreamAr() override;
    void DetachAllLazyLoaders(UBOOL Load);

protected:
    ULinkerLoad() {}

private:
    // Receives read errors. While the file is being opened, an error throws a message which names the file and
    // says that it is damaged. The log has the error's own text. Later errors are fatal, because they leave an
    // object half loaded.
    class FReadErrors final : public FOutputDevice
    {
    public:
        explicit FReadErrors(ULinkerLoad& InLinker) : Linker(InLinker) {}
        void Serialize(const TCHAR* Text, EName Event) override;

    private:
        ULinkerLoad& Linker;
    };
    FReadErrors ReadErrors{*this};
    const FObjectExport* LoadedExport = nullptr; // the export whose data is being read
    INT DataLeft = 0;                            // bytes left in the current object's data

    // Open, check and close the package file
    void Open();
    void ReadSummary();
    void ReadTables();
    void CheckTables();
    void CheckMembers();
    UBOOL HasSameMembers(INT iClass, UClass* Class);
    void HashExports();
    void CloseFile();

    // Create the file's objects and read their data
    UObject* MakeObject(FObjectExport& Export);
    void ReadObject(UObject* Object);
    void FailSize(const FObjectExport& Export, INT Pos);
    INT& GetBucket(FName ClassName, FName ClassPackage, FName ObjectName);

    // Find an imported object, or report that it is missing
    UBOOL FindInWholePackage(INT i);
    void FindSourceLinker(INT i);
    UBOOL FindInSource(INT i);
    UBOOL FindInMemory(INT i, UPackage* Package);
    FString GetSourceName(INT i);
    void FailImport(INT i, const ANSICHAR* Error);
    void MarkBroken(INT i);
};

// Writes a package file; made by SavePackage.
class CORE_API KV_RECORD ULinkerSave : public ULinker, public FArchive
{
    KV_OBJECT_CLASS(ULinkerSave, ULinker, CLASS_Transient)
public:
    FArchive* FileWriter; // writes the package file; deleted with the linker
    // Arrays indexed by UObject::GetIndex and FName::GetIndex. SavePackage first counts here how often each
    // object and name is used. Later the elements are the references that are written to the file.
    TArray<INT> ObjectRefs;
    TArray<INT> NameRefs;

    ULinkerSave(UObject* InParent, const TCHAR* InFilename);

    // Functions that override those of UObject
    void Destroy() override;

    // Functions that override those of FArchive
    using ULinker::Serialize;
    void Serialize(void* V, INT Length) override;
    FArchive& operator<<(UObject*& Object) override;
    FArchive& operator<<(FName& Name) override;
    INT MapName(FName* Name) override;
    INT MapObject(UObject* Object) override;
    INT Tell() override;
    void Seek(INT Pos) override;

protected:
    ULinkerSave() {}
};
