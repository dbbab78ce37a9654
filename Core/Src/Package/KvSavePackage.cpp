// Saves packages: collects the objects, builds the tables and writes the file.

#include <algorithm>
#include <memory>
#include "Core.h"
#include "Package/KvPackageVersions.h"

static constexpr DWORD SaveMarks = RF_ImportMark | RF_ExportMark | RF_ContextFlags;

// ---- Marking objects and names to save ---------------------------------------------------------------------

static void MarkForLoading(UObject* Object)
{
    static constexpr struct
    {
        DWORD Skip, Load;
    } Contexts[] = {
        {RF_SkipEditor, RF_LoadEditor}, {RF_SkipClient, RF_LoadClient}, {RF_SkipServer, RF_LoadServer}};
    for (const auto& Context : Contexts)
        if (!(Object->GetFlags() & Context.Skip))
            Object->SetFlags(Context.Load);
}

// Returns whether an object, or any of its outers, is never saved.
static UBOOL IsTransient(const UObject* Object)
{
    while (Object && !(Object->GetFlags() & RF_Transient))
        Object = Object->GetOuter();
    return Object != nullptr;
}

// Marks the objects to export: those that are passed to this archive, and all objects of the package that
// they refer to.
class FArchiveSaveTagExports final : public FArchive
{
public:
    explicit FArchiveSaveTagExports(UObject* InOuter) : Outer(InOuter) { ArIsSaving = ArIsPersistent = 1; }

    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Object) override
    {
        if (!Object)
            return *this;
        if (Object->IsPendingKill())
            GLog->Logf(NAME_Warning, TEXT("trying to archive deleted object: %s"), Object->GetName());
        else if (Object->IsIn(Outer) && !(Object->GetFlags() & RF_ExportMark) && !IsTransient(Object))
        {
            Object->SetFlags(RF_ExportMark);
            MarkForLoading(Object);
            Found.AddItem(Object);
        }
        return *this;
    }

    // Uses a list instead of recursion, as references can form long chains.
    void FollowReferences()
    {
        while (Found.Num())
        {
            UObject* Object = Found.Pop();
            UObject* References[] = {Object->GetClass(), Object->GetOuter()};
            *this << References[0] << References[1];
            Object->Serialize(*this);
        }
    }

private:
    UObject* Outer;
    TArray<UObject*> Found;
};

static INT& CountOf(TArray<INT>& Counts, INT Index)
{
    if (Index >= Counts.Num())
        // Counts contains the number of uses of each object or name, by its index. Objects and names that
        // were created during saving can have indices behind the end of this array. So the array is extended,
        // and their numbers of uses begin at 0.
        Counts.AddZeroed(Index + 1 - Counts.Num());
    return Counts(Index);
}

// Marks the objects that an export needs from other packages, and counts the uses of every object and name.
class FArchiveSaveTagImports final : public FArchive
{
public:
    FArchiveSaveTagImports(ULinkerSave* InLinker, DWORD InContextFlags)
        : ContextFlags(InContextFlags)
        , Linker(InLinker)
    {
        ArIsSaving = ArIsPersistent = 1;
    }

    FArchive& operator<<(UObject*& Object) override
    {
        // Leaves out references to objects that are never saved, unless the object is native and public: only
        // such objects exist again when the file is loaded.
        constexpr DWORD Findable = RF_Public | RF_Native;
        if (!Object || Object->IsPendingKill() ||
            ((Object->GetFlags() & RF_Transient) && (Object->GetFlags() & Findable) != Findable))
            return *this;
        CountOf(Linker->ObjectRefs, Object->GetIndex())++;
        if (Object->GetFlags() & RF_ExportMark)
            return *this;
        Object->SetFlags(RF_ImportMark);
        MarkForLoading(Object);
        UObject* Outer = Object->GetOuter();
        return *this << Outer;
    }
    FArchive& operator<<(FName& Name) override
    {
        Name.SetFlags(ContextFlags | RF_ExportMark);
        CountOf(Linker->NameRefs, Name.GetIndex())++;
        return *this;
    }

private:
    DWORD ContextFlags;
    ULinkerSave* Linker;
};

static void Untag()
{
    guard(Untag);
    for (FObjectCursor It; It; ++It)
        It->ClearFlags(SaveMarks);
    for (INT i = 0; i < FName::GetMaxNames(); i++)
        if (FNameEntry* Entry = FName::GetEntry(i))
            Entry->Flags &= ~SaveMarks;
    unguard;
}

static void TagExports(UObject* InOuter, UObject* Base, DWORD TopLevelFlags)
{
    guard(TagExports);
    FArchiveSaveTagExports Ar(InOuter);
    Ar << Base;
    for (FObjectCursor It; It; ++It)
        if ((It->GetFlags() & TopLevelFlags) && It->IsIn(InOuter))
        {
            UObject* Object = *It;
            Ar << Object;
        }
    Ar.FollowReferences();
    unguard;
}

static void TagImports(ULinkerSave& Linker)
{
    guard(TagImports);
    for (FObjectCursor It; It; ++It)
    {
        if (!(It->GetFlags() & RF_ExportMark))
            continue;
        if (It->IsIn(UObject::GetTransientPackage()))
            GError->Logf(LocalizeError("TransientImport", TEXT("Core")), It->GetFullName());
        FArchiveSaveTagImports Ar(&Linker, It->GetFlags() & RF_ContextFlags);
        UObject* Class = It->GetClass();
        It->Serialize(Ar);
        Ar << Class;
    }
    unguard;
}

static void TagNames(const TCHAR* Filename)
{
    guard(ExportNames);
    constexpr DWORD NameMarks = RF_ExportMark | RF_ContextFlags;
    for (FObjectCursor It; It; ++It)
    {
        if (!(It->GetFlags() & (RF_ImportMark | RF_ExportMark)))
            continue;
        It->GetFName().SetFlags(NameMarks);
        if (It->GetOuter())
            It->GetOuter()->GetFName().SetFlags(NameMarks);
        if (!(It->GetFlags() & RF_ImportMark))
            continue;
        checktext(It->GetClass()->GetOuter(), "It->Class->GetOuter()");
        It->GetClass()->GetFName().SetFlags(NameMarks);
        It->GetClass()->GetOuter()->GetFName().SetFlags(NameMarks);
        if (!(It->GetFlags() & RF_Public))
            appThrowf(LocalizeError("FailedSavePrivate", TEXT("Core")), *appToDisplayPath(Filename),
                      It->GetFullName());
    }
    unguard;
}

// ---- Name, import and export tables ------------------------------------------------------------------------

// Copies of the tables of an older version of the file, for a conformal save. Such a save gives all objects
// and names of the older version the same indices again. The network refers to objects and names by these
// indices, so players with different versions can play together. Copies are needed because saving can close
// the older file's linker.
struct FOldFile
{
    FOldFile(ULinkerLoad* Linker, const UObject* Package)
    {
        if (!Linker)
            return;
        GLog->Logf(TEXT("Conformal save, relative to: %s, Generation %i"), *Linker->Filename,
                   Linker->Summary.Generations.Num() + 1);
        Guid = Linker->Summary.Guid;
        Generations = Linker->Summary.Generations;
        Names = Linker->NameMap;
        const FString Root = Package->GetPathName();
        for (INT i = 0; i < Linker->ExportMap.Num(); i++)
            Exports.AddItem(Linker->GetExportFullName(i, *Root));
    }

    FGuid Guid = appCreateGuid();
    TArray<FGenerationInfo> Generations;
    TArray<FName> Names;
    TArray<FString> Exports; // full names of the objects in the older version's export table
};

// Sorts a table of the package file: the most used entries come first, as small indices take fewer bytes.
// Ties are sorted by name, so that equal contents give equal files.
template<class TEntry, class TUses, class TName>
static void SortByUse(TArray<TEntry>& Table, INT First, TUses GetUses, TName GetName)
{
    struct FRow
    {
        INT Uses;
        FString Name;
        TEntry Entry;
    };
    TArray<FRow> Rows;
    for (INT i = First; i < Table.Num(); i++)
        Rows.AddItem({GetUses(Table(i)), GetName(Table(i)), Table(i)});
    std::sort(Rows.begin(), Rows.end(),
              [](const FRow& A, const FRow& B)
              { return A.Uses != B.Uses ? A.Uses > B.Uses : A.Name < B.Name; });
    for (INT i = 0; i < Rows.Num(); i++)
        Table(First + i) = Rows(i).Entry;
}

static void SaveNames(ULinkerSave& Linker, const FOldFile& Old)
{
    guard(BuildNameMap);
    Linker.NameMap = Old.Names;
    TArray<BYTE> IsOld;
    IsOld.AddZeroed(FName::GetMaxNames());
    for (const FName& Name : Old.Names)
    {
        Name.SetFlags(RF_ExportMark | RF_ContextFlags);
        IsOld(Name.GetIndex()) = 1;
    }
    for (INT i = 0; i < FName::GetMaxNames(); i++)
        if (FNameEntry* Entry = FName::GetEntry(i); Entry && (Entry->Flags & RF_ExportMark) && !IsOld(i))
            Linker.NameMap.AddItem(FName::FromEntry(Entry));
    unguard;

    guard(SortNames);
    SortByUse(
        Linker.NameMap, Old.Names.Num(),
        [&](FName Name) { return CountOf(Linker.NameRefs, Name.GetIndex()); },
        [](FName Name) { return FString(*Name); });
    unguard;

    guard(SaveNames);
    Linker.NameRefs.Empty();
    Linker.NameRefs.AddZeroed(FName::GetMaxNames());
    Linker.Summary.NameCount = Linker.NameMap.Num();
    for (INT i = 0; i < Linker.NameMap.Num(); i++)
    {
        Linker << *Linker.NameMap(i).GetEntry();
        Linker.NameRefs(Linker.NameMap(i).GetIndex()) = i;
    }
    unguard;
}

static void BuildImports(ULinkerSave& Linker)
{
    guard(BuildImportMap);
    for (FObjectCursor It; It; ++It)
        if (It->GetFlags() & RF_ImportMark)
            Linker.ImportMap.AddItem(FObjectImport(*It));
    Linker.Summary.ImportCount = Linker.ImportMap.Num();
    unguard;

    guard(SortImports);
    SortByUse(
        Linker.ImportMap, 0,
        [&](const FObjectImport& Import) { return CountOf(Linker.ObjectRefs, Import.XObject->GetIndex()); },
        [](const FObjectImport& Import) { return FString(Import.XObject->GetFullName()); });
    unguard;
}

// Builds the table of exported objects. If the new file must be compatible with an older version of it
// (FOldFile), the objects of the older version keep their indices. Those that no longer exist leave empty
// entries.
static void BuildExports(ULinkerSave& Linker, const FOldFile& Old)
{
    guard(BuildExports);
    TArray<FObjectExport> Exports;
    TMap<FString, INT> ByName;
    for (FObjectCursor It; It; ++It)
        if (It->GetFlags() & RF_ExportMark)
        {
            const INT Index = Exports.AddItem(FObjectExport(*It));
            if (Old.Exports.Num())
                ByName.Set(It->GetFullName(), Index);
        }
    for (const FString& Name : Old.Exports)
    {
        const INT* Found = ByName.Find(Name);
        FObjectExport& Kept = Linker.ExportMap(Linker.ExportMap.AddZeroed());
        if (Found && Exports(*Found)._Object)
            std::swap(Kept, Exports(*Found));
    }
    for (const FObjectExport& Export : Exports)
        if (Export._Object)
            Linker.ExportMap.AddItem(Export);
    Linker.Summary.ExportCount = Linker.ExportMap.Num();
    unguard;

    guard(SortExports);
    SortByUse(
        Linker.ExportMap, Old.Exports.Num(),
        [&](const FObjectExport& Export) { return CountOf(Linker.ObjectRefs, Export._Object->GetIndex()); },
        [](const FObjectExport& Export) { return FString(Export._Object->GetFullName()); });
    unguard;
}

static void NumberObjects(ULinkerSave& Linker)
{
    Linker.ObjectRefs.Empty();
    Linker.ObjectRefs.AddZeroed(UObject::GObjObjects.Num());
    for (INT i = 0; i < Linker.ExportMap.Num(); i++)
        if (const UObject* Object = Linker.ExportMap(i)._Object)
            Linker.ObjectRefs(Object->GetIndex()) = i + 1;
    for (INT i = 0; i < Linker.ImportMap.Num(); i++)
        Linker.ObjectRefs(Linker.ImportMap(i).XObject->GetIndex()) = -1 - i;
}

// ---- Writing the package file ------------------------------------------------------------------------------

static void SaveExport(ULinkerSave& Linker, FObjectExport& Export)
{
    UObject* Object = Export._Object;
    if (Object->GetClass() != UClass::StaticClass())
    {
        Export.ClassIndex = Linker.MapObject(Object->GetClass());
        checktext(Export.ClassIndex != 0, "Export.ClassIndex!=0");
    }
    if (const UStruct* Struct = Cast<UStruct>(Object); Struct && Struct->SuperField)
    {
        Export.SuperIndex = Linker.MapObject(Struct->SuperField);
        checktext(Export.SuperIndex != 0, "Export.SuperIndex!=0");
    }
    if (Object->GetOuter() != Linker.LinkerRoot)
    {
        checktext(Object->GetOuter()->IsIn(Linker.LinkerRoot), "Export._Object->GetOuter()->IsIn(InOuter)");
        Export.PackageIndex = Linker.MapObject(Object->GetOuter());
        checktext(Export.PackageIndex > 0, "Export.PackageIndex>0");
    }
    Export.SerialOffset = Linker.Tell();
    Object->Serialize(Linker);
    Export.SerialSize = Linker.Tell() - Export.SerialOffset;
}

static void SaveObjects(ULinkerSave& Linker)
{
    guard(SaveExports);
    for (FObjectExport& Export : Linker.ExportMap)
        if (Export._Object)
            SaveExport(Linker, Export);
    unguard;

    guard(SaveImportMap);
    Linker.Summary.ImportOffset = Linker.Tell();
    for (FObjectImport& Import : Linker.ImportMap)
    {
        if (UObject* Outer = Import.XObject->GetOuter())
        {
            checktext(!Outer->IsIn(Linker.LinkerRoot), "!Import.XObject->GetOuter()->IsIn(InOuter)");
            Import.PackageIndex = Linker.MapObject(Outer);
            checktext(Import.PackageIndex < 0, "Import.PackageIndex<0");
        }
        Linker << Import;
    }
    unguard;

    guard(SaveExportMap);
    Linker.Summary.ExportOffset = Linker.Tell();
    for (FObjectExport& Export : Linker.ExportMap)
        Linker << Export;
    unguard;
}

static void SaveFile(ULinkerSave& Linker, const TCHAR* Filename, const FOldFile& Old)
{
    TagImports(Linker);
    TagNames(Filename);

    guard(SaveSummary);
    Linker.Summary.Guid = Old.Guid;
    Linker.Summary.Generations = Old.Generations;
    Linker.Summary.Generations.AddItem(FGenerationInfo(0, 0));
    Linker << Linker.Summary;
    Linker.Summary.NameOffset = Linker.Tell();
    unguard;

    SaveNames(Linker, Old);
    BuildImports(Linker);
    BuildExports(Linker, Old);
    NumberObjects(Linker);
    SaveObjects(Linker);

    guard(RewriteSummary);
    GWarn->StatusUpdatef(0, 0, LocalizeProgress("Closing", TEXT("Core")));
    Linker.Summary.Generations.Last() = FGenerationInfo(Linker.Summary.ExportCount, Linker.Summary.NameCount);
    Linker.Seek(0);
    Linker << Linker.Summary;
    if (!Linker.FileWriter->Close())
        appThrowf(TEXT("%s"), LocalizeError("WriteFailed", TEXT("Core")));
    unguard;
}

void appWritePackageGuid(const TCHAR* Filename, FGuid Guid)
{
    const std::unique_ptr<FArchive> File(GFileManager->CreateFileWriter(Filename, FILEWRITE_Append, GNull));
    if (File)
    {
        File->Seek(PACKAGE_GUID_OFFSET);
        *File << Guid;
    }
    if (!File || !File->Close())
        appThrowf(TEXT("%s"), LocalizeError("WriteFailed", TEXT("Core")));
}

// Deletes the linker. Ignores errors in closing its file, which is already complete or will be deleted.
static void Discard(ULinkerSave* Linker)
{
    try
    {
        delete Linker;
    }
    catch (const TCHAR*)
    {
    }
}

static UBOOL ReplaceFile(const TCHAR* Filename, const TCHAR* NewFile)
{
    GLog->Logf(TEXT("Moving '%s' to '%s'"), NewFile, Filename);
    if (appReplaceFile(Filename, NewFile))
        return 1;
    GWarn->Logf(LocalizeError("SaveWarning", TEXT("Core")), *appToDisplayPath(Filename));
    return 0;
}

// Returns whether saving the package to this file must close the package's linker. The linker keeps the file
// open from which the package was loaded, and reads all further objects from it. A package has only one
// linker. So if a new file is loaded into the package while the old linker is still open, the objects are
// read from the old file.
//
// In the editor, any saved file can be loaded into the same package again, whatever the file's name is. So
// the linker is always closed.
//
// In the game, a new file is loaded into the package only if it replaces the old one or has the package's
// name. Only then is the linker closed. A saved game gets a file with another name. The map's linker then
// stays open, because the network refers to objects by their indices in its tables.
static UBOOL MustCloseLinker(const TCHAR* Filename, const ULinkerLoad* Reader)
{
    return GIsEditor || Reader->Filename == Filename ||
           GetPackageName(Filename) == Reader->LinkerRoot->GetName();
}

static void ReleaseFile(UObject* Package, const TCHAR* Filename)
{
    for (INT i = UObject::GObjLoaders.Num() - 1; i >= 0; i--)
        if (ULinkerLoad* Reader = UObject::GetLoader(i); Reader->LinkerRoot == Package)
        {
            Reader->DetachAllLazyLoaders(1);
            if (MustCloseLinker(Filename, Reader))
                delete Reader;
        }
}

// Saves a package to a temporary file, and renames the file when it is complete.
UBOOL UObject::SavePackage(UObject* InOuter, UObject* Base, DWORD TopLevelFlags, const TCHAR* Filename,
                           FOutputDevice* Error, ULinkerLoad* Conform, UBOOL HasContentGuid)
{
    guard(UObject::SavePackage);
    checkthat(InOuter);
    checkthat(Filename);
    const QWORD StartCycles = __builtin_ia32_rdtsc();
    if (UPackage* Package = Cast<UPackage>(InOuter))
        Package->PackageFlags |= PKG_Downloadable;
    // a unique name, as other programs may save into the same folder
    const FString NewFile = appReplacementName(Filename);
    GWarn->StatusUpdatef(0, 0, LocalizeProgress("Saving", TEXT("Core")), *appToDisplayPath(Filename));

    ULinkerSave* Linker = nullptr;
    UBOOL Saved = 0;
    try
    {
        const FOldFile Old(Conform, InOuter);
        ReleaseFile(InOuter, Filename);
        Untag();
        TagExports(InOuter, Base, TopLevelFlags);
        Linker = new (GObjTransientPkg) ULinkerSave(InOuter, *NewFile);
        SaveFile(*Linker, Filename, Old);
        if (HasContentGuid && !Conform)
            appWritePackageGuid(*NewFile, appGetContentGuid(*NewFile));
        if (!appSyncFile(*NewFile)) // writes the file to the disk, as a power cut could otherwise empty it
            appThrowf(TEXT("%s"), LocalizeError("WriteFailed", TEXT("Core")));
        Saved = 1;
        Discard(Linker);
    }
    catch (const TCHAR* Text)
    {
        const FString Failure = Text;
        Discard(Linker);
        GFileManager->Delete(*NewFile);
        Error->Logf(NAME_Warning, TEXT("%s"), *Failure);
    }
    const SQWORD Cycles = __builtin_ia32_rdtsc() - StartCycles - CYCLES_TO_MEASURE;
    GLog->Logf(TEXT("Save=%f"), DOUBLE(Cycles) * GSecondsPerCycle * 1000.0);
    return Saved && ReplaceFile(Filename, *NewFile);
    unguard;
}
