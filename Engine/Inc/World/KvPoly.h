#pragma once
// Editable polygons: what brushes are made of.

#include "KvEngineTypes.h"

// What a polygon is like. The level builder, the traces and the renderer share these bits.
enum EPolyFlags : DWORD
{
    PF_Invisible = 0x00000001,
    PF_Masked = 0x00000002,
    PF_Translucent = 0x00000004,
    PF_NotSolid = 0x00000008, // stops nothing: water, portals
    PF_ForceViewZone = 0x00000010,
    PF_Semisolid = 0x00000020, // stops everything, but cuts no other walls
    PF_Modulated = 0x00000040,
    PF_FakeBackdrop = 0x00000080, // shows the sky
    PF_TwoSided = 0x00000100,
    PF_AutoUPan = 0x00000200,
    PF_AutoVPan = 0x00000400,
    PF_NoSmooth = 0x00000800,
    PF_Mountable = 0x00001000, // a wall whose top can be climbed
    PF_SmallWavy = 0x00002000,
    PF_LowShadowDetail = 0x00008000,
    PF_Flat = 0x00010000, // in plain colours
    PF_Hole = 0x00020000, // opens the picture where the polygon is seen, for a view that lies behind it
    PF_DirtyShadows = 0x00040000,
    PF_BrightCorners = 0x00080000,
    PF_SpecialLit = 0x00100000, // lit by special lights alone
    PF_NoBoundsReject = 0x00200000,
    PF_Unlit = 0x00400000,
    PF_HighShadowDetail = 0x00800000,
    PF_EditorMark1 = 0x01000000,
    PF_Selected = 0x02000000,
    PF_Portal = 0x04000000, // parts two zones
    PF_Mirror = 0x08000000,
    PF_Transient = 0x10000000, // never outlives loading
    PF_EditorMark2 = 0x40000000,
    PF_Cut = 0x80000000, // came from cutting a larger polygon
};

// Where a polygon lies, seen from a plane
enum ESplitResult : INT
{
    SR_Coplanar,
    SR_Front,
    SR_Back,
    SR_Split,
};

// A convex polygon with all that its surface looks like. (V1 - V0) ^ (V2 - V0) points the way of its normal.
class ENGINE_API FPoly
{
public:
    static constexpr INT MAX_VERTICES = 16;

    FVector Base; // a point of the plane, from which textures are laid out
    FVector Normal;
    FVector TextureU, TextureV;
    FVector Vertex[MAX_VERTICES];
    DWORD PolyFlags;
    ABrush* Actor;
    UTexture* Texture;
    FName ItemName;
    INT NumVertices;
    INT iLink; // the surface that the moving-brush tracker made for it
    INT iBrushPoly;
    SWORD PanU, PanV;
    INT Spare0, Spare1;

    FPoly() {}
    void Init();

    // Shape
    void Reverse();
    INT Fix(); // drops repeated points
    INT RemoveColinears();
    INT CalcNormal(UBOOL bSilent = 0); // returns 1 when it has no area
    INT Finalize(UBOOL NoError);       // mends the shape, then completes normal and texture axes
    FLOAT Area() const;                // twice the polygon's area
    void Transform(const FModelCoords& Coords, const FVector& PreSubtract, const FVector& PostAdd,
                   FLOAT Orientation);

    // Cutting. The parts are only made when there is room for them. No part gets more than MAX_VERTICES.
    INT SplitWithPlane(const FVector& PlaneBase, const FVector& PlaneNormal, FPoly* FrontPoly,
                       FPoly* BackPoly, UBOOL VeryPrecise = 0) const;
    INT SplitWithNode(const UModel* Model, INT iNode, FPoly* FrontPoly, FPoly* BackPoly,
                      UBOOL VeryPrecise = 0) const;
    INT SplitWithPlaneFast(FPlane Plane, FPoly* FrontPoly, FPoly* BackPoly) const;
    void SplitInHalf(FPoly* OtherHalf);
    INT Split(const FVector& Normal, const FVector& Base, UBOOL NoOverflow = 0); // keeps the front part

    // Comparison
    UBOOL Faces(const FPoly& Test) const;
    UBOOL IsBackfaced(const FVector& Point) const { return ((Point - Base) | Normal) < 0.f; }
    UBOOL IsCoplanar(const FPoly& Test) const;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FPoly& Poly);
};
static_assert(sizeof(FPoly) == 280);

// The polygons of a brush.
class ENGINE_API KV_RECORD UPolys : public UObject
{
    KV_OBJECT_CLASS(UPolys, UObject, CLASS_RuntimeStatic)
public:
    TTransArray<FPoly> PolyArray;

    UPolys() : PolyArray(this) {}
    void Serialize(FArchive& Ar) override;
};
