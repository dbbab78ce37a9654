// Draws the frame of a viewport, and progress messages on it.

#include "Game/KvGameEngine.h"
#include "Base/KvPictureRandom.h"
#include "Engine.h"
#include "Script/KvVisit.h"
#include "View/KvPlayerView.h"
#include "View/KvRender.h"

// Draws one frame of a viewport and shows progress messages through the pawn of the first
// viewport. Draw gets the viewpoint from FPlayerView, locks the viewport with the flash values,
// lets DrawFrame render the world, canvas and console, and then unlocks it. SetProgress only
// stores text and an expiry time on the pawn, while PaintProgress forces an immediate, tinted
// frame through Draw. The flag bInDraw keeps frames from nesting. Script events can remove the
// pawn midway, hence the repeated checks of Viewport->Actor.
static FLOAT ClampUnit(FLOAT Value)
{
    return Clamp(Value, 0.f, 1.f);
}

// Script may replace the viewed actor, the location and the rotation, which start as the pawn's
// own. If it leaves a null or deleted actor, the pawn takes its place, so Actor isn't null
// afterwards.
FPlayerView::FPlayerView(APlayerPawn* Player)
    : Actor(Player)
    , Location(Player->Location)
    , Rotation(Player->Rotation)
{
    Player->eventPlayerCalcView(Actor, Location, Rotation);
    if (!Actor || Actor->bDeleteMe)
        Actor = Player;
    // One sum tests all three axes, because a NaN or infinity in any of them makes it non-finite.
    if (!std::isfinite(Location.X + Location.Y + Location.Z))
        Location = Player->Location;
}

void UGameEngine::Draw(UViewport* Viewport, UBOOL Blit, BYTE* HitData, INT* HitSize)
{
    guard(UGameEngine::Draw);
    if (!GIsRunning || bInDraw || !Viewport->Actor)
        return;
    const TScopedValue<UBOOL> Scope(bInDraw, 1);
    FMallocTag Tag(TEXT("UGameEngine::Draw"));
    const FPictureRandom PictureRandom;
    UpdateConnectingMessage();

    APlayerPawn* Player = Viewport->Actor;
    const FPlayerView View(Player);
    if (!Viewport->Actor) // script has destroyed the pawn
        return;
    checktext(Render, "Render");

    const ALevelInfo* Info = View.Actor->Level;
    if (Viewport->RenDev && Viewport->RenDev->PrecacheRequest && !Viewport->bNoPrecache &&
        !Info->ProgressAction)
    {
        // Cleared before the work, so that one request leads to one precache at most. With
        // bNoFlipPrecache, the request is dropped without any.
        Viewport->RenDev->PrecacheRequest = 0;
        if (!Info->bNoFlipPrecache)
            FVisit::RunLevel([&] { Render->PrecacheViewport(Viewport); });
    }

    // Clears the screen if the viewpoint is inside solid space, from where the world doesn't cover the whole
    // screen.
    FCheckResult Hit;
    const UBOOL IsInOpen =
        !GLevel || GLevel->Model->PointCheck(Hit, nullptr, View.Location, FVector(0, 0, 0), 0);

    FLOAT FlashScale = 0.5f; // doubled by render devices: 0.5 leaves the brightness as it is
    FVector FlashFog(0, 0, 0);
    if (Client->ScreenFlashes)
    {
        // A script value of 1 becomes the neutral 0.5, and values from 2 up reach the limit of 1.
        FlashScale = ClampUnit(Player->ScreenFlashScale * 0.5f);
        FlashFog = FVector(ClampUnit(Player->ScreenFlashFog.X), ClampUnit(Player->ScreenFlashFog.Y),
                           ClampUnit(Player->ScreenFlashFog.Z));
    }
    // If the lock fails, the whole frame is skipped, including Unlock and FinishMasterFrame.
    if (Viewport->Lock(FPlane(FlashScale, FlashScale, FlashScale, FlashScale), FPlane(FlashFog, 0),
                       FPlane(0, 0, 0, 0), IsInOpen ? DWORD(0) : LOCKR_ClearScreen, HitData, HitSize))
    {
        FVisit::RunLevel([&] { DrawFrame(Viewport, View.Location, View.Rotation); });
        Viewport->Canvas->Renderer = nullptr;
        Viewport->Canvas->SceneNode = nullptr; // the scene node is freed at the end of the frame
        Viewport->Unlock(Blit);
        Render->FinishMasterFrame();
    }
    unguard;
}

static void DrawReplayState(const FReplay& Replay, const ULevel* Level, UCanvas* Canvas)
{
    constexpr FLOAT Bottom = 40;
    Canvas->PenColor = FColor(255, 255, 255, Canvas->PenColor.A);
    Canvas->PenX = 0;
    Canvas->PenY = Canvas->ClipHeight - Bottom;
    Canvas->WrappedPrintf(Canvas->PresetFont1, 0, TEXT("%s F=%d T=%.3f"),
                          Replay.Recording() ? TEXT("Recording") : TEXT("Replaying"), Replay.GetFrameNum(),
                          Level->TimeSeconds.GetFloat());
}

// Must run while Draw holds the lock. The world comes before the post-render events and the
// console, so that their output lands on top of it.
void UGameEngine::DrawFrame(UViewport* Viewport, const FVector& Location, const FRotator& Rotation)
{
    UCanvas* Canvas = Viewport->Canvas;
    UConsole* Console = Viewport->Console;
    FSceneNode* Frame = Render->CreateMasterFrame(Viewport, Location, Rotation, nullptr);
    if (Audio)
    {
        FCycleCounter Counter(GLevel->AudioTickCycles);
        Audio->Update(Frame);
    }

    Render->PreRenderFrame(Frame);
    Canvas->Renderer = Render;
    if (Console)
        Console->PreRender(Frame);
    Canvas->Update(Frame);
    if (Viewport->Actor)
        Viewport->Actor->eventPreRender(Canvas);
    if (Frame->X > 0 && Frame->Y > 0 && (!Console || Console->GetDrawWorld()))
        Render->DrawWorld(Frame);
    Viewport->RenDev->EndFlash();
    if (Viewport->Actor)
        Viewport->Actor->eventPostRender(Canvas);
    if (Console)
    {
        Console->PostRender(Frame);
        Console->eventPostRender(Canvas);
    }
    if (Audio)
        Audio->PostRender(Frame);
    if (InputReplay.Recording() || InputReplay.Replaying())
        DrawReplayState(InputReplay, GLevel, Canvas);
    Render->PostRenderFrame(Frame);
}

// ---- Progress messages -------------------------------------------------------------------------------------

void UGameEngine::SetProgress(const TCHAR* Str1, const TCHAR* Str2, FLOAT Seconds)
{
    guard(UGameEngine::SetProgress);
    // With this value, the menu opens and the lines are still stored, but they have already
    // expired: at 100 level seconds, the expiry is 99.
    constexpr FLOAT ShowMenu = -1.f;
    UViewport* Viewport = GetFirstViewport();
    APlayerPawn* Player = Viewport ? Viewport->Actor : nullptr;
    if (!Player)
        return;
    if (Seconds == ShowMenu)
        Player->eventShowUpgradeMenu();
    const TCHAR* Lines[] = {Str1, Str2};
    for (INT i = 0; i < 2; i++)
    {
        Player->ProgressLines[i] = Lines[i];
        FColor& Color = Player->ProgressLineColors[i];
        Color.R = Color.G = Color.B = 255;
    }
    Player->ProgressExpiry = Player->Level->LevelSeconds + Seconds;
    unguard;
}

void UGameEngine::PaintProgress()
{
    guard(UGameEngine::PaintProgress);
    UViewport* Viewport = GetFirstViewport();
    APlayerPawn* Player = Viewport ? Viewport->Actor : nullptr;
    if (bInDraw || !Player)
        return;
    // Draw halves the scale, so 0.2 becomes 0.1, a fifth of the neutral 0.5. The tint shows only
    // if Client->ScreenFlashes is set, and the saved values return after the frame.
    const FVector SavedFog = std::exchange(Player->ScreenFlashFog, FVector(0.f, 0.1f, 0.25f));
    const FLOAT SavedScale = std::exchange(Player->ScreenFlashScale, 0.2f);
    Draw(Viewport);
    Player->ScreenFlashFog = SavedFog;
    Player->ScreenFlashScale = SavedScale;
    unguard;
}
