// Packages that the editor keeps, and which of them are newer than their files.

#include "KvEditorEngine.h"

void UEditorEngine::NotePackageChange(UPackage* Package)
{
    Package->PackageFlags |= PKG_Edited;
}

TArray<UPackage*> UEditorEngine::UnsavedPackages(ULevel* Level)
{
    TArray<UPackage*> Packages;
    for (FObjectCursor It(UPackage::StaticClass()); It; ++It)
        if (UPackage* Package = static_cast<UPackage*>(*It);
            (Package->PackageFlags & PKG_Edited) && !Package->GetOuter())
            Packages.AddItem(Package);
    return Packages;
}
