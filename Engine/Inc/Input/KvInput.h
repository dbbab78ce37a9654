#pragma once
// Key bindings: the commands that keys run.

#include "Game/KvEngine.h"

// Runs the commands that are bound to keys. Commands for buttons and axes set input variables of the
// viewport's actor, which script reads every frame.
class ENGINE_API KV_RECORD UInput : public USubsystem
{
    KV_OBJECT_CLASS(UInput, USubsystem, CLASS_Config)
public:
    static constexpr INT NumAliases = 40;
    static const TCHAR* StaticConfigName() { return TEXT("User"); }

    // An alias: a short name for several console commands
    struct KV_RECORD FAlias
    {
        KV_RECORD_BODY
        FName Alias;
        FStringNoInit Command;
    };

    FAlias Aliases[NumAliases];
    FStringNoInit Bindings[IK_MAX];
    UViewport* Viewport;
    UEnum* InputKeys;
    EInputAction Action; // the input event whose commands are running
    FLOAT Delta;
    BYTE KeyDownTable[IK_MAX];

    UInput();
    void StaticConstructor() {}
    // Declares the config properties for aliases and key bindings. Call this before creating a UInput.
    static void StaticInitInput();

    virtual void Init(UViewport* InViewport);

    // Functions that handle input events. PreProcess returns 0 if the event repeats the key's state: a press
    // of a key that is already down, or a release of a key that is up.
    virtual INT PreProcess(EInputKey Key, EInputAction InAction, FLOAT InDelta = 0.f);
    virtual INT Process(FOutputDevice& Ar, EInputKey Key, EInputAction InAction, FLOAT InDelta = 0.f);
    // Runs the binding of a joystick axis. Amount, the axis's position, is appended as "Speed=", so it has no
    // effect if the binding already contains a speed.
    virtual void DirectAxis(EInputKey Key, FLOAT Amount, FLOAT InDelta);

    // Called once a frame. Runs the commands of held keys again, then converts axis movements to speeds. If
    // DeltaSeconds is -1, only resets the axes.
    virtual void ReadInput(FLOAT DeltaSeconds, FOutputDevice& Ar);
    virtual void ResetInput();
    // Called after ResetInput for each key that is still held. Marks it as down, and presses its buttons again. None of
    // its other commands runs.
    void KeepDown(EInputKey Key);

    // Look up keys and input variables by name.
    virtual const TCHAR* GetKeyName(EInputKey Key) const;
    virtual INT FindKeyName(const TCHAR* KeyName, EInputKey& Key) const;
    virtual BYTE* FindButtonName(AActor* Actor, const TCHAR* ButtonName) const;
    virtual FLOAT* FindAxisName(AActor* Actor, const TCHAR* AxisName) const;

    // Runs the commands of a key binding or an alias. If the key was pressed, they can be any console
    // commands. If it was released, this applies only to those that begin with "OnRelease". In all other
    // cases, only commands that Exec handles have an effect, such as Button and Axis.
    virtual void ExecInputCommands(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;
    void Serialize(FArchive& Ar) override;

    void SetInputAction(EInputAction InAction, FLOAT InDelta = 0.f)
    {
        Action = InAction;
        Delta = InDelta;
    }
    EInputAction GetInputAction() const { return Action; }
    BYTE KeyDown(INT i) const { return KeyDownTable[Clamp(i, 0, IK_MAX - 1)]; }

private:
    BYTE* ParseButton(const TCHAR* Cmd, const TCHAR* Failure, FOutputDevice& Ar) const;
    void ExecButton(const TCHAR* Cmd, FOutputDevice& Ar);
    void ExecPulse(const TCHAR* Cmd, FOutputDevice& Ar);
    void ExecToggle(const TCHAR* Cmd, FOutputDevice& Ar);
    void ExecAxis(const TCHAR* Cmd, FOutputDevice& Ar);
    void ExecKeyName(const TCHAR* Cmd, FOutputDevice& Ar);
    void ExecKeyBinding(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecAlias(const TCHAR* Cmd, FOutputDevice& Ar);
};
