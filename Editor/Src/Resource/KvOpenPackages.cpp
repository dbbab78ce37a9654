#include "KvOpenPackages.h"

#include <algorithm>
#include "../Level/KvAutoCopy.h"
#include "KvPackageFile.h"
#include "Package/KvLinker.h"
#include "Package/KvPackageVersions.h"

UPackage* GetTopPackage(const UObject* Object)
{
    return Cast<UPackage>(Object->GetOutermost());
}

// ---- Package files -----------------------------------------------------------------------------------------

static UBOOL HoldsLevel(ULinkerLoad* Reader)
{
    return Reader->FindExportIndex(TEXT("Level"), TEXT("Engine"), TEXT("MyLevel"), 0) != INDEX_NONE;
}

// Returns the file that is loaded for a package of this name, or an empty string if there is none.
static FString FindFile(const FString& Name)
{
    TCHAR Path[256];
    return appFindPackageFile(*Name, nullptr, Path) ? FString(Path) : FString();
}

// Returns the folder in which packages with this file extension are searched
static FString GetFolder(const FString& Extension)
{
    FString Folder, Rest;
    for (const FString& Path : GSys->Paths)
        if (Path.Split(TEXT("*."), &Folder, &Rest) && Rest == Extension)
            return Folder;
    return FString();
}

// Whether the file is in a folder in which packages are searched
static UBOOL IsInPaths(const FString& File)
{
    const FString Folder = File.Left(INT(appGetFilePart(*File) - *File)) + TEXT(".");
    return std::any_of(GSys->Paths.begin(), GSys->Paths.end(),
                       [&](const FString& Path)
                       { return appIsSameFile(Path.Left(Path.InStr(TEXT("*"))) + TEXT("."), Folder); });
}

// Returns the file extension for a package, which depends on its content. If it contains several kinds of
// objects, the first kind found decides.
static FString GetExtension(const UPackage* Package)
{
    static const struct
    {
        UClass* Class;
        const TCHAR* Extension;
    } Kinds[] = {{UClass::StaticClass(), TEXT("kv")},
                 {UTexture::StaticClass(), TEXT("kvtx")},
                 {USound::StaticClass(), TEXT("kvax")},
                 {UMusic::StaticClass(), TEXT("kvmx")}};
    for (const auto& Kind : Kinds)
        for (FObjectCursor It(Kind.Class); It; ++It)
            if (It->IsIn(Package))
                return Kind.Extension;
    return TEXT("kv");
}

FOpenFile FOpenPackages::GetOpenFile(const UPackage* Package) const
{
    if (const ULinkerLoad* Reader = FindLoader(Package))
        return FOpenFile(Reader->Filename, Reader->Summary.Guid);
    if (const FOpenFile* Existing = Files.Find(Package->GetName()))
        return *Existing;
    return Package->PackageFlags & PKG_InMemory ? FOpenFile() : FOpenFile(FindFile(Package->GetName()));
}

UBOOL FOpenPackages::IsOpenFile(const UPackage* Package) const
{
    return !Package->GetOuter() && (Package->PackageFlags & PKG_InMemory) && GetFile(Package);
}

UBOOL FOpenPackages::MayHoldClasses(const UPackage* Package) const
{
    const FString File = GetFile(Package);
    return !File || FString(appFExt(*File)) == TEXT("kv");
}

// Whether a search by package name finds the file from which the package was loaded. It doesn't if the user
// opened the package from another folder.
UBOOL FOpenPackages::IsFoundByName(const UPackage* Package) const
{
    return appIsSameFile(GetFile(Package), FindFile(Package->GetName()));
}

// ---- Package names and lookup ------------------------------------------------------------------------------

// Throws a message if a package, group or object can't have this name. A name must not be empty or too long.
// It also must not contain characters that separate the elements of lists or paths.
void FOpenPackages::CheckName(const FString& Name)
{
    if (!Name || Name == TEXT("None"))
        appThrowf(TEXT("A name is missing"));
    if (Name.Len() >= NAME_SIZE)
        appThrowf(TEXT("%s... is too long for a name"), *Name.Left(32));
    for (const TCHAR* Character = *Name; *Character; Character++)
        if (*Character <= ' ' || appStrchr(TEXT(".,\"'\\/:"), *Character))
            appThrowf(TEXT("%s can't be a name. Use letters, digits and _, but no blanks"), *Name);
}

void FOpenPackages::CheckNameIsFree(const FString& Name, UObject* Outer)
{
    CheckName(Name);
    if (const UObject* Other = UObject::StaticFindObject(UObject::StaticClass(), Outer, *Name))
        appThrowf(TEXT("%s has that name already"), Other->GetFullName());
}

// Throws a message if another package file or a code module has this name: a package loads the code module of
// the same name.
static void CheckNoFileHasName(const FString& Name, const FString& Except = FString())
{
    FString File = appFindNamesake(Name, Except);
    const FString Module = FString(appBaseDir()) + Name + DLLEXT;
    if (const UPackage* Package = FindObject<UPackage>(nullptr, *Name);
        (!Package || !Package->DllHandle) && appFileExists(*Module))
        File = Module;
    if (File)
        appThrowf(TEXT("The name %s is taken by %s"), *Name, *appToDisplayPath(File));
}

UBOOL FOpenPackages::IsOpenMap(const UObject* Package) const
{
    return Editor.EditLevel && Editor.EditLevel->IsIn(Package);
}

static UBOOL HoldsAnything(const UPackage* Package)
{
    for (FObjectCursor It; It; ++It)
        if (It->GetClass() != UPackage::StaticClass() && It->IsIn(Package))
            return 1;
    return 0;
}

UPackage* FOpenPackages::Find(const FString& Name)
{
    UPackage* Package = Name ? FindObject<UPackage>(nullptr, *Name) : nullptr;
    if (!Package || Package == UObject::GetTransientPackage() || IsOpenMap(Package))
        return nullptr;
    LoadFully(Package);
    return Package;
}

UPackage* FOpenPackages::Get(const FString& Name)
{
    UPackage* Package = Find(Name);
    if (!Package)
        appThrowf(TEXT("There is no package %s"), *Name);
    return Package;
}

UPackage* FOpenPackages::FindOrMake(const FString& Name)
{
    CheckName(Name);
    const UPackage* Existing = FindObject<UPackage>(nullptr, *Name);
    if (Existing && IsOpenMap(Existing))
        appThrowf(TEXT("%s is the name of the open map"), *Name);
    if (Existing && Existing->DllHandle && !GetFile(Existing))
        appThrowf(TEXT("%s is the name of a code module"), *Name);
    if (Existing && (HoldsAnything(Existing) || IsOpenFile(Existing)))
        return Find(Name);
    if (const FString File = appFindNamesake(Name);
        File && appStricmp(appFExt(*File), *Editor.MapExtension) != 0)
        appThrowf(TEXT("%s isn't open. Open this package first, or choose another name"),
                  *appToDisplayPath(File));
    CheckNoFileHasName(Name);
    UPackage* Package = UObject::CreatePackage(nullptr, *Name);
    Package->PackageFlags |= PKG_FullyLoaded;
    return Package;
}

UPackage* FOpenPackages::FindOrMakeGroup(UPackage* Package, const FString& Name)
{
    if (UPackage* Group = FindObject<UPackage>(Package, *Name))
        return Group;
    CheckNameIsFree(Name, Package);
    return UObject::CreatePackage(Package, *Name);
}

UPackage* FOpenPackages::MakeMapPackage(const FString& Name) const
{
    const auto IsTaken = [](const FString& Other)
    {
        const UPackage* Package = FindObject<UPackage>(nullptr, *Other);
        return Package &&
               ((Package->PackageFlags & PKG_InMemory) || FindLoader(Package) || HoldsAnything(Package));
    };
    FString Free = Name;
    for (INT Number = 2; IsTaken(Free); Number++)
        Free = Name + FString::Printf(TEXT("%i"), Number);
    return UObject::CreatePackage(nullptr, *Free);
}

// ---- Loading and garbage collection ------------------------------------------------------------------------

void FOpenPackages::Open(const FString& Name, FOutputDevice& Ar)
{
    guard(FOpenPackages::Open);
    const FString File = FindFile(Name), PackageName = GetPackageName(*File);
    if (!File)
        appThrowf(TEXT("There is no file %s"), *appToDisplayPath(Name));
    CheckName(PackageName);
    UPackage* Existing = FindObject<UPackage>(nullptr, *PackageName);
    if (Existing && IsOpenMap(Existing))
        appThrowf(TEXT("%s has the name of the open map"), *appToDisplayPath(File));
    const FString ExistingFile = Existing ? GetFile(Existing) : FString();
    if (Existing && (Existing->PackageFlags & PKG_InMemory) && appIsSameFile(ExistingFile, File))
        return Ar.Logf(TEXT("%s is open already. To load its file again, restart the editor."), *PackageName);
    if (ExistingFile && !appIsSameFile(ExistingFile, File))
        appThrowf(TEXT("Another package %s is open, which came from %s"), *PackageName,
                  *appToDisplayPath(ExistingFile));
    if (Existing && !ExistingFile && HoldsAnything(Existing))
        appThrowf(TEXT("Another package %s is open, which has no file yet"), *PackageName);
    CheckNoFileHasName(PackageName, File);
    CheckPackageFile(File);
    if (Existing)
        // A package with this name can be open already: the user has created it, but hasn't put anything into
        // it yet. The file is then loaded into this package. The flag PKG_InMemory would prevent that, so it
        // is cleared.
        Existing->PackageFlags &= ~PKG_InMemory;

    constexpr DWORD LoadFlags = LOAD_ThrowText | LOAD_CheckOnly | LOAD_Tolerant | LOAD_AnyVersion;
    UObject* Package = UObject::LoadPackage(nullptr, *File, LoadFlags);
    if (HoldsLevel(FindLoader(static_cast<UPackage*>(Package))))
    {
        UObject::ResetLoaders(Package, 0, 0);
        appThrowf(TEXT("%s is a map"), *appToDisplayPath(File));
    }
    LoadFully(static_cast<UPackage*>(Package));
    unguardf((TEXT("(%s)"), *Name));
}

// Returns the name of the first object in a package file that couldn't be loaded, or an empty text if all
// objects were loaded. Ignores entries without a name in the file's table of objects, because they belong to
// deleted objects.
static FString FindMissing(ULinkerLoad* Reader)
{
    for (INT i = 0; i < Reader->ExportMap.Num(); i++)
        if (!Reader->ExportMap(i)._Object && Reader->ExportMap(i).ObjectName != NAME_None)
            return Reader->GetExportFullName(i);
    return FString();
}

void FOpenPackages::LoadFully(UPackage* Package)
{
    guard(FOpenPackages::LoadFully);
    if (Package->PackageFlags & PKG_FullyLoaded)
        return;
    if (const FString File = GetFile(Package); File)
    {
        const DWORD WasEdited = Package->PackageFlags & PKG_Edited;
        UObject::LoadPackage(Package, *File, LOAD_ThrowText | LOAD_Tolerant);
        Package->PackageFlags |= WasEdited;
        if (ULinkerLoad* Reader = FindLoader(Package))
            if (const FString Missing = FindMissing(Reader); Missing)
                appThrowf(TEXT("%s has something that can't be loaded: %s"), *appToDisplayPath(File),
                          *Missing);
    }
    Package->PackageFlags |= PKG_FullyLoaded;
    unguardf((TEXT("(%s)"), Package->GetName()));
}

void FOpenPackages::LoadAll()
{
    guard(FOpenPackages::LoadAll);
    TArray<UPackage*> Packages;
    for (INT i = 0; i < UObject::GObjLoaders.Num(); i++)
        if (ULinkerLoad* Reader = UObject::GetLoader(i); !HoldsLevel(Reader))
            if (UPackage* Package = Cast<UPackage>(Reader->LinkerRoot); Package && !IsOpenMap(Package))
                Packages.AddItem(Package);
    for (UPackage* Package : Packages)
    {
        try
        {
            LoadFully(Package);
        }
        catch (const TCHAR* Error)
        {
            GLog->Log(NAME_Warning, Error);
        }
    }
    unguard;
}

void FOpenPackages::CollectGarbage()
{
    UObject::CollectGarbage(RF_Native | RF_KeepUnref);
    Editor.Flush(0); // clears caches that identify objects by index, as new objects reuse the freed indices
}

// Tells the garbage collector what to keep: all public objects directly in a package or group, such as
// classes, textures and sounds. Groups, palettes and the members of classes are freed with the last object
// that uses them. An open package that has a file is kept even if it is empty. Otherwise maps would load
// its old objects from the file again, and the user couldn't add new ones.
void FOpenPackages::Serialize(FArchive& Ar)
{
    for (FObjectCursor It; It; ++It)
    {
        UObject* Object = *It;
        if (const UPackage* Package = Cast<UPackage>(Object); Package && IsOpenFile(Package))
            Ar << Object;
        if ((Object->GetFlags() & RF_Public) && Object->GetOuter() &&
            Object->GetOuter()->IsA(UPackage::StaticClass()) && !Object->IsA(UPalette::StaticClass()) &&
            !Object->IsA(UPackage::StaticClass()) && (GetTopPackage(Object)->PackageFlags & PKG_InMemory))
            Ar << Object;
    }
}

// ---- Saving ------------------------------------------------------------------------------------------------

// Throws a message if a package can't be saved in this file, because another package has the file's name.
// Packages are found by name, without folder and extension. So the name must differ from those of all other
// open packages. If the file is in a folder where packages are searched, it must also differ from the names
// of all other files in such folders.
void FOpenPackages::CheckFile(const FString& File, const UPackage* Package) const
{
    const FString Name = GetPackageName(*File);
    CheckName(Name);
    const UPackage* Other = FindObject<UPackage>(nullptr, *Name);
    if (Other && Other != Package && (IsOpenMap(Other) || HoldsAnything(Other)))
        appThrowf(TEXT("%s is the file of a package that is open"), *appToDisplayPath(File));
    if (IsInPaths(File))
        CheckNoFileHasName(Name, File);
}

// Throws a message if a package that isn't a map has the map's name. Other files refer to the objects of that
// package by its name, and would then search for them in the map. Another map of the same name does no harm,
// because no other file refers to the objects in a map.
void FOpenPackages::CheckMapFile(const FString& File) const
{
    const FString Name = GetPackageName(*File), Other = FindFile(Name);
    const UPackage* Existing = FindObject<UPackage>(nullptr, *Name);
    const UBOOL IsOpen = Existing && (Existing->PackageFlags & PKG_InMemory) && HoldsAnything(Existing);
    if (IsOpen || (Other && appStricmp(appFExt(*Other), *Editor.MapExtension) != 0))
        appThrowf(TEXT("The name %s is taken by another package"), *Name);
}

// Stores the name and version of the package's file. Call before closing the package's linker, from which
// they are read.
void FOpenPackages::StoreFileVersion(const UPackage* Package)
{
    if (const FOpenFile File = GetOpenFile(Package); File.GetName())
        Files.Set(Package->GetName(), File);
}

// While this object exists, the cursor and scroll positions stored in the source texts of a package's classes
// are 0. Used while the package is saved, so that merely reading a text doesn't change the file.
class FClearedTextPositions
{
public:
    explicit FClearedTextPositions(const UPackage* Package)
    {
        for (FObjectCursor It(UTextBuffer::StaticClass()); It; ++It)
            if (UTextBuffer* Text = static_cast<UTextBuffer*>(*It); Text->IsIn(Package))
            {
                Places.AddItem({Text, Text->Pos, Text->Top});
                Text->Pos = Text->Top = 0;
            }
    }
    ~FClearedTextPositions()
    {
        for (const FPlace& Place : Places)
        {
            Place.Text->Pos = Place.Pos;
            Place.Text->Top = Place.Top;
        }
    }

private:
    struct FPlace
    {
        UTextBuffer* Text;
        INT Pos, Top;
    };
    TArray<FPlace> Places;
};

void FOpenPackages::Write(UPackage* Package, const FString& File, UBOOL KeepsVersion)
{
    StoreFileVersion(Package);
    const FGuid Version = GetOpenFile(Package).GetVersion();
    FStringOutputDevice Error;
    const FClearedTextPositions ClearedPositions(Package);
    if (!UObject::SavePackage(Package, nullptr, RF_Public | RF_KeepUnref, *File, &Error))
        appThrowf(TEXT("%s can't be written: %s"), *appToDisplayPath(File), *Error);
    if (KeepsVersion)
        appWritePackageGuid(*File, Version);
}

void FOpenPackages::Save(UPackage* Package, FString File)
{
    guard(FOpenPackages::Save);
    Editor.Windows->FinishTyping();
    LoadFully(Package);
    if (!HoldsAnything(Package) && !IsOpenFile(Package))
        appThrowf(TEXT("%s holds nothing"), Package->GetName());
    if (!File && IsFoundByName(Package))
        File = GetFile(Package);
    else if (!File)
        File = FString(Package->GetName()) + TEXT(".") + GetExtension(Package);
    if (appGetFilePart(*File) == *File)
        File = GetFolder(appFExt(*File)) + File;
    CheckFile(File, Package);
    const UBOOL IsCopy = GetPackageName(*File) != Package->GetName() ||
                         (IsFoundByName(Package) && !appIsSameFile(File, GetFile(Package)));
    if (!IsCopy)
        FOpenFile(File, GetOpenFile(Package).GetVersion()).CheckUnchanged();

    CollectGarbage(); // frees unreferenced objects, which would be saved with the package
    Write(Package, File, !(Package->PackageFlags & PKG_Edited) && IsOpenFile(Package));
    if (IsCopy)
        return;
    Files.Set(Package->GetName(), FOpenFile(File));
    Package->PackageFlags &= ~PKG_Edited;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (It->IsIn(Package))
            It->ClearFlags(RF_UnsavedDefault);
    Editor.Windows->NotePackageSaved(Package);
    // Removes the package from the automatic copy, which would bring back the older version after a crash.
    Editor.AutoCopy->Save();
    unguardf((TEXT("(%s)"), Package->GetName()));
}

// Collects all packages that a level refers to, directly or through other objects.
class FUsedPackages final : public FArchiveWalk
{
public:
    explicit FUsedPackages(UObject* Level)
    {
        Seen.AddZeroed(UObject::GObjObjects.Num());
        *this << Level;
    }
    using FArchive::operator<<;
    FArchive& operator<<(UObject*& Reference) override
    {
        UObject* Object = LoadReference(Reference);
        if (!Object || std::exchange(Seen(Object->GetIndex()), 1) ||
            Object->IsIn(UObject::GetTransientPackage()))
            return *this;
        Packages.AddUnique(GetTopPackage(Object));
        Enter(Object);
        return *this;
    }

    TArray<UPackage*> Packages;

private:
    TArray<BYTE> Seen;
};

// Returns the level's song. The level stores only its name, which is also the name of the song's package.
static UMusic* FindSong(ULevel* Level)
{
    const FString Song = Level->GetLevelInfo()->Song;
    return Song ? FindObject<UMusic>(nullptr, *(Song + TEXT(".") + Song)) : nullptr;
}

TArray<UPackage*> FOpenPackages::GetUnsaved(ULevel* Level) const
{
    guard(FOpenPackages::GetUnsaved);
    Editor.Windows->FinishTyping();
    TArray<UPackage*> Packages;
    if (Level)
    {
        Packages = FUsedPackages(Level).Packages;
        if (const UMusic* Song = FindSong(Level))
            Packages.AddUnique(GetTopPackage(Song));
    }
    else
        for (FObjectCursor It(UPackage::StaticClass()); It; ++It)
            if (!It->GetOuter())
                Packages.AddItem(static_cast<UPackage*>(*It));
    TArray<UPackage*> Result;
    for (UPackage* Package : Packages)
        if (((Package->PackageFlags & PKG_Edited) ||
             (Level && GetFile(Package) && !IsFoundByName(Package))) &&
            !IsOpenMap(Package) && (HoldsAnything(Package) || IsOpenFile(Package)))
            Result.AddItem(Package);
    return Result;
    unguard;
}
