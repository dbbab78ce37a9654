#pragma once
// Hit proxies: each identifies an object that is drawn in a viewport. To find the target of a click, a frame
// is drawn in which the proxies are copied into a buffer. The proxy under the mouse then gets the click.

#include "KvEngineTypes.h"

struct FHitCause;
struct HHitProxy;

// Receives the clicks on hit proxies.
class ENGINE_API FHitObserver
{
public:
    virtual void Click(const FHitCause& Cause, const HHitProxy& Hit) {}
};

struct FHitCause
{
    FHitObserver* Observer;
    UViewport* Viewport;
    DWORD Buttons; // mouse buttons and modifier keys that are down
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
        INT Size; // number of bytes that the hit proxy takes in the hit buffer
        // The hit proxy that encloses this one, or null. This member is valid only while a click is handled.
        // Before that, the same memory holds Size.
        HHitProxy* Parent;
    };

    HHitProxy() : Parent(nullptr) {}
    const TCHAR* GetName() const { return TEXT("HHitProxy"); }
    virtual UBOOL IsA(const TCHAR* Name) const { return appStricmp(Name, TEXT("HHitProxy")) == 0; }
    virtual void Click(const FHitCause& Cause) { Cause.Observer->Click(Cause, *this); }
};

// A hit proxy that identifies a surface of the level's model.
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

// A hit proxy that identifies the background of a view. Stores the view's coordinate system and the direction
// from the camera to the clicked point.
struct ENGINE_API HCoords : HHitProxy
{
    KV_HIT_PROXY(HCoords, HHitProxy)
    explicit HCoords(const FSceneNode* Frame);

    FCoords Coords, Uncoords;
    FVector Direction;
};
