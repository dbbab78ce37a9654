// ULinkerLoad at run time: creates the objects of a file on demand, and is the archive from which they read
// their data.

#include "Core.h"
#include "Script/KvServerScript.h"

// Limits the nesting of object creation: in a damaged file, objects can require each other in a circle.
class FNesting
{
public:
    static constexpr INT Limit = 500;
    FNesting() { Depth++; }
    ~FNesting() { Depth--; }
    UBOOL IsTooDeep() const { return Depth > Limit; }

private:
    static inline INT Depth = 0;
};

// ---- Exported objects --------------------------------------------------------------------------------------

// Returns the start of the hash chain for objects with this name and class: the index of the first export in
// the chain, or INDEX_NONE. ClassPackage is the package that contains the class. A file can name the package
// KalvexI for a class that is in the package KalvexShare. So both packages lead to the same chain.
INT& ULinkerLoad::GetBucket(FName ClassName, FName ClassPackage, FName ObjectName)
{
    if (ClassPackage == NAME_KalvexShare)
        ClassPackage = NAME_KalvexI;
    return ExportBuckets[(ObjectName.GetIndex() + 31 * ClassPackage.GetIndex() + 7 * ClassName.GetIndex()) &
                         0xFF];
}

INT ULinkerLoad::FindExportIndex(FName ClassName, FName ClassPackage, FName ObjectName, INT ExportPackage)
{
    guard(ULinkerLoad::FindExportIndex);
    for (INT i = GetBucket(ClassName, ClassPackage, ObjectName); i != INDEX_NONE;
         i = ExportMap(i)._NextInBucket)
        if (ExportMap(i).ObjectName == ObjectName &&
            (ExportPackage == INDEX_NONE || ExportMap(i).PackageIndex == ExportPackage) &&
            GetExportClassPackage(i) == ClassPackage && GetExportClassName(i) == ClassName)
            return i;
    if (appStricmp(*ClassName, TEXT("Mesh")) == 0)
        return FindExportIndex(TEXT("LodMesh"), ClassPackage, ObjectName, ExportPackage);
    return INDEX_NONE;
    unguard;
}

static INT FindExport(ULinkerLoad* Linker, const UClass* Class, FName ObjectName, INT ExportPackage)
{
    return Linker->FindExportIndex(Class->GetFName(), Class->GetOuter()->GetFName(), ObjectName,
                                   ExportPackage);
}

// Returns the PackageIndex of the objects that Group contains. Each object in a package file stores this
// number, which tells what contains the object: 0 stands for the package itself, and N for the Nth object in
// the export table. Returns INDEX_NONE if the file doesn't contain Group.
static INT GetPackageIndex(ULinkerLoad* Linker, const UObject* Group)
{
    if (!Group || Group == Linker->LinkerRoot)
        return Group ? 0 : INDEX_NONE;
    const INT Outer = GetPackageIndex(Linker, Group->GetOuter());
    const INT Index =
        Outer == INDEX_NONE ? INDEX_NONE : FindExport(Linker, Group->GetClass(), Group->GetFName(), Outer);
    return Index == INDEX_NONE ? INDEX_NONE : Index + 1;
}

UObject* ULinkerLoad::Create(UClass* ObjectClass, FName ObjectName, DWORD InLoadFlags, UBOOL Required,
                             const UObject* Group)
{
    guard(ULinkerLoad::Create);
    INT Index = FindExport(this, ObjectClass, ObjectName, GetPackageIndex(this, Group));
    if (Index == INDEX_NONE)
        Index = FindExport(this, ObjectClass, ObjectName, INDEX_NONE);
    if (Index != INDEX_NONE)
        return InLoadFlags & LOAD_CheckOnly ? FOUND_OBJECT : CreateExport(Index);
    if (Required)
        appThrowf(LocalizeError("FailedCreate", TEXT("Core")), ObjectClass->GetName(), *ObjectName);
    return nullptr;
    unguard;
}

UObject* ULinkerLoad::CreateExport(INT Index)
{
    FObjectExport& Export = ExportMap(Index);
    if (Export._Object || !(Export.ObjectFlags & ContextMask))
        return Export._Object;
    guard(ULinkerLoad::CreateExport);
    const FNesting Nesting;
    if (Nesting.IsTooDeep())
    {
        GError->Logf(TEXT("%s needs itself before it can exist"), *GetExportFullName(Index));
        return nullptr;
    }
    checktext(Export.ObjectName != NAME_None || !(Export.ObjectFlags & RF_Public),
              "Export.ObjectName!=NAME_None || !(Export.ObjectFlags&RF_Public)");
    return MakeObject(Export);
    unguardf((TEXT("(%s %i)"), *Export.ObjectName, Tell()));
}

// Returns whether the object is a class that the loader itself needs. Unlike other native classes, it can't
// be replaced by a class of the same name from a file.
static UBOOL IsNeededForLoading(const UObject* Object)
{
    const UClass* Class = Cast<UClass>(Object);
    return Class && (Class->IsChildOf(UField::StaticClass()) || Class->IsChildOf(UPackage::StaticClass()) ||
                     Class->IsChildOf(ULinker::StaticClass()));
}

// Returns whether running script may still use an existing object, so that it must not be replaced. An
// example is a function that saves the level. Saving closes the level's package, which can contain this
// function. If the package is opened again, MakeObject finds the function in memory. It must keep the
// function, because replacing it would destroy the code that is running.
//
// The objects that script really uses aren't known. So while script is running, this function returns 1 for
// each class from a closed package, and for each part of such a class.
static UBOOL MayBeUsedByScript(UObject* Object)
{
    UField* Field = GScriptEntryTag ? Cast<UField>(Object) : nullptr;
    const UClass* Owner = Field && !Field->GetLinker() ? Field->GetOwnerClass() : nullptr;
    return Owner && Owner->LoadedLayout;
}

// Creates the object without its data, which is read when the outermost EndLoad runs, or by Preload. Returns
// null if the object's class, outer or super is missing.
UObject* ULinkerLoad::MakeObject(FObjectExport& Export)
{
    UClass* Class =
        Export.ClassIndex ? Cast<UClass>(IndexToObject(Export.ClassIndex)) : UClass::StaticClass();
    if (!Class || Class->GetFName() == NAME_Camera)
        return nullptr;
    Preload(Class);
    if (Class->ClassFlags & CLASS_Abstract)
    {
        // The class wasn't abstract when the file was written. Leaves the object out, as if its class was missing.
        GLog->Logf(NAME_Warning, LocalizeError("Abstract", TEXT("Core")), *Export.ObjectName,
                   Class->GetName());
        if (UPackage* Package = Cast<UPackage>(LinkerRoot))
            Package->PackageFlags |= PKG_HasBrokenImports;
        return nullptr;
    }
    UObject* Outer = Export.PackageIndex ? IndexToObject(Export.PackageIndex) : LinkerRoot;
    UObject* Super = IndexToObject(Export.SuperIndex);
    if (Export._Object)
        return Export._Object; // the object was created while its class or outer was loaded
    if (!Outer || (Export.SuperIndex && !Super))
        return nullptr;

    UObject* Replaced = FindByName(Class, Outer, Export.ObjectName);
    if (Replaced && Replaced->GetLinker() == this)
        GError->Logf(TEXT("%s stands in %s twice"), Replaced->GetFullName(), *Filename);
    if (!Class->Defaults.Num())
        GError->Logf(TEXT("%s is used before it is loaded"), Class->GetFullName());
    if (Super ? Super->GetClass() != Class
              : Class == UClass::StaticClass() && Replaced != UObject::StaticClass())
        GError->Logf(TEXT("%s can't derive from %s"), *Export.ObjectName, Super->GetFullName());
    if (const UClass* Native = Cast<UClass>(Replaced);
        Native && Native->NativeSize && appIsDownloaded(*Filename))
        GError->Logf(TEXT("%s is native code, which no server changes"), Native->GetFullName());
    if (IsNeededForLoading(Replaced))
        GError->Logf(TEXT("%s can't be replaced"), Replaced->GetFullName());
    const INT Index = INT(&Export - ExportMap.GetData());
    if (MayBeUsedByScript(Replaced))
    {
        Replaced->SetLinker(this, Index);
        return Export._Object = Replaced;
    }

    const DWORD Flags = (Export.ObjectFlags & RF_LoadMask) | RF_NeedLoad | RF_PostLoadDue;
    UObject* Object = StaticConstructObject(Class, Outer, Export.ObjectName, Flags, nullptr, GError);
    if (!Object)
        return nullptr;
    Export._Object = Object;
    Object->SetLinker(this, Index);
    {
        FMallocTag Tag(TEXT("GObjLoaded"));
        GObjLoaded.AddItem(Object);
    }
    if (UStruct* Struct = Cast<UStruct>(Object))
        Struct->SuperField = static_cast<UStruct*>(Super);
    if (UClass* NewClass = Cast<UClass>(Object))
        NewClass->Bind();
    return Object;
}

void ULinkerLoad::LoadAllObjects()
{
    guard(ULinkerLoad::LoadAllObjects);
    for (INT i = 0; i < Summary.ExportCount; i++)
        CreateExport(i);
    unguard;
}

void ULinkerLoad::DetachExport(INT i)
{
    guard(ULinkerLoad::DetachExport);
    const FObjectExport& Export = ExportMap(i);
    checktext(Export._Object, "E._Object");
    const TCHAR* Fault = !Export._Object->IsValid()              ? TEXT("is invalid")
                         : Export._Object->GetLinker() != this   ? TEXT("mislinked")
                         : Export._Object->GetLinkerIndex() != i ? TEXT("misindexed")
                                                                 : nullptr;
    if (Fault)
        GError->Logf(TEXT("Linker object %s %s.%s %s"), *GetExportClassName(i), LinkerRoot->GetName(),
                     *Export.ObjectName, Fault);
    Export._Object->SetLinker(nullptr, INDEX_NONE);
    unguard;
}

// ---- References to objects and names -----------------------------------------------------------------------

// Resolves an import again, because its linker was closed, or because its object was found only in memory and
// may no longer exist.
static void ResolveAgain(ULinkerLoad* Linker, INT Index)
{
    FObjectImport& Import = Linker->ImportMap(Index);
    Import.MustResolveAgain = 0;
    try
    {
        Linker->VerifyImport(Index);
    }
    catch (const TCHAR* Error)
    {
        GLog->Log(NAME_Warning, Error);
    }
}

UObject* ULinkerLoad::CreateImport(INT Index)
{
    guard(ULinkerLoad::CreateImport);
    if (!ImportMap(Index).XObject && ImportMap(Index).MustResolveAgain)
        ResolveAgain(this, Index);
    const FObjectImport& Found = ImportMap(Index);
    if (Found.XObject || Found.SourceIndex == INDEX_NONE)
        return Found.XObject;
    checktext(Found.SourceLinker, "Import.SourceLinker");
    UObject* Object = Found.SourceLinker->CreateExport(Found.SourceIndex);
    GImportCount++;
    return ImportMap(Index).XObject = Object;
    unguard;
}

UObject* ULinkerLoad::IndexToObject(INT Index)
{
    guard(ULinkerLoad::IndexToObject);
    if (Index == 0)
        return nullptr;
    const INT Position = Index > 0 ? Index - 1 : -1 - Index;
    const INT Count = Index > 0 ? ExportMap.Num() : ImportMap.Num();
    if (Position >= Count)
    {
        GError->Logf(LocalizeError(Index > 0 ? "ExportIndex" : "ImportIndex", TEXT("Core")), Position, Count);
        return nullptr;
    }
    return Index > 0 ? CreateExport(Position) : CreateImport(Position);
    unguard;
}

FArchive& ULinkerLoad::operator<<(UObject*& Object)
{
    guardtext("ULinkerLoad<<UObject");
    INT Index = 0;
    *this << AR_INDEX(Index);
    Object = IndexToObject(Index);
    return *this;
    unguardf((TEXT("(%s %i))"), GetFullName(), Tell()));
}

FArchive& ULinkerLoad::operator<<(FName& Name)
{
    guardtext("ULinkerLoad<<FName");
    INT Index = 0;
    *this << AR_INDEX(Index);
    if (NameMap.IsValidIndex(Index))
        Name = NameMap(Index);
    else
    {
        Name = NAME_None;
        ReadErrors.Logf(TEXT("Bad name index %i/%i"), Index, NameMap.Num());
    }
    return *this;
    unguard;
}

// ---- Reading object data -----------------------------------------------------------------------------------

void ULinkerLoad::Preload(UObject* Object)
{
    guard(ULinkerLoad::Preload);
    checkthat(IsValid());
    checkthat(Object);
    if (Object->GetLinker() != this)
    {
        if (Object->GetLinker())
            Object->GetLinker()->Preload(Object);
        return;
    }
    if (!(Object->GetFlags() & RF_NeedLoad))
        return;
    if (UStruct* Struct = Cast<UStruct>(Object); Struct && Struct->SuperField)
        Preload(Struct->SuperField);
    if (Object->GetFlags() & RF_NeedLoad)
        ReadObject(Object);
    unguard;
}

void ULinkerLoad::ReadObject(UObject* Object)
{
    const FObjectExport& Export = ExportMap(Object->GetLinkerIndex());
    checktext(Export._Object == Object, "Export._Object==Object");
    guard(LoadObject);
    const FNesting Nesting;
    if (Nesting.IsTooDeep())
        GError->Logf(TEXT("%s is nested too deep"), Object->GetFullName());
    Object->ClearFlags(RF_NeedLoad);
    if (Export.SerialSize == 0 && !Object->IsA(UField::StaticClass()))
        return; // the file has no data for this object, which keeps its class's default values

    const FObjectExport* const OldExport = std::exchange(LoadedExport, &Export);
    const INT OldPos = Tell();
    Seek(Export.SerialOffset);
    FileReader->Precache(Export.SerialSize);
    FMallocTag Tag(Object->GetClass()->GetName());
    Object->SetFlags(RF_InPreload);
    try
    {
        Object->Serialize(*this);
    }
    catch (const TCHAR* Error)
    {
        // A read error is fatal, because other objects may already refer to this incomplete one.
        GError->Log(Error);
    }
    Object->ClearFlags(RF_InPreload);
    if (Tell() != Export.SerialOffset + Export.SerialSize)
        FailSize(Export, Tell());
    LoadedExport = OldExport;
    Seek(OldPos);
    unguardf((TEXT("(%s %i==%i/%i %i %i)"), Object->GetFullName(), Tell(), Tell(), FileReader->TotalSize(),
              Export.SerialOffset, Export.SerialSize));
}

void ULinkerLoad::FailSize(const FObjectExport& Export, INT Pos)
{
    GError->Logf(LocalizeError("SerialSize", TEXT("Core")), Export._Object->GetFullName(),
                 Pos - Export.SerialOffset, Export.SerialSize);
}

void ULinkerLoad::Serialize(FArchive& Ar)
{
    guard(ULinkerLoad::Serialize);
    ULinker::Serialize(Ar);
    LazyLoaderList.CountBytes(Ar);
    unguard;
}

void ULinkerLoad::Serialize(void* V, INT Length)
{
    DataLeft -= Length;
    if (DataLeft < 0 && LoadedExport) [[unlikely]]
        FailSize(*LoadedExport, Tell() + Length);
    FileReader->Serialize(V, Length);
}

INT ULinkerLoad::Tell()
{
    return FileReader->Tell();
}

// Returns the position at which the readable data ends. Normally this is the end of the file. While an object
// is being read, it is the end of this object's data. So a damaged count or size can't make the object read
// the data of others.
INT ULinkerLoad::TotalSize()
{
    return Tell() + DataLeft;
}

// Moves to another position in the package file. Pos may be outside of the object that is being read, because
// a lazy array of another object can be loaded at the same time. Reading is then limited only by the end of
// the file.
void ULinkerLoad::Seek(INT Pos)
{
    FileReader->Seek(Pos);
    const INT End = LoadedExport ? LoadedExport->SerialOffset + LoadedExport->SerialSize : 0;
    const UBOOL IsInside = LoadedExport && Pos >= LoadedExport->SerialOffset && Pos <= End;
    DataLeft = (IsInside ? End : FileReader->TotalSize()) - Tell();
}

FArchive* ULinkerLoad::StreamAr()
{
    if (!StreamReader)
        StreamReader = GFileManager->CreateFileReader(*Filename, 0, GError);
    return StreamReader;
}

// ---- Lazy arrays -------------------------------------------------------------------------------------------

void ULinkerLoad::AttachLazyLoader(FLazyLoader* LazyLoader)
{
    guard(ULinkerLoad::AttachLazyLoader);
    LazyLoaderList.AddItem(LazyLoader);
    LazyLoader->SavedAr = this;
    LazyLoader->SavedPos = Tell();
    unguard;
}

static void Detach(FLazyLoader* LazyLoader)
{
    LazyLoader->SavedAr = nullptr;
    LazyLoader->SavedPos = 0;
}

void ULinkerLoad::DetachLazyLoader(FLazyLoader* LazyLoader)
{
    guard(ULinkerLoad::DetachLazyLoader);
    const INT Removed = LazyLoaderList.RemoveItem(LazyLoader);
    if (Removed != 1)
        GError->Logf(TEXT("Detachment inconsistency: %i (%s)"), Removed, *Filename);
    Detach(LazyLoader);
    unguard;
}

void ULinkerLoad::DetachAllLazyLoaders(UBOOL Load)
{
    guard(ULinkerLoad::DetachAllLazyLoaders);
    for (FLazyLoader* LazyLoader : LazyLoaderList)
    {
        if (Load)
            LazyLoader->Load();
        Detach(LazyLoader);
    }
    LazyLoaderList.Empty();
    unguard;
}
