#pragma once
// What lies behind the pixels of a frame. While a frame is drawn for a click, proxies are copied into a buffer, and the
// one that was hit gets the click.

#include "KvEngineTypes.h"

struct FHitCause;
struct HHitProxy;

// Told of clicks in a viewport.
class ENGINE_API FHitObserver
{
public:
    virtual void Click(const FHitCause& Cause, const HHitProxy& Hit) {}
};

struct FHitCause
{
    FHitObserver* Observer;
    UViewport* Viewport;
    DWORD Buttons; // of the mouse, and keys that are held
    FLOAT MouseX, MouseY;
};

#define KV_HIT_PROXY(TProxy, TBase)                                                                          \
    const TCHAR* GetName() const                                                                             \
    {                                                                                                        \
        return TEXT(#TProxy);                                                                                \
    }                                                                                                        \
    UBOOL IsA(const TCHAR* Name) const override                                                              \
    {                                                                                                        \
        return appStricmp(Name, TEXT(#TProxy)) == 0 || TBase::IsA(Name);                                     \
    }

struct ENGINE_API HHitProxy
{
    union
    {
        INT Size;          // while it lies in the hit buffer
        HHitProxy* Parent; // the proxy around it, once it is clicked
    };

    HHitProxy() : Parent(nullptr) {}
    const TCHAR* GetName() const { return TEXT("HHitProxy"); }
    virtual UBOOL IsA(const TCHAR* Name) const { return appStricmp(Name, TEXT("HHitProxy")) == 0; }
    virtual void Click(const FHitCause& Cause) { Cause.Observer->Click(Cause, *this); }
};

// A surface of the level's model
struct ENGINE_API HBspSurf : HHitProxy
{
    KV_HIT_PROXY(HBspSurf, HHitProxy)
    explicit HBspSurf(INT InSurf) : iSurf(InSurf) {}

    INT iSurf;
};

struct ENGINE_API HActor : HHitProxy
{
    KV_HIT_PROXY(HActor, HHitProxy)
    explicit HActor(AActor* InActor) : Actor(InActor) {}

    AActor* Actor;
};

// The view, and the direction of the click in the world
struct ENGINE_API HCoords : HHitProxy
{
    KV_HIT_PROXY(HCoords, HHitProxy)
    explicit HCoords(const FSceneNode* Frame);

    FCoords Coords, Uncoords;
    FVector Direction;
};
