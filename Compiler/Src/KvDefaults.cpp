// Applies the default values in class texts, and stores what the editor needs: source texts and dependencies.

#include "KvPackageMaker.h"
#include "Object/KvTypedValue.h"

// ---- Default values ----------------------------------------------------------------------------------------

TArray<UClass*> FPackageMaker::GetClasses() const
{
    return appFindClasses(
        [this](const UClass* Class)
        {
            return Class->GetOuter() == Package && !(Class->GetFlags() & RF_Transient) &&
                   (Class->NativeSize || Declarations.Find(Class->GetFName()));
        });
}

// Sets the default values of a class. Native classes without a source text need this, too, because they may
// inherit from classes that have a source text.
void FPackageMaker::MakeDefaults(UClass* Class)
{
    Class->InitDefaults();
    if (PresetDefaults)
        PresetDefaults(Class);
    FClassDeclaration** Declaration = Declarations.Find(Class->GetFName());
    if (!Declaration || (*Declaration)->Class != Class)
        return;
    for (const FDefaultLine& Line : (*Declaration)->Text->Defaults)
        Attempt([&] { ImportDefault(**Declaration, Line); });
}

void FPackageMaker::WarnOfMissing(const FTokenizedText& Text, const FDefaultLine& Line, const UClass* Kind,
                                  const FString& Path) const
{
    const FString Advice = AdvisePath(Kind, Path);
    if (!Messages.IsFailedName(GetObjectName(Path)))
        Text.Warn(Line, FString::Printf(TEXT("there is no %s'%s'%s"), Kind->GetName(), *Path,
                                        Advice ? *Advice : TEXT(" yet: it stays none. Is the name right?")));
}

void FPackageMaker::ImportDefault(const FClassDeclaration& Class, const FDefaultLine& Line)
{
    const FTokenizedText& Text = *Class.Text;
    const UProperty* Property = Symbols.FindVariable(Class.Class, Line.Name);
    if (!Property && Messages.IsFailedName(Line.Name))
        return;
    if (!Property)
        Text.Fail(Line, TEXT("there is no variable %s"), *Line.Name);
    if (Property->PropertyFlags & PROP_Native)
        Text.Fail(Line, TEXT("only native code sets %s"), *Line.Name);
    const FType Type(Property);
    if (Line.Index != INDEX_NONE && Type.IsArray)
        Text.Fail(Line, TEXT("a dynamic array gets all values at once: write %s=(...,...)"), *Line.Name);
    if (Line.Index > 0 && Type.Dim == 1)
        Text.Fail(Line, TEXT("%s has no numbered elements: write %s=..."), *Line.Name, *Line.Name);
    if (Line.Index >= Type.Dim || (Line.Index == INDEX_NONE && Type.Dim > 1))
        Text.Fail(Line, TEXT("%s has the elements 0 to %i: write %s(0)=..."), *Line.Name, Type.Dim - 1,
                  *Line.Name);
    if (Property->Offset + Property->GetSize() > Class.Class->Defaults.Num())
        return; // the class is too large, which was reported before

    // Reads the value into a copy: finding an object can load packages, which may move the default values in memory.
    const auto GetAddress = [&] {
        return Class.Class->Defaults.GetData() + Property->Offset +
               Max(Line.Index, 0) * Property->ElementSize;
    };
    FValueCopy Value(Property, GetAddress());
    std::vector<std::pair<UClass*, FString>> Missing; // objects that don't exist: the value is None
    const auto Find = [&](UClass* Kind, const FString& Path, UObject*& Object)
    {
        Object = Symbols.FindObject(Kind, Path);
        if (!Object)
            Missing.emplace_back(Kind, Path);
        return true;
    };
    if (const FString Fault = appReadTypedValue(Property, Line.Value, Value.Get(), PORT_Delimited, Find))
        Text.Fail(Line, TEXT("%s"), *Fault);
    for (const auto& [Kind, Path] : Missing)
        WarnOfMissing(Text, Line, Kind, Path);
    Property->CopySingleValue(GetAddress(), Value.Get());
}

// ---- Source texts and dependencies -------------------------------------------------------------------------

// Stores the class's source text for the editor, without the block of default values: the editor's user
// changes default values in property windows instead of the text.
void FPackageMaker::MakeSource(FClassDeclaration& Class)
{
    const FTokenizedText& Text = *Class.Text;
    FString Source = Text.Text.Left(Text.DefaultsStart);
    if (const INT Comment = Text.Text.Mid(Text.DefaultsEnd).InStr(TEXT("/")); Comment >= 0)
        Source += Text.Text.Mid(Text.DefaultsEnd + Comment);
    Class.Class->ScriptText =
        new (Class.Class, TEXT("ScriptText"), RF_Public | RF_SkipClient | RF_SkipServer) UTextBuffer(*Source);
}

// Stores the classes that this class depends on. The list also contains the class itself, with the checksum
// of its source text.
void FPackageMaker::MakeDependencies(FClassDeclaration& Class)
{
    Class.Class->AddDependency(Class.Class, 1);
    Class.Class->AddDependency(Class.Class->GetSuperClass(), 1);
    for (UClass* Used : *Symbols.GetDependencies(Class.Class))
        if (!Class.Class->IsChildOf(Used))
            Class.Class->AddDependency(Used, 0);
}
