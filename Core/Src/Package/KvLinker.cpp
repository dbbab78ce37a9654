// The tables of package files, and the common base of linkers.

#include <memory>
#include "Core.h"

// ---- Package summary and table entries ---------------------------------------------------------------------

// The last package version whose summary ends in a list of GUIDs, one for each time the package was saved.
static constexpr INT LastVerWithGuidList = 67;
// The last package version that stores names as 8-bit texts without a length.
static constexpr INT LastVerWithPlainNames = 63;

// Files up to LastVerWithGuidList end the summary with the count and offset of a list stored
// elsewhere in the file. The name and export counts must be read first, because they become the
// only generation.
static void ReadGuidList(FArchive& Ar, FKalvexfileSummary& Summary)
{
    INT Count = 0, Offset = 0;
    Ar << Count << Offset;
    const INT End = Ar.Tell();
    Summary.Guid = FGuid();
    if (Count)
    {
        // Reads only the last GUID of the list, which is the package's current one.
        const SQWORD Last = Offset + SQWORD(Count - 1) * INT(sizeof(FGuid));
        // Last is worked out in 64 bits, so a huge Count can't wrap round and pass as a valid
        // position. With 16-byte GUIDs, a Count of 3 at Offset 1000 gives 1000 + 2 * 16 = 1032.
        if (Count < 0 || Last < 0 || Last > Ar.TotalSize())
            appThrowf(TEXT("Bad list of GUIDs: %i at %i"), Count, Offset);
        Ar.Seek(INT(Last));
        Ar << Summary.Guid;
        Ar.Seek(End);
    }
    Summary.Generations.Empty();
    Summary.Generations.AddItem(FGenerationInfo(Summary.ExportCount, Summary.NameCount));
}

// Serialises the summary at the beginning of a package file. If the file doesn't begin with the package tag,
// reads nothing else.
FArchive& operator<<(FArchive& Ar, FKalvexfileSummary& Summary)
{
    guardtext("FKalvexfileSummary<<");
    Ar << Summary.Tag;
    // The other fields keep their former values here, so ReadSummary compares Tag again before it
    // uses them.
    if (Ar.IsLoading() && Summary.Tag != PACKAGE_FILE_TAG)
        return Ar;
    Ar << Summary.FileVersion << Summary.PackageFlags;
    Ar << Summary.NameCount << Summary.NameOffset << Summary.ExportCount << Summary.ExportOffset;
    Ar << Summary.ImportCount << Summary.ImportOffset;
    // The layout from here on depends on FileVersion, which must therefore be read before this
    // test.
    if (Summary.GetFileVersion() <= LastVerWithGuidList)
    {
        ReadGuidList(Ar, Summary);
        return Ar;
    }

    INT GenerationCount = Summary.Generations.Num();
    Ar << Summary.Guid << GenerationCount;
    if (Ar.IsLoading())
    {
        if (!Ar.CheckCount(GenerationCount, sizeof(FGenerationInfo)))
            appThrowf(TEXT("Bad count of generations: %i"), GenerationCount);
        Summary.Generations.Empty(GenerationCount);
        // Creates the entries up front, so that the loop below can fill them when loading and
        // write them when saving.
        Summary.Generations.AddZeroed(GenerationCount);
    }
    for (FGenerationInfo& Generation : Summary.Generations)
        Ar << Generation;
    return Ar;
    unguard;
}

// Derives a GUID from the MD5 digest of the file's bytes, read in blocks: 40000 bytes are hashed
// as 16384, 16384 and 7232. A file that can't be opened gives the same result as an empty one.
FGuid appGetContentGuid(const TCHAR* Filename)
{
    const std::unique_ptr<FArchive> File(GFileManager->CreateFileReader(Filename, 0, GNull));
    FMD5Context Context;
    appMD5Init(&Context);
    const INT Size = File ? File->TotalSize() : 0;
    BYTE Bytes[16384];
    for (INT Pos = 0; Pos < Size; Pos += sizeof(Bytes))
    {
        const INT Count = Min(Size - Pos, INT(sizeof(Bytes)));
        File->Serialize(Bytes, Count);
        // Blanks the GUID stored in the file, so that the result doesn't depend on it. This works
        // only while the GUID lies completely in the first block.
        if (Pos == 0)
            appMemzero(Bytes + PACKAGE_GUID_OFFSET, sizeof(FGuid));
        appMD5Update(&Context, Bytes, Count);
    }
    BYTE Digest[16];
    appMD5Final(Digest, &Context);
    DWORD Words[4];
    appMD5Decode(Words, Digest, sizeof(Digest));
    return {Words[0], Words[1], Words[2], Words[3]};
}

// Reads bytes up to and including the final zero, which also ends Entry.Name. Characters behind it
// may remain from an earlier name, because ReadTables uses one entry for all names.
static void ReadPlainName(FArchive& Ar, FNameEntry& Entry)
{
    checkthat(Ar.IsLoading());
    for (TCHAR& Character : Entry.Name)
    {
        BYTE Byte = 0;
        Ar << Byte;
        Character = Byte;
        if (!Byte)
            return;
    }
    appThrowf(TEXT("Name is too long"));
}

// ReadSummary must set the archive's version before names are read, because it selects the layout.
// The older layout can only be loaded. An entry takes at least 5 bytes, one for the text and four
// for the flags, and ReadTables relies on this minimum.
FArchive& operator<<(FArchive& Ar, FNameEntry& Entry)
{
    if (Ar.Ver() <= LastVerWithPlainNames)
        ReadPlainName(Ar, Entry);
    else
    {
        FString Text;
        if (!Ar.IsLoading())
            Text = Entry.Name;
        Ar << Text;
        if (Ar.IsLoading())
        {
            // Must come before the copy, which has no limit of its own. A text of NAME_SIZE - 1
            // characters still fits with its final zero.
            if (Text.Len() >= NAME_SIZE)
                appThrowf(TEXT("Name is too long: %s"), *Text.Left(NAME_SIZE));
            appStrcpy(Entry.Name, *Text);
        }
    }
    // The flag that suppresses log lines with this name is a setting of the user, so packages don't store it.
    DWORD Flags = Entry.Flags & ~FName::Suppressed;
    Ar << Flags;
    // Saving leaves the entry alone, so a suppressed name stays suppressed in memory.
    if (Ar.IsLoading())
        Entry.Flags = Flags;
    return Ar;
}

FObjectImport::FObjectImport(UObject* InObject)
    : ClassPackage(InObject->GetClass()->GetOuter()->GetFName())
    , ClassName(InObject->GetClass()->GetFName())
    , ObjectName(InObject->GetFName())
    , XObject(InObject)
{
    UObject::GImportCount++;
}

// The smallest entry has 7 bytes: one for each of the three names and four for PackageIndex.
// ReadTables passes this number as MinSize, so both must change together.
FArchive& operator<<(FArchive& Ar, FObjectImport& Import)
{
    Ar << Import.ClassPackage << Import.ClassName << Import.PackageIndex << Import.ObjectName;
    if (Ar.IsLoading())
    {
        // Marks the import as unresolved. Zero wouldn't do, because it is the index of the first
        // export.
        Import.SourceIndex = INDEX_NONE;
        Import.XObject = nullptr;
    }
    return Ar;
}

FObjectExport::FObjectExport(UObject* InObject)
    : ObjectName(InObject->GetFName())
    , ObjectFlags(InObject->GetFlags() & RF_LoadMask)
    , _Object(InObject)
{
}

FArchive& operator<<(FArchive& Ar, FObjectExport& Export)
{
    Ar << AR_INDEX(Export.ClassIndex) << AR_INDEX(Export.SuperIndex) << Export.PackageIndex;
    Ar << Export.ObjectName << Export.ObjectFlags << AR_INDEX(Export.SerialSize);
    // Objects without data have no offset in the file, which makes 12 bytes the smallest entry:
    // four one-byte values, plus four bytes each for PackageIndex and ObjectFlags. ReadTables
    // relies on this number too.
    if (Export.SerialSize)
        Ar << AR_INDEX(Export.SerialOffset);
    return Ar;
}

// ---- Linker base class -------------------------------------------------------------------------------------

static constexpr INT NotOpenYet = 123456;

// Success keeps its placeholder until Open sets it to 1, and until then FReadErrors throws instead
// of reporting a fatal error. ContextMask can combine several bits. CreateExport skips exports
// that share none of them.
ULinker::ULinker(UObject* InRoot, const TCHAR* InFilename)
    : LinkerRoot(InRoot)
    , Success(NotOpenYet)
    , Filename(InFilename)
    , ContextMask((GIsEditor ? DWORD(RF_LoadEditor) : 0) | (GIsClient ? DWORD(RF_LoadClient) : 0) |
                  (GIsServer ? DWORD(RF_LoadServer) : 0))
{
    checkthat(LinkerRoot);
    checkthat(InFilename);
}

// Linkers are never stored: Ar only collects references or counts memory.
void ULinker::Serialize(FArchive& Ar)
{
    guard(ULinker::Serialize);
    UObject::Serialize(Ar);
    ImportMap.CountBytes(Ar);
    ExportMap.CountBytes(Ar);
    Ar << NameMap << LinkerRoot;
    // The objects in _Object and XObject aren't passed to Ar, so these tables report no references
    // to them.
    for (FObjectExport& Export : ExportMap)
        Ar << Export.ObjectName;
    for (FObjectImport& Import : ImportMap)
        Ar << Import.SourceLinker << Import.ClassPackage << Import.ClassName;
    unguard;
}

// A negative index means an import and a positive one an export, both counted from 1: -3 is
// ImportMap(2), and 3 is ExportMap(2). Zero means that the export is itself a class. CheckTables
// must have accepted the indices.
FName ULinker::GetExportClassName(INT i)
{
    const INT ClassIndex = ExportMap(i).ClassIndex;
    return ClassIndex < 0   ? ImportMap(-1 - ClassIndex).ObjectName
           : ClassIndex > 0 ? ExportMap(ClassIndex - 1).ObjectName
                            : FName(NAME_Class);
}

FName ULinker::GetExportClassPackage(INT i)
{
    const INT ClassIndex = ExportMap(i).ClassIndex;
    // An imported class needs two steps: if ClassIndex is -3 and ImportMap(2).PackageIndex is -1,
    // the package is ImportMap(0). CheckTables makes sure that such a class has an outer.
    return ClassIndex < 0   ? ImportMap(-1 - ImportMap(-1 - ClassIndex).PackageIndex).ObjectName
           : ClassIndex > 0 ? LinkerRoot->GetFName()
                            : FName(NAME_Core);
}

FString ULinker::GetImportFullName(INT i)
{
    guard(ULinker::GetImportFullName);
    FString Path = *ImportMap(i).ObjectName;
    // Outers of imports are imports too, so the index is negative until 0 ends the chain.
    // CheckTables has refused endless chains.
    for (INT Outer = ImportMap(i).PackageIndex; Outer; Outer = ImportMap(-Outer - 1).PackageIndex)
        Path = FString(*ImportMap(-Outer - 1).ObjectName) + TEXT(".") + Path;
    return FString(*ImportMap(i).ClassName) + TEXT(" ") + Path;
    unguard;
}

FString ULinker::GetExportFullName(INT i, const TCHAR* FakeRoot)
{
    guard(ULinker::GetExportFullName);
    FString Path = *ExportMap(i).ObjectName;
    for (INT Outer = ExportMap(i).PackageIndex; Outer; Outer = ExportMap(Outer - 1).PackageIndex)
        Path = FString(*ExportMap(Outer - 1).ObjectName) + TEXT(".") + Path;

    // The chain of exports stops below the package, which has no entry in the table, so its name
    // is added here. FakeRoot, if given, takes its place.
    const FString Root = FakeRoot ? FakeRoot : LinkerRoot->GetPathName();
    return FString(*GetExportClassName(i)) + TEXT(" ") + Root + TEXT(".") + Path;
    unguard;
}
