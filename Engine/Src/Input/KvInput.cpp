// Input: the way of keys from the window to the commands that are bound to them.

#include "Base/KvTrim.h"
#include "Engine.h"

constexpr INT PrefixLength = 3; // length of "IK_", with which the name of each key in EInputKey begins
// Value of an input axis, such as the player's forward movement, while its key is held. A key binding can
// multiply it: "Axis aForward Speed=3" sets the axis to 3 * 20 = 60.
constexpr FLOAT AxisRate = 20.f;

static UEnum* FindKeys()
{
    return static_cast<UEnum*>(
        UObject::StaticFindObjectChecked(UEnum::StaticClass(), AActor::StaticClass(), TEXT("EInputKey")));
}

UInput::UInput() : Viewport(nullptr), Action(IST_None), Delta(0), KeyDownTable{}
{
    InputKeys = FindKeys();
}

void UInput::Init(UViewport* InViewport)
{
    guard(UInput::Init);
    Viewport = InViewport;
    ResetInput();
    GLog->Logf(NAME_Init, TEXT("Input system initialized for %s"), Viewport->GetName());
    unguard;
}

// ---- Settings for keys and aliases -------------------------------------------------------------------------

// Creates a config property for the command of each key, and one for the aliases, which are short names for
// several commands. Must run after script is loaded, because script declares the names of the keys.
void UInput::StaticInitInput()
{
    guard(UInput::StaticInitInput);
    UClass* Class = StaticClass();
    FArchive Ar;

    auto* Alias = new (Class, TEXT("Alias"), RF_Public) UStruct(static_cast<UStruct*>(nullptr));
    Alias->SetPropertiesSize(sizeof(FAlias));
    new (Alias, TEXT("Alias"), RF_Public) UNameProperty(E_CppProperty, 0, TEXT("Alias"), PROP_Config);
    new (Alias, TEXT("Command"), RF_Public) UStrProperty(E_CppProperty, 4, TEXT("Alias"), PROP_Config);
    Alias->Link(Ar, 0);

    const auto* Defaults = static_cast<UInput*>(Class->GetDefaultObject());
    const auto GetMemberOffset = [&](const void* Member)
    { return INT(static_cast<const BYTE*>(Member) - reinterpret_cast<const BYTE*>(Defaults)); };
    auto* Aliases = new (Class, TEXT("Aliases"), RF_Public) UStructProperty(
        E_CppProperty, GetMemberOffset(Defaults->Aliases), TEXT("Aliases"), PROP_Config, Alias);
    Aliases->ArrayDim = NumAliases;

    const UEnum* Keys = FindKeys();
    for (INT i = 0; i < IK_MAX && i < Keys->Names.Num(); i++)
        if (const FName Key = Keys->Names(i); Key != NAME_None)
            new (Class, *Key + PrefixLength, RF_Public) UStrProperty(
                E_CppProperty, GetMemberOffset(&Defaults->Bindings[i]), TEXT("RawKeys"), PROP_Config);

    Class->Link(Ar, 0);
    Class->GetDefaultObject()->LoadConfig();
    unguard;
}

void UInput::Serialize(FArchive& Ar)
{
    guard(UInput::Serialize);
    USubsystem::Serialize(Ar);
    Ar << InputKeys;
    unguard;
}

// ---- Input events ------------------------------------------------------------------------------------------
// The window passes each event of the keyboard, the mouse and the joystick to UEngine::InputEvent, and each typed
// character to UEngine::Key. The console can consume them. Otherwise the key runs its command.

UBOOL UEngine::Key(UViewport* Viewport, EInputKey Key)
{
    guard(UEngine::Key);
    return Viewport->Console && Viewport->Console->eventKeyType(BYTE(Key));
    unguard;
}

static TCHAR GetAnswer(const TCHAR* Word)
{
    return appToUpper(*LocalizeGeneral(Word, TEXT("Core")));
}

// Translates the initial letters of "yes" and "no" in the user's language to Y and N, for menus that ask a
// question.
static EInputKey TranslateAnswer(const UViewport* Viewport, EInputKey Key)
{
    const AHUD* Display = Viewport->Console && Viewport->Actor ? Viewport->Actor->HudDisplay : nullptr;
    if (!Display || !Display->CurrentMenu)
        return Key;
    for (const UClass* Class = Display->CurrentMenu->GetClass(); Class; Class = Class->GetSuperClass())
        if (!appStricmp(Class->GetName(), TEXT("KalvexQuitMenu")) ||
            !appStricmp(Class->GetName(), TEXT("KalvexYesNoMenu")))
        {
            // The codes of letter keys are capitals. Small letters are the codes of other keys: y is F10.
            const TCHAR Letter = Key;
            return Letter == GetAnswer(TEXT("Yes")) ? IK_Y : Letter == GetAnswer(TEXT("No")) ? IK_N : Key;
        }
    return Key;
}

UBOOL UEngine::InputEvent(UViewport* Viewport, EInputKey Key, EInputAction Action, FLOAT Delta)
{
    guard(UEngine::InputEvent);
    // Only the console gets the translated key. A key that was pressed before the menu opened is released under its own
    // name.
    if (Viewport->Console &&
        Viewport->Console->eventKeyEvent(BYTE(TranslateAnswer(Viewport, Key)), BYTE(Action), Delta))
    {
        if (Action == IST_Release && Viewport->Input)
            Viewport->Input->PreProcess(Key, Action, Delta); // tells the input system of the released key
        return 1;
    }
    FOutputDevice& Ar = Viewport->Console ? static_cast<FOutputDevice&>(*Viewport->Console) : *GLog;
    return Viewport->Input && Viewport->Input->PreProcess(Key, Action, Delta) &&
           Viewport->Input->Process(Ar, Key, Action, Delta);
    unguard;
}

INT UInput::PreProcess(EInputKey Key, EInputAction InAction, FLOAT InDelta)
{
    if (InAction != IST_Press && InAction != IST_Release)
        return 1;
    checkthat(Key >= 0 && Key < IK_MAX);
    const BYTE IsDown = InAction == IST_Press;
    if (KeyDownTable[Key] == IsDown)
        return 0;
    KeyDownTable[Key] = IsDown;
    return 1;
}

INT UInput::Process(FOutputDevice& Ar, EInputKey Key, EInputAction InAction, FLOAT InDelta)
{
    guard(UInput::Process);
    checktext(Key >= 0 && Key < IK_MAX, "iKey>=0&&iKey<IK_MAX");
    if (!Bindings[Key].Len())
        return 0;
    SetInputAction(InAction, InDelta);
    ExecInputCommands(*Bindings[Key], Ar);
    SetInputAction(IST_None);
    return 1;
    unguard;
}

void UInput::DirectAxis(EInputKey Key, FLOAT Amount, FLOAT InDelta)
{
    guard(UInput::DirectAxis);
    checkthat(Key >= 0 && Key < IK_MAX);
    SetInputAction(IST_Hold, InDelta);
    ExecInputCommands(*FString::Printf(TEXT("%s Speed=%f"), *Bindings[Key], Amount), *GLog);
    SetInputAction(IST_None);
    unguard;
}

// ---- The actor's input variables ---------------------------------------------------------------------------

// Lists the input variables of a class. The list is a locked item of the memory cache: first the number of
// variables, then pointers to their properties.
class FInputVariables
{
public:
    explicit FInputVariables(UClass* Class)
    {
        const QWORD Id = QWORD(DWORD(Class->GetIndex())) * 256 + 31;
        auto* List = reinterpret_cast<BYTE*>(GCache.Get(Id, Item, 8));
        if (!List)
        {
            TArray<UProperty*> Found;
            for (TFieldCursor<UProperty> It(Class); It; ++It)
                if (It->PropertyFlags & PROP_Input)
                    Found.AddItem(*It);
            List = GCache.Create(Id, Item, INT((Found.Num() + 1) * sizeof(UProperty*)), 8);
            *reinterpret_cast<INT*>(List) = Found.Num();
            appMemcpy(List + sizeof(INT), Found.GetData(), INT(Found.Num() * sizeof(UProperty*)));
        }
        Num = *reinterpret_cast<INT*>(List);
        First = reinterpret_cast<UProperty**>(List + sizeof(INT));
    }
    ~FInputVariables() { Item->Unlock(); }
    FInputVariables(const FInputVariables&) = delete;
    FInputVariables& operator=(const FInputVariables&) = delete;

    UProperty** begin() const { return First; }
    UProperty** end() const { return First + Num; }

private:
    FMemCache::FCacheItem* Item;
    INT Num;
    UProperty** First;
};

template<class T>
static T* GetValuePtr(AActor* Actor, const UProperty* Property)
{
    return reinterpret_cast<T*>(reinterpret_cast<BYTE*>(Actor) + Property->Offset);
}

static void ScaleAxes(AActor* Actor, FLOAT Factor)
{
    for (const UProperty* Property : FInputVariables(Actor->GetClass()))
        if (Property->IsA(UFloatProperty::StaticClass()))
        {
            FLOAT& Axis = *GetValuePtr<FLOAT>(Actor, Property);
            Axis = Factor ? Axis * Factor : 0.f; // avoids multiplying by 0, because NaN * 0 is NaN
        }
}

void UInput::ReadInput(FLOAT DeltaSeconds, FOutputDevice& Ar)
{
    guard(UInput::ReadInput);
    if (!GIsRunning || !Viewport->Actor)
        return;
    // Converts the input axes to speeds only if time has passed: DeltaSeconds is 0 while the level is paused.
    const UBOOL IsMoving = DeltaSeconds > 0.f;
    if (IsMoving)
        for (INT i = 0; i < IK_MAX; i++)
            if (KeyDownTable[i])
                Process(*GLog, EInputKey(i), IST_Hold, DeltaSeconds);
    if (Viewport->Actor)
        ScaleAxes(Viewport->Actor, IsMoving ? AxisRate / DeltaSeconds : 0.f);
    unguard;
}

void UInput::ResetInput()
{
    guard(UInput::ResetInput);
    checktext(Viewport, "Viewport");
    appMemzero(KeyDownTable, sizeof(KeyDownTable));
    if (AActor* Actor = Viewport->Actor)
    {
        for (const UProperty* Property : FInputVariables(Actor->GetClass()))
            if (Property->IsA(UByteProperty::StaticClass())) // byte variables are buttons; axes follow below
                *GetValuePtr<BYTE>(Actor, Property) = 0;
        ScaleAxes(Actor, 0.f);
    }
    SetInputAction(IST_None);
    Viewport->UpdateInput(1);
    unguard;
}

void UInput::KeepDown(EInputKey Key)
{
    PreProcess(Key, IST_Press);
    if (Viewport->Actor)
        Process(*GLog, Key, IST_StillDown);
}

// ---- Names of keys, buttons and axes -----------------------------------------------------------------------

const TCHAR* UInput::GetKeyName(EInputKey Key) const
{
    if (Key < 0 || Key >= IK_MAX || !InputKeys->Names.IsValidIndex(Key))
        return TEXT("");
    const TCHAR* KeyName = *InputKeys->Names(Key);
    return InputKeys->Names(Key) != NAME_None && appStrlen(KeyName) > PrefixLength ? KeyName + PrefixLength
                                                                                   : TEXT("");
}

INT UInput::FindKeyName(const TCHAR* KeyName, EInputKey& Key) const
{
    const FName Found(*FString::Printf(TEXT("IK_%s"), KeyName), NAMEFIND_Find);
    const INT Number = Found == NAME_None ? INDEX_NONE : InputKeys->Names.IndexOf(Found);
    if (Number == INDEX_NONE)
        return 0;
    Key = EInputKey(Number);
    return 1;
}

template<class TProperty, class TValue>
static TValue* FindInputVariable(AActor* Actor, const TCHAR* VariableName)
{
    const FName Found(VariableName, NAMEFIND_Find);
    if (Found != NAME_None)
        for (const UProperty* Property : FInputVariables(Actor->GetClass()))
            if (Property->GetFName() == Found && Property->IsA(TProperty::StaticClass()))
                return GetValuePtr<TValue>(Actor, Property);
    return nullptr;
}

BYTE* UInput::FindButtonName(AActor* Actor, const TCHAR* ButtonName) const
{
    checktext(Viewport, "Viewport");
    checktext(Actor, "Actor");
    return FindInputVariable<UByteProperty, BYTE>(Actor, ButtonName);
}

FLOAT* UInput::FindAxisName(AActor* Actor, const TCHAR* AxisName) const
{
    checktext(Viewport, "Viewport");
    checktext(Actor, "Actor");
    return FindInputVariable<UFloatProperty, FLOAT>(Actor, AxisName);
}

// ---- Input commands ----------------------------------------------------------------------------------------

void UInput::ExecInputCommands(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UInput::ExecInputCommands);
    TCHAR Line[256];
    while (ParseLine(&Cmd, Line, 256))
    {
        const TCHAR* Command = Line;
        if (Action == IST_Press || (Action == IST_Release && ParseCommand(&Command, TEXT("OnRelease"))))
            Viewport->Exec(Command, Ar);
        else
            Exec(Command, Ar);
    }
    unguard;
}

// Returns the input variable that a command names. If there is none, writes the message Failure to Ar, and returns null.
BYTE* UInput::ParseButton(const TCHAR* Cmd, const TCHAR* Failure, FOutputDevice& Ar) const
{
    TCHAR Variable[256];
    BYTE* Button = ParseToken(Cmd, Variable, 256, 0) ? FindButtonName(Viewport->Actor, Variable) : nullptr;
    if (!Button)
        Ar.Log(Failure);
    return Button;
}

void UInput::ExecButton(const TCHAR* Cmd, FOutputDevice& Ar)
{
    BYTE* Button = ParseButton(Cmd, TEXT("Bad Button command"), Ar);
    if (Button && (Action == IST_Press || Action == IST_StillDown))
        *Button = 1;
    else if (Button && Action == IST_Release)
        *Button = 0;
}

void UInput::ExecPulse(const TCHAR* Cmd, FOutputDevice& Ar)
{
    BYTE* Button = ParseButton(Cmd, TEXT("Bad Button command"), Ar);
    if (Button && Action == IST_Press)
        *Button = 1;
}

void UInput::ExecToggle(const TCHAR* Cmd, FOutputDevice& Ar)
{
    BYTE* Button = ParseButton(Cmd, TEXT("Bad Toggle command"), Ar);
    if (Button && Action == IST_Press)
        *Button ^= 0x80;
}

// Reads a number behind Key. People also type a decimal comma, at which Parse would end the number.
static void ParseSpeed(const TCHAR* Cmd, const TCHAR* Key, FLOAT& Speed)
{
    if (const TCHAR* Found = appStrfind(Cmd, Key))
        Speed = appAtof(*appGetNumberText(Found + appStrlen(Key)));
}

void UInput::ExecAxis(const TCHAR* Cmd, FOutputDevice& Ar)
{
    TCHAR Variable[256];
    FLOAT* Axis = ParseToken(Cmd, Variable, 256, 0) ? FindAxisName(Viewport->Actor, Variable) : nullptr;
    if (!Axis)
    {
        Ar.Log(TEXT("Bad Axis command"));
        return;
    }
    FLOAT Speed = 1.f, SpeedBase = 0.f;
    ParseSpeed(Cmd, TEXT("SPEED="), Speed);
    ParseSpeed(Cmd, TEXT("SPEEDBASE="), SpeedBase);
    if (SpeedBase > 0.f)
        *Axis += Delta * SpeedBase * Speed;
    else if (Action == IST_Axis)
        *Axis += Delta * Speed * 0.01f;
    else if (Action == IST_Hold)
        *Axis += Delta * Speed;
}

void UInput::ExecKeyName(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(GetKeyName(EInputKey(appAtoi(Cmd))));
}

void UInput::ExecKeyBinding(const TCHAR* Cmd, FOutputDevice& Ar)
{
    EInputKey Key;
    if (FindKeyName(Cmd, Key) && Key < IK_MAX)
        Ar.Log(*Bindings[Key]);
}

UBOOL UInput::ExecAlias(const TCHAR* Cmd, FOutputDevice& Ar)
{
    static UBOOL IsRunning = 0; // set while a command alias runs, so that aliases can't call aliases
    TCHAR Word[256];
    if (IsRunning || !ParseToken(Cmd, Word, 256, 0))
        return 0;
    const FName Found(Word, NAMEFIND_Find);
    if (Found == NAME_None)
        return 0;
    for (const FAlias& Alias : Aliases)
    {
        if (Alias.Alias != Found)
            continue;
        guard(ExecAlias);
        const TScopedValue<UBOOL> Scope(IsRunning, 1);
        ExecInputCommands(*Alias.Command, Ar);
        return 1;
        unguard;
    }
    return 0;
}

UBOOL UInput::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UInput::Exec);
    static constexpr struct
    {
        const TCHAR* Name;
        void (UInput::*Run)(const TCHAR* Cmd, FOutputDevice& Ar);
    } Commands[] = {
        {TEXT("BUTTON"), &UInput::ExecButton},   {TEXT("PULSE"), &UInput::ExecPulse},
        {TEXT("TOGGLE"), &UInput::ExecToggle},   {TEXT("AXIS"), &UInput::ExecAxis},
        {TEXT("KEYNAME"), &UInput::ExecKeyName}, {TEXT("KEYBINDING"), &UInput::ExecKeyBinding},
    };
    const TCHAR* Rest = Cmd;
    for (const auto& [Name, Run] : Commands)
        if (ParseCommand(&Rest, Name))
        {
            (this->*Run)(Rest, Ar);
            return 1;
        }
    return ExecAlias(Cmd, Ar);
    unguard;
}
