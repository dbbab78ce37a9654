// Packages of an automatic copy take the place of the ones in memory, or of the installed ones.

#include <vector>
#include "../Class/KvBuildersAway.h"
#include "KvLinker.h"
#include "KvOpenPackages.h"
#include "KvUsers.h"

// Textures, classes and the like, which lie in the package or in a group. Native ones stay whatever a file holds.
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
        // The old version is loaded first: it shows which scripts differ.
        Try([&] { Editor.NotePackageChange(Package); });
    }

    // Each step is done for all packages before the next one begins, as they may refer to each other.
    void Open()
    {
        UObject::ResetLoaders(Package, 0, 1);
        OldFlags = Package->PackageFlags & ~PKG_Edited;
        Package->PackageFlags &= ~PKG_InMemory; // else the file isn't looked into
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
        if (Reader)
            for (UObject* Object : GetContent(Package))
                Object->ClearFlags(RF_Public | RF_KeepUnref); // what the file still has gets them from there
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

    // The old package stays.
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
        KeepFile(FindObject<UPackage>(nullptr, *GetPackageName(*File)));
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
    Editor.Windows->RefreshProperties(); // they show members of the old classes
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
