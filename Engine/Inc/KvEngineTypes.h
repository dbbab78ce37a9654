#pragma once
// Types that all Engine headers need: forward declarations, enumerations, and small structs that script uses,
// too.

#include "Core.h"

#define ENGINE_API KV_EXPORT

class AActor;
class AAmmo;
class AAnimChannel;
class ABrush;
class ADecal;
class AGameInfo;
class AGameReplicationInfo;
class AHUD;
class AInterpolationManager;
class AInterpolationPoint;
class AInventory;
class ALevelInfo;
class AMenu;
class AMover;
class ANavigationPoint;
class AParticleFX;
class APawn;
class APlayerPawn;
class APlayerReplicationInfo;
class AProjectile;
class ASavedMove;
class ASkyZoneInfo;
class ASpawnNotify;
class ATeleporter;
class AWarpZoneInfo;
class AWeapon;
class AZoneInfo;
class UAlignedOvalCylinder;
class UAnimation;
class UAudioSubsystem;
class UBox;
class UCanvas;
class UClient;
class UConsole;
class UDemoRecDriver;
class UEngine;
class UFont;
class UGameEngine;
class UGesture;
class UI3DL2Listener;
class UInput;
class ULevel;
class ULevelBase;
class UMesh;
class UModel;
class UNetConnection;
class UNetDriver;
class UOrientedCylinder;
class UOrientedOvalCylinder;
class UPalette;
class UParticleList;
class UPlayer;
class UPolys;
class UPrimitive;
class URenderBase;
class URenderDevice;
class UScriptedTexture;
class USound;
class UTexture;
class UViewport;
class FCollisionHashBase;
class FMovingBrushTrackerBase;
class FPoly;
struct FBspNode;
struct FBspSurf;
struct FCheckResult;
struct FMeshAnimSeq;
struct FReachSpec;
struct FSceneNode;
struct FTextureInfo;
struct FURL;

// ---- Enumerations, structs and event names -----------------------------------------------------------------

KV_ENUM(EPhysics, PHYS_None, PHYS_Walking, PHYS_Falling, PHYS_Swimming, PHYS_Flying, PHYS_Rotating,
        PHYS_Projectile, PHYS_Rolling, PHYS_Reserved8, PHYS_MovingBrush, PHYS_Spider, PHYS_Trailer)
KV_ENUM(ENetRole, ROLE_None, ROLE_PlainProxy, ROLE_Simulated, ROLE_Autonomous, ROLE_Authority)
KV_ENUM(EDrawType, DT_None, DT_Sprite, DT_Mesh, DT_Brush, DT_Free4, DT_Free5, DT_Free6, DT_Free7,
        DT_Particles)
KV_ENUM(ERenderStyle, STYLE_None, STYLE_Normal, STYLE_Masked, STYLE_Add, STYLE_Multiply)
KV_ENUM(ECollisionShape, COLLIDE_Cylinder, COLLIDE_OrientedCylinder, COLLIDE_Box, COLLIDE_Mesh,
        COLLIDE_AlignedOvalCylinder, COLLIDE_OrientedOvalCylinder)
KV_ENUM(ENetMode, NET_Alone, NET_Dedicated, NET_Listen, NET_Client)
KV_ENUM(EGlide, GLIDE_Linear, GLIDE_Smooth, GLIDE_Bounce)
KV_ENUM(ELightType, LT_None, LT_Steady, LT_Pulse, LT_Flicker)
KV_ENUM(ESoundOcclusion, OCCLUDE_Default, OCCLUDE_None, OCCLUDE_World, OCCLUDE_WorldAndMovers)
KV_ENUM(EAnimType, ANIM_Whole, ANIM_First, ANIM_Last)
KV_ENUM(ETextureFormat, TEXFMT_Palette8, TEXFMT_RGBA7, TEXFMT_Free2, TEXFMT_DXT1, TEXFMT_Free4, TEXFMT_BGRA8)

// Which parts of a level a tick updates
enum ELevelTick : INT
{
    LEVELTICK_TimeOnly,      // only the level's clock advances
    LEVELTICK_ViewportsOnly, // only the players' pawns are ticked
    LEVELTICK_All,
};

enum EInputKey : INT
{
#define KV_KEY(Number, Name) IK_##Name = Number,
#include "Input/KvInputKeys.h"
    IK_MAX = 255
};

struct ENGINE_API KV_RECORD FColor
{
    KV_RECORD_BODY
    BYTE R, G, B, A;

    FColor() = default;
    FColor(BYTE InR, BYTE InG, BYTE InB) : R(InR), G(InG), B(InB) {} // leaves the alpha uninitialised
    FColor(BYTE InR, BYTE InG, BYTE InB, BYTE InA) : R(InR), G(InG), B(InB), A(InA) {}
    explicit FColor(const FPlane& Plane); // X, Y, Z and W are red, green, blue and alpha, from 0 to 1

    bool operator==(const FColor& Other) const { return IntValue() == Other.IntValue(); }
    friend FArchive& operator<<(FArchive& Ar, FColor& Color) { return Ar.ByteOrderSerialize(&Color, 4); }

    // Functions that convert the colour to other formats
    DWORD IntValue() const { return DWORD(A) << 24 | DWORD(B) << 16 | DWORD(G) << 8 | R; }
    DWORD TrueColor() const { return DWORD(R) << 16 | DWORD(G) << 8 | B; }
    _WORD HiColor565() const { return _WORD((R & 0xF8) << 8 | (G & 0xFC) << 3 | B >> 3); }
    _WORD HiColor555() const { return _WORD((R & 0xF8) << 7 | (G & 0xF8) << 2 | B >> 3); }
    FVector Plane() const { return FVector(R / 255.f, G / 255.f, B / 255.f); }

    // Returns the colour's brightness, from 0 to 191
    INT Brightness() const { return (2 * R + 3 * G + B) >> 3; }
    // Despite its name, darkens the colour if Amount is positive: 24 makes any colour black. Negative amounts
    // brighten it.
    FColor Brighten(INT Amount) const;
};
// Returns the colour of a light from its hue, saturation and brightness, which go from 0 to 255. Saturation
// has the opposite of its usual meaning: 0 gives the pure colour, and 255 gives white. The same applies to
// the property LightSaturation of actors.
ENGINE_API FPlane FGetHSV(BYTE H, BYTE S, BYTE V);

struct KV_RECORD FPointRegion
{
    KV_RECORD_BODY
    AZoneInfo* Zone;
    INT iLeaf;
    BYTE ZoneNumber;

    FPointRegion() {}
    explicit FPointRegion(AZoneInfo* InZone, INT InLeaf = INDEX_NONE, BYTE InZoneNumber = 0)
        : Zone(InZone)
        , iLeaf(InLeaf)
        , ZoneNumber(InZoneNumber)
    {
    }
};
struct KV_RECORD FRandRange // a range of random values, from Base to Base + Rand
{
    KV_RECORD_BODY
    FLOAT Base, Rand;

    FLOAT GetSmallest() const { return Base + Min(0.f, Rand); }
    FLOAT GetLargest() const { return Base + Max(0.f, Rand); }
};
struct KV_RECORD FColorRange
{
    KV_RECORD_BODY
    FColor Base, Rand;
};
struct KV_RECORD FParticleState
{
    KV_RECORD_BODY
    FVector Location, Velocity;
    FLOAT Lifetime, Alpha;
    FColor Color;
    FLOAT Width, Height, Delay, SpinRate;
};

// The names of the events that native code raises: ENGINE_Touch and so on
#define KV_EVENT_NAME(Name) extern ENGINE_API FName ENGINE_##Name;
#include "Actor/KvEventNames.h"
ENGINE_API void MakeEventNames();
