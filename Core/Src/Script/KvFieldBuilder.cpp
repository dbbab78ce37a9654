// Makes properties, functions, states and classes from short declarations.

#include "Script/KvAssembler.h"

// ---- Declaration parser ------------------------------------------------------------------------------------

// Splits a declaration into words. The characters ( ) , [ ] < > are words of their own.
class FDeclaration
{
public:
    // Reads the first word at once, so Current holds a word from the start. The text isn't copied
    // and must outlive the parser.
    explicit FDeclaration(const TCHAR* InText) : Text(InText) { Next(); }

    const TCHAR* Word() const { return Current; }
    // Ignores case. Comparing with an empty string tests for the end of the text, because Next
    // gives an empty word only there.
    UBOOL Is(const TCHAR* Other) const { return appStricmp(Current, Other) == 0; }
    UBOOL Accept(const TCHAR* Other)
    {
        if (!Is(Other))
            return 0;
        Next();
        return 1;
    }
    void Expect(const TCHAR* Other)
    {
        if (!Accept(Other))
            GError->Logf(TEXT("Declaration: '%s' instead of '%s'"), Current, Other);
    }
    FString Take()
    {
        if (!*Current)
            GError->Log(TEXT("Declaration: something is missing at its end"));
        // Copies the word before Next overwrites Current.
        FString Result(Current);
        Next();
        return Result;
    }
    INT TakeNumber() { return appAtoi(*Take()); }

private:
    void Next()
    {
        while (*Text == ' ')
            Text++;
        const TCHAR* Start = Text;
        while (appIsAlnum(*Text) || *Text == '_')
            Text++;
        // A character that can't be part of a name becomes a word of one character, so "int A[4]"
        // gives int, A, [, 4 and ]. At the terminating zero Text stays put, so further calls keep
        // giving the empty word.
        if (Text == Start && *Text)
            Text++;
        // The size includes the terminating zero. Min keeps a long word within Current.
        appStrcpy(Current, Min(NAME_SIZE, INT(Text - Start) + 1), Start);
    }

    const TCHAR* Text;
    TCHAR Current[NAME_SIZE];
};

struct FModifier
{
    const TCHAR* Word;
    DWORD Flags;
};
// The entry globalconfig also sets PROP_Config, so that code that tests only for PROP_Config, such
// as SetMemberFlags, finds these properties too.
static constexpr FModifier PropertyModifiers[] = {
    {TEXT("config"), PROP_Config},       {TEXT("globalconfig"), PROP_Config | PROP_GlobalConfig},
    {TEXT("localized"), PROP_Localized}, {TEXT("transient"), PROP_Transient},
    {TEXT("travel"), PROP_Travel},       {TEXT("input"), PROP_Input},
    {TEXT("const"), PROP_Const},         {TEXT("edit"), PROP_Edit},
    {TEXT("export"), PROP_ExportObject}, {TEXT("optional"), PROP_OptionalParm},
    {TEXT("out"), PROP_OutParm},         {TEXT("native"), PROP_Native},
};
static constexpr FModifier FunctionModifiers[] = {
    {TEXT("singular"), FUNC_Singular}, {TEXT("exec"), FUNC_Exec},     {TEXT("simulated"), FUNC_Simulated},
    {TEXT("static"), FUNC_Static},     {TEXT("native"), FUNC_Native}, {TEXT("latent"), FUNC_Latent},
    {TEXT("iterator"), FUNC_Iterator},
};

template<size_t Count>
static UBOOL TakeModifier(FDeclaration& Text, const FModifier (&Modifiers)[Count], DWORD& Flags)
{
    // Takes at most one modifier and adds its flags to those already collected. If the current
    // word is no modifier, it stays in place for the caller, whose loop then ends.
    for (const FModifier& Modifier : Modifiers)
        if (Text.Accept(Modifier.Word))
        {
            Flags |= Modifier.Flags;
            return 1;
        }
    return 0;
}

// ---- Properties, constants, types and classes --------------------------------------------------------------

static void Append(UStruct* Owner, UField* Field)
{
    // End points to the link to be set, not to a field, so an empty list needs no special case.
    // Fields keep the order of their declaration, which for parameters is the order in the
    // signature. The test compares addresses: appending a field that is already in the list would
    // make the list a loop.
    UField** End = &Owner->Children;
    for (; *End; End = &(*End)->Next)
        if (*End == Field)
            return GError->Logf(TEXT("%s is declared twice"), Field->GetFullName());
    *End = Field;
}

// Creates a property. If Name is None, the property gets a name that is made from its type, such as
// IntProperty0. This is used for the property that describes the elements of an array, because the elements
// have no name of their own.
UProperty* MakeProperty(UField* Owner, FName Name, const FPropertyType& Type)
{
    // For an array, Type.Class describes the elements, and the property itself is a
    // UArrayProperty. For example, array<int> arrives as UIntProperty with IsArray set, and
    // becomes a UArrayProperty whose Inner is an IntProperty0.
    UClass* Class = Type.IsArray ? UArrayProperty::StaticClass() : Type.Class;
    if (Name == NAME_None)
    {
        Class->ConditionalRegister(); // gives the class its name
        Name = *FString::Printf(TEXT("%s0"), Class->GetName());
    }
    UObject* Property = UObject::StaticConstructObject(Class, Owner, Name, RF_Public);
    // The recursive call leaves out IsArray, so it makes a plain element property and ends there.
    // The element property belongs to the array property and isn't added to the children of Owner.
    if (UArrayProperty* Array = Cast<UArrayProperty>(Property))
        Array->Inner = MakeProperty(Array, NAME_None, {Type.Class, Type.TypeObject});
    else if (UByteProperty* Byte = Cast<UByteProperty>(Property))
        Byte->Enum = static_cast<UEnum*>(Type.TypeObject);
    else if (UStructProperty* Struct = Cast<UStructProperty>(Property))
        Struct->Struct = static_cast<UStruct*>(Type.TypeObject);
    else if (UClassProperty* Reference = Cast<UClassProperty>(Property))
    {
        // The value of such a property is itself a class, hence PropertyClass is UClass. MetaClass
        // holds the type from the brackets. This case must precede the one for UObjectProperty,
        // which UClassProperty derives from.
        Reference->PropertyClass = UClass::StaticClass();
        Reference->MetaClass = static_cast<UClass*>(Type.TypeObject);
    }
    else if (UObjectProperty* Reference = Cast<UObjectProperty>(Property))
        Reference->PropertyClass = static_cast<UClass*>(Type.TypeObject);
    return static_cast<UProperty*>(Property);
}

static UClass* FindClass(const FString& Name)
{
    UClass* Class = FindObject<UClass>(ANY_OUTER, *Name);
    if (!Class)
        GError->Logf(TEXT("Declaration: %s is no type"), *Name);
    return Class;
}

struct FTypeName
{
    FString Name;
    FString Parameter; // the type in the brackets of class<...> or array<...>
};

static FTypeName TakeType(FDeclaration& Text)
{
    // For class<Actor>, Name is "class" and Parameter is "Actor". The brackets hold a single word,
    // so a parameter that has brackets of its own is reported by Expect.
    FTypeName Type{Text.Take(), {}};
    if (Text.Accept(TEXT("<")))
    {
        Type.Parameter = Text.Take();
        Text.Expect(TEXT(">"));
    }
    return Type;
}

const FBuiltInType BuiltInTypes[] = {
    {TEXT("byte"), UByteProperty::StaticClass()},   {TEXT("int"), UIntProperty::StaticClass()},
    {TEXT("float"), UFloatProperty::StaticClass()}, {TEXT("bool"), UBoolProperty::StaticClass()},
    {TEXT("name"), UNameProperty::StaticClass()},   {TEXT("string"), UStrProperty::StaticClass()},
};

static FPropertyType FindType(const FTypeName& Type)
{
    // The order decides what a word means: built-in words come first, then class and array, then
    // structs, enums and finally object classes. A word that fits none of them is reported by
    // FindClass.
    for (const auto& [Word, Class] : BuiltInTypes)
        if (Type.Name == Word)
            return {Class};
    // Without brackets, the base class UObject is used, which admits classes of all kinds.
    if (Type.Name == TEXT("class"))
        return {UClassProperty::StaticClass(),
                Type.Parameter ? FindClass(Type.Parameter) : UObject::StaticClass()};
    if (Type.Name == TEXT("array"))
    {
        const FPropertyType Element = FindType({Type.Parameter, {}});
        return {Element.Class, Element.TypeObject, 1};
    }
    // The last argument asks for an exact match of the class. UClass, UState and UFunction derive
    // from UStruct too, so without it the name of an object class would be taken for a struct.
    if (UObject* Struct = UObject::StaticFindObject(UStruct::StaticClass(), ANY_OUTER, *Type.Name, 1))
        return {UStructProperty::StaticClass(), static_cast<UStruct*>(Struct)};
    // An enum value is stored as a byte. MakeProperty puts the enum into the property's Enum
    // field.
    if (UEnum* Enum = FindObject<UEnum>(ANY_OUTER, *Type.Name))
        return {UByteProperty::StaticClass(), Enum};
    return {UObjectProperty::StaticClass(), FindClass(Type.Name)};
}

static UProperty* TakeProperty(FDeclaration& Text, UStruct* Owner, DWORD Flags)
{
    FString Category;
    // A word in brackets after a modifier becomes the category. In "edit(Display) const int A[4]",
    // the loop takes edit, the category Display and const, and leaves int as the type.
    while (TakeModifier(Text, PropertyModifiers, Flags))
        if (Text.Accept(TEXT("(")))
        {
            Category = Text.Take();
            Text.Expect(TEXT(")"));
        }
    // The type is taken in a statement of its own, because C++ doesn't fix the order in which
    // arguments are evaluated, and the type has to leave the text before the name.
    const FTypeName Type = TakeType(Text);
    UProperty* Property = MakeProperty(Owner, *Text.Take(), FindType(Type));
    Property->PropertyFlags |= Flags;
    Property->Category = *Category;
    if (Text.Accept(TEXT("[")))
    {
        Property->ArrayDim = Text.TakeNumber();
        Text.Expect(TEXT("]"));
    }
    Append(Owner, Property);

    // Links the property now, because code may need its size before the owner is linked.
    FArchive Ar;
    Property->Link(Ar, nullptr);
    return Property;
}

UProperty* DeclareProperty(UStruct* Owner, const TCHAR* Declaration, DWORD Flags)
{
    guard(DeclareProperty);
    FDeclaration Text(Declaration);
    UProperty* Property = TakeProperty(Text, Owner, Flags);
    // Reports words that are left over after the declaration.
    Text.Expect(TEXT(""));
    return Property;
    unguardf((TEXT("(%s, %s)"), Owner->GetFullName(), Declaration));
}

UStruct* DeclareStruct(UStruct* Owner, const TCHAR* Name, const TCHAR* Properties, UStruct* Super)
{
    UStruct* Struct = new (Owner, Name, RF_Public) UStruct(Super);
    // Takes a list such as "float X, float Y", in which each property states its own type. An
    // empty list gives a struct without properties of its own, and a comma at the end is accepted.
    for (FDeclaration Text(Properties); !Text.Is(TEXT(""));)
    {
        TakeProperty(Text, Struct, 0);
        if (!Text.Is(TEXT("")))
            Text.Expect(TEXT(","));
    }
    FArchive Ar;
    Struct->Link(Ar, 1);
    Append(Owner, Struct);
    return Struct;
}

UEnum* DeclareEnum(UStruct* Owner, const TCHAR* Name, const TCHAR* Values)
{
    UEnum* Enum = new (Owner, Name, RF_Public) UEnum(nullptr);
    FDeclaration Text(Values);
    // At least one value is needed, and a comma at the end is an error, because Take then finds no
    // word. Values are numbered by position: "A, B, C" gives 0, 1 and 2.
    do
        Enum->Names.AddItem(*Text.Take());
    while (Text.Accept(TEXT(",")));
    Text.Expect(TEXT(""));
    Append(Owner, Enum);
    return Enum;
}

UConst* DeclareConst(UStruct* Owner, const TCHAR* Name, const TCHAR* Value)
{
    UConst* Const = new (Owner, Name, RF_Public) UConst(nullptr, Value);
    Append(Owner, Const);
    return Const;
}

UClass* DeclareClass(UPackage* Package, const TCHAR* Name, UClass* Super,
                     std::initializer_list<const TCHAR*> Properties)
{
    // The flag RF_KeepUnref keeps the class from being garbage collected, and makes SavePackage write it to
    // the package's file, even if nothing refers to it.
    constexpr DWORD Flags = RF_Public | RF_KeepUnref;
    UClass* Class = new (Package, Name, Flags) UClass(Super);
    // Takes over the bits of the events that Super handles at this moment. Events added to Super
    // later reach this class through the loop in FFunctionBuilder::Finish.
    Class->ProbeMask = Super->ProbeMask;
    Class->ClassFlags |= Super->ClassFlags & CLASS_Inherit;
    Class->ClassConfigName = Super->ClassConfigName;
    for (const TCHAR* Declaration : Properties)
        DeclareProperty(Class, Declaration);

    FArchive Ar;
    // Must follow the declarations, because it computes the class's size from them, and must
    // precede SetMemberFlags, which walks the linked properties.
    Class->Link(Ar, 1);
    SetMemberFlags(Class);
    // Up to here, Defaults has the layout of Super, so its values are destroyed with Super's
    // properties. Only then is the block made anew in the size that includes the new properties,
    // and filled with initial values.
    UObject::ExitProperties(Class->Defaults.GetData(), Super);
    Class->Defaults.Empty();
    Class->Defaults.Add(Class->GetPropertiesSize());
    Class->GetDefaultObject()->InitClassDefaultObject(Class);
    return Class;
}

void SetMemberFlags(UClass* Class)
{
    for (const UProperty* P = Class->PropertyLink; P; P = P->PropertyLinkNext)
    {
        if (P->PropertyFlags & PROP_Config)
            Class->ClassFlags |= CLASS_Config;
        if (P->PropertyFlags & PROP_Localized)
            Class->ClassFlags |= CLASS_Localized;
    }
}

// Sets the default value of a property in a class, and in existing subclasses that had the same value.
void SetDefault(UClass* Class, const TCHAR* PropertyName, const TCHAR* Value)
{
    const UProperty* Property = FindField(Class, PropertyName);
    if (!Property)
        GError->Logf(TEXT("%s has no %s"), Class->GetFullName(), PropertyName);
    // Collects the addresses before writing. Class is among the matches itself, and changing it
    // first would spoil the comparison for its subclasses. If the value is 1 in Class, 1 in one
    // subclass and 5 in another, setting 2 changes the first two and leaves the 5.
    TArray<BYTE*> Values;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        for (INT i = 0; i < Property->ArrayDim; i++)
            if (UClass* Other = static_cast<UClass*>(*It);
                Other->IsChildOf(Class) &&
                Property->Matches(Other->Defaults.GetData(), Class->Defaults.GetData(), i))
                Values.AddItem(Other->Defaults.GetData() + Property->Offset + i * Property->ElementSize);
    for (BYTE* Data : Values)
        if (!Property->ImportText(Value, Data, 0))
            GError->Logf(TEXT("%s can't be %s"), Property->GetFullName(), Value);
}

// ---- Functions and replication conditions ------------------------------------------------------------------

// Finds the function that a function of a state overrides. Searches the state's super state first, then the
// state's class.
static UFunction* FindOverridden(const UState* Owner, FName Name)
{
    // If Owner is a class, its outer is a package, the cast gives null, and only the first entry
    // counts.
    for (const UState* Base : {Owner->GetSuperState(), Cast<UState>(Owner->GetOuter())})
        if (UFunction* Function = Base ? Cast<UFunction>(Base->FindInHash(Name)) : nullptr)
            return Function;
    return nullptr;
}

FFunctionBuilder::FFunctionBuilder(UState* InOwner, const TCHAR* Declaration) : Owner(InOwner)
{
    guard(FFunctionBuilder::FFunctionBuilder);
    FDeclaration Text(Declaration);
    DWORD Flags = 0;
    INT Number = 0;
    // A number in brackets after a modifier becomes the native's number, as in "native(267) static
    // int Find(name Key)". Without one, Number stays 0, which Finish takes as a native that is
    // found by its name.
    while (TakeModifier(Text, FunctionModifiers, Flags))
        if (Text.Accept(TEXT("(")))
        {
            Number = Text.TakeNumber();
            Text.Expect(TEXT(")"));
        }
    const FTypeName ReturnType = TakeType(Text);
    const FName Name(*Text.Take());

    Function = new (Owner, Name, RF_Public) UFunction(FindOverridden(Owner, Name));
    Function->FunctionFlags = Flags;
    // An override is replicated like the function it overrides. DeclareReplication covers the
    // opposite order, in which the override exists before the condition is declared.
    if (const UFunction* Overridden = Function->GetSuperFunction())
        Function->FunctionFlags |= Overridden->FunctionFlags & (FUNC_Net | FUNC_Reliable);
    Function->iNative = _WORD(Number);
    Text.Expect(TEXT("("));
    // Stopping at the end of the text, too, lets the Expect below report a missing bracket.
    while (!Text.Is(TEXT(")")) && !Text.Is(TEXT("")))
    {
        TakeProperty(Text, Function, PROP_Parm);
        if (!Text.Accept(TEXT(",")))
            break;
    }
    Text.Expect(TEXT(")"));
    // The return type can't be left out: a function without a result says void and gets no
    // ReturnValue. Otherwise, the result follows the parameters in the list of children.
    if (ReturnType.Name == TEXT("void"))
        return;
    UProperty* Result = MakeProperty(Function, TEXT("ReturnValue"), FindType(ReturnType));
    Result->PropertyFlags |= PROP_Parm | PROP_ReturnParm;
    Append(Function, Result);
    unguardf((TEXT("(%s, %s)"), Owner->GetFullName(), Declaration));
}

FFunctionBuilder& FFunctionBuilder::Local(const TCHAR* Declaration)
{
    // Without PROP_Parm, the property is a local variable. Locals must be declared before Finish,
    // which links the function and thereby fixes its layout.
    DeclareProperty(Function, Declaration);
    return *this;
}

FCode FFunctionBuilder::operator()(const TCHAR* Name) const
{
    // Parameters and locals are searched before the class, so they hide members of the same name.
    UProperty* Property = FindField(Function, Name);
    if (!Property)
        Property = FindField(Owner->GetOwnerClass(), Name);
    if (!Property)
        GError->Logf(TEXT("%s has no variable %s"), Function->GetFullName(), Name);
    return KvCode::Var(Property);
}

UFunction* FFunctionBuilder::Finish(const FCode& Body)
{
    FArchive Ar;
    Function->Link(Ar, 1);
    Function->LinkParameters();

    FCode Code = Body;
    // A native without a number has to be looked up by its name. Its script lists its parameters
    // instead of holding statements.
    const UBOOL IsFoundByName = (Function->FunctionFlags & FUNC_Native) && !Function->iNative;
    if (IsFoundByName)
    {
        for (const UProperty* Parm : Function->Parms)
            Code.Put<BYTE>(EX_NativeParm).Put(Parm);
        Code.Put<BYTE>(EX_EndFunctionParms);
    }
    else if (!(Function->FunctionFlags & FUNC_Native))
        Code.Put(KvCode::Return());
    Code.Store(Function);
    // A native that is found by name is bound only if its package has a loaded DLL. Other
    // functions are bound in any case.
    if (!IsFoundByName || Owner->GetOwnerClass()->GetOuterUPackage()->DllHandle)
        Function->Bind();

    // Adds the function to its owner, which is a class or a state. If the function handles a probe event,
    // also sets the event's bit in the ProbeMask of the owner and its subclasses. Probe events are those that
    // a state can ignore, such as Touch. The engine calls them only if their bit is set. For an empty
    // function, the bit isn't set, because calling it would do nothing.
    Append(Owner, Function);
    Owner->Link(Ar, 0);
    const INT Event = Function->GetFName().GetIndex();
    // A native has no body here but still does something, so it doesn't count as empty.
    const UBOOL IsEmpty = !Body.Length() && !(Function->FunctionFlags & FUNC_Native);
    if (Event < PROBE_First || Event > PROBE_Last || IsEmpty)
        return Function;
    // The third event after PROBE_First gets bit 3, which is the value 8. The shift is done in 64
    // bits, because an int would overflow for high bits.
    const QWORD Bit = QWORD(1) << (Event - PROBE_First);
    Owner->ProbeMask |= Bit;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Class->IsChildOf(Owner))
            Class->ProbeMask |= Bit;
    return Function;
}

static FString PutName(const TCHAR* Name, const FString& Declaration)
{
    // Puts the name in front of the parameters: "int(name Key)" and Find give "int Find(name
    // Key)".
    const INT Parms = Declaration.InStr(TEXT("("));
    return Declaration.Left(Parms) + TEXT(" ") + Name + Declaration.Mid(Parms);
}

UFunction* DeclareNative(UState* Owner, INT Number, const TCHAR* Name, const TCHAR* Declaration,
                         const TCHAR* Modifiers)
{
    // Max turns a negative number into 0, the mark for a native found by name. A minus sign would
    // be a word of its own to the parser and fail there.
    const FString Text =
        FString::Printf(TEXT("native(%i) %s %s"), Max(Number, 0), Modifiers, *PutName(Name, Declaration));
    return FFunctionBuilder(Owner, *Text).Finish();
}

UFunction* DeclareEvent(UState* Owner, const TCHAR* Name, const TCHAR* Declaration)
{
    // The body is empty, so Finish leaves the probe bits alone.
    return FFunctionBuilder(Owner, *PutName(Name, Declaration)).Finish();
}

// Replicates the given fields while a condition is true. Appends the condition to the class's script.
void DeclareReplication(UClass* Class, const FCode& Condition, std::initializer_list<const TCHAR*> Fields,
                        UBOOL IsReliable)
{
    guard(DeclareReplication);
    // The new condition starts where the present script ends: after 12 bytes of script, its offset
    // is 12. The old bytes are copied in front of it, so the offsets that earlier calls stored in
    // fields stay valid.
    const _WORD Offset = _WORD(Class->Script.Num());
    FCode Script;
    for (const BYTE Byte : Class->Script)
        Script.Put(Byte);
    Script.Put(Condition).Store(Class);

    for (const TCHAR* Name : Fields)
    {
        UField* Field = FindObject<UField>(Class, Name);
        if (!Field)
            GError->Logf(TEXT("%s has no %s"), Class->GetFullName(), Name);
        if (UProperty* Property = Cast<UProperty>(Field))
        {
            Property->PropertyFlags |= PROP_Replicated;
            Property->RepOffset = Offset;
            continue;
        }
        UFunction* Function = CastChecked<UFunction>(Field);
        Function->RepOffset = Offset;
        // Marks the functions that override Function as replicated, too.
        for (FObjectCursor It(UFunction::StaticClass()); It; ++It)
            if (UFunction* Other = static_cast<UFunction*>(*It); Other->IsChildOf(Function))
                Other->FunctionFlags |= IsReliable ? FUNC_Net | FUNC_Reliable : FUNC_Net;
    }
    FArchive Ar;
    Class->Link(Ar, 0);
    unguardf((TEXT("(%s)"), Class->GetFullName()));
}

// ---- States ------------------------------------------------------------------------------------------------

UState* DeclareState(UClass* Class, const TCHAR* Name, DWORD Flags, UState* Super)
{
    UState* State = new (Class, Name, RF_Public) UState(Super);
    State->StateFlags = Flags;
    // The masks are copied, and later changes to Super don't reach this state. Declare the
    // functions and ignored events of Super first. Without Super, no probe event is handled, and
    // none is ignored, because a cleared bit in IgnoreMask means ignored.
    State->ProbeMask = Super ? Super->ProbeMask : 0;
    State->IgnoreMask = Super ? Super->IgnoreMask : ~QWORD(0);
    Append(Class, State);
    FArchive Ar;
    State->Link(Ar, 0);
    Class->Link(Ar, 0);
    return State;
}

void FinishState(UState* State, const FCode& Code, std::initializer_list<EName> IgnoredEvents)
{
    Code.Store(State);
    // Clears the event's bit: for PROBE_First + 2, that is bit 2. The events must be probe events,
    // as others would give a shift outside the mask.
    for (EName Event : IgnoredEvents)
        State->IgnoreMask &= ~(QWORD(1) << (Event - PROBE_First));
}
