#include "KvPackageFile.h"
#include <memory>
#include "Package/KvLinker.h"
#include "Package/KvPackageVersions.h"

// A package file that is opened to check it. It is opened under a temporary package name, because the open map
// may have the same name as the file.
struct FCheckedFile
{
    UPackage* const Package = UObject::CreatePackage(nullptr, TEXT("CheckedFile"));
    ULinkerLoad* Linker = nullptr;

    explicit FCheckedFile(const FString& File)
    {
        UObject::BeginLoad();
        try
        {
            constexpr DWORD LoadFlags = LOAD_ThrowText | LOAD_SkipVerify | LOAD_NoWarnDevice;
            Linker = UObject::GetPackageLinker(Package, *File, LoadFlags);
        }
        catch (const TCHAR* Text)
        {
            Close();
            // The user doesn't want to load a package of an older version.
            if (FString(Text) == LocalizeError("Aborted", TEXT("Core")) &&
                appReadPackageGuid(*File) != FGuid())
                throw;
            // The message of a damaged file tells a position in it, for example. It is in the log.
            if (std::unique_ptr<FArchive>(GFileManager->CreateFileReader(*File)))
                appThrowf(LocalizeError("BinaryFormat", TEXT("Core")), *appToDisplayPath(File));
            throw;
        }
    }
    ~FCheckedFile() noexcept(false) { Close(); }

private:
    void Close()
    {
        UObject::ResetLoaders(Package, 0, 0);
        UObject::EndLoad();
    }
};

void CheckPackageFile(const FString& File)
{
    guard(CheckPackageFile);
    const FCheckedFile Checked(File);
    unguardf((TEXT("(%s)"), *File));
}

void CheckFileContains(const FString& File, UClass* Class, const TCHAR* Name)
{
    guard(CheckFileContains);
    const FCheckedFile Checked(File);
    if (!Checked.Linker || Checked.Linker->FindExportIndex(Class->GetFName(), Class->GetOuter()->GetFName(),
                                                           Name, 0) == INDEX_NONE)
        appThrowf(TEXT("%s holds no %s"), *appToDisplayPath(File), *FString(Class->GetName()).Locs());
    unguardf((TEXT("(%s)"), *File));
}
