// The editor's cameras. Each viewport looks through a camera actor of the level. After a change of level, the
// viewport gets a camera of the new level.

#include "Actor/KvPawn.h"
#include "Game/KvEngine.h"
#include "Level/KvLevel.h"
#include "View/KvClient.h"
#include "View/KvRender.h"
#include "View/KvViewport.h"

static void AttachCamera(UViewport* Viewport, APlayerPawn* Camera)
{
    Viewport->Actor = Camera;
    Camera->Player = Viewport;
}

// Returns the camera named after the viewport, if it isn't in use
static ACamera* FindCamera(const ULevel* Level, const UViewport* Viewport)
{
    for (AActor* Actor : Level->Actors)
        if (ACamera* Camera = Cast<ACamera>(Actor);
            Camera && !Camera->Player && appStricmp(*Camera->Tag, Viewport->GetName()) == 0)
            return Camera;
    return nullptr;
}

void ULevel::SpawnViewActor(UViewport* Viewport)
{
    guard(ULevel::SpawnViewActor);
    checkthat(Engine->Client);
    checktext(!Viewport->Actor, "Viewport->Actor==NULL");
    ACamera* Camera = FindCamera(this, Viewport);
    if (!Camera)
    {
        Camera = static_cast<ACamera*>(SpawnActor(ACamera::StaticClass(), NAME_None, nullptr, nullptr,
                                                  FVector(-500, -300, 300), FRotator(0, 0, 0), nullptr, 1));
        checktext(Camera, "Viewport->Actor");
        Camera->Tag = Viewport->GetFName();
    }
    Camera->SetFlags(RF_SkipClient | RF_SkipServer);
    Camera->ClearFlags(RF_Undoable);
    Camera->ShowFlags = 0x449;
    Camera->RendMap = VIEW_Lit;
    Camera->bAdmin = 1;
    AttachCamera(Viewport, Camera);
    SetActorZone(Camera, 0, 1);
    unguard;
}

// Calls Copy for each view setting, such as the zoom. Each setting is stored in two variables: one in the
// camera actor, and one in the viewport. The camera is destroyed together with its level. The viewport keeps
// the values for the camera of the next level. Copy gets both variables, the camera's first.
template<class T>
static void ForEachSetting(APlayerPawn* Camera, UViewport* Viewport, T Copy)
{
    Copy(Camera->ViewZoom, Viewport->SavedZoom);
    Copy(Camera->ViewFov, Viewport->SavedFov);
    Copy(Camera->ShowFlags, Viewport->SavedShowFlags);
    Copy(Camera->RendMap, Viewport->SavedRendMap);
    Copy(Camera->ViewMisc1, Viewport->SavedMisc1);
    Copy(Camera->ViewMisc2, Viewport->SavedMisc2);
}

void ULevel::RememberActors()
{
    guard(ULevel::RememberActors);
    if (!Engine->Client)
        return;
    for (UViewport* Viewport : Engine->Client->Viewports)
        if (APlayerPawn* Camera = std::exchange(Viewport->Actor, nullptr))
            ForEachSetting(Camera, Viewport, [](auto Value, auto& Saved) { Saved = Value; });
    unguard;
}

void ULevel::ReconcileActors()
{
    guard(ULevel::ReconcileActors);
    checkthat(GIsEditor);
    for (AActor* Actor : Actors)
        if (APlayerPawn* Pawn = Cast<APlayerPawn>(Actor))
            Pawn->Player = nullptr;
    const TArray<UViewport*> Viewports = Engine->Client ? Engine->Client->Viewports : TArray<UViewport*>();

    guard(MatchIdentical);
    for (UViewport* Viewport : Viewports)
    {
        checktext(!Viewport->Actor, "Viewport->Actor==NULL");
        if (ACamera* Camera = FindCamera(this, Viewport))
        {
            GLog->Logf(TEXT("Matched Viewport %s"), Viewport->GetName());
            AttachCamera(Viewport, Camera);
        }
    }
    unguard;
    guard(MatchEditorOther);
    for (UViewport* Viewport : Viewports)
        if (!Viewport->Actor)
            SpawnViewActor(Viewport);
    unguard;
    guard(KillViews);
    for (INT i = 0; i < Actors.Num(); i++)
        if (ACamera* Camera = Cast<ACamera>(Actors(i)))
        {
            UViewport* Viewport = Cast<UViewport>(Camera->Player);
            if (!Viewport)
            {
                DestroyActor(Camera);
                continue;
            }
            Camera->ClearFlags(RF_Undoable);
            ForEachSetting(Camera, Viewport, [](auto& Value, auto Saved) { Value = Saved; });
        }
    unguard;
    unguard;
}
