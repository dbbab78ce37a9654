// Native functions, called by script, for the player's menus: URL and settings, key bindings, and the object
// under the mouse.

#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvServerScript.h"
#include "View/KvPlayerView.h"

// The checked cast means that the functions below which call this need a level whose engine is a
// UGameEngine.
static UGameEngine* GetGameEngine(const AActor* Actor)
{
    return CastChecked<UGameEngine>(Actor->XLevel->Engine);
}

// ---- URL, entry level and skin packages --------------------------------------------------------------------

KV_FUNCTION(void, APlayerPawn, UpdateURL,
            (FFrame & Stack, const FString& NewOption, const FString& NewValue, UBOOL bSaveDefault))
{
    if (appRefuseServerScript(Stack, EScriptArea::Player,
                              TEXT("UpdateURL"))) // refuses servers' script, which could change saved options
        return;
    FURL& URL = GetGameEngine(this)->LastBrowseURL;
    // Changes the engine's own URL through the reference, so the option stays there even if it
    // isn't saved. "Team" and "1" are added as "Team=1".
    URL.AddOption(*(NewOption + TEXT("=") + NewValue));
    // Passes only the option's name, so the new value must already be in the URL.
    if (bSaveDefault)
        URL.SaveURLConfig(TEXT("DefaultPlayer"), *NewOption, TEXT("User"));
}

KV_FUNCTION(FString, APlayerPawn, GetDefaultURL, (const FString& Option))
{
    FURL URL;
    // Drops any options that the new URL starts with, so that the result comes from the
    // DefaultPlayer section alone.
    URL.Op.Empty();
    URL.LoadURLConfig(TEXT("DefaultPlayer"), TEXT("User"));
    // A missing option gives an empty text, just like one that is set to nothing.
    return URL.GetOption(*(Option + TEXT("=")), TEXT(""));
}

KV_FUNCTION(FString, AActor, GetURLMap, ())
{
    return GetGameEngine(this)->LastBrowseURL.Map;
}

KV_FUNCTION(ALevelInfo*, APlayerPawn, GetEntryLevel, (FFrame & Stack))
{
    // Script from a server gets null here, so callers must expect it.
    if (appRefuseServerScript(Stack, EScriptArea::Engine, TEXT("GetEntryLevel")))
        return nullptr;
    checkthat(XLevel);
    const UGameEngine* Engine = GetGameEngine(this);
    checkthat(Engine->GEntry);
    return Engine->GEntry->GetLevelInfo();
}

// Returns whether all clients have a skin's package, that is, whether the server's package list contains it.
KV_FUNCTION(UBOOL, APawn, CheckValidSkinPackage, (const FString& SkinPackage, const FString& MeshName))
{
    const UGameEngine* Defaults = static_cast<UGameEngine*>(UGameEngine::StaticClass()->GetDefaultObject());
    for (const FString& Name : Defaults->ServerPackages)
        if (Name == SkinPackage)
            return 1;
    return 0;
}

// ---- Key bindings and screen positions ---------------------------------------------------------------------

KV_FUNCTION(void, APlayerPawn, ResetKeyboard, (FFrame & Stack))
{
    // Null if the player isn't a viewport; then there is no input class to reset.
    const UViewport* Viewport = Cast<UViewport>(Player);
    if (!appRefuseServerScript(Stack, EScriptArea::Settings, TEXT("ResetKeyboard")) && Viewport &&
        Viewport->Input)
        ResetConfig(Viewport->Input->GetClass());
}

// X and Y are pixels, and Z is the depth along the view direction. Without a viewport the result
// is the world's origin.
KV_FUNCTION(FVector, APlayerPawn, ScreenToWorld, (FVector ScreenPos))
{
    const UViewport* Viewport = XLevel->Engine->GetFirstViewport();
    if (!Viewport)
        return FVector(0, 0, 0);
    const FLOAT Width = Viewport->SizeX, Height = Viewport->SizeY;
    constexpr FLOAT HalfDegree = 0.008726646f;
    // World units per half pixel at this depth. With a ViewFov of 90, a width of 800 and a depth
    // of 100, this is 100 * 1 / 800 = 0.125, so X = 800 gives (1600 - 800) * 0.125 = 100, and the
    // centre, X = 400, gives 0. Y shares the scale, because pixels count as square.
    const FLOAT Scale = ScreenPos.Z * appTan(ViewFov * HalfDegree) / Width;
    const FVector View((2 * ScreenPos.X - Width) * Scale, (2 * ScreenPos.Y - Height) * Scale, ScreenPos.Z);

    const FPlayerView Own(this);
    const FCoords Camera = GMath.UnitCoords / Own.Rotation;
    // The dot products turn the offset from view axes to world axes, so the location must be added
    // afterwards.
    return Own.Location + FVector(View | Camera.XAxis, View | Camera.YAxis, View | Camera.ZAxis);
}
