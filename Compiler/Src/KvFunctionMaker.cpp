// Compiles states and functions.

#include <algorithm>
#include "KvPackageMaker.h"

// ---- States ------------------------------------------------------------------------------------------------

// Returns the bit that stands for an event in the probe masks of states and classes, or 0 if there is none.
// The engine calls an event that has such a bit only if the bit is set.
static QWORD GetProbeBit(FName Event)
{
    const INT Number = Event.GetIndex();
    return Number >= PROBE_First && Number <= PROBE_Last ? QWORD(1) << (Number - PROBE_First) : 0;
}

// Reports a function or state of a class whose name belongs to Other, which is of the other kind. The script
// machine finds both in the same table, so one would hide the other. Functions with a number aren't looked up
// there.
void FPackageMaker::CheckUnique(const FClassDeclaration& Class, const FToken& Name, const UField* Other)
{
    const UFunction* Function = Cast<UFunction>(Other);
    if (Other && !(Function && Function->iNative))
        Class.Text->Fail(Name, TEXT("%s has a %s %s already: take another name"),
                         Other->GetOuter()->GetName(), Function ? TEXT("function") : TEXT("state"),
                         *Name.Name);
}

// Returns whether new objects of the class begin in this state. Besides a state with the word "auto", this can
// be one that overrides such a state of the super class.
UBOOL FPackageMaker::IsAuto(const FClassDeclaration& Class, const FStateDeclaration& Declaration)
{
    const auto HasWord = [](const FStateDeclaration& State) { return (State.StateFlags & STATE_Auto) != 0; };
    if (std::ranges::any_of(Class.States, HasWord))
        return HasWord(Declaration);
    for (TFieldCursor<UState> It(Class.Class->GetSuperClass()); It; ++It)
        if (It->StateFlags & STATE_Auto)
            return It->GetFName() == Declaration.Name->Name;
    return 0;
}

void FPackageMaker::MakeState(FClassDeclaration& Class, FStateDeclaration& Declaration)
{
    const FTokenizedText& Text = *Class.Text;
    const FName Name = Declaration.Name->Name;
    if (Declaration.Progress.IsDone())
        return;
    if (Declaration.Progress.IsBegun())
        Text.Fail(*Declaration.Name, TEXT("the state expands itself"));
    const FProgress::FGuard Making(Declaration.Progress);
    if (FindObject<UState>(Class.Class, *Name))
        Text.Fail(*Declaration.Name, TEXT("there is a state %s already"), *Name);
    for (const FStateDeclaration& Other : Class.States)
        if (&Other < &Declaration && (Other.StateFlags & Declaration.StateFlags & STATE_Auto))
            Text.Fail(*Declaration.Name, TEXT("objects begin in state %s already"), *Other.Name->Name);
    CheckUnique(Class, *Declaration.Name, Symbols.FindFunction(Class.Class, Name));

    UState* Super = Symbols.FindState(Class.Class->GetSuperClass(), Name);
    if (Declaration.Super)
    {
        for (FStateDeclaration& Other : Class.States)
            if (Other.Name->Name == Declaration.Super->Name && &Other != &Declaration)
                MakeState(Class, Other);
        Super = Symbols.FindState(Class.Class, Declaration.Super->Name);
        if (!Super)
            Text.FailUnknown(*Declaration.Super, TEXT("there is no state %s"), *Declaration.Super->Name);
    }
    UState* State = new (Class.Class, Name, RF_Public) UState(Super);
    State->StateFlags = Declaration.StateFlags;
    if (IsAuto(Class, Declaration))
        State->StateFlags |= STATE_Auto;
    State->ProbeMask = Super ? Super->ProbeMask : 0;
    State->IgnoreMask = Super ? Super->IgnoreMask : ~QWORD(0);
    State->Line = Declaration.Name->Line;
    State->TextPos = Declaration.Name->Start;
    // A state that declares an event handles it, even if its super state ignores that event.
    for (const FFunctionDeclaration& Function : Declaration.Functions)
        State->IgnoreMask |= GetProbeBit(Function.Name->Name);
    for (const FToken* Event : Declaration.Ignores)
    {
        if (!GetProbeBit(Event->Name))
            Attempt([&] { FailIgnored(Class, *Event); });
        State->IgnoreMask &= ~GetProbeBit(Event->Name);
    }
    Symbols.AddField(Class.Class, State);
    Symbols.AddLabels(State, Declaration.Labels);
    Declaration.State = State;
    Class.SortedStates.AddItem(&Declaration);
}

void FPackageMaker::FailIgnored(const FClassDeclaration& Class, const FToken& Event)
{
    if (!Symbols.FindFunction(Class.Class, Event.Name))
        Class.Text->FailUnknown(Event, TEXT("there is no event %s"), *Event.Name);
    Class.Text->Fail(Event, TEXT("%s can't be ignored: override it in the state, with an empty body"),
                     *Event.Name);
}

// ---- Function signatures -----------------------------------------------------------------------------------

void FPackageMaker::MakeHeaders(FClassDeclaration& Class)
{
    for (FFunctionDeclaration& Function : Class.Functions)
        Attempt([&] { MakeHeader(Class, Class.Class, Function); });
    for (FStateDeclaration& State : Class.States)
        Attempt([&] { MakeState(Class, State); });
    FArchive Ar;
    for (FStateDeclaration* State : Class.SortedStates)
    {
        for (FFunctionDeclaration& Function : State->Functions)
            Attempt([&] { MakeHeader(Class, State->State, Function); });
        State->State->Link(Ar, 0);
    }
    Class.Class->Link(Ar, 0);
}

void FPackageMaker::MakeHeader(FClassDeclaration& Class, UState* Owner, FFunctionDeclaration& Declaration)
{
    const FToken& Name = *Declaration.Name;
    UFunction* Function = FindObject<UFunction>(Owner, *Name.Name);
    if (Function && (Function->Line || (Function->FunctionFlags & FUNC_Native)))
        Class.Text->Fail(Name, TEXT("there is a function %s already"), *Name.Name);
    if (BeginsStatement(Name.Name))
        Class.Text->Fail(Name,
                         TEXT("%s begins a statement, so this function can't be called: take another name"),
                         *Class.Text->Describe(Name));
    if (Owner == Class.Class)
        CheckUnique(Class, Name, Symbols.FindState(Class.Class->GetSuperClass(), Name.Name));
    // A function that exists already is an event: native code has declared it, and the script's source text
    // adds its body.
    const UBOOL IsEvent = Function != nullptr;
    if (IsEvent)
    {
        CheckSignature(Class, Declaration, Function);
        Function->Children = nullptr;
    }
    else
        Function = new (Owner, Name.Name, RF_Public) UFunction(Symbols.FindOverridden(Owner, Name.Name));
    Function->FunctionFlags |= Declaration.FunctionFlags;
    Function->Line = Name.Line;
    Function->TextPos = Name.Start;
    AddParameters(Class, Declaration, Function);
    LinkNew(Class, Function, Name);
    if (UFunction* Overridden = Function->GetSuperFunction())
    {
        if (Overridden->iNative)
            Class.Text->Report(Name, TEXT("scripts call %s by its number: it can't be overridden"),
                               *Name.Name);
        CheckSignature(Class, Declaration, Overridden);
    }
    if (!IsEvent)
        Symbols.AddField(Owner, Function);
    Declaration.Function = Function;
}

void FPackageMaker::AddParameters(const FClassDeclaration& Class, const FFunctionDeclaration& Declaration,
                                  UFunction* Function)
{
    constexpr INT MaxOutParms = 16; // the most 'out' parameters that the script machine allows in a function
    INT OutCount = 0;
    try
    {
        for (const FVariableDeclaration& Parm : Declaration.Parms)
        {
            const FType Type = GetCompleteType(Class, Parm.Type);
            const INT Dim = Symbols.GetDim(*Class.Text, Parm.Dim, Type, Class.Class);
            for (const UField* Field = Function->Children; Field; Field = Field->Next)
                if (Field->GetFName() == Parm.Name->Name)
                    Class.Text->Fail(*Parm.Name, TEXT("there is another parameter %s"), *Parm.Name->Name);
            const UProperty* Property =
                Symbols.AddProperty(Function, Parm.Name->Name, Type, Dim, Parm.PropertyFlags | PROP_Parm);
            if (Parm.Dim)
                Symbols.AddArray(Property);
            OutCount += (Parm.PropertyFlags & PROP_OutParm) != 0;
        }
        if (OutCount > MaxOutParms)
            Class.Text->Fail(*Declaration.Name, TEXT("a function may have %i out parameters"), MaxOutParms);
        if (Declaration.Type.Names[0]->Name != FExtraKeywords::Void)
            Symbols.AddProperty(Function, TEXT("ReturnValue"), GetCompleteType(Class, Declaration.Type), 1,
                                PROP_Parm | PROP_ReturnParm);
    }
    catch (FCompileError&)
    {
        Messages.AddFailedName(Declaration.Name->Name);
        throw;
    }
}

// Reports a function whose parameters or result differ from those of an earlier declaration, such as the
// super class's. Callers rely on the earlier declaration.
void FPackageMaker::CheckSignature(const FClassDeclaration& Class, const FFunctionDeclaration& Declaration,
                                   UFunction* Other)
{
    UBOOL IsSame = Declaration.Parms.Num() == Other->Parms.Num();
    for (INT i = 0; IsSame && i < Declaration.Parms.Num(); i++)
    {
        const FVariableDeclaration& Parm = Declaration.Parms(i);
        FType Type = GetCompleteType(Class, Parm.Type);
        Type.Dim = Symbols.GetDim(*Class.Text, Parm.Dim, Type, Class.Class);
        IsSame = Type.IsSame(FType(Other->Parms(i))) &&
                 !((Parm.PropertyFlags ^ Other->Parms(i)->PropertyFlags) & PROP_OutParm);
    }
    const UBOOL IsVoid = Declaration.Type.Names[0]->Name == FExtraKeywords::Void;
    const FType Result = IsVoid ? FType() : GetCompleteType(Class, Declaration.Type);
    if (IsSame && Result.IsSame(FType(Other->ReturnProperty)) &&
        (Declaration.FunctionFlags & FUNC_Static) == (Other->FunctionFlags & FUNC_Static))
        return;

    FString List;
    for (const UProperty* Parm : Other->Parms)
    {
        List += List ? TEXT(", ") : TEXT("");
        List += Parm->PropertyFlags & PROP_OutParm ? TEXT("out ") : TEXT("");
        List += FType(Parm).Describe() + TEXT(" ") + Parm->GetName();
    }
    const FType OldResult(Other->ReturnProperty);
    Class.Text->Report(*Declaration.Name, TEXT("%s declares '%s%s %s(%s)': keep these types"),
                       Other->GetOuter()->GetName(),
                       Other->FunctionFlags & FUNC_Static ? TEXT("static ") : TEXT(""),
                       OldResult.Kind ? *OldResult.Describe() : TEXT("void"), Other->GetName(), *List);
}

// ---- Function bodies, state code and replication -----------------------------------------------------------

void FPackageMaker::MakeCode(FClassDeclaration& Class)
{
    Symbols.RecordDependencies(Class.Class);
    for (FFunctionDeclaration& Function : Class.Functions)
        Attempt([&] { MakeBody(Class, nullptr, Function); });
    for (FStateDeclaration& State : Class.States)
    {
        if (!State.State)
            continue;
        for (FFunctionDeclaration& Function : State.Functions)
            Attempt([&] { MakeBody(Class, State.State, Function); });
        Attempt([&] { MakeStateCode(Class, State); });
    }
    MakeReplication(Class);
    Symbols.RecordDependencies(nullptr);
}

// Stores compiled code in the function, state or class that it belongs to. Reports code that is too long,
// because the script machine would treat it as a fatal error.
void FPackageMaker::Store(const FClassDeclaration& Class, const FCode& Code, UStruct* Owner,
                          const FToken& Token)
{
    constexpr INT MaxLength = 0xFF00; // offsets in byte code have 16 bits
    if (Code.Length() > MaxLength)
        Class.Text->Fail(Token, TEXT("the code is longer than 64 KB"));
    if (Messages.HasErrors())
        return;
    Code.Store(Owner);
    Owner->VerifyScript();
}

void FPackageMaker::MakeBody(FClassDeclaration& Class, UState* State, FFunctionDeclaration& Declaration)
{
    UFunction* Function = Declaration.Function;
    if (!Function)
        return;
    const FCodeContext Context = {*Class.Text, Symbols, Class.Class, State, Function};
    const FCode Code = CompileBody(Context, Declaration.Body.First, Declaration.Body.Last);
    LinkNew(Class, Function, *Declaration.Name);
    // A function that ends without 'return' has an empty result: its variable ReturnValue, which starts as
    // zero. Without a value, the caller's variable would keep its old one.
    const UProperty* Result = Function->ReturnProperty;
    Store(Class, Code + KvCode::Return(Result ? KvCode::Var(Result) : KvCode::Nothing()), Function,
          *Declaration.Name);
    Function->Bind();

    // The engine calls an event only if the event's bit in ProbeMask is set. An event with an empty body
    // doesn't get the bit, because calling it would be useless.
    if (Code.Length())
        (State ? State : Class.Class)->ProbeMask |= GetProbeBit(Function->GetFName());
}

void FPackageMaker::MakeStateCode(FClassDeclaration& Class, FStateDeclaration& Declaration)
{
    if (Declaration.Code.IsEmpty())
        return;
    const FCodeContext Context = {*Class.Text, Symbols, Class.Class, Declaration.State};
    const FCode Code = CompileBody(Context, Declaration.Code.First, Declaration.Code.Last);
    Store(Class, Code + KvCode::Stop(), Declaration.State, *Declaration.Name);
}

// Compiles all replication conditions into the class's own script, one after the other. Each replicated
// property and function stores the offset of its condition.
void FPackageMaker::MakeReplication(FClassDeclaration& Class)
{
    FCode Script;
    for (const FReplicationDeclaration& Rule : Class.Replication)
    {
        const _WORD Offset = _WORD(Script.Length());
        Script.Put(
            CompileCondition({*Class.Text, Symbols, Class.Class}, Rule.Condition.First, Rule.Condition.Last));
        for (const FToken* Name : Rule.Fields)
            Attempt([&] { Replicate(Class, *Name, Offset, Rule.IsReliable); });
    }
    if (!Script.Length())
        return;
    Attempt([&] { Store(Class, Script, Class.Class, *Class.Name); });
    FArchive Ar;
    Class.Class->Link(Ar, 0);
}

// Reports replicated variables and functions that can't be sent over the network. Otherwise, their values
// would be missing on the receiving machine without any message.
void FPackageMaker::CheckReplicable(const FClassDeclaration& Class, const FToken& Name,
                                    const UProperty* Property, const UFunction* Function)
{
    const auto Fail = [&](const TCHAR* Reason)
    { Class.Text->Fail(Name, TEXT("%s can't go over the network: %s"), *Name.Name, Reason); };
    if (Property && FType(Property).IsArray)
        Fail(TEXT("dynamic arrays aren't sent, but such as 'int A[4]' are"));
    if (!Function)
        return;
    if (Function->FunctionFlags & FUNC_Static)
        Fail(TEXT("static functions run where they are called"));
    if (Function->ReturnProperty)
        Fail(TEXT("nobody waits for its result, so it has to be 'void'"));
    for (const UProperty* Parm : Function->Parms)
        if (Parm->PropertyFlags & PROP_OutParm)
            Fail(TEXT("nobody waits for its 'out' parameters"));
        else if (FType(Parm).IsArray)
            Fail(TEXT("it has a dynamic array, and these aren't sent"));
        else if (Parm->ArrayDim > 1)
            Fail(TEXT("only the first element of its array would arrive. Put the array into a struct"));
}

void FPackageMaker::Replicate(const FClassDeclaration& Class, const FToken& Name, _WORD Offset,
                              UBOOL IsReliable)
{
    UProperty* Property = Symbols.FindVariable(Class.Class, Name.Name);
    UFunction* Function = Property ? nullptr : Symbols.FindFunction(Class.Class, Name.Name);
    if (!Property && !Function)
        Class.Text->FailUnknown(Name, TEXT("there is no %s"), *Name.Name);
    while (Function && Function->GetSuperFunction())
        Function = Function->GetSuperFunction();
    const UObject* Owner = Property ? Property->GetOuter() : Function->GetOuter();
    if (Owner != Class.Class)
        Class.Text->Fail(Name, TEXT("%s belongs to class %s, and so does its rule"), *Name.Name,
                         Owner->GetName());
    CheckReplicable(Class, Name, Property, Function);
    if (Property ? Property->PropertyFlags & PROP_Replicated : Function->FunctionFlags & FUNC_Net)
        Class.Text->Fail(Name, TEXT("%s is in a rule already: list it only once"), *Name.Name);
    if (Property)
    {
        Property->PropertyFlags |= PROP_Replicated;
        Property->RepOffset = Offset;
        return;
    }
    Function->FunctionFlags |= FUNC_Net;
    if (IsReliable)
        Function->FunctionFlags |= FUNC_Reliable;
    Function->RepOffset = Offset;
}

// Adds to a class and its states what they inherit. Their ProbeMask gets the bits of the super class or super
// state. Functions that override others get the flags of these others for replication and console commands.
// Call this only after the code of all classes has been compiled, because compiling sets these bits and
// flags.
void FPackageMaker::Inherit(UClass* Class)
{
    constexpr DWORD InheritedFlags = FUNC_Net | FUNC_Reliable | FUNC_Simulated | FUNC_Exec;
    const auto InheritFlags = [](UState* Owner)
    {
        if (Owner->GetSuperState())
            Owner->ProbeMask |= Owner->GetSuperState()->ProbeMask;
        for (TFieldCursor<UFunction> It(Owner); It && It->GetOuter() == Owner; ++It)
            if (const UFunction* Overridden = It->GetSuperFunction())
                It->FunctionFlags |= Overridden->FunctionFlags & InheritedFlags;
    };
    InheritFlags(Class);
    for (TFieldCursor<UState> It(Class); It && It->GetOuter() == Class; ++It)
        InheritFlags(*It);
}
