// Native functions, called by script, that only compute a value or describe the system.

#include "Engine.h"
#include "Net/KvNetDriver.h"
#include "Script/KvNativeFunction.h"

// ---- Colour arithmetic -------------------------------------------------------------------------------------

static FColor Scale(const FColor& Color, FLOAT Factor)
{
    const auto Channel = [&](BYTE Value) { return BYTE(appTrunc(Value * Factor)); };
    return FColor(Channel(Color.R), Channel(Color.G), Channel(Color.B), Color.A);
}

KV_FORMULA(FColor, AActor, Multiply_ColorFloat, (FColor C, FLOAT F), Scale(C, F))
KV_FORMULA(FColor, AActor, Multiply_FloatColor, (FLOAT F, FColor C), Scale(C, F))
KV_FORMULA(FColor, AActor, Add_ColorColor, (FColor A, FColor B),
           FColor(BYTE(A.R + B.R), BYTE(A.G + B.G), BYTE(A.B + B.B), A.A))
KV_FORMULA(FColor, AActor, Subtract_ColorColor, (FColor A, FColor B),
           FColor(BYTE(A.R - B.R), BYTE(A.G - B.G), BYTE(A.B - B.B), A.A))

// ---- Operating system and renderer -------------------------------------------------------------------------

KV_FUNCTION(UBOOL, AActor, IsOSVer2kOrXP, ())
{
    return ::IsOSVer2kOrXP();
}

KV_FUNCTION(UBOOL, AActor, IsSoftwareRendering, ())
{
    FString Device;
    return GConfig->GetString(TEXT("Engine.Engine"), TEXT("GameRenderDevice"), Device) &&
           Device == TEXT("SoftDrv.SoftwareRenderDevice");
}

// ---- Network number and kill messages ----------------------------------------------------------------------

KV_FUNCTION(FString, AGameInfo, GetNetworkNumber, ())
{
    return XLevel->NetDriver ? XLevel->NetDriver->LowLevelGetNetworkNumber() : FString();
}

// Fills in the message about a kill: replaces %k by the killer's name, then %o by the victim's name, then %w
// by the weapon's name. Replaces only the first occurrence of each. The search includes the names that were
// inserted before. So if the killer's name contains "%o", the victim's name can end up there.
KV_FUNCTION(FString, AGameInfo, ParseKillMessage,
            (const FString& KillerName, const FString& VictimName, const FString& WeaponName,
             const FString& DeathMessage))
{
    FString Text = DeathMessage, Before, After;
    const auto Fill = [&](const TCHAR* Sign, const FString& Name)
    {
        if (Text.Split(Sign, &Before, &After))
            Text = Before + Name + After;
    };
    Fill(TEXT("%k"), KillerName);
    Fill(TEXT("%o"), VictimName);
    Fill(TEXT("%w"), WeaponName);
    return Text;
}
