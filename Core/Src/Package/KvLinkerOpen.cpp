// Opens a package file. All tables are read and checked here, so that later code can trust them.

#include "Core.h"
#include "Package/KvCoreNet.h"
#include "Script/KvServerScript.h"

// How deep objects can be nested in each other, and how many super classes a class can have
static constexpr INT MaxChain = 256;

void ULinkerLoad::FReadErrors::Serialize(const TCHAR* Text, EName Event)
{
    if (Linker.Success != 1)
    {
        GLog->Log(Text);
        appThrowf(LocalizeError("BinaryFormat", TEXT("Core")), *appToDisplayPath(Linker.Filename));
    }
    GError->Log(Event, Text);
}

ULinkerLoad::ULinkerLoad(UObject* InParent, const TCHAR* InFilename, DWORD InLoadFlags)
    : ULinker(InParent, InFilename)
    , LoadFlags(InLoadFlags)
    , ImportsVerified(0)
{
    guard(ULinkerLoad::ULinkerLoad);
    try
    {
        Open();
    }
    catch (...)
    {
        CloseFile();
        throw;
    }
    unguard;
}

void ULinkerLoad::Open()
{
    FileReader = GFileManager->CreateFileReader(*Filename, 0, &ReadErrors);
    if (!FileReader)
        appThrowf(TEXT("%s"), LocalizeError("OpenFailed", TEXT("Core")));
    DataLeft = FileReader->TotalSize();
    FMallocTag Tag(TEXT("ULinkerLoad"));
    for (UObject* Loader : GObjLoaders)
        if (CastChecked<ULinkerLoad>(Loader)->LinkerRoot == LinkerRoot)
            appThrowf(LocalizeError("LinkerExists", TEXT("Core")), LinkerRoot->GetName());
    GWarn->StatusUpdatef(0, 0, LocalizeProgress("Loading", TEXT("Core")), *appToDisplayPath(Filename));

    ArIsLoading = ArIsPersistent = 1;
    ArForEdit = GIsEditor;
    ReadSummary();
    ReadTables();
    CheckTables();
    HashExports();
    CheckMembers();
    GObjLoaders.AddItem(this);
    if (!(LoadFlags & LOAD_SkipVerify))
        Verify();
    Success = 1;
}

// ---- Reading the summary and tables ------------------------------------------------------------------------

void ULinkerLoad::ReadSummary()
{
    guard(LoadSummary);
    *this << Summary;
    unguard;

    guard(CheckTag);
    if (Summary.Tag != PACKAGE_FILE_TAG)
    {
        GWarn->Logf(LocalizeError("BinaryFormat", TEXT("Core")), *appToDisplayPath(Filename));
        appThrowf(TEXT("%s"), LocalizeError("Aborted", TEXT("Core")));
    }
    unguard;

    guard(CheckVersion);
    ArVer = Summary.GetFileVersion();
    ArLicenseeVer = Summary.GetFileVersionLicensee();
    if (ArVer < PACKAGE_MIN_VERSION && !(LoadFlags & LOAD_AnyVersion) &&
        !GWarn->YesNof(LocalizeQuery("OldVersion", TEXT("Core")), *appToDisplayPath(Filename)))
        appThrowf(TEXT("%s"), LocalizeError("Aborted", TEXT("Core")));
    unguard;

    if (UPackage* Package = Cast<UPackage>(LinkerRoot))
        Package->PackageFlags = (Summary.PackageFlags & ~(PKG_Downloaded | PKG_InMemory)) |
                                (appIsDownloaded(*Filename) ? PKG_Downloaded : 0);
}

// Reads a table of a package file. MinSize is the smallest number of bytes that an entry can take in the
// file. If the rest of the file is too small for Count such entries, the file is damaged. The function then
// throws an error before it allocates memory for the table.
template<class TEntry, class TRead>
static void ReadTable(FArchive& Ar, TArray<TEntry>& Table, INT Count, INT Offset, INT MinSize, TRead Read)
{
    if (Count == 0)
        return;
    Ar.Seek(Offset);
    if (!Ar.CheckCount(Count, MinSize))
        appThrowf(TEXT("A table of %i entries doesn't fit into the file"), Count);
    Table.Empty(Count);
    for (INT i = 0; i < Count; i++)
        Read(Table(Table.AddZeroed()));
}

void ULinkerLoad::ReadTables()
{
    guard(LoadNames);
    FNameEntry Entry;
    const UPackage* Package = Cast<UPackage>(LinkerRoot);
    const UBOOL HasModule = Package && Package->DllHandle;
    ReadTable(*this, NameMap, Summary.NameCount, Summary.NameOffset, 5,
              [&](FName& Name)
              {
                  *this << Entry;
                  // A name becomes None if this kind of program doesn't use it: the game, for example,
                  // doesn't use the editor's names.
                  Name = Entry.Flags & ContextMask ? FName(Entry.Name) : FName(NAME_None);
                  // Gives the name the letter case that it has in the package, because native functions are
                  // looked up with regard to letter case.
                  if (HasModule)
                      Name.Respell(Entry.Name);
              });
    unguard;

    guard(LoadImportMap);
    ReadTable(*this, ImportMap, Summary.ImportCount, Summary.ImportOffset, 7,
              [&](FObjectImport& Import) { *this << Import; });
    unguard;

    guard(LoadExportMap);
    ReadTable(*this, ExportMap, Summary.ExportCount, Summary.ExportOffset, 12,
              [&](FObjectExport& Export) { *this << Export; });
    unguard;
}

// ---- Validation and export hashing -------------------------------------------------------------------------

// Checks that the objects in a table of the package don't form endless chains. A chain leads, for example,
// from an object to the object that contains it, then to the object that contains that one, and so on. In a
// damaged file, an object can contain itself in this way, and code that follows the chain would never end.
//
// Count is the number of table entries. Next returns the entry that follows another one in its chain, or
// INDEX_NONE at the chain's end. Returns 0 if a chain has more than MaxChain entries.
template<class TNext>
static UBOOL ChainsEnd(INT Count, TNext Next)
{
    // The function Next leads from each table entry to another one, for example from an object to the object
    // that contains it. So the entries form chains. For each entry, Lengths contains the number of entries
    // from there to the end of its chain, or 0 while this number isn't known. Several chains can lead to the
    // same entry, and are the same from there on. The number of that entry is then used again, so that no
    // part of a chain is followed twice.
    TArray<INT> Lengths;
    Lengths.AddZeroed(Count);
    for (INT i = 0; i < Count; i++)
    {
        INT Length = 0, Entry = i;
        for (; Entry != INDEX_NONE && !Lengths(Entry) && Length <= MaxChain; Entry = Next(Entry))
            Length++;
        if (Entry != INDEX_NONE)
            Length += Lengths(Entry);
        if (Length > MaxChain)
            return 0;
        for (Entry = i; Entry != INDEX_NONE && !Lengths(Entry); Entry = Next(Entry))
            Lengths(Entry) = Length--;
    }
    return 1;
}

// Returns whether a name from a package file is the expected one. Also accepts None, because loading replaces
// some names with None: the game, for example, doesn't load names that only the editor uses.
static UBOOL IsNamed(FName Name, EName Expected)
{
    return Name == Expected || Name == NAME_None;
}

void ULinkerLoad::CheckTables()
{
    const auto IsReference = [&](INT Reference)
    { return Reference < 0 ? ImportMap.IsValidIndex(-1 - Reference) : Reference <= ExportMap.Num(); };
    const auto IsClass = [&](INT Reference)
    {
        return Reference < 0 ? IsNamed(ImportMap(-1 - Reference).ClassName, NAME_Class) &&
                                   ImportMap(-1 - Reference).PackageIndex
                             : Reference == 0 || ExportMap(Reference - 1).ClassIndex == 0;
    };

    for (const FGenerationInfo& Generation : Summary.Generations)
        if (Generation.ExportCount < 0 || Generation.NameCount < 0)
            appThrowf(TEXT("The sizes of older generations are damaged"));
    for (INT i = 0; i < ImportMap.Num(); i++)
    {
        const FObjectImport& Import = ImportMap(i);
        const UBOOL IsPackage =
            IsNamed(Import.ClassName, NAME_Package) && IsNamed(Import.ClassPackage, NAME_Core);
        if (Import.PackageIndex > 0 || !IsReference(Import.PackageIndex) ||
            (Import.PackageIndex == 0 && !IsPackage))
            appThrowf(TEXT("Import %i is damaged"), i);
    }
    for (INT i = 0; i < ExportMap.Num(); i++)
    {
        const FObjectExport& Export = ExportMap(i);
        if (!IsReference(Export.ClassIndex) || !IsClass(Export.ClassIndex) ||
            !IsReference(Export.SuperIndex) || Export.PackageIndex < 0 || !IsReference(Export.PackageIndex) ||
            (Export.ObjectName == NAME_None && (Export.ObjectFlags & RF_Public)) || Export.SerialSize < 0 ||
            Export.SerialOffset < 0 || SQWORD(Export.SerialOffset) + Export.SerialSize > TotalSize())
            appThrowf(TEXT("Export %i is damaged"), i);
    }

    const auto ImportOuter = [&](INT i) { return -1 - ImportMap(i).PackageIndex; };
    const auto ExportOuter = [&](INT i) { return ExportMap(i).PackageIndex - 1; };
    const auto ExportSuper = [&](INT i) { return Max(ExportMap(i).SuperIndex - 1, INDEX_NONE); };
    if (!ChainsEnd(ImportMap.Num(), ImportOuter) || !ChainsEnd(ExportMap.Num(), ExportOuter) ||
        !ChainsEnd(ExportMap.Num(), ExportSuper))
        appThrowf(TEXT("Objects lie in or derive from themselves"));
}

// The beginning of the data that the file stores for a member of a class, such as a property or a function.
// HasSameMembers reads it to compare a class in the file with the same class in memory. It needs only two
// values: which member comes next in the class, and how many array elements a property has.
struct FStoredField
{
    FStoredField(ULinkerLoad& Linker, INT Export)
    {
        FName NoValues = NAME_None;
        INT Super = 0;
        Linker.Seek(Linker.ExportMap(Export).SerialOffset);
        Linker << NoValues << AR_INDEX(Super) << AR_INDEX(Next) << ArrayDim;
    }
    INT Next = 0;
    INT ArrayDim = 0; // number of array elements, if the field is a property
};

static INT ReadFirstField(ULinkerLoad& Linker, INT iClass)
{
    INT Super = 0, Next = 0, Text = 0, First = 0;
    Linker.Seek(Linker.ExportMap(iClass).SerialOffset);
    Linker << AR_INDEX(Super) << AR_INDEX(Next) << AR_INDEX(Text) << AR_INDEX(First);
    return First;
}

// Returns the class of a property in the export table, such as IntProperty. Returns null for exports that
// aren't properties, such as functions.
static const UClass* FindMemberType(ULinkerLoad& Linker, INT Export)
{
    const FString Name = FString(TEXT("Core.")) + *Linker.GetExportClassName(Export);
    const UClass* Type = FindObject<UClass>(nullptr, *Name);
    return Type && Type->IsChildOf(UProperty::StaticClass()) ? Type : nullptr;
}

// Returns whether a class in the file has the same members as the one in memory.
UBOOL ULinkerLoad::HasSameMembers(INT iClass, UClass* Class)
{
    TFieldCursor<UProperty> Member(Class);
    INT Field = ReadFirstField(*this, iClass);
    for (INT Count = 0; ExportMap.IsValidIndex(Field - 1) && Count < ExportMap.Num(); Count++)
    {
        const INT Export = Field - 1;
        const FStoredField Stored(*this, Export);
        Field = Stored.Next;
        const UClass* Type = FindMemberType(*this, Export);
        if (!Type)
            continue;
        if (!Member || Member->GetOuter() != Class || Member->GetFName() != ExportMap(Export).ObjectName ||
            Member->GetClass() != Type || Member->ArrayDim != Stored.ArrayDim)
            return 0;
        ++Member;
    }
    return !Member || Member->GetOuter() != Class;
}

// Refuses the file if it changes the members of a class that has objects in memory.
void ULinkerLoad::CheckMembers()
{
    for (INT i = 0; i < ExportMap.Num(); i++)
    {
        if (ExportMap(i).ClassIndex || ExportMap(i).PackageIndex)
            continue;
        UClass* Class = FindObject<UClass>(LinkerRoot, *ExportMap(i).ObjectName);
        if (Class && Class->LoadedLayout && FObjectCursor(Class) && !HasSameMembers(i, Class))
            appThrowf(TEXT("%s has objects, and other members in the file"), Class->GetFullName());
    }
}

void ULinkerLoad::HashExports()
{
    for (INT& First : ExportBuckets)
        First = INDEX_NONE;
    for (INT i = 0; i < ExportMap.Num(); i++)
    {
        INT& First = GetBucket(GetExportClassName(i), GetExportClassPackage(i), ExportMap(i).ObjectName);
        ExportMap(i)._NextInBucket = First;
        First = i;
    }
}

// ---- Closing the package file ------------------------------------------------------------------------------

// Clears the pointers of other linkers to this one. Searches all objects for linkers, because GObjLoaders
// doesn't contain those that were refused after opening.
static void ForgetLinker(ULinkerLoad* Linker)
{
    for (FObjectCursor It(ULinkerLoad::StaticClass()); It; ++It)
        for (FObjectImport& Import : static_cast<ULinkerLoad*>(*It)->ImportMap)
            if (Import.SourceLinker == Linker)
            {
                Import.SourceLinker = nullptr;
                Import.SourceIndex = INDEX_NONE;
                Import.MustResolveAgain = 1;
            }
    for (FObjectCursor It(UPackageMap::StaticClass()); It; ++It)
        static_cast<UPackageMap*>(*It)->ForgetLinker(Linker);
}

void ULinkerLoad::CloseFile()
{
    DetachAllLazyLoaders(0);
    for (INT i = 0; i < ExportMap.Num(); i++)
        if (ExportMap(i)._Object)
            DetachExport(i);
    GObjLoaders.RemoveItem(this);
    ForgetLinker(this);
    delete std::exchange(FileReader, nullptr);
    delete std::exchange(StreamReader, nullptr);
}

void ULinkerLoad::Destroy()
{
    guard(ULinkerLoad::Destroy);
    GLog->Logf(TEXT("%1.1fms Unloading: %s"), appSeconds().GetDouble() * 1000.0, LinkerRoot->GetFullName());
    CloseFile();
    ULinker::Destroy();
    unguard;
}
