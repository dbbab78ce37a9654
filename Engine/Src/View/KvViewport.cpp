// Viewports: creation, frames and clicks.

#include "Engine.h"

// ---- Construction, destruction and serialisation -----------------------------------------------------------

UViewport::UViewport()
{
    guard(UViewport::UViewport);
    // The outer object must be a client: GetOuterUClient casts without a check. Destroy takes the
    // viewport off this list again.
    GetOuterUClient()->Viewports.AddItem(this);
    Canvas = MakeConfigured<UCanvas>(TEXT("Canvas"));
    Canvas->Init(this);
    Input = MakeConfigured<UInput>(TEXT("Input"));
    LastUpdateTime = appSeconds();
    unguard;
}

// Takes the viewport apart while its client still lists it. Each owned object is detached from its
// member before it is deleted, so code that runs during the deletion finds null instead of a
// half-destroyed object.
void UViewport::Destroy()
{
    guard(UViewport::Destroy);
    UClient* Client = GetOuterUClient();
    UAudioSubsystem* Audio = Client->Engine ? Client->Engine->Audio : nullptr;
    if (Audio && Audio->GetViewport() == this)
        Audio->SetViewport(nullptr);
    guard(CloseWindow);
    CloseWindow();
    unguard;
    guard(ExitInput);
    delete std::exchange(Input, nullptr);
    unguard;
    guard(DeleteConsole);
    delete std::exchange(Console, nullptr);
    unguard;
    guard(DeleteCanvas);
    delete std::exchange(Canvas, nullptr);
    unguard;
    guard(DeleteRenDev);
    if (RenDev)
        RenDev->Exit();
    delete std::exchange(RenDev, nullptr);
    unguard;
    Client->Viewports.RemoveItem(this);
    UPlayer::Destroy();
    unguard;
}

void UViewport::Serialize(FArchive& Ar)
{
    guard(UViewport::Serialize);
    UPlayer::Serialize(Ar);
    Ar << Console << ShownObject << Canvas << RenDev << Input;
    unguard;
}

void UViewport::Serialize(const TCHAR* Text, EName Event)
{
    if (Console)
        static_cast<FOutputDevice*>(Console)->Serialize(Text, Event);
}

UClient* UViewport::GetOuterUClient() const
{
    return static_cast<UClient*>(GetOuter());
}

// ---- Input -------------------------------------------------------------------------------------------------

void UViewport::ReadInput(FLOAT DeltaSeconds)
{
    guard(UViewport::ReadInput);
    checkthat(Input);
    // A DeltaSeconds of -1 is a special value: it skips UpdateInput but still reaches the input
    // object.
    if (DeltaSeconds != -1.f)
        UpdateInput(0);
    Input->ReadInput(DeltaSeconds, *GLog);
    unguard;
}

UBOOL UViewport::SetDrag(UBOOL NewDrag)
{
    guard(UViewport::SetDrag);
    const UBOOL OldDrag = std::exchange(bDragging, NewDrag);
    // The negations reduce both values to 0 or 1, so a change from 1 to 2 isn't taken for the
    // start or end of a drag.
    if (GIsRunning && !OldDrag != !NewDrag)
        GetOuterUClient()->Engine->MouseDelta(this, NewDrag ? CLICK_FirstHit : CLICK_LastRelease, 0, 0);
    return OldDrag;
    unguard;
}

// ---- View modes and colour depth ---------------------------------------------------------------------------

UBOOL UViewport::IsOrtho() const
{
    return Actor && Actor->RendMap >= VIEW_Top && Actor->RendMap <= VIEW_Side;
}

UBOOL UViewport::IsRealtime() const
{
    return Actor && (Actor->ShowFlags & (SHOW_Realtime | SHOW_RealtimeAlways));
}

UBOOL UViewport::IsWire() const
{
    if (!Actor || Actor->RendMap >= VIEW_Texture)
        return 0;
    const UModel* Model = Actor->XLevel ? Actor->XLevel->Model : nullptr;
    // A level without a model or without BSP nodes counts as wire in every mode below
    // VIEW_Texture.
    return !Model || !Model->Nodes.Num() || Actor->RendMap == VIEW_Wire || IsOrtho();
}

BYTE UViewport::ByteID() const
{
    // Packs two values: bits 0 and 1 hold 1 to 3 for 2 to 4 colour bytes, or 0 for other depths,
    // and bits 2 to 4 hold the low three bits of Caps. With ColorBytes = 4 and Caps = 5, this
    // gives 3 | 20 = 23.
    const INT DepthCode = ColorBytes >= 2 && ColorBytes <= 4 ? ColorBytes - 1 : 0;
    return BYTE(DepthCode | (Caps & 7) << 2);
}

// ---- Start and end of a frame ------------------------------------------------------------------------------

UBOOL UViewport::Lock(FPlane FlashScale, FPlane FlashFog, FPlane ScreenClear, DWORD RenderLockFlags,
                      BYTE* HitData, INT* HitSize)
{
    guard(UViewport::Lock);
    checkthat(RenDev);
    CurrentTime = appSeconds();
    HitTesting = HitData != nullptr;
    LockFlags = RenderLockFlags;
    const UBOOL IsFlat = Actor && (Actor->RendMap == VIEW_Zones || Actor->RendMap == VIEW_BspCuts);
    ExtraPolyFlags = IsFlat ? DWORD(PF_Flat) : 0;
    FrameCount++;
    RenDev->Lock(FlashScale, FlashFog, ScreenClear, RenderLockFlags, HitData, HitSize);
    return 1;
    unguard;
}

void UViewport::Unlock(UBOOL Blit)
{
    guard(UViewport::Unlock);
    checkthat(RenDev);
    checktext(HitSizes.Num() == 0, "HitSizes.Num()==0");
    RenDev->Unlock(Blit);
    // Takes the time at which Lock began the frame, not the present time; a frame that isn't shown
    // leaves it unchanged.
    if (Blit)
        LastUpdateTime = CurrentTime;
    unguard;
}

// ---- Hit testing and clicks --------------------------------------------------------------------------------

void UViewport::PushHit(const HHitProxy& Hit, INT Size)
{
    guard(UViewport::PushHit);
    // ExecuteHits steps from proxy to proxy by this size, so it must be that of the whole derived
    // object and be set before the device gets the bytes.
    const_cast<HHitProxy&>(Hit).Size = Size;
    HitSizes.AddItem(Size);
    RenDev->PushHit(reinterpret_cast<const BYTE*>(&Hit), Size);
    unguard;
}

void UViewport::PopHit(UBOOL bForce)
{
    guard(UViewport::PopHit);
    checktext(HitSizes.Num(), "HitSizes.Num()");
    RenDev->PopHit(HitSizes.Pop(), bForce);
    unguard;
}

// Handles a click. HitData contains the clicked hit proxy, preceded by the hit proxies that enclose it. Only
// the innermost one gets the click.
void UViewport::ExecuteHits(const FHitCause& Cause, BYTE* HitData, INT HitSize)
{
    guard(UViewport::ExecuteHits);
    HHitProxy* Innermost = nullptr;
    while (HitSize >= INT(sizeof(HHitProxy)))
    {
        HHitProxy* Hit = reinterpret_cast<HHitProxy*>(HitData);
        const INT Size = Hit->Size;
        // A smaller size would let the loop stall, or read the next proxy from inside this one.
        checktext(Size >= INT(sizeof(HHitProxy)), "HitSize==0");
        // For proxies A and B in this order, A gets a null parent, B gets A, and B ends up as the
        // innermost.
        Hit->Parent = std::exchange(Innermost, Hit);
        HitData += Size;
        HitSize -= Size;
    }
    checktext(HitSize == 0, "HitSize==0");
    if (Innermost)
        Innermost->Click(Cause);
    unguard;
}

HCoords::HCoords(const FSceneNode* Frame) : Coords(Frame->Coords), Uncoords(Frame->Uncoords)
{
    const UViewport& Viewport = *Frame->Viewport;
    const FLOAT X = FLOAT(Viewport.HitX + Viewport.HitXL / 2);
    const FLOAT Y = FLOAT(Viewport.HitY + Viewport.HitYL / 2);
    // Points from the eye through the centre of the hit rectangle and isn't normalised. With
    // Proj.Z = 320, a point 320 pixels right of the centre adds one whole XAxis, which is 45
    // degrees.
    Direction = Coords.ZAxis + Coords.XAxis * (X - Frame->FX2) * Frame->RProj.Z +
                Coords.YAxis * (Y - Frame->FY2) * Frame->RProj.Z;
}
