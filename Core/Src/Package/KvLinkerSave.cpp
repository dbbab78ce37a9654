// The archive to which objects write their data when a package is saved. References become table indices.

#include "Core.h"
#include "Script/KvServerScript.h"

ULinkerSave::ULinkerSave(UObject* InParent, const TCHAR* InFilename) : ULinker(InParent, InFilename)
{
    guard(ULinkerSave::ULinkerSave);
    FileWriter = GFileManager->CreateFileWriter(*Filename, 0, GThrow);
    if (!FileWriter)
        appThrowf(TEXT("%s"), LocalizeError("OpenFailed", TEXT("Core")));
    const UPackage* Package = Cast<UPackage>(LinkerRoot);
    Summary.Tag = PACKAGE_FILE_TAG;
    Summary.SetFileVersions(PACKAGE_FILE_VERSION, PACKAGE_LICENSEE_VERSION);
    Summary.PackageFlags = Package ? Package->PackageFlags & ~(PKG_Downloaded | PKG_InMemory) : 0;
    ArIsSaving = ArIsPersistent = 1;
    ArForEdit = GIsEditor;
    ObjectRefs.AddZeroed(GObjObjects.Num());
    NameRefs.AddZeroed(FName::GetMaxNames());
    Success = 1;
    unguard;
}

void ULinkerSave::Destroy()
{
    guard(ULinkerSave::Destroy);
    delete std::exchange(FileWriter, nullptr);
    ULinker::Destroy();
    unguard;
}

void ULinkerSave::Serialize(void* V, INT Length)
{
    FileWriter->Serialize(V, Length);
}

INT ULinkerSave::Tell()
{
    return FileWriter->Tell();
}

void ULinkerSave::Seek(INT Pos)
{
    FileWriter->Seek(Pos);
}

INT ULinkerSave::MapObject(UObject* Object)
{
    return Object && ObjectRefs.IsValidIndex(Object->GetIndex()) ? ObjectRefs(Object->GetIndex()) : 0;
}

// Returns a name's index in the file's table of names. Before the table is written, all objects that will be
// saved are searched for the names that they use. A name that wasn't found in this search is stored as None.
INT ULinkerSave::MapName(FName* Name)
{
    return NameRefs(Name->GetFlags() & RF_ExportMark ? Name->GetIndex() : NAME_None);
}

FArchive& ULinkerSave::operator<<(UObject*& Object)
{
    INT Index = MapObject(Object);
    return *this << AR_INDEX(Index);
}

FArchive& ULinkerSave::operator<<(FName& Name)
{
    INT Index = MapName(&Name);
    return *this << AR_INDEX(Index);
}
