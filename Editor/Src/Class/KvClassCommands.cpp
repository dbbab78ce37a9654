// Commands for classes: choosing, loading and creating them, and editing their source text.

#include "KvEditorCommand.h"
#include "../Resource/KvOpenPackages.h"
#include "KvCompiler.h"
#include "KvScripts.h"
#include "Script/KvAssembler.h"

static UClass* FindClass(const TCHAR* Name)
{
    return *Name ? FindObject<UClass>(ANY_OUTER, Name) : nullptr;
}

// ---- Choosing, loading and creating classes ----------------------------------------------------------------

static void SetCurrentClass(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.CurrentClass = GetClass(Parms);
}

static void LoadClasses(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Packages->Open(GetFile(Parms), Ar);
}

static void ShowClassProperties(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Windows->ShowClassProperties(GetClass(Parms));
}

// Checks the name of a new class. It must be unique in all packages, as commands name classes without their
// package.
static void CheckClassName(const FString& Name)
{
    constexpr INT MaxLength = 63;
    UBOOL IsWord = Name && !appIsDigit(**Name) && Name.Len() <= MaxLength;
    for (const TCHAR* c = *Name; *c; c++)
        IsWord = IsWord && (appIsAlnum(*c) || *c == '_');
    if (!IsWord)
        appThrowf(TEXT("The name of a class is a word of at most %i letters, not %s"), MaxLength,
                  *Name.Left(100));
    if (const UClass* Known = FindClass(*Name))
        appThrowf(TEXT("There is a class %s already"), Known->GetPathName());
    // Looks for another class of this name in the package files. Skips packages with unsaved changes: their
    // files may still contain a class that was deleted since.
    const FName Other = FindPackageOfClass(*Name);
    const UPackage* Package = FindObject<UPackage>(nullptr, *Other);
    if (Other != NAME_None && !(Package && (Package->PackageFlags & PKG_Edited)))
        appThrowf(TEXT("There is a class %s in package %s already"), *Name, *Other);
}

static void NewClass(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    FString Name, PackageName;
    Parse(Parms, TEXT("NAME="), Name);
    Parse(Parms, TEXT("PACKAGE="), PackageName);
    UClass* Parent = GetClass(Parms, TEXT("PARENT="));
    CheckClassName(Name);
    UPackage* Package = Editor.Packages->FindOrMake(PackageName);
    if (!Editor.Packages->MayHoldClasses(Package))
        appThrowf(TEXT("The file of %s holds no classes"), Package->GetName());
    Editor.NotePackageChange(Package);
    UClass* Class = DeclareClass(Package, *Name, Parent);
    Class->InitDefaults();
    Class->ApplySettings();
    Class->FinishReload();
    Class->ScriptText =
        new (Class, TEXT("ScriptText"), RF_Public | RF_SkipClient | RF_SkipServer) UTextBuffer(TEXT(""));
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("SETCURRENTCLASS"), SetCurrentClass, 0, nullptr},
    {TEXT("CLASS LOAD"), LoadClasses, COMMAND_Reads, nullptr},
    {TEXT("CLASS NEW"), NewClass, 0, nullptr},
    {TEXT("HOOK CLASSPROPERTIES"), ShowClassProperties, 0, nullptr},
};

// ---- Source texts ------------------------------------------------------------------------------------------

static FString HasText(UEditorEngine& Editor, const TCHAR* Parms)
{
    const UClass* Class = FindClass(Parms);
    return Class && Class->ScriptText ? TEXT("0") : TEXT("");
}

static FString GetText(UEditorEngine& Editor, const TCHAR* Parms)
{
    const UClass* Class = FindClass(Parms);
    return Class && Class->ScriptText ? WithLineEnds(Class->ScriptText->Text) : FString();
}

static void SetText(UEditorEngine& Editor, const TCHAR* Item, const TCHAR* Value)
{
    UClass* Class = FindClass(Item);
    const FString Text = WithLineEnds(Value);
    if (!Class || !Class->ScriptText || appStrcmp(*Class->ScriptText->Text, *Text) == 0)
        return;
    Editor.NotePackageChange(Class->GetOuterUPackage());
    Class->ScriptText->Text = Text;
    // Clears the checksum of the class's old source text, so that the next request computes a new one. The
    // compiler finds changed classes by their checksums.
    Class->ScriptTextCrc = 0;
}

static constexpr FEditorQuery Queries[] = {
    {TEXT("SCRIPTPOS"), TEXT(""), HasText},
    {TEXT("RTF"), TEXT(""), GetText},
};
static constexpr FEditorSetting Settings[] = {
    {TEXT("SCRIPT"), SetText},
};
static const FEditorTables Tables(Commands, Queries, Settings);
