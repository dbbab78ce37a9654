// Finds the visible actors of a level and draws them, as sprites or with the functions of other files.

#include "Actor/KvBrush.h"
#include "Actor/KvPawn.h"
#include "Actor/KvZoneInfo.h"
#include "KvViewDrawer.h"
#include "Level/KvLevel.h"
#include "Mesh/KvParticleFX.h"
#include "View/KvViewport.h"
#include "World/KvLightPath.h"

DWORD GetStyleFlags(const AActor* Actor)
{
    switch (Actor->Style)
    {
    case STYLE_Masked: return PF_Masked;
    case STYLE_Add: return PF_Translucent;
    case STYLE_Multiply: return PF_Modulated;
    default: return 0;
    }
}

// ---- Visibility and drawing of actors ----------------------------------------------------------------------

UTexture* GetSprite(const AActor* Actor)
{
    return Actor->Sprite ? Actor->Sprite : Actor->Texture;
}

static FBox GetBox(AActor* Actor)
{
    if (Actor->DrawType != DT_Sprite)
        return FBox(Actor->GetRenderBoundingBox(0));
    const UTexture* Sprite = GetSprite(Actor);
    const FLOAT Size =
        Sprite ? FLOAT(Max(Sprite->USize, Sprite->VSize)) * Sprite->Scale * Actor->DrawScale : 0.f;
    const FVector Middle = Actor->Location + Actor->PrePivot;
    return FBox(Middle - FVector(Size), Middle + FVector(Size));
}

// Returns whether at least a part of the actor is in a visible zone. Its origin can be elsewhere. For example,
// a statue stands in a pool whose water isn't in view, or a rock is half buried in the floor. The rock's
// origin is in solid space, which belongs to no zone.
UBOOL FViewDrawer::IsInSeenZone(AActor* Actor) const
{
    if (Visibility.IsZoneSeen(Actor->Region.ZoneNumber))
        return 1;
    return Visibility.TouchesSeenZone(Actor->DrawType == DT_Mesh && Actor->Mesh
                                          ? Actor->Mesh->GetCollisionBoundingBox(Actor, 1)
                                          : GetBox(Actor));
}

UBOOL FViewDrawer::IsSeen(AActor* Actor) const
{
    APlayerPawn* Player = Frame.Viewport->Actor;
    if (!Actor || Actor->bDeleteMe || Actor->DrawType == DT_None || Actor->DrawType == DT_Brush)
        return 0;
    if (GIsEditor ? Actor->bHiddenInEditor : Actor->bHidden)
        return 0;
    if (Actor->bOnlyOwnerSee && (Player->bBehindView || !Actor->IsOwnedBy(Player)))
        return 0;
    // The viewer's own pawn isn't seen from its eyes, but in mirrors, and by other cameras whose pictures script draws.
    const AActor* Eye = Player->ViewTarget ? Player->ViewTarget : Player;
    if (Actor == Eye && !Player->bBehindView && !Frame.NumOuter)
    {
        const FLOAT Size = Max(Actor->CollisionRadius, Actor->CollisionHeight);
        const UBOOL IsOtherCamera = Renderer.Frames.size() > 1;
        if (!IsOtherCamera || (Frame.Coords.Origin - Actor->Location).SizeSquared() < 2 * Size * Size)
            return 0;
    }
    // Checks bDeleteMe a second time after GetBox, because a particle burst can end and be destroyed when its
    // box is computed.
    return IsInSeenZone(Actor) && Visibility.IsInView(GetBox(Actor)) && !Actor->bDeleteMe;
}

// Draws the visible actors of the level. Accesses the actor list by index, because drawing an actor can run
// script, which destroys and spawns actors.
void FViewDrawer::DrawActors()
{
    guard(FViewDrawer::DrawActors);
    for (INT i = 0; i < Level.Actors.Num(); i++)
        if (AActor* Actor = Level.Actors(i); IsSeen(Actor))
        {
            // Marks the zone as seen: actors in zones that weren't drawn for a while stop moving.
            Level.ZoneDrawTimes[Actor->Region.ZoneNumber] = Level.TimeSeconds;
            DrawActor(Actor);
        }
    unguard;
}

void FViewDrawer::DrawAlone(AActor* Actor)
{
    Renderer.Lights.BeginView(Level);
    DrawActor(Actor);
    DrawPostponed();
}

void FViewDrawer::DrawActor(AActor* Actor)
{
    guard(FViewDrawer::DrawActor);
    const FHitScope Hit(Frame.Viewport, HActor(Actor->GetHitActor()));
    const DWORD ShowFlags = Frame.Viewport->Actor->ShowFlags;
    if (Actor->DrawType == DT_Sprite || (ShowFlags & SHOW_ActorIcons))
        DrawSprite(Actor);
    else if (Actor->DrawType == DT_Mesh && Actor->Mesh)
        DrawMesh(Actor);
    else if (AParticleFX* System = Cast<AParticleFX>(Actor))
    {
        if (Frame.Viewport->IsOrtho())
            DrawSprite(Actor); // shows an icon that the editor's user can click
        else
            DrawParticles(System);
    }
    if ((ShowFlags & (SHOW_ActorRadii | SHOW_Bounds)) && !Actor->bDeleteMe)
        Actor->GetPrimitive()->DrawCollisionBounds(Actor, &Renderer, &Frame, FPlane(0.3f, 0.8f, 0.6f, 0.f),
                                                   0);
    unguard;
}

// ---- Actor lighting ----------------------------------------------------------------------------------------

// The colour of the light in which the editor draws selected actors. This green light marks them as selected.
static const FVector SelectionGlow(0.4f, 1.2f, 0.5f);

FVector GetFullLight(const AActor* Actor)
{
    return GIsEditor && Actor->bSelected ? SelectionGlow : FVector(Actor->ScaleGlow);
}

// Returns the point at which the light on an actor is measured. This is the actor's origin, or a point near the middle of
// the actor if the origin is in a wall or in the floor.
FVector FViewDrawer::GetLitPoint(AActor* Actor) const
{
    const FVector Origin = Actor->Location + Actor->PrePivot;
    if (HasLightPath(Level, Origin, Origin))
        return Origin;
    const FBox Box = GetBox(Actor);
    return FindOpenPoint(Level, (Box.Min + Box.Max) * 0.5f, (Box.Max - Box.Min) * 0.5f);
}

FVector FViewDrawer::GetAmbientOn(const AActor* Actor, const FVector& LitPoint) const
{
    if (GIsEditor && Actor->bSelected)
        return SelectionGlow;
    return Renderer.Lights.GetAmbient(Model.PointRegion(Level.GetLevelInfo(), LitPoint).ZoneNumber) +
           FVector(FLOAT(Actor->AmbientGlow) / 255.f);
}

// Returns whether light sources influence an actor's brightness. They don't in wireframe views, or if the actor darkens
// what is behind it, such as smoke: in a dark room, its white and thus transparent parts would get dark, too.
UBOOL FViewDrawer::IsLit(const AActor* Actor) const
{
    return !Actor->bUnlit && Actor->Style != STYLE_Multiply && Frame.Viewport->Actor->RendMap == VIEW_Lit &&
           !Frame.Viewport->IsWire();
}

FVector FViewDrawer::GetLightOn(AActor* Actor)
{
    if (!IsLit(Actor))
        return GetFullLight(Actor);
    const FVector Middle = GetLitPoint(Actor);
    Renderer.Lights.FindLights(Middle, LightSources);
    FVector Light = GetAmbientOn(Actor, Middle);
    for (const FLightSource& Source : LightSources)
        Light += Source.Color *
                 GetLightShare(Source.Actor, Middle, (Source.Actor->Location - Middle).SafeNormal());
    return Light * Actor->ScaleGlow;
}
