// CLASS SPEW: writes the source texts of classes, from which "kvcc make" can build their packages.

#include <map>
#include "KvEditorCommand.h"
#include "../Resource/KvOpenPackages.h"
#include "Package/KvLinker.h"
#include "Object/KvClassDefaults.h"
#include "KvCompiler.h"
#include "Base/KvOldFile.h"
#include "KvScripts.h"
#include "Base/KvUtf8File.h"

// ---- Source text with default values -----------------------------------------------------------------------

static UBOOL IsInPackage(const UProperty* Property)
{
    return Property->Port() && !(Property->PropertyFlags & (PROP_Native | PROP_Transient));
}

// Returns the lines of the default block in a class's source text: all default values that differ from the
// parent class.
static FString DescribeDefaults(UClass* Class)
{
    UClass* Super = Class->GetSuperClass();
    const FPackageValues Own(Class), Inherited(Super);
    FString Lines, Value;
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        if (!IsInPackage(*It))
            continue;
        BYTE* Default = Super && Super->IsChildOf(It.GetStruct()) ? Super->Defaults.GetData() : nullptr;
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            if (!It->ExportText(i, Value, Class->Defaults.GetData(), Default, PORT_Delimited | PORT_Exact))
                continue;
            const FString Index = It->ArrayDim > 1 ? FString::Printf(TEXT("(%i)"), i) : FString();
            Lines += FString(TEXT("    ")) + It->GetName() + Index + TEXT("=") + Value + TEXT("\n");
        }
    }
    return Lines;
}

static FString GetSource(UClass* Class)
{
    return AddDefaults(WithLineEnds(Class->ScriptText->Text), DescribeDefaults(Class));
}

// ---- Detecting changed classes -----------------------------------------------------------------------------

static DWORD GetChecksum(UClass* Class)
{
    return appStrCrc(*(Class->ScriptText->Text + TEXT("\n") + DescribeDefaults(Class)));
}

void FScripts::NoteFirstChange(const UPackage* Package)
{
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Class->GetOuter() == Package && Class->ScriptText)
            OldChecksums.Set(Class->GetPathName(), GetChecksum(Class));
}

UBOOL FScripts::DiffersFromFile(UClass* Class) const
{
    const DWORD* Checksum = OldChecksums.Find(Class->GetPathName());
    return (Class->GetOuterUPackage()->PackageFlags & PKG_Edited) &&
           (!Checksum || *Checksum != GetChecksum(Class));
}

// ---- Export command ----------------------------------------------------------------------------------------

static std::map<FString, SQWORD> ExportTimes; // when this editor has written each text

// Returns whether the user has written a text since it was exported and since the package was built or saved. He hasn't
// compiled it then.
static UBOOL IsUncompiled(const FString& File, const UPackage* Package)
{
    TCHAR PackageFile[256] = {};
    appFindPackageFile(Package->GetName(), nullptr, PackageFile);
    return GFileManager->GetGlobalTime(*File) >
           Max(GFileManager->GetGlobalTime(PackageFile), ExportTimes[File]);
}

static void Retire(const FString& File, const TCHAR* Reason)
{
    const FString Old = appGetOldName(File);
    if (GFileManager->Move(*Old, *File))
        GLog->Logf(TEXT("%s %s, and is called %s now"), *appToDisplayPath(File), Reason,
                   appGetFilePart(*Old));
}

static void Export(UClass* Class)
{
    const FString Folder = FString(TEXT("..\\Script")) * Class->GetOuter()->GetName();
    const FString File = Folder * Class->GetName() + TEXT(".kvc"), Text = GetSource(Class);
    if (FString Old; IsUncompiled(File, Class->GetOuterUPackage()) && appLoadFileToString(Old, *File) &&
                     appStrcmp(*Old, *Text) != 0)
        Retire(File, TEXT("has changes that aren't compiled"));
    GFileManager->MakeDirectory(*Folder, 1);
    if (!appSaveUtf8ToFile(Text, *File))
        appThrowf(TEXT("%s can't be written"), *appToDisplayPath(File));
    ExportTimes[File] = GFileManager->GetGlobalTime(*File);
}

// Renames the texts in a package's folder that belong to no class, such as those of deleted, renamed and moved
// classes. Otherwise "kvcc make" would bring these classes back. Keeps the texts of new classes that the user hasn't
// compiled yet. Also keeps all texts if the package couldn't be loaded completely, because they may belong to the missing
// classes.
static void RetireOldTexts(const FScripts& Scripts, UPackage* Package)
{
    if (!(Package->PackageFlags & PKG_FullyLoaded))
        return;
    const FString Folder = FString(TEXT("..\\Script")) * Package->GetName();
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*.kvc")), 1, 0))
    {
        const FString ClassName = GetPackageName(*Name), File = Folder * Name;
        const UClass* Class = FindObject<UClass>(Package, *ClassName);
        const UBOOL IsNew = IsUncompiled(File, Package) &&
                            !Scripts.HadClass(FString(Package->GetName()) + TEXT(".") + ClassName);
        if (!(Class && Class->ScriptText) && !IsNew)
            Retire(File, TEXT("belongs to no class"));
    }
}

static void ExportScripts(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const UBOOL ExportsAll = ParseCommand(&Parms, TEXT("ALL"));
    Editor.Windows->FinishTyping();
    if (ExportsAll)
        Editor.Packages->LoadAll(); // maps load only those classes of a package that they use
    INT Count = 0;
    TArray<UPackage*> Packages;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It);
            Class->ScriptText && (ExportsAll || Editor.Scripts->DiffersFromFile(Class)))
        {
            Export(Class);
            Packages.AddUnique(Class->GetOuterUPackage());
            Count++;
        }
    if (ExportsAll)
        for (UPackage* Package : Packages)
            RetireOldTexts(*Editor.Scripts, Package);
    Ar.Logf(TEXT("%i classes are written to ..\\Script"), Count);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("CLASS SPEW"), ExportScripts, 0, nullptr},
};
static const FEditorTables Tables(Commands);
