// What waits for key bindings and canvas. To be replaced by KvViewport.cpp.

#include "Engine.h"

// Input, locking and commands do nothing here; the working code judges views by the actor's
// RendMap and keeps HitSizes in step with the hits pushed to RenDev.
UViewport::UViewport() {}
void UViewport::Destroy() {}
void UViewport::Serialize(FArchive& Ar) {}
void UViewport::Serialize(const TCHAR*, EName) {}
UBOOL UViewport::Exec(const TCHAR*, FOutputDevice&)
{
    return 0;
}
void UViewport::ReadInput(FLOAT) {}
UBOOL UViewport::SetDrag(UBOOL)
{
    return 0;
}
UBOOL UViewport::Lock(FPlane, FPlane, FPlane, DWORD, BYTE*, INT*)
{
    return 0;
}
void UViewport::Unlock(UBOOL) {}
UBOOL UViewport::IsOrtho() const
{
    return Actor && Actor->RendMap >= VIEW_Top && Actor->RendMap <= VIEW_Side;
}
UBOOL UViewport::IsWire() const
{
    // An actor without a level, or whose level's model has no nodes, counts as wire in any
    // RendMap.
    return Actor &&
           (!Actor->XLevel || !Actor->XLevel->Model->Nodes.Num() || Actor->RendMap == VIEW_Wire || IsOrtho());
}
void UViewport::PushHit(const HHitProxy& Hit, INT Size)
{
    // Must precede the push, which hands over the proxy as raw bytes, Size included.
    const_cast<HHitProxy&>(Hit).Size = Size;
    HitSizes.AddItem(Size);
    RenDev->PushHit(reinterpret_cast<const BYTE*>(&Hit), Size);
}
void UViewport::PopHit(UBOOL bForce)
{
    // Needs an unmatched PushHit. After pushes of 16 and 24 bytes, 24 comes off first.
    const INT Size = HitSizes.Last();
    HitSizes.Remove(HitSizes.Num() - 1);
    RenDev->PopHit(Size, bForce);
}
