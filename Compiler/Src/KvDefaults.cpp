// Applies the default values in class texts, and stores what the editor needs: source texts and dependencies.

#include <algorithm>
#include "KvPackageMaker.h"

// Replaces the log while a value is imported, and notes whether the import reported a fault. The compiler
// then reports the fault itself, with the line number.
class FImportLog : public FFeedbackContext
{
public:
    FImportLog() : OldLog(std::exchange(GLog, this)), OldWarn(std::exchange(GWarn, this)) {}
    ~FImportLog()
    {
        GLog = OldLog;
        GWarn = OldWarn;
    }
    void Serialize(const TCHAR* Text, EName Event) override { HasReportedFault = 1; }
    UBOOL YesNo(const TCHAR* Question) override { return 0; }
    UBOOL BeginSlowTask(const TCHAR* Task, UBOOL StatusWindow, UBOOL Cancelable) override { return 1; }
    void EndSlowTask() override {}
    UBOOL StatusUpdate(INT Numerator, INT Denominator, const TCHAR* Text) override { return 1; }
    void SetContext(void* Context) override {}

    UBOOL HasReportedFault = 0;

private:
    FOutputDevice* OldLog;
    FFeedbackContext* OldWarn;
};

// ---- Default values ----------------------------------------------------------------------------------------

TArray<UClass*> FPackageMaker::GetClasses() const
{
    TArray<UClass*> Classes;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It);
            Class->GetOuter() == Package && !(Class->GetFlags() & RF_Transient) &&
            (Class->NativeSize || Declarations.Find(Class->GetFName())))
            Classes.AddItem(Class);
    std::ranges::stable_sort(Classes, {}, &UClass::GetDepth);
    return Classes;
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

// Returns whether the whole text is a number that fits the type. This is checked here because ImportText
// would accept "12abc" as 12.
static UBOOL IsNumber(const TCHAR* Text, const FType& Type)
{
    const UBOOL IsNegative = *Text == '-';
    Text += IsNegative || *Text == '+';
    if (!appIsDigit(*Text) && !(Type.Kind == TYPE_Float && *Text == '.'))
        return Type.Kind == TYPE_Byte && Type.TypeObject; // the text may be the name of an enumeration value
    if (Type.Kind != TYPE_Float)
    {
        QWORD Value = 0;
        for (; appIsDigit(*Text); Text++)
            Value = Min(Value, QWORD(1) << 32) * 10 + (*Text - '0');
        return Value <= (Type.Kind == TYPE_Byte ? QWORD(255) : QWORD(MAXINT) + IsNegative);
    }
    const auto SkipDigits = [&]
    {
        while (appIsDigit(*Text))
            Text++;
    };
    SkipDigits();
    Text += *Text == '.';
    SkipDigits();
    if (appToLower(*Text) == 'e')
    {
        Text++;
        Text += *Text == '-' || *Text == '+';
        SkipDigits();
    }
    return !*Text;
}

// Returns whether ImportText would ignore a part of a struct or an array: after the number of a fraction, it skips
// everything up to the next comma or parenthesis, such as the second member in "(X=1 Y=2)".
static UBOOL HasIgnoredText(const TCHAR* Text)
{
    TCHAR Quote = 0;
    UBOOL HasName = 0; // the current member has a '=' already
    for (; *Text; Text++)
    {
        if (Quote || *Text == '"' || *Text == '\'')
        {
            Quote = !Quote ? *Text : *Text == Quote ? 0 : Quote;
            continue;
        }
        const TCHAR* Next = Text;
        while (*Next == ' ' || *Next == '\t')
            Next++;
        if (appStrchr(TEXT("/*%;"), *Text) || (*Text == '=' && std::exchange(HasName, 1)) ||
            (Next > Text && !appStrchr(TEXT(",)"), *Next)))
            return 1;
        if (appStrchr(TEXT("(),"), *Text))
            HasName = 0;
    }
    return 0;
}

// Sets a property's value from text. Returns whether the whole text was valid.
static UBOOL ImportValue(const UProperty* Property, const TCHAR* Text, BYTE* Address)
{
    const FType Type(Property);
    const UBOOL HasNumber = Type.Kind == TYPE_Float || Type.Kind == TYPE_Int || Type.Kind == TYPE_Byte;
    if (HasNumber && !Type.IsArray && !IsNumber(Text, Type))
        return 0;
    if (Type.Kind == TYPE_Name && !Type.IsArray && appStrlen(Text) >= NAME_SIZE)
        return 0;
    if ((Type.Kind == TYPE_Struct || Type.IsArray) && HasIgnoredText(Text))
        return 0;
    FImportLog Log;
    const TCHAR* End = Property->ImportText(Text, Address, PORT_Delimited);
    if (!End || *End || Log.HasReportedFault)
        return 0;
    // ImportText turns a class of the wrong type into None without a message. So None is an error here unless
    // the text says "None".
    return !Type.IsClass() || Type.IsArray || *reinterpret_cast<UObject**>(Address) ||
           FString(Text) == TEXT("None");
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

    // References must be resolved before Address is computed: this can load packages, which may move the
    // default values in memory.
    const FString Value = ResolveReferences(Class, Line);
    BYTE* Address =
        Class.Class->Defaults.GetData() + Property->Offset + Max(Line.Index, 0) * Property->ElementSize;
    if (!ImportValue(Property, *Value, Address))
        Text.Fail(Line, TEXT("%s can't be '%s'%s"), *Line.Name, *Line.Value.Left(200),
                  *AdviseDefault(FType(Property), Line.Value));
}

// A reference such as Sound'VSounds.Step' in the text of a default value
struct FObjectReference
{
    // In the text Sound'VSounds.Step', Start points to the first letter, Quote to the first quote, and End to
    // the last quote.
    const TCHAR *Start, *Quote, *End;

    FString GetClass() const { return FString(INT(Quote - Start), Start); }
    FString GetText() const { return FString(INT(End + 1 - Start), Start); }
    FString GetPath() const
    {
        const FString Path(INT(End - Quote) - 1, Quote + 1); // the object's path may be in double quotes
        const TCHAR* Rest = *Path;
        return ParseToken(Rest, 0);
    }
};

// Finds the object references in a value. Ignores text in double quotes.
static std::vector<FObjectReference> FindReferences(const TCHAR* Value)
{
    std::vector<FObjectReference> Result;
    const TCHAR* Rest = Value; // the text after the last object reference that was found
    UBOOL IsQuoted = 0;
    for (const TCHAR* c = Value; *c; c++)
    {
        IsQuoted ^= *c == '"';
        const TCHAR* End = *c == '\'' && !IsQuoted ? appStrchr(c + 1, '\'') : nullptr;
        if (!End)
            continue;
        const TCHAR* Start = c;
        while (Start > Rest && (appIsAlnum(Start[-1]) || Start[-1] == '_'))
            Start--;
        if (Start < c) // without a class, this is a text or name in the wrong quotes
            Result.push_back({Start, c, End});
        c = End;
        Rest = End + 1;
    }
    return Result;
}

// Loads the object that a default value refers to, and returns its full path. A missing object becomes None,
// with a warning.
FString FPackageMaker::ResolveReference(const FClassDeclaration& Class, const FDefaultLine& Line,
                                        const FObjectReference& Reference)
{
    UClass* Kind = Symbols.FindClass(FName(*Reference.GetClass(), NAMEFIND_Find));
    if (!Kind)
        Class.Text->Fail(Line, TEXT("there is no class %s"), *Reference.GetClass());
    const FString Path = Reference.GetPath();
    if (const UObject* Object = Symbols.FindObject(Kind, Path))
        return Reference.GetClass() + TEXT("'\"") + Object->GetPathName() + TEXT("\"'");
    const FString Advice = AdvisePath(Kind, Path);
    if (!Messages.IsFailedName(GetObjectName(Path)))
        Class.Text->Warn(Line,
                         FString::Printf(TEXT("there is no %s%s"), *Reference.GetText(),
                                         Advice ? *Advice : TEXT(" yet: it stays none. Is the name right?")));
    return TEXT("None");
}

// Returns the text of a default value, with full paths in its object references.
FString FPackageMaker::ResolveReferences(const FClassDeclaration& Class, const FDefaultLine& Line)
{
    FString Result;
    const TCHAR* Rest = *Line.Value;
    for (const FObjectReference& Reference : FindReferences(Rest))
    {
        Result += FString(INT(Reference.Start - Rest), Rest) + ResolveReference(Class, Line, Reference);
        Rest = Reference.End + 1;
    }
    return Result + Rest;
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
