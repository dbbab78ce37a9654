#include "KvPlayerSecrets.h"
#include "Base/KvPassword.h"
#include "Engine.h"
#include "Object/KvClassDefaults.h"
#include "Script/KvServerScript.h"

// While a member is hidden, it must not be a config property: classes from the server would load it from the
// settings, and saving the settings would overwrite it there with the empty text.
static void SetConfig(UClass* Class, const TCHAR* Member, UBOOL IsConfig)
{
    UProperty* Property = FindField(Class, Member);
    checkthat(Property);
    Property->PropertyFlags =
        IsConfig ? Property->PropertyFlags | PROP_Config : Property->PropertyFlags & ~PROP_Config;
}

// Calls Action for the default values of T and its subclasses.
template<class T, class F>
static void ForEachDefault(F Action)
{
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); Class->IsChildOf(T::StaticClass()))
            Action(static_cast<T*>(Class->GetDefaultObject()));
}

static void UpdateGamePassword(UBOOL IsHidden)
{
    const TCHAR* Key = TEXT("GamePassword");
    SetConfig(AGameInfo::StaticClass(), Key, !IsHidden);
    FString Password;
    // A password in the settings of GameInfo counts for all games. Without it, each subclass can have its own, which
    // older settings contain.
    ForEachDefault<AGameInfo>(
        [&](AGameInfo* Default)
        {
            if ((FindClassSetting(AGameInfo::StaticClass(), Key, Password) && Password.Len()) ||
                FindClassSetting(Default->GetClass(), Key, Password))
                Default->GamePassword = IsHidden ? FString() : Password;
        });
    for (FObjectCursor It(AGameInfo::StaticClass()); It && IsHidden; ++It)
        static_cast<AGameInfo*>(*It)->GamePassword = FString(); // the entry level's, which nobody joins
}

static void UpdateStatsSecret(UBOOL IsHidden)
{
    SetConfig(APlayerPawn::StaticClass(), TEXT("StatsSecret"), !IsHidden);
    const FString Secret = IsHidden ? FString() : GetStatsSecret();
    for (FObjectCursor It(APlayerPawn::StaticClass()); It; ++It)
        static_cast<APlayerPawn*>(*It)->StatsSecret = Secret;
    ForEachDefault<APlayerPawn>([&](APlayerPawn* Default) { Default->StatsSecret = Secret; });
}

static void UpdateTypedPasswords(UBOOL IsHidden)
{
    static TMap<FString, FString> Typed; // the commands as they were typed, by their text without passwords
    const auto Update = [&](FString& Line)
    {
        if (const FString* Old = IsHidden ? nullptr : Typed.Find(Line))
            Line = FString(*Old);
        if (const FString Hidden = IsHidden ? appHidePasswords(Line) : Line; Hidden != Line)
        {
            Typed.Set(Hidden, Line);
            Line = Hidden;
        }
    };
    for (FObjectCursor It(UConsole::StaticClass()); It; ++It)
    {
        // Begins with the oldest lines: of several passwords for a server, the newest counts.
        UConsole* Console = static_cast<UConsole*>(*It);
        for (INT i = INT(std::size(Console->History)) - 1; i >= 0; i--)
            Update(Console->History[i]);
        const DWORD NumLines = DWORD(std::size(Console->Lines));
        for (DWORD i = 1; i <= NumLines; i++)
            Update(Console->Lines[(Console->NewestLine + i) % NumLines]);
    }
    if (!IsHidden)
        Typed.Empty();
}

static UBOOL HasServerClasses()
{
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (appIsFromServer(*It))
            return 1;
    return 0;
}

void UpdateSecrets(const ULevel* Level)
{
    const UBOOL IsForeign = !Level->IsOwn();
    UpdateGamePassword(IsForeign);
    UpdateTypedPasswords(IsForeign);
    // The entry level can run while classes of the last server are still loaded. But GamePassword must return at
    // once: without it, anyone could join the player's next game.
    UpdateStatsSecret(IsForeign || HasServerClasses());
}

FString GetStatsSecret()
{
    FString Secret;
    GConfig->GetString(APlayerPawn::StaticClass()->GetPathName(), TEXT("StatsSecret"), Secret);
    return Secret;
}
