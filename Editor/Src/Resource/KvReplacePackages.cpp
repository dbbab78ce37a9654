// Replaces packages in memory, or installed ones, by those of an automatic copy.

#include <vector>
#include "KvBuildersAway.h"
#include "KvLinker.h"
#include "KvOpenPackages.h"
#include "KvPackageVersions.h"
#include "KvUsers.h"

// Returns the objects directly in a package or in its groups, such as textures and classes. Leaves out native
// classes, which no file can replace.
static TArray<UObject*> GetContent(const UPackage* Package)
{
    TArray<UObject*> Content;
    for (FObjectCursor It; It; ++It)
        if (It->IsIn(Package) && It->GetOuter()->IsA(UPackage::StaticClass()) &&
            !(It->GetFlags() & RF_Native))
            Content.AddItem(*It);
    return Content;
}

class FReplacement
{
public:
    FReplacement(UEditorEngine& Editor, const FString& InFile)
        : File(InFile)
        , Package(UObject::CreatePackage(nullptr, *GetPackageName(*InFile)))
    {
        // Loads the package's old version first, so that later comparisons can tell which scripts differ from
        // it.
        Try([&] { Editor.NotePackageChange(Package); });
    }

    // The functions from here to Finish are the steps of replacing a package. Each step is called for all
    // packages before the next one, because the packages may refer to each other.
    void Open()
    {
        UObject::ResetLoaders(Package, 0, 1);
        OldFlags = Package->PackageFlags & ~PKG_Edited;
        Package->PackageFlags &= ~PKG_InMemory; // clears a flag that would prevent reading the package's file
        constexpr DWORD LoadFlags = LOAD_ThrowText | LOAD_Tolerant | LOAD_SkipVerify;
        if (!Try([&] { Reader = UObject::GetPackageLinker(Package, *File, LoadFlags); }))
            Refuse();
    }
    void FindImports()
    {
        if (Reader && !Try([&] { UObject::VerifyLinker(Reader); }))
            Refuse();
    }
    void GiveUpOld()
    {
        // Clears the flags that keep the package's old objects in memory. Loading sets them again for the
        // objects of the new file.
        if (Reader)
            for (UObject* Object : GetContent(Package))
                Object->ClearFlags(RF_Public | RF_KeepUnref);
    }
    void Load()
    {
        if (Reader)
            Try([&] { Reader->LoadAllObjects(); });
    }

    void Finish(UEditorEngine& Editor)
    {
        if (!Reader)
            return;
        for (UObject* Object : GetContent(Package))
            if (Object->GetLinker() != Reader)
                LetGo(Editor, Object);
        UObject::ResetLoaders(Package, 0, 1);
        Package->PackageFlags |= PKG_InMemory;
    }

private:
    UBOOL Try(const std::function<void()>& Step)
    {
        try
        {
            Step();
            return 1;
        }
        catch (const TCHAR* Reason)
        {
            GWarn->Logf(NAME_UserPrompt, TEXT("Unsaved changes of %s can't be restored from %s: %s"),
                        Package->GetName(), *File, Reason);
            return 0;
        }
    }

    // Keeps the old package, because the new file can't be read.
    void Refuse()
    {
        delete std::exchange(Reader, nullptr);
        Package->PackageFlags = OldFlags;
    }

    const FString File;
    UPackage* const Package;
    DWORD OldFlags = 0;
    ULinkerLoad* Reader = nullptr;
};

void FOpenPackages::Replace(const TArray<FString>& NewFiles)
{
    guard(FOpenPackages::Replace);
    if (!NewFiles.Num())
        return;
    const FBuildersAway BuildersAway(*Editor.Windows);
    std::vector<FReplacement> Replacements;
    for (const FString& File : NewFiles)
    {
        Replacements.emplace_back(Editor, File);
        // The automatic copy has the GUID that the package's own file had when the copy was made. Stores this
        // GUID. If the own file has another GUID when the user saves the package, another program has written
        // it in the meantime, and the editor asks before it replaces the file.
        const FString Name = GetPackageName(*File);
        if (const FString Own = GetFile(FindObject<UPackage>(nullptr, *Name)))
            Files.Set(Name, FOpenFile(Own, appReadPackageGuid(*File)));
    }
    UObject::BeginLoad();
    for (FReplacement& Each : Replacements)
        Each.Open();
    for (FReplacement& Each : Replacements)
        Each.FindImports();
    for (FReplacement& Each : Replacements)
        Each.GiveUpOld();
    for (FReplacement& Each : Replacements)
        Each.Load();
    UObject::EndLoad();
    for (FReplacement& Each : Replacements)
        Each.Finish(Editor);
    CollectGarbage();
    Editor.Windows->RefreshProperties(); // property windows may still show members of replaced classes
    unguard;
}

void FOpenPackages::CheckReplace(const TArray<FString>& NewFiles) const
{
    for (const FString& File : NewFiles)
        if (const UPackage* Package = FindObject<UPackage>(nullptr, *GetPackageName(*File));
            Package && (Package->PackageFlags & PKG_Edited))
            appThrowf(TEXT("%s has unsaved changes, and the automatic copy holds another %s. Save it first."),
                      Package->GetName(), Package->GetName());
}
