#include "Package/KvPackageVersions.h"

#include <algorithm>
#include <set>
#include <vector>

#include "Core.h"
#include "Script/KvServerScript.h"

ULinkerLoad* FindLoader(const UObject* Package)
{
    for (INT i = 0; i < UObject::GObjLoaders.Num(); i++)
        if (UObject::GetLoader(i)->LinkerRoot == Package)
            return UObject::GetLoader(i);
    return nullptr;
}

static UBOOL HasObjects(const UPackage* Package)
{
    for (FObjectCursor It; It; ++It)
        if (It->GetOuter() == Package)
            return 1;
    return 0;
}

// Makes look-ups by name find this package. Several versions of a package can be in memory, and all have the
// same name. A look-up returns the first one in the hash chain. So this function moves the package to the
// front of its chain.
static void MakeCurrent(UPackage* Package)
{
    Package->UnhashObject(0);
    Package->HashObject();
}

// ---- Version selection -------------------------------------------------------------------------------------

// Returns whether the file is still the one that was opened. If its classes were compiled again, it isn't.
static UBOOL IsInstalled(const ULinkerLoad* Linker)
{
    return appIsPackageFile(*Linker->Filename, Linker->Summary.Guid);
}

// Returns whether a package with native code, such as Engine, has a new file. The program can use it only after a
// restart. The new versions of other packages may need it, so they wait for the restart, too.
static UBOOL NeedsRestart()
{
    for (FObjectCursor It(UPackage::StaticClass()); It; ++It)
        if (const ULinkerLoad* Linker = FindLoader(*It);
            Linker && static_cast<UPackage*>(*It)->DllHandle && !IsInstalled(Linker))
        {
            GLog->Logf(TEXT("%s has changed: restart the game to use new classes"), It->GetName());
            return 1;
        }
    return 0;
}

// Decides which versions of packages the game can use. While the player is visiting a server, these are the
// versions that the server uses. At other times, they are the installed versions, but not those that were
// downloaded from a server.
class FVersionChoice
{
public:
    explicit FVersionChoice(const UPackageMap* InServer)
        : Server(InServer)
        , KeepsOpenFiles(Server || NeedsRestart())
    {
    }

    const FPackageInfo* FindInfo(const UPackage* Package) const
    {
        for (INT i = 0; Server && i < Server->List.Num(); i++)
            if (Server->List(i).Package->GetFName() == Package->GetFName())
                return &Server->List(i);
        return nullptr;
    }

    // Returns whether the game can use the package. For this, the package must have the right version, and so
    // must all packages that it imports, directly or indirectly. The imports are checked because an open
    // package stays linked to certain versions of them: those that were in use when it was opened.
    UBOOL IsUsable(const UPackage* Package) const
    {
        std::set<const UPackage*> Seen{Package};
        std::vector<const UPackage*> Waiting{Package};
        while (Waiting.size())
        {
            const UPackage* Next = Waiting.back();
            Waiting.pop_back();
            if (!HasRightVersion(Next))
                return 0;
            const ULinkerLoad* Linker = FindLoader(Next);
            for (INT i = 0; Linker && i < Linker->ImportMap.Num(); i++)
                if (const ULinkerLoad* Source = Linker->ImportMap(i).SourceLinker)
                    if (const UPackage* Import = Cast<UPackage>(Source->LinkerRoot);
                        Import && Seen.insert(Import).second)
                        Waiting.push_back(Import);
        }
        return 1;
    }

private:
    UBOOL HasRightVersion(const UPackage* Package) const
    {
        const ULinkerLoad* Linker = FindLoader(Package);
        if (Package->DllHandle || (!Linker && !HasObjects(Package)))
            return 1;
        if (const FPackageInfo* Info = FindInfo(Package))
            return Linker && Linker->Summary.Guid == Info->Guid;
        return !(Package->PackageFlags & PKG_Downloaded) &&
               (KeepsOpenFiles || !Linker || IsInstalled(Linker));
    }

    const UPackageMap* Server;
    const UBOOL KeepsOpenFiles; // doesn't look for newer versions of the installed files
};

// ---- Switching package versions ----------------------------------------------------------------------------

static std::vector<UPackage*> GetTopPackages()
{
    std::vector<UPackage*> Packages;
    for (FObjectCursor It(UPackage::StaticClass()); It; ++It)
        if (!It->GetOuter())
            Packages.push_back(static_cast<UPackage*>(*It));
    return Packages;
}

static UPackage* FindCurrent(const UPackage* Package)
{
    return FindObject<UPackage>(nullptr, Package->GetName());
}

// Adds a package to the root set. If the newest version of a package were garbage collected, the package's
// name would refer to an older version.
static void KeepAlive(UPackage* Package)
{
    UObject::GObjRoot.AddUnique(Package);
}

// Creates an empty package, even if other packages have the same name. Hides these other packages meanwhile,
// because CreatePackage would return one of them.
static void CreateEmptyVersion(const std::vector<UPackage*>& Packages, FName Name)
{
    std::vector<UPackage*> Others;
    std::ranges::copy_if(Packages, std::back_inserter(Others),
                         [&](const UPackage* It) { return It->GetFName() == Name; });
    for (UPackage* Other : Others)
        Other->UnhashObject(0);
    UPackage* New = UObject::CreatePackage(nullptr, *Name);
    for (UPackage* Other : Others)
        Other->HashObject();
    MakeCurrent(New);
    KeepAlive(New);
}

FPackageVersions::FPackageVersions(UPackageMap* Server)
{
    guard(FPackageVersions::FPackageVersions);
    const FVersionChoice Choice(Server);
    const std::vector<UPackage*> Packages = GetTopPackages();
    for (UPackage* Package : Packages)
    {
        // Skips packages that aren't in the server's list: only this machine uses them, so any version will
        // do.
        if (FindCurrent(Package) != Package || (Server && !Choice.FindInfo(Package)) ||
            Choice.IsUsable(Package))
            continue;
        const auto Other = std::ranges::find_if(
            Packages, [&](UPackage* It)
            { return It != Package && It->GetFName() == Package->GetFName() && Choice.IsUsable(It); });
        Replaced.AddItem(Package);
        KeepAlive(Package);
        if (Other != Packages.end())
            MakeCurrent(*Other);
        else
            CreateEmptyVersion(Packages, Package->GetFName());
        GLog->Logf(TEXT("Package %s: another version takes its place"), Package->GetName());
    }
    for (INT i = 0; Server && i < Server->List.Num(); i++)
    {
        FPackageInfo& Info = Server->List(i);
        UPackage* Current = FindObject<UPackage>(nullptr, Info.Package->GetName());
        if (Current != Info.Package)
            Info.Linker = nullptr;
        Info.Package = Current;
    }
    unguard;
}

FPackageVersions::~FPackageVersions()
{
    for (UPackage* Package : Replaced)
        MakeCurrent(Package);
}
