// Creates classes with their types and variables.

#include <deque>
#include "KvPackageMaker.h"

// Turns the parsed declarations of a package's classes into classes, in passes that run over all
// of them. The first pass files each declaration under its name, then MakeClass creates the
// classes recursively and fills SortedClasses, the list that ForAll walks in the later passes.
// Structs span two passes: MakeTypes creates them empty, and GetCompleteType has them filled as
// soon as a variable needs them. An error is thrown as FCompileError up to the nearest Attempt, so
// one faulty item is dropped while its neighbours are still made and checked. Source texts and
// dependencies are stored only if no error was reported. CompileClasses drives all this, from
// reading the texts to sorting the messages.
void FPackageMaker::Make(TArray<FClassDeclaration>& Classes)
{
    // Declarations, and later SortedClasses, keep pointers to the elements of Classes, so the
    // array mustn't grow or shrink until Make is done.
    for (FClassDeclaration& Class : Classes)
    {
        // CheckName clears the name of a text that declares an unexpected class. Left out of
        // Declarations, such a text is passed over by MakeClass as well.
        if (!Class.Name)
            continue;
        // The first text of a class wins. The second one is reported but not filed, and MakeClass
        // recognizes it by its address.
        if (Declarations.Find(Class.Name->Name))
            Class.Text->Report(*Class.Name, TEXT("there are two texts of class %s"), *Class.Name->Name);
        else
            Declarations.Set(Class.Name->Name, &Class);
    }
    for (FClassDeclaration& Class : Classes)
        Attempt([&] { MakeClass(Class); });

    ForAll(&FPackageMaker::MakeTypes);
    ForAll(&FPackageMaker::MakeVariables);
    ForAll(&FPackageMaker::MakeHeaders);
    ForAll(&FPackageMaker::MakeCode);
    // ForAll reaches classes with a source text, whereas this list holds all classes of the
    // package. Super classes come first here too, so a class inherits from one that is already
    // finished.
    const TArray<UClass*> All = GetClasses();
    for (UClass* Class : All)
    {
        Inherit(Class);
        MakeDefaults(Class);
    }
    if (!Messages.HasErrors())
    {
        for (UClass* Class : All)
            Class->ApplySettings();
        ForAll(&FPackageMaker::MakeSource);
        return ForAll(&FPackageMaker::MakeDependencies);
    }
    // Empties the default values after errors. Otherwise, destroying them later would use properties without
    // a valid offset.
    for (UClass* Class : All)
        if (!Class->NativeSize)
            Class->Defaults.Empty();
}

// ---- Classes -----------------------------------------------------------------------------------------------

void FPackageMaker::MakeClass(FClassDeclaration& Class)
{
    // Skips declarations without a name, second texts of a class, whose address differs from the
    // filed one, and classes that were already made as the super class of an earlier one.
    FClassDeclaration** Known = Class.Name ? Declarations.Find(Class.Name->Name) : nullptr;
    if (!Known || *Known != &Class || Class.Progress.IsDone())
        return;
    const FTokenizedText& Text = *Class.Text;
    // Begun but not done means that the recursion below has come back to this class. If A extends
    // B and B extends A, MakeClass(A) calls MakeClass(B), which calls MakeClass(A) again and ends
    // here. The error is caught by the Attempt in the call for B.
    if (Class.Progress.IsBegun())
    {
        Messages.AddFailedName(Class.Name->Name);
        Text.Fail(*Class.Super, TEXT("the class is its own super class"));
    }
    const FProgress::FGuard Making(Class.Progress);
    // Makes a super class from the same compilation first, wherever its text stands in the array.
    // If that fails, the error ends in this Attempt, and the lookup below decides whether this
    // class can go on.
    if (FClassDeclaration** Super = Declarations.Find(Class.Super->Name))
        Attempt([&] { MakeClass(**Super); });

    UClass* Super = Symbols.FindClass(Class.Super->Name);
    if (!Super)
    {
        // A class without a super class is marked as failed itself, so the failure passes down to
        // the classes that extend it.
        Messages.AddFailedName(Class.Name->Name);
        Text.FailUnknown(*Class.Super, TEXT("there is no class %s"), *Class.Super->Name);
    }
    Class.Class = FindObject<UClass>(Package, *Class.Name->Name);
    Class.IsNative = Class.Class && Class.Class->NativeSize;
    // An existing class is treated in one of three ways. A native one is only compared with its
    // declaration. One that still has default values is in use and can't be declared again. One
    // whose default values are empty is taken as emptied, and DeclareNew fills it again.
    if (Class.IsNative)
        CheckNative(Class, Super);
    else if (Class.Class && Class.Class->Defaults.Num())
        Text.Fail(*Class.Name, TEXT("there is a class %s already"), Class.Class->GetName());
    else
    {
        WarnOfNamesake(Class);
        Class.Class = DeclareNew(Class, Super);
    }
    // The super class was added during its own call above, which gives the list its order. A class
    // that fails before this line is left out of all later ForAll passes.
    SortedClasses.AddItem(&Class);
}

// Warns of a class with the same name in another package's file. The compiler distinguishes them, but the
// level editor and the texts of maps name classes without their package.
void FPackageMaker::WarnOfNamesake(const FClassDeclaration& Class)
{
    const FName Other = Symbols.FindNamesake(Class.Name->Name);
    if (Other != NAME_None)
        Class.Text->Warn(*Class.Name,
                         FString::Printf(TEXT("there is a class %s.%s, too: take another name, or "
                                              "the level editor confuses them"),
                                         *Other, *Class.Name->Name));
}

// Fills an emptied class again instead of creating another one, so that the class keeps its address.
UClass* FPackageMaker::Refill(UClass* Class, UClass* Super)
{
    // The new contents are first built in a temporary class without a name, then exchanged with
    // those of the old class. Pointers to the old class thus stay valid and see the new contents.
    UClass* New = DeclareClass(UObject::GetTransientPackage(), *FName(NAME_None), Super);
    New->ClearFlags(RF_KeepUnref);
    // The temporary class was declared as None, so the real name has to be set before the
    // exchange.
    New->FriendlyName = Class->GetFName();
    Class->SwapContents(New);
    return Class;
}

UClass* FPackageMaker::DeclareNew(const FClassDeclaration& Declaration, UClass* Super)
{
    // Declaration.Class is set here if MakeClass found an emptied class of this name, and null if
    // the class is new to the package.
    UClass* Class = Declaration.Class ? Refill(Declaration.Class, Super)
                                      : DeclareClass(Package, *Declaration.Name->Name, Super);
    Class->ClassFlags |= Declaration.ClassFlags;
    if (Declaration.Config != NAME_None)
        Class->ClassConfigName = Declaration.Config;
    // Default values can own memory, such as that of strings, which the properties must release
    // before the bytes are dropped. The properties of Super suffice, because the class has no
    // variables of its own yet.
    UObject::ExitProperties(Class->Defaults.GetData(), Super);
    Class->Defaults.Empty(); // the default values are created later, when all variables are known
    Symbols.AddClass(Class);
    return Class;
}

void FPackageMaker::CheckNative(const FClassDeclaration& Class, const UClass* Super)
{
    const FTokenizedText& Text = *Class.Text;
    const UClass* Native = Class.Class;
    if (Native->GetFlags() & RF_Transient)
        Text.Fail(*Class.Name, TEXT("native code keeps %s out of its package"), Native->GetName());
    if (Native->GetSuperClass() != Super)
        Text.Report(*Class.Super, TEXT("native code derives the class from %s"),
                    Native->GetSuperClass()->GetName());
    // Flags and config name are kept without their tokens, so the message stands at the first
    // token of the text.
    if (Class.ClassFlags || Class.Config != NAME_None)
        Text.Report(Text.Tokens(0), TEXT("the class is native: only its C++ declaration has such words"));
}

void FPackageMaker::LinkNew(const FClassDeclaration& Class, UStruct* Struct, const FToken& Token)
{
    // Link signals a failure by throwing a plain text, which Attempt wouldn't catch. The handler
    // turns it into a compile error at Token.
    try
    {
        FArchive Ar;
        Struct->Link(Ar, 1);
        if (UFunction* Function = Cast<UFunction>(Struct))
            Function->LinkParameters();
    }
    catch (const TCHAR*)
    {
        // Removes the struct's members, because some of them lie beyond the allowed size.
        Struct->Children = nullptr;
        // Links once more without members, so that even the failed struct or class is left with a
        // consistent size for whatever refers to it later.
        FArchive Ar;
        Struct->Link(Ar, 1);
        Class.Text->Fail(Token, TEXT("%s is too large"), *Token.Name);
    }
}

// ---- Constants, enumerations and structs -------------------------------------------------------------------

void FPackageMaker::MakeTypes(FClassDeclaration& Class)
{
    const FTokenizedText& Text = *Class.Text;
    // Compares only with objects of the same kind in this class, so a constant and an enumeration
    // of the same name don't clash here.
    const auto CheckNew = [&](const FToken& Name, UClass* Kind)
    {
        if (UObject::StaticFindObject(Kind, Class.Class, *Name.Name))
            Text.Fail(Name, TEXT("there is another %s"), *Name.Name);
    };
    for (const FConstDeclaration& Const : Class.Constants)
        Attempt(
            [&]
            {
                CheckNew(*Const.Name, UConst::StaticClass());
                // A constant is stored as text. The minus sign isn't part of the value token: for
                // -5, the token gives "5" and IsNegative adds the "-".
                const FString Value = Text.GetText(*Const.Value);
                Symbols.AddField(Class.Class,
                                 new (Class.Class, Const.Name->Name, RF_Public) UConst(
                                     nullptr, *(Const.IsNegative ? FString(TEXT("-")) + Value : Value)));
            });
    for (const FEnumDeclaration& Declaration : Class.Enums)
        Attempt(
            [&]
            {
                CheckNew(*Declaration.Name, UEnum::StaticClass());
                UEnum* Enum = new (Class.Class, Declaration.Name->Name, RF_Public) UEnum(nullptr);
                for (const FToken* Value : Declaration.Values)
                {
                    // A duplicate is reported but still added, so that the values behind it keep
                    // their numbers: in A, B, A, C, the last one stays 3.
                    if (Enum->Names.IndexOf(Value->Name) != INDEX_NONE)
                        Text.Report(*Value, TEXT("there is another %s"), *Value->Name);
                    Enum->Names.AddItem(Value->Name);
                }
                Symbols.AddField(Class.Class, Enum);
            });
    for (FStructDeclaration& Declaration : Class.Structs)
        Attempt(
            [&]
            {
                CheckNew(*Declaration.Name, UStruct::StaticClass());
                // Member types are looked up in the declaring class, even if a variable of another
                // class causes the struct to be completed.
                Declaration.Class = &Class;
                Declaration.Struct = new (Class.Class, Declaration.Name->Name, RF_Public) UStruct(nullptr);
                Symbols.AddField(Class.Class, Declaration.Struct);
                IncompleteStructs.Set(Declaration.Struct, &Declaration);
            });
}

// Completes a struct on demand: it may be used before its declaration, or in another class.
void FPackageMaker::CompleteStruct(FStructDeclaration& Declaration, const FTokenizedText& Text,
                                   const FToken& Token)
{
    if (Declaration.Progress.IsDone())
        return;
    // Begun but not done means that a member's type has led back here, as when S has a member of
    // type T and T has one of type S. Such a struct would have no finite size. The error stands at
    // the use that closed the circle, and Attempt below drops just that member.
    if (Declaration.Progress.IsBegun())
        Text.Fail(Token, TEXT("%s contains itself"), Declaration.Struct->GetName());
    const FProgress::FGuard Making(Declaration.Progress);
    const FClassDeclaration& Class = *Declaration.Class;
    if (Declaration.Super)
    {
        // The super struct needs its own members first, because this struct is laid out behind
        // them.
        const FType Super = GetCompleteType(Class, {{Declaration.Super}});
        if (Super.Kind != TYPE_Struct)
            Class.Text->Fail(*Declaration.Super, TEXT("%s is no struct"), *Declaration.Super->Name);
        Declaration.Struct->SuperField = Super.TypeObject;
    }
    for (const FVariableDeclaration& Member : Declaration.Members)
        Attempt([&] { AddVariable(Class, Declaration.Struct, Member); });
    // Must follow the last AddVariable, because linking assigns the offsets and the total size.
    LinkNew(Class, Declaration.Struct, *Declaration.Name);
    IncompleteStructs.Remove(Declaration.Struct);
}

FType FPackageMaker::GetCompleteType(const FClassDeclaration& Class, const FTypeName& Name)
{
    const FType Type = Symbols.GetType(*Class.Text, Name, Class.Class);
    // The map holds only structs that still wait for their members, so other types pass through
    // unchanged. Names[0] is the outermost word of the type, where an error is shown.
    if (FStructDeclaration** Open = Type.TypeObject ? IncompleteStructs.Find(Type.TypeObject) : nullptr)
        CompleteStruct(**Open, *Class.Text, *Name.Names[0]);
    return Type;
}

// ---- Variables ---------------------------------------------------------------------------------------------

void FPackageMaker::AddVariable(const FClassDeclaration& Class, UStruct* Owner,
                                const FVariableDeclaration& Variable)
{
    const FName Name = Variable.Name->Name;
    try
    {
        // Completes the type before a property is made of it, because linking the owner later
        // needs the size of each member.
        const FType Type = GetCompleteType(Class, Variable.Type);
        const INT Dim = Symbols.GetDim(*Class.Text, Variable.Dim, Type, Class.Class);
        if (const UProperty* Known = Symbols.FindVariable(Owner, Name))
            Class.Text->Fail(*Variable.Name, TEXT("%s has a variable %s already: take another name"),
                             Known->GetOuter()->GetName(), *Name);
        // Refuses static arrays of bool, because package files can't store their elements one by one.
        if (Type.Kind == TYPE_Bool && Dim > 1)
            Class.Text->Fail(*Variable.Name, TEXT("such an array can't be saved: take array<bool>"));
        const UProperty* Property =
            Symbols.AddProperty(Owner, Name, Type, Dim, Variable.PropertyFlags, Variable.Category);
        // The token decides, not the number: "int A[1]" is noted as an array although it has a
        // single element.
        if (Variable.Dim)
            Symbols.AddArray(Property);
    }
    catch (FCompileError&)
    {
        // Later uses of this name then cause no further errors. The error is thrown on, so that
        // the caller's Attempt drops this variable alone.
        Messages.AddFailedName(Name);
        throw;
    }
}

void FPackageMaker::MakeVariables(FClassDeclaration& Class)
{
    // Struct is null if MakeTypes refused the declaration. This loop stands before the return for
    // native classes, because their texts can declare structs too.
    for (FStructDeclaration& Declaration : Class.Structs)
        if (Declaration.Struct)
            Attempt([&] { CompleteStruct(Declaration, *Class.Text, *Declaration.Name); });
    if (Class.IsNative)
    {
        if (Class.Variables.Num())
            Class.Text->Fail(*Class.Variables(0).Name,
                             TEXT("the class is native: its variables stand in the member table of %s"),
                             Class.Class->GetNameCPP());
        return;
    }
    for (const FVariableDeclaration& Variable : Class.Variables)
        Attempt([&] { AddVariable(Class, Class.Class, Variable); });
    // Super classes have been through this step already, so their size is known when the offsets
    // of this class are assigned.
    LinkNew(Class, Class.Class, *Class.Name);
    // The cursor continues with the variables of the super classes, so the loop ends at the first
    // one that belongs to another class. Without variables of its own, the class gets no flag
    // here.
    for (TFieldCursor<UProperty> It(Class.Class); It && It->GetOuter() == Class.Class; ++It)
    {
        if (It->PropertyFlags & PROP_Config)
            Class.Class->ClassFlags |= CLASS_Config;
        if (It->PropertyFlags & PROP_Localized)
            Class.Class->ClassFlags |= CLASS_Localized;
    }
    // This check can't be done in MakeTypes, where the constants are created, because the
    // variables don't exist until now.
    for (const FConstDeclaration& Const : Class.Constants)
        WarnIfHidden(Class, *Const.Name);
    for (const FEnumDeclaration& Enum : Class.Enums)
        for (const FToken* Value : Enum.Values)
            WarnIfHidden(Class, *Value);
}

// Warns of a constant with the name of a variable, such as Health in a Pawn. In the class's functions, this name
// means the variable.
void FPackageMaker::WarnIfHidden(const FClassDeclaration& Class, const FToken& Name) const
{
    if (const UProperty* Known = Symbols.FindVariable(Class.Class, Name.Name))
        Class.Text->Warn(
            Name, FString::Printf(TEXT("%s has a variable %s, which hides this one: take another name"),
                                  Known->GetOuter()->GetName(), *Name.Name));
}

// ---- Compiling a package -----------------------------------------------------------------------------------

// Reports a text that declares another class than expected. Then neither the declared class nor the expected
// one is created.
static void CheckName(FClassDeclaration& Class, FMessages& Messages, FName Expected)
{
    // An expected name of None accepts any class. A text without a readable class name goes on, so
    // that the expected class is still marked as failed.
    if (Expected == NAME_None || (Class.Name && Class.Name->Name == Expected))
        return;
    Messages.AddFailedName(Expected);
    if (Class.Name)
        Class.Text->Report(*Class.Name, TEXT("this is the text of class %s"), *Expected);
    Class.Name = nullptr;
}

// Reads all texts before making the first class, so that classes can refer to each other in any
// order. After errors, the package can hold incomplete classes, so callers must look at the
// returned messages, for example with HasErrors.
TArray<FCompilerMessage> CompileClasses(UPackage* Package, const TArray<FClassSource>& Sources,
                                        std::span<UPackage* const> OtherCompiledPackages,
                                        const std::function<void(UClass*)>& PresetDefaults)
{
    FExtraKeywords::Find();
    FMessages Messages;
    FSpelling Spelling;
    std::deque<FTokenizedText> Texts; // a deque never moves its texts, and the declarations point into them
    TArray<FClassDeclaration> Classes;
    for (const FClassSource& Source : Sources)
    {
        Classes.AddItem(FClassDeclaration(Texts.emplace_back(Source, Messages, &Spelling)));
        ReadDeclarations(Classes.Last());
        CheckName(Classes.Last(), Messages, Source.Class);
    }
    FPackageMaker(Package, Messages, OtherCompiledPackages, PresetDefaults).Make(Classes);
    return Messages.TakeSorted();
}
