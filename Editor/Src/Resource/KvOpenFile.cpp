/*
 * Remembers a file's GUID and asks the user before a version written by another program is
 * replaced.
 */
#include "KvOpenFile.h"
#include "Package/KvPackageVersions.h"

FOpenFile::FOpenFile(const FString& InName) : FOpenFile(InName, appReadPackageGuid(*InName)) {}

void FOpenFile::CheckUnchanged() const
{
    // Without a name, without a file or with the same GUID, there is no other version to lose.
    if (!Name || !appFileExists(*Name) || appIsPackageFile(*Name, Version))
        return;
    const TCHAR* File = appGetFilePart(*Name);
    if (!GWarn->YesNof(TEXT("Another program has written %s in the meantime. Replace the other version?"),
                       File))
        appThrowf(TEXT("%s isn't saved. Save it under another name to keep both versions."), File);
}
