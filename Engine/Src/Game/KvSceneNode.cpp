// Views, and the renderer's part that is everybody's.

#include "Actor/KvPawn.h"
#include "Game/KvRender.h"
#include "Game/KvViewport.h"

KV_IMPLEMENT_CLASS(URenderBase)

UBOOL FSceneNode::IsOrtho() const
{
    const APlayerPawn* Actor = Viewport->Actor;
    return Actor && Actor->RendMap >= VIEW_Top && Actor->RendMap <= VIEW_Side;
}
