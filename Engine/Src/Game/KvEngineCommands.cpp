// The engine's console commands, key events and caches.

#include "Engine.h"
#include "KvCommandTable.h"
#include "Game/KvRender.h"

void UEngine::Serialize(FArchive& Ar)
{
    guard(UEngine::Serialize);
    USubsystem::Serialize(Ar);
    Ar << CylinderPrimitive << OrientedCylinderPrimitive << AlignedOvalCylinderPrimitive
       << OrientedOvalCylinderPrimitive << BoxPrimitive << Client << Render << Audio;
    unguard;
}

void UEngine::Flush(UBOOL AllowPrecache)
{
    guard(UEngine::Flush);
    GCache.Flush();
    if (Client)
        Client->Flush(AllowPrecache);
    unguard;
}

// ---- Console commands --------------------------------------------------------------------------------------

static void CrackURL(const TCHAR* Cmd, FOutputDevice& Ar)
{
    const FURL URL(nullptr, Cmd, TRAVEL_Absolute);
    if (!URL.Valid)
    {
        Ar.Log(TEXT("BAD URL"));
        return;
    }
    Ar.Logf(TEXT("     Protocol: %s"), *URL.Protocol);
    Ar.Logf(TEXT("         Host: %s"), *URL.Host);
    Ar.Logf(TEXT("         Port: %i"), URL.Port);
    Ar.Logf(TEXT("          Map: %s"), *URL.Map);
    Ar.Logf(TEXT("   NumOptions: %i"), URL.Op.Num());
    for (INT i = 0; i < URL.Op.Num(); i++)
        Ar.Logf(TEXT("     Option %i: %s"), i, *URL.Op(i));
    Ar.Logf(TEXT("       Portal: %s"), *URL.Portal);
    Ar.Logf(TEXT("       String: '%s'"), *URL.String());
}

UBOOL UEngine::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UEngine::Exec);
    if ((GSys && GSys->Exec(Cmd, Ar)) || StaticExec(Cmd, Ar) || GCache.Exec(Cmd, Ar) ||
        (GExec && GExec->Exec(Cmd, Ar)) || (Client && Client->Exec(Cmd, Ar)) ||
        (Render && Render->Exec(Cmd, Ar)) || (Audio && Audio->Exec(Cmd, Ar)))
        return 1;
    if (ParseCommand(&Cmd, TEXT("FLUSH")))
    {
        Flush(1);
        Ar.Log(TEXT("Flushed engine caches"));
        return 1;
    }
    static constexpr FCommand Commands[] = {{TEXT("CRACKURL"), CrackURL}};
    return RunCommand(Commands, Cmd, Ar);
    unguard;
}

// ---- Keys --------------------------------------------------------------------------------------------------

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
