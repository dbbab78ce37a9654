// Lists what the installed modules offer, such as render devices, and their entries in the preferences tree.
// Each module describes both in the section Public of its localisation file. Also lists the installed
// languages. A language counts as installed if there is a localisation file of the core for it, such as
// Core.int.

#include "Core.h"

static FRegistryObjectInfo ParseObjectInfo(const TCHAR* Fields)
{
    FRegistryObjectInfo Info;
    Parse(Fields, TEXT("Name="), Info.Name);
    Parse(Fields, TEXT("Class="), Info.Class);
    Parse(Fields, TEXT("MetaClass="), Info.MetaClass);
    Parse(Fields, TEXT("Description="), Info.Description);
    Parse(Fields, TEXT("Autodetect="), Info.Autodetect);
    return Info;
}

static FPreferencesInfo ParsePreferences(const TCHAR* Fields)
{
    FPreferencesInfo Info;
    Parse(Fields, TEXT("Caption="), Info.Caption);
    Parse(Fields, TEXT("Parent="), Info.Parent);
    Parse(Fields, TEXT("Class="), Info.Class);
    Parse(Fields, TEXT("Category="), Info.Category);
    ParseUBOOL(Fields, TEXT("Immediate="), Info.Immediate);
    // keeps the name alive, as the garbage collector doesn't scan this cache
    Info.Category.SetFlags(RF_Native);
    return Info;
}

static FString WithoutParentheses(const FString& Value)
{
    const INT Start = (*Value)[0] == '(';
    const INT End = Value.Len() - (Value.Len() > Start && (*Value)[Value.Len() - 1] == ')');
    return Value.Mid(Start, End - Start);
}

// Returns the section Public of a localisation file: in the user's language if possible, else in the language
// that is always installed.
static const TMultiMap<FString, FString>* FindPublicSection(const FString& PathWithoutExtension)
{
    for (const TCHAR* Language : {UObject::GetLanguage(), TEXT("int")})
        if (const auto* Section = GConfig->GetSectionPrivate(TEXT("Public"), 0, 1,
                                                             *(PathWithoutExtension + TEXT(".") + Language)))
            return Section;
    return nullptr;
}

static void AddLanguages(TArray<FRegistryObjectInfo>& Drivers)
{
    for (const FString& File : GFileManager->FindFiles(TEXT("Core.*"), 1, 0))
    {
        const FString Extension = File.Mid(File.InStr(TEXT("."), 1));
        if (Extension == DLLEXT || Extension == TEXT(".kv") || Extension == TEXT(".ilk"))
            continue;
        const FString Language = File.Mid(File.InStr(TEXT(".")) + 1);
        Drivers.AddItem({Language, TEXT("Class"), ULanguage::StaticClass()->GetPathName(), {}, {}});
    }
}

void UObject::CacheDrivers(UBOOL ForceRefresh)
{
    guard(UObject::CacheDrivers);
    // GObjDrivers lists the classes and objects that installed modules offer, such as render devices, and the
    // installed languages. It contains localised texts, so it is read again if the user has changed the
    // language. There is always at least one language, so an empty list means that it was never read.
    if (!ForceRefresh && GObjDrivers.Num() && appStricmp(GObjCachedLanguage, GetLanguage()) == 0)
        return;
    appStrcpy(GObjCachedLanguage, GetLanguage());
    GObjDrivers.Empty();
    GObjPreferences.Empty();

    for (const FString& Path : GSys->Paths)
    {
        const INT Pattern = Path.InStr(TEXT("*."));
        if (Pattern < 0)
            continue;
        const FString Files = FString(appBaseDir()) + Path.Left(Pattern) + TEXT("*.int");
        for (const FString& File : GFileManager->FindFiles(*Files, 1, 0))
        {
            const auto* Section = FindPublicSection(FString(appBaseDir()) + File.LeftChop(4));
            if (!Section)
                continue;
            for (const auto& [Link, Key, Value] : *Section)
            {
                const FString Fields = WithoutParentheses(Value);
                if (Key == TEXT("Object"))
                    GObjDrivers.AddItem(ParseObjectInfo(*Fields));
                else if (Key == TEXT("Preferences"))
                    GObjPreferences.AddItem(ParsePreferences(*Fields));
            }
        }
    }
    AddLanguages(GObjDrivers);
    unguard;
}

void UObject::GetRegistryObjects(TArray<FRegistryObjectInfo>& Results, UClass* Class, UClass* MetaClass,
                                 UBOOL ForceRefresh)
{
    guard(UObject::GetDriverClasses);
    checkthat(Class);
    checktext(Class != UClass::StaticClass() || MetaClass, "Class!=UClass::StaticClass() || MetaClass");
    CacheDrivers(ForceRefresh);
    const FString MetaName = MetaClass ? MetaClass->GetPathName() : TEXT("");
    for (const FRegistryObjectInfo& Info : GObjDrivers)
        if (Info.Class == Class->GetName() && Info.MetaClass == MetaName)
            Results.AddItem(Info);
    unguard;
}

void UObject::GetPreferences(TArray<FPreferencesInfo>& Results, const TCHAR* ParentCaption,
                             UBOOL ForceRefresh)
{
    guard(UObject::GetPreferences);
    CacheDrivers(ForceRefresh);
    Results.Empty();
    for (const FPreferencesInfo& Info : GObjPreferences)
        if (Info.Parent == ParentCaption)
            Results.AddItem(Info);
    unguard;
}
