// Recovers packages with unsaved changes after a crash. The editor has stored these packages in files, as a
// part of its automatic copy of unsaved work. Replaces the versions in memory by the stored ones. The
// packages' own files stay unchanged until the user saves.

#include <map>
#include <vector>
#include "KvClosedBuilders.h"
#include "KvOpenPackages.h"
#include "KvUsers.h"
#include "Package/KvLinker.h"
#include "Package/KvPackageVersions.h"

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

// Returns the default values of the package's classes as texts.
static std::map<std::pair<UClass*, UProperty*>, FString> GetDefaults(const UPackage* Package)
{
    std::map<std::pair<UClass*, UProperty*>, FString> Texts;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Class->IsIn(Package))
            for (TFieldCursor<UProperty> Property(Class); Property; ++Property)
                for (INT i = 0; i < Property->ArrayDim; i++)
                {
                    FString Text;
                    Property->ExportText(i, Text, Class->Defaults.GetData(), nullptr, PORT_Exact);
                    Texts[{Class, *Property}] += Text + TEXT("\n");
                }
    return Texts;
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
        OldDefaults = GetDefaults(Package);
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
            KeepOldPackage();
    }
    void FindImports()
    {
        if (Reader && !Try([&] { UObject::VerifyLinker(Reader); }))
            KeepOldPackage();
    }
    void ReleaseOldObjects()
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
                ClearReferences(Editor, Object);
        for (const auto& [Default, Text] : GetDefaults(Package))
            if (const auto Old = OldDefaults.find(Default);
                Old != OldDefaults.end() && !(Old->second == Text))
            {
                Default.first->SetFlags(RF_UnsavedDefault);
                Default.second->SetFlags(RF_UnsavedDefault);
            }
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
            GWarn->Logf(NAME_UserPrompt, TEXT("Unsaved changes of %s can't be restored: %s"),
                        Package->GetName(), Reason);
            return 0;
        }
    }

    // Keeps the old package, because the new file can't be read.
    void KeepOldPackage()
    {
        delete std::exchange(Reader, nullptr);
        Package->PackageFlags = OldFlags;
    }

    const FString File;
    UPackage* const Package;
    DWORD OldFlags = 0;
    std::map<std::pair<UClass*, UProperty*>, FString> OldDefaults;
    ULinkerLoad* Reader = nullptr;
};

void FOpenPackages::Replace(const TArray<FString>& NewFiles)
{
    guard(FOpenPackages::Replace);
    if (!NewFiles.Num())
        return;
    const FClosedBuilders ClosedBuilders(*Editor.Windows);
    std::vector<FReplacement> Replacements;
    for (const FString& File : NewFiles)
    {
        Replacements.emplace_back(Editor, File);
        // File contains the unsaved version of a package, which the editor stored before it crashed. Own is
        // the package's own file, to which the user will save later. If another program has written that file
        // in the meantime, the editor must ask the user before it replaces the file.
        //
        // Each package file contains a GUID, which changes whenever the package is saved. When the editor
        // stored the unsaved version, it copied the GUID from the package's own file. This code remembers
        // that GUID. When the user saves the package, the editor compares it with the GUID that the package's
        // own file has then. If they differ, another program has written the file.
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
        Each.ReleaseOldObjects();
    for (FReplacement& Each : Replacements)
        Each.Load();
    UObject::EndLoad();
    for (FReplacement& Each : Replacements)
        Each.Finish(Editor);
    CollectGarbage();
    // Updates the property windows, because they may still show members of classes that were replaced.
    Editor.Windows->RefreshProperties();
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
