// kvcc make FOLDER ...: compiles the class texts (*.kvc) of each folder into a package with the folder's
// name, and saves it beside the code modules.

#include "../Fonts/KvEngineFonts.h"
#include "KvCompiler.h"
#include "Package/KvPackageVersions.h"
#include "Script/KvClassTable.h"

static constexpr struct
{
    const TCHAR* Package;
    void (*Add)(UPackage* Package);
} Contents[] = {
    {TEXT("Engine"), MakeEngineFonts},
};

KV_MAKER(UMakeCommandlet, "Compiles script packages", "make FOLDER ...")

// Warns of subfolders with class texts, because only the texts in the package's own folder are compiled.
static void CheckSubfolders(const FString& Folder)
{
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*")), 0, 1))
        if (GFileManager->FindFiles(*(Folder * Name * TEXT("*.kvc")), 1, 0).Num())
            GWarn->Logf(TEXT("warning: the class texts in %s are left out: move them to %s"),
                        *appToDisplayPath(Folder * Name), *appToDisplayPath(Folder));
}

// Loads the class texts in alphabetical order, which is also the order of the classes in the package.
static TArray<FClassSource> LoadTexts(const FString& Folder)
{
    TArray<FClassSource> Sources;
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*.kvc")), 1, 0))
    {
        const FString File = Folder * Name;
        FClassSource& Source = Sources(Sources.Add());
        Source.File = appToDisplayPath(File);
        Source.Class = *Name.LeftChop(4);
        if (!appLoadFileToString(Source.Text, *File))
            GWarn->Logf(TEXT("%s can't be read"), *Source.File);
    }
    return Sources;
}

// Reports a native class that neither is saved in its package nor declares its members at program start.
// Nothing would describe the members of such a class, and their values would be missing in saved files.
static UBOOL CheckMembers(const UClass* Class)
{
    const FClassTable* Table = FClassTable::Find(Class);
    const UBOOL IsLeftOut = (Class->GetFlags() & RF_Transient) && !(Class->ClassFlags & CLASS_Transient);
    if (!IsLeftOut || !Table || Class->Children)
        return 1;
    for (const FClassRow* Row = Table->Rows; Row->Kind != FClassRow::End; Row++)
        if (!Row->IsHidden && (Row->Kind == FClassRow::Member || Row->Kind == FClassRow::Flags))
        {
            GWarn->Logf(TEXT("%s is neither in its package nor declares its members from the start"),
                        Class->GetFullName());
            return 0;
        }
    return 1;
}

static UBOOL CheckAllMembers(const UPackage* Package)
{
    UBOOL KnowsAll = 1;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (It->GetOuter() == Package)
            KnowsAll &= CheckMembers(static_cast<UClass*>(*It));
    return KnowsAll;
}

static UBOOL Make(UPackage* Package, const FString& Folder, const TArray<UPackage*>& All)
{
    DeclareNativeClasses(Package);
    if (!CheckAllMembers(Package))
        return 0;
    for (const auto& [Name, Add] : Contents)
        if (Package->GetFName() == FName(Name))
            Add(Package);
    const TArray<FClassSource> Texts = LoadTexts(Folder);
    CheckSubfolders(Folder);
    if (!Texts.Num())
    {
        // Only Core has no class texts. For other packages with native classes, such as Engine, the folder
        // must be the wrong one: without the texts, the new file would lack all script of these classes.
        const UBOOL IsCore = Package == UObject::StaticClass()->GetOuterUPackage();
        if (!IsCore)
            GWarn->Logf(TEXT("There are no class texts in %s"), *appToDisplayPath(Folder));
        return IsCore;
    }
    const TArray<FCompilerMessage> Messages = CompileClasses(Package, Texts, All);
    for (const FCompilerMessage& Message : Messages)
        GWarn->Logf(TEXT("%s:%i:%i: %s%s"), *Message.File, Message.Line, Message.Column,
                    Message.IsWarning ? TEXT("warning: ") : TEXT(""), *Message.Text);
    return !HasErrors(Messages);
}

static FString GetPackageFile(const TCHAR* Name)
{
    return FString::Printf(TEXT("%s%s.kv"), appBaseDir(), Name);
}

// Returns why a folder of this name can't become a package, or an empty string.
static FString FindMistake(const FString& Name)
{
    if (Name.Right(4) == TEXT(".kvc"))
        return TEXT("this is the text of a class: give its folder, which becomes the package");
    // A dot in a package's name separates an outer package from an inner one. So the folder "old.VGame" would
    // make an inner package VGame, and its file would overwrite that of the real package VGame.
    if (Name.InStr(TEXT(".")) >= 0)
        return TEXT("a package's name can't contain '.': rename the folder");
    if (std::u16string_view(*Name).find_first_of(TEXT(" #?")) != std::u16string_view::npos)
        return TEXT(
            "the game can't find classes in a package with a blank, # or ? in its name: rename the folder");
    if (const FString Other = appFindNamesake(Name, GetPackageFile(*Name)))
        return FString::Printf(
            TEXT("there is a %s already, and a package can't have the same name: rename the folder"),
            appGetFilePart(*Other));
    return {};
}

INT UMakeCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeCommandlet::Main);
    TArray<FString> Folders;
    TArray<UPackage*> Packages;
    for (FString Folder; ParseToken(Parms, Folder, 0);)
    {
        Folder = appStartPath(*Folder);
        while (Folder.Right(1) == TEXT("\\"))
            Folder = Folder.LeftChop(1);
        const FString Name = appGetFilePart(*Folder);
        if (const FString Mistake = FindMistake(Name))
        {
            GWarn->Logf(TEXT("%s: %s"), *appToDisplayPath(Folder), *Mistake);
            return 1;
        }
        Folders.AddItem(Folder);
        Packages.AddItem(CreatePackage(nullptr, *Name));
    }
    if (!Folders.Num()) // kvcc make "$FOLDER", where the variable is empty
    {
        GWarn->Logf(TEXT("usage:  kvcc %s"), *HelpUsage);
        return 1;
    }
    if (Packages.IndexOf(UObject::StaticClass()->GetOuterUPackage()) == INDEX_NONE)
        LoadPackage(nullptr, TEXT("Core"), LOAD_Fatal);
    // Stops after a package with errors: the next one may use its classes, which don't exist then.
    UBOOL IsGood = 1;
    for (INT i = 0; i < Folders.Num() && IsGood; i++)
        IsGood = Make(Packages(i), Folders(i), Packages);
    for (UPackage* Package : Packages)
        IsGood =
            IsGood && appSaveToolPackage(Package, nullptr, RF_KeepUnref, GetPackageFile(Package->GetName()));
    return !IsGood;
    unguard;
}
