// Locks textures for render devices, and advances their animations.

#include "View/KvClient.h"
#include "View/KvRender.h"

// ---- Level of detail ---------------------------------------------------------------------------------------

INT UTexture::GetDetail() const
{
    // The result is a mip level, with 0 as the finest. SerializeMips also uses it as the number of
    // levels whose data it doesn't load at once.
    if (!__Client)
        return 0;
    return DetailSet == DETAILSET_Texture ? __Client->TextureDetail
           : DetailSet == DETAILSET_Skin  ? __Client->SkinDetail
                                          : DETAIL_High;
}

// Returns -1 if Mips is empty.
INT UTexture::DefaultLOD() const
{
    return Min(GetDetail(), Mips.Num() - 1);
}

// ---- Locking -----------------------------------------------------------------------------------------------

void UTexture::Lock(FTextureInfo& Info, FTime Time, INT LOD, URenderDevice* RenDev)
{
    guard(UTexture::Lock);
    static constexpr INT CoarsestLOD = 3;
    const UBOOL IsCompressed = RenDev && RenDev->bSupportsDXT1 && bHasCompressed &&
                               CompressedFormat == TEXFMT_DXT1 && CompressedMips.Num() != 0;
    // Creates a blank mip level, so that there is one to lock.
    if (!IsCompressed && Mips.Num() == 0)
        Init(USize, VSize);
    TArray<FMipmap>& Levels = IsCompressed ? CompressedMips : Mips;

    // INDEX_NONE leaves the choice to the settings: the coarser level of the texture's detail and
    // the device's limit.
    if (LOD == INDEX_NONE)
        LOD = Max(GetDetail(), RenDev ? INT(RenDev->LowestLOD) : 0);
    checkthat(LOD >= 0);
    // With 9 levels, a LOD of 5 becomes 3; with 2 levels, it becomes 1.
    LOD = Min(LOD, Min(Levels.Num() - 1, CoarsestLOD));

    const FMipmap& First = Levels(LOD);
    Info.Texture = this;
    // The LOD is at most 3, so the low byte is 224 to 227 and each LOD has its own ID. Index 5
    // with LOD 2 gives 5 * 256 + 226 = 1506. Palettes have 37 in the low byte, so their IDs differ
    // from those of textures.
    Info.CacheID = QWORD(GetIndex()) * 256 + 224 + LOD;
    Info.PaletteCacheID = (Palette ? QWORD(Palette->GetIndex()) * 256 : 0) + 37;
    Info.Pan = FVector(0, 0, 0);
    Info.MaxColor = &MaxColor;
    Info.Format = IsCompressed ? INT(CompressedFormat) : Format;
    // Makes up for the skipped levels: if level 0 is 256 wide and the locked one 64, the scale is
    // 4 * Scale.
    Info.UScale = Info.VScale = FLOAT(Levels(0).USize) / First.USize * Scale;
    Info.USize = Info.UClamp = First.USize;
    Info.VSize = Info.VClamp = First.VSize;
    Info.NumMips = Min(Levels.Num() - LOD, MAX_MIPS);
    Info.LOD = LOD;
    Info.Palette = GetColors();

    // If this is 0, DataPtr gets the array's current data without loading it. FTextureInfo::Load
    // can load it later, except for generated textures.
    const UBOOL IsLoaded = !bGenerated && !(RenDev && RenDev->bLoadsTextures);
    for (INT i = 0; i < Info.NumMips; i++)
    {
        FMipmap& Mip = Levels(LOD + i);
        Mip.DataPtr = IsLoaded ? Mip.Load(Info.Format) : Mip.DataArray.GetData();
        Info.Mips[i] = &Mip;
    }

    // Must come before the flags are copied, as Update sets bContentChanged for realtime textures.
    // A default time means no update.
    if (Time != FTime())
        Update(Time);
    Info.bDeviceFlag0 = bDeviceFlag0;
    Info.bDeviceFlag1 = bDeviceFlag1;
    Info.bRealtime = bRealtime;
    Info.bGenerated = bGenerated;
    Info.bContentChanged = bContentChanged;
    // Each change is reported by one lock only.
    bContentChanged = 0;
    unguard;
}

void FTextureInfo::Load()
{
    guard(FTextureInfo::Load);
    if (!Texture || bGenerated)
        return;
    for (INT i = 0; i < NumMips; i++)
    {
        FMipmap* Mip = static_cast<FMipmap*>(Mips[i]);
        checkthat(Mip);
        // Sets the pointer again, as loading or adding zeros can move the data.
        Mip->DataPtr = Mip->Load(Format);
    }
    unguard;
}

void FTextureInfo::Unload()
{
    guard(FTextureInfo::Unload);
    // Serialize saves generated textures without their texels, so these couldn't be loaded again.
    if (!Texture || bGenerated)
        return;
    for (INT i = 0; i < NumMips; i++)
    {
        FMipmap* Mip = static_cast<FMipmap*>(Mips[i]);
        checkthat(Mip);
        if (Mip->DataArray.Unload())
            Mip->DataPtr = nullptr;
    }
    unguard;
}

void FTextureInfo::CacheMaxColor()
{
    guard(FTextureInfo::CacheMaxColor);
    // White means that the colour hasn't been computed yet. A computed channel is at most 127 * 2
    // = 254, so the result is never white, and the texels are scanned only once.
    if (Format != TEXFMT_RGBA7 || *MaxColor != FColor(255, 255, 255, 255))
        return;
    // Starts at 1, so that no channel of the result is 0: a black picture gives 2.
    BYTE Largest[4] = {1, 1, 1, 1};
    const BYTE* Row = Mips[0]->DataPtr;
    for (INT V = 0; V < VClamp; V++, Row += USize * 4)
        for (INT i = 0; i < UClamp * 4; i++)
            Largest[i & 3] = ::Max(Largest[i & 3], Row[i]);
    checktext(!((Largest[0] | Largest[1] | Largest[2] | Largest[3]) & 0x80), "!(Max&0x80808080)");
    *MaxColor = FColor(BYTE(Largest[2] * 2), BYTE(Largest[1] * 2), BYTE(Largest[0] * 2), 255);
    unguard;
}

// ---- Animation ---------------------------------------------------------------------------------------------

// An update of a texture that is still running. It can start updates of other textures: a scripted texture
// updates each texture that it draws into its picture. The running updates form a list, in which Outer is the
// update that started this one. With this list, UTexture::Update notices when a scripted texture draws
// itself. It then doesn't update the texture again, and the unfinished picture is drawn.
struct FTextureUpdate
{
    // Outer must get the old value of Innermost before the body replaces it.
    explicit FTextureUpdate(const UTexture* InTexture) : Texture(InTexture), Outer(Innermost)
    {
        Innermost = this;
    }
    ~FTextureUpdate() { Innermost = Outer; }

    static UBOOL IsRunning(const UTexture* Texture)
    {
        for (const FTextureUpdate* Update = Innermost; Update; Update = Update->Outer)
            if (Update->Texture == Texture)
                return 1;
        return 0;
    }

    const UTexture* Texture;
    FTextureUpdate* Outer;
    static FTextureUpdate* Innermost;
};
FTextureUpdate* FTextureUpdate::Innermost = nullptr;

void UTexture::Update(FTime Time)
{
    guard(UTexture::Update);
    // Several locks with the same time advance the animation only once.
    if (Time == LastUpdateTime || FTextureUpdate::IsRunning(this))
        return;
    const FTextureUpdate Running(this);
    if (bRealtime)
        bContentChanged = 1;
    Tick(Max((Time - LastUpdateTime).GetFloat(), 0.f)); // the clock may go back when the computer has slept
    LastUpdateTime = Time;
    unguard;
}

void UTexture::Tick(FLOAT DeltaSeconds)
{
    guard(UTexture::Tick);
    Prime();
    // Without a maximum rate, each update advances one frame, however much time has passed.
    if (MaxFrameRate == 0)
    {
        ConstantTimeTick();
        return;
    }
    const FLOAT MinTime = 1.f / Clamp(MaxFrameRate, 0.1f, 100.f);
    // A smaller MaxFrameRate also limits MinFrameRate. Otherwise, it would have no effect.
    const FLOAT MaxTime = Max(1.f / Clamp(MinFrameRate, 0.1f, 100.f), MinTime);
    FrameClock += DeltaSeconds;
    if (FrameClock < MinTime)
        return;
    ConstantTimeTick();
    // Keeps the time beyond MaxTime, to catch up on later ticks, as a tick advances only one
    // frame. With rates of 5 to 10 frames per second, MinTime is 0.1 and MaxTime 0.2: a clock of
    // 0.15 becomes 0, 0.25 becomes 0.05, and 1.0 becomes 0.2 instead of 0.8, which limits the
    // backlog.
    FrameClock = FrameClock < MaxTime ? 0 : Min(FrameClock - MaxTime, MaxTime);
    unguard;
}

void UTexture::ConstantTimeTick()
{
    guard(UTexture::ConstantTimeTick);
    // Null stands for this texture, the first frame. After the last frame, whose NextFrame is
    // null, the animation starts again here.
    CurrentFrame = (CurrentFrame ? CurrentFrame : this)->NextFrame;
    if (!CurrentFrame)
        CurrentFrame = this;
    unguard;
}

void UTexture::Prime()
{
    guard(UTexture::Prime);
    // PrimedFrames keeps its value, so later ticks don't repeat these steps.
    while (PrimedFrames < PrimeFrames)
    {
        PrimedFrames++;
        ConstantTimeTick();
    }
    unguard;
}

UTexture* UTexture::Get(FTime Time)
{
    Update(Time);
    // CurrentFrame is null until the first step of the animation.
    return CurrentFrame ? CurrentFrame : this;
}
