// Finds the types, variables and functions that names in source texts refer to.

#include <algorithm>
#include "KvScriptTypes.h"
#include "Script/KvAssembler.h"
#include "Script/KvLabels.h"

// Builds and searches the symbol table of a script compiler. The constructor enters the classes in
// memory through AddAllSymbols and AddWithMembers, and new fields join through AddField. Both ways
// end in AddSymbol, which sorts a field into Types, Fields, EnumValues or OperatorFunctions.
// FindTypes may load a package and run AddAllSymbols again, so entering a known symbol once more
// must change nothing. Between a call of RecordDependencies with a class and one with null,
// FindField notes the owning class of what it finds.
const FOperator* FindOperator(const FToken& Token)
{
    DWORD Punctuator = 0;
    if (Token.Kind == TOKEN_Punctuator)
        Punctuator = Token.Punctuator;
    else if (Token.Kind == TOKEN_Word && Token.Name == FExtraKeywords::Dot)
        Punctuator = FPunctuator("dot").Code;
    else if (Token.Kind == TOKEN_Word && Token.Name == FExtraKeywords::Cross)
        Punctuator = FPunctuator("cro").Code;
    for (const FOperator& Operator : Operators)
        if (Operator.Punctuator.Code == Punctuator)
            return &Operator;
    return nullptr;
}

// ---- Adding symbols ----------------------------------------------------------------------------------------

FSymbols::FSymbols(UPackage* InPackage, std::span<UPackage* const> OtherCompiledPackages)
    : Package(InPackage)
    , UsablePackages(InPackage, OtherCompiledPackages)
{
    AddAllSymbols();
}

// Adds all classes in memory to the symbol table. Skips classes that are still to be recompiled: they are
// empty, and their old members no longer belong to any class.
void FSymbols::AddAllSymbols()
{
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Class->GetOuter() != UObject::GetTransientPackage() &&
                                                       (Class->Defaults.Num() || Class->NativeSize))
            AddWithMembers(Class);
}

void FSymbols::AddWithMembers(UStruct* Struct)
{
    AddSymbol(Struct);
    // Ends at the first field with another outer, so a chain that runs on into another struct's
    // fields isn't followed. Functions are entered, but not their parameters and locals.
    for (UField* Field = Struct->Children; Field && Field->GetOuter() == Struct; Field = Field->Next)
        if (UStruct* Inner = Cast<UStruct>(Field); Inner && !Inner->IsA(UFunction::StaticClass()))
            AddWithMembers(Inner);
        else
            AddSymbol(Field);
}

// A class passes the test for UState as well, because UClass derives from UState. The exact
// comparison sends it to FIELD_Type, together with structs and enumerations.
FSymbols::EFieldKind FSymbols::GetKind(const UField* Field)
{
    return Field->IsA(UProperty::StaticClass())   ? FIELD_Variable
           : Field->IsA(UFunction::StaticClass()) ? FIELD_Function
           : Field->IsA(UConst::StaticClass())    ? FIELD_Const
           : Field->IsA(UState::StaticClass()) && Field->UObject::GetClass() != UClass::StaticClass()
               ? FIELD_State
               : FIELD_Type;
}

void FSymbols::AddSymbol(UField* Field)
{
    const EFieldKind Kind = GetKind(Field);
    if (Kind == FIELD_Type)
        return AddType(Field);
    UStruct* Owner = Cast<UStruct>(Field->GetOuter());
    if (!Owner || Owner->IsA(UFunction::StaticClass()))
        return;
    // The key holds the kind, so a variable and a function of one name can stand side by side.
    // Returning early for a known field also keeps AddOperator from listing the same function
    // twice.
    UField** Known = Fields.Find({Owner, Field->GetFName(), Kind});
    if (Known && *Known == Field)
        return;
    Fields.Set({Owner, Field->GetFName(), Kind}, Field);
    if (Kind == FIELD_Function)
        AddOperator(static_cast<UFunction*>(Field));
}

// Appends a field to the children of its owner and makes it findable. Ends remembers the address
// of the null pointer at the end of the chain, which is &Field->Next after each call, so the next
// call needn't walk the children again.
void FSymbols::AddField(UStruct* Owner, UField* Field)
{
    UField*** Known = Ends.Find(Owner);
    UField**& End = Known ? *Known : Ends.Set(Owner, &Owner->Children);
    while (*End)
        End = &(*End)->Next;
    *End = Field;
    End = &Field->Next;
    AddSymbol(Field);
}

// ---- Adding properties -------------------------------------------------------------------------------------

static FPropertyType GetPropertyType(const FType& Type)
{
    // A type such as class<Pawn> has UClass as its TypeObject, so the limiting class in MetaClass
    // is handed on instead.
    return {Type.IsClass() ? UClassProperty::StaticClass() : GetPropertyClass(Type.Kind),
            Type.IsClass() ? Type.MetaClass : Type.TypeObject, Type.IsArray};
}

UProperty* FSymbols::AddProperty(UStruct* Owner, FName Name, const FType& Type, INT Dim, DWORD Flags,
                                 FName Category)
{
    UProperty* Property = MakeProperty(Owner, Name, GetPropertyType(Type));
    Property->ArrayDim = Dim;
    Property->PropertyFlags |= Flags;
    Property->Category = Category;
    AddField(Owner, Property);

    // Links the new property at once. Code that uses the property needs its size, and is generated before the
    // struct or class that owns the property is linked.
    FArchive Ar;
    Property->Link(Ar, nullptr);
    return Property;
}

// Returns whether the text contains the name with a bracket behind it, as in "int Scores[Most];".
static UBOOL HasElements(const FString& Text, const FString& Name)
{
    const auto IsWordPart = [](TCHAR c) { return appIsAlnum(c) || c == '_'; };
    for (const TCHAR* c = *Text; *c; c++)
    {
        // The order of the tests matters: c[Name.Len()] is read after the name has matched, and so
        // lies within the text or on its ending zero. Word characters on either side rule a match
        // out: Score isn't found in 'int Scores[4];', but Scores is. On the first character the
        // index is 0 instead of -1, so nothing before the text is read.
        const UBOOL IsFound = appStrnicmp(c, *Name, Name.Len()) == 0 && !IsWordPart(c[Name.Len()]) &&
                              !IsWordPart(c[-(c > *Text)]);
        const TCHAR* End = c + Name.Len();
        while (IsFound && *End == ' ')
            End++;
        if (IsFound && *End == '[')
            return 1;
    }
    return 0;
}

UBOOL FSymbols::IsArray(const UProperty* Property)
{
    if (const BYTE* Known = Arrays.Find(Property))
        return *Known;
    const UClass* Class = const_cast<UProperty*>(Property)->GetOwnerClass();
    return Arrays.Set(Property,
                      Class->ScriptText && HasElements(Class->ScriptText->Text, Property->GetName()));
}

// ---- Adding types and operators ----------------------------------------------------------------------------

void FSymbols::AddType(UField* Type)
{
    TArray<UField*>* Same = Types.Find(Type->GetFName());
    if (!Same)
        Same = &Types.Set(Type->GetFName(), {});
    // Without this check, another run of AddAllSymbols would list the type and the values of an
    // enumeration twice. An item follows at once, so no list in Types stays empty, which FindType
    // relies on.
    if (Same->IndexOf(Type) != INDEX_NONE)
        return;
    Same->AddItem(Type);
    UEnum* Enum = Cast<UEnum>(Type);
    for (INT i = 0; Enum && i < Enum->Names.Num(); i++)
    {
        TArray<FEnumValue>* Values = EnumValues.Find(Enum->Names(i));
        if (!Values)
            Values = &EnumValues.Set(Enum->Names(i), {});
        Values->AddItem({Enum, i});
    }
}

// Registers a function as an operator if it is named like Add_IntInt.
void FSymbols::AddOperator(UFunction* Function)
{
    const TCHAR* Name = Function->GetName();
    const TCHAR* Types = appStrchr(Name, '_');
    if (!Types)
        return;
    for (const FOperator& Operator : Operators)
    {
        const INT Length = appStrlen(Operator.Stem);
        // Both tests are needed. In Add_IntInt the underscore stands at 3, the length of a stem
        // Add, while a longer name that merely begins with the stem has its underscore further on.
        if (Types - Name != Length || appStrnicmp(Name, Operator.Stem, Length) != 0)
            continue;
        const EOperatorForm Form = appStrnicmp(Types, TEXT("_Pre"), 4) == 0 ? FORM_Prefix
                                   : Function->Parms.Num() == 1             ? FORM_Postfix
                                                                            : FORM_Binary;
        // A function without parameters counts as binary above and is dropped here, as is a prefix
        // operator with two.
        if (Function->Parms.Num() != (Form == FORM_Binary ? 2 : 1))
            continue;
        OperatorFunctions[&Operator - Operators][Form].AddItem(
            {Function,
             {FType(Function->Parms(0)), FType(Form == FORM_Binary ? Function->Parms(1) : nullptr)}});
    }
}

// ---- Finding symbols ---------------------------------------------------------------------------------------

UField* FSymbols::FindField(UStruct* Owner, FName Name, EFieldKind Kind) const
{
    // Climbs from the owner upwards, so a redeclared member hides the inherited one. The
    // dependency noted is the class that holds the member, not the one where the search began.
    for (; Owner; Owner = Owner->GetSuperStruct())
        if (UField* const* Found = Fields.Find({Owner, Name, Kind}))
        {
            if (CurrentDependencies)
                CurrentDependencies->AddUnique((*Found)->GetOwnerClass());
            return *Found;
        }
    return nullptr;
}

// Starts an empty list for the class, dropping an earlier one. Null ends the recording.
void FSymbols::RecordDependencies(UClass* Class)
{
    CurrentDependencies = Class ? &Dependencies.Set(Class, {}) : nullptr;
}

// Returns whether the members of a type are known. Those of a transient class aren't: it is a native class
// whose package isn't loaded yet.
static UBOOL IsComplete(const UField* Type)
{
    return !(Type->GetFlags() & RF_Transient);
}

const TArray<UField*>* FSymbols::FindTypes(FName Name)
{
    const TArray<UField*>* Same = Types.Find(Name);
    if (Same && std::ranges::all_of(*Same, IsComplete))
        return Same;
    // Reached if the name is unknown or one of its types is incomplete. If nothing gets loaded,
    // the caller receives what there is: null, or a list with incomplete types.
    if (!UsablePackages.LoadOwner(Name))
        return Same;
    AddAllSymbols();
    return Types.Find(Name);
}

UClass* FSymbols::FindClass(FName Name)
{
    const TArray<UField*>* Same = FindTypes(Name);
    UClass* Result = nullptr;
    for (INT i = 0; Same && i < Same->Num(); i++)
        if (UClass* Class = Cast<UClass>((*Same)(i)); Class && (!Result || Class->GetOuter() == Package))
            Result = Class;
    return Result;
}

// Prefers a type declared in From, then in its super classes, then a class of that name, and at
// last whatever was entered first. From may be null.
UField* FSymbols::FindType(FName Name, const UClass* From)
{
    const TArray<UField*>* Same = FindTypes(Name);
    if (!Same)
        return nullptr;
    for (; From; From = From->GetSuperClass())
        for (UField* Type : *Same)
            if (Type->GetOuter() == From)
                return Type;
    UClass* Class = FindClass(Name);
    return Class ? Class : (*Same)(0);
}

FType FSymbols::GetType(const FTokenizedText& Text, const FTypeName& Name, const UClass* From)
{
    const FToken& Word = *Name.Names[0];
    const FToken* Inner = Name.Names[1];
    if (Word.Name == NAME_Array)
    {
        if (!Inner)
            Text.Fail(Word, TEXT("an array needs the type of its elements: array<int>"));
        // Moves the remaining names up by one: array<class<Pawn>> becomes a call for class and
        // Pawn. A result that already has IsArray was itself an array and is refused.
        FType Type = GetType(Text, {{Inner, Name.Names[2]}}, From);
        if (Type.IsArray)
            Text.Fail(Word, TEXT("there are no arrays of arrays"));
        Type.IsArray = 1;
        return Type;
    }
    if (Word.Name == NAME_Class)
    {
        // A bare 'class' is limited by UObject's class, so it admits any class.
        UClass* MetaClass = Inner ? FindClass(Inner->Name) : UObject::StaticClass();
        if (!MetaClass)
            Text.FailUnknown(*Inner, TEXT("there is no class %s"), *Inner->Name);
        return {TYPE_Object, UClass::StaticClass(), MetaClass};
    }
    if (const ETypeKind Kind = FindBuiltInType(Word.Name))
        return Kind;
    UField* Type = FindType(Word.Name, From);
    if (!Type)
        Text.FailUnknown(Word, TEXT("there is no type %s"), *Word.Name);
    if (Type->IsA(UEnum::StaticClass()))
        return {TYPE_Byte, Type};
    return {Type->UObject::GetClass() == UClass::StaticClass() ? TYPE_Object : TYPE_Struct, Type};
}

INT FSymbols::GetDim(const FTokenizedText& Text, const FToken* Dim, const FType& Type, UClass* From) const
{
    if (!Dim)
        return 1;
    if (Type.IsArray)
        Text.Fail(*Dim, TEXT("there are no arrays of arrays"));
    DWORD Count = Dim->Int;
    if (Dim->Kind == TOKEN_Word)
    {
        const UConst* Const = FindConst(From, Dim->Name);
        if (!Const)
            Text.FailUnknown(*Dim, TEXT("there is no constant %s"), *Dim->Name);
        // A constant keeps its value as text, which is split into tokens again: 'const Most = 8;'
        // gives a Count of 8. If the first token isn't a whole number, Count becomes 0, and the
        // range check below turns it down.
        const FTokenizedText Value({Text.File, Const->Value}, Text.Messages);
        Count = Value.Tokens(0).Kind == TOKEN_Int ? Value.Tokens(0).Int : 0;
    }
    if (Count < 1 || Count > MAX_DIM)
        Text.Fail(*Dim, TEXT("an array may have 1 to %i elements"), MAX_DIM);
    return INT(Count);
}

const FEnumValue* FSymbols::FindEnumValue(FName Name, const UClass* From) const
{
    const TArray<FEnumValue>* Values = EnumValues.Find(Name);
    if (!Values)
        return nullptr;
    for (; From; From = From->GetSuperClass())
        for (const FEnumValue& Value : *Values)
            if (Value.Enum->GetOuter() == From)
                return &Value;
    return &(*Values)(0);
}

UBOOL FSymbols::HasLabel(const UState* State, FName Label) const
{
    for (; State; State = State->GetSuperState())
    {
        const TArray<FName>* Labels = StateLabels.Find(State);
        if (Labels ? Labels->IndexOf(Label) != INDEX_NONE : FindLabel(State, Label) != INDEX_NONE)
            return 1;
    }
    return 0;
}

UClass* FSymbols::FindSubclassWith(const UClass* Owner, FName Member) const
{
    UClass* Found = nullptr;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
    {
        UClass* Class = static_cast<UClass*>(*It);
        // Asks Fields directly instead of through FindField, so inherited members don't count and
        // no dependency is noted. Among several classes, the one nearest to the root wins.
        const UBOOL HasIt = Class->IsChildOf(Owner) && (Fields.Find({Class, Member, FIELD_Variable}) ||
                                                        Fields.Find({Class, Member, FIELD_Function}));
        if (HasIt && (!Found || Class->GetDepth() < Found->GetDepth()))
            Found = Class;
    }
    return Found;
}

UObject* FSymbols::FindObject(UClass* Class, const FString& Name)
{
    if (Class == UClass::StaticClass() && Name.InStr(TEXT(".")) < 0 && Name.Len() < NAME_SIZE)
        if (UClass* Found = FindClass(*Name))
            return Found;
    // A path such as Castle.Walls.Stone names one certain object, so it is loaded if necessary. Only if it
    // doesn't exist, an object of the same name in another package takes its place.
    const INT Dot = Name.InStr(TEXT("."));
    UObject* Object = Dot < 0 ? nullptr : UObject::StaticFindObject(Class, nullptr, *Name);
    if (!Object && Dot >= 0 && UsablePackages.Contains(*Name.Left(Dot)))
        Object = UObject::StaticLoadObject(Class, nullptr, *Name, nullptr, LOAD_NoWarnDevice | LOAD_NoLogLine,
                                           nullptr);
    return Object ? Object : UObject::StaticFindObject(Class, ANY_OUTER, *Name);
}

// Starts above the owner, so the owner's own function isn't returned. For a state, the super
// states come first, then the class around it with its super classes. For a class, GetSuperState
// gives the super class, and nothing else is left to ask.
UFunction* FSymbols::FindOverridden(UState* Owner, FName Name) const
{
    if (Owner->GetSuperState())
        if (UFunction* Function = FindFunction(Owner->GetSuperState(), Name))
            return Function;
    const UBOOL IsState = Owner->UObject::GetClass() != UClass::StaticClass();
    return IsState ? FindFunction(static_cast<UState*>(Owner->GetOuter()), Name) : nullptr;
}
