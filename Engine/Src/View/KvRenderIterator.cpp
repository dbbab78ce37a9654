/*
 * Ties an iterator object to the actor that is its outer: Init takes the observer from the frame's
 * viewport, and CurrentItem hands out the owning actor itself.
 */
#include "View/KvRender.h"
#include "View/KvViewport.h"

KV_IMPLEMENT_CLASS(URenderIterator)

URenderIterator::URenderIterator()
{
    guard(URenderIterator::URenderIterator);
    checkthat(sizeof(URenderIterator) == URenderIterator::StaticClass()->GetPropertiesSize());
    checktext(GetOuter()->IsA(AActor::StaticClass()), "GetOuter()->IsA( AActor::StaticClass() )");
    Index = 0;
    Observer = nullptr;
    Frame = nullptr;
    unguard;
}

void URenderIterator::Init(FSceneNode* InFrame)
{
    Frame = InFrame;
    if (Frame)
        Observer = Frame->Viewport->Actor;
}

AActor* URenderIterator::CurrentItem()
{
    return CastChecked<AActor>(GetOuter());
}
