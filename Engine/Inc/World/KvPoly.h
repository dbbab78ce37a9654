#pragma once
// The polygons of brushes, which the user edits.

#include <span>
#include "KvEngineTypes.h"

// Properties of polygons. The level builder, collision and the renderer share these bits.
enum EPolyFlags : DWORD // free bits: 0x00004000 and 0x20000000
{
    PF_Invisible = 0x00000001,
    PF_Masked = 0x00000002,
    PF_Translucent = 0x00000004,
    PF_NotSolid = 0x00000008,      // nothing collides with the polygon; used for portals and water
    PF_ForceViewZone = 0x00000010, // no effect in this engine; maps keep it for other programs
    PF_Semisolid = 0x00000020,     // the polygon collides, but doesn't split other polygons
    PF_Modulated = 0x00000040,
    PF_FakeBackdrop = 0x00000080, // the polygon shows the sky instead of its texture
    PF_TwoSided = 0x00000100,
    PF_AutoUPan = 0x00000200,
    PF_AutoVPan = 0x00000400,
    PF_NoSmooth = 0x00000800,
    PF_Mountable = 0x00001000, // pawns can climb this wall; called "Special Poly" in the editor
    PF_SmallWavy = 0x00002000,
    PF_LowShadowDetail = 0x00008000,  // the light map is coarser
    PF_Flat = 0x00010000,             // set in views that use plain colours; render devices ignore it
    PF_Hole = 0x00020000,             // another view, such as the sky, is drawn behind the polygon
    PF_DirtyShadows = 0x00040000,     // no effect, like PF_ForceViewZone
    PF_BrightCorners = 0x00080000,    // no effect, like PF_ForceViewZone
    PF_SpecialLit = 0x00100000,       // only lights with bSpecialLit light the polygon
    PF_NoBoundsReject = 0x00200000,   // no effect, like PF_ForceViewZone
    PF_Unlit = 0x00400000,            // the polygon is as bright as its texture, and has no light map
    PF_HighShadowDetail = 0x00800000, // the light map is finer
    PF_EditorMark1 = 0x01000000,
    PF_Selected = 0x02000000,
    PF_Portal = 0x04000000, // the polygon separates two zones
    PF_Mirror = 0x08000000,
    PF_Transient = 0x10000000, // set only at run time; loading clears it, as old files may contain it
    PF_EditorMark2 = 0x40000000,
    PF_Cut = 0x80000000, // the polygon is part of a larger one that was split
};

// The position of a polygon relative to a plane
enum ESplitResult : INT
{
    SR_Coplanar,
    SR_Front,
    SR_Back,
    SR_Split,
};

// A convex polygon with the properties of its surface. The normal has the direction of the cross product
// (Vertex[1] - Vertex[0]) ^ (Vertex[2] - Vertex[0]).
class ENGINE_API FPoly
{
public:
    static constexpr INT MAX_VERTICES = 16;

    FVector Base; // point on the polygon's plane where the texture coordinates are 0
    FVector Normal;
    FVector TextureU, TextureV;
    FVector Vertex[MAX_VERTICES];
    DWORD PolyFlags;
    ABrush* Actor;
    UTexture* Texture;
    FName ItemName;
    INT NumVertices;
    INT iLink;      // index of the surface that the moving-brush tracker has made for this polygon
    INT iBrushPoly; // in a mover's polygon: see MoverLightMap
    SWORD PanU, PanV;
    INT Spare0, Spare1;

    FPoly() {}
    explicit FPoly(std::span<const FVector> Corners); // the normal isn't computed yet
    void Init();

    // The index of the light map of a mover's polygon, or INDEX_NONE. Only movers have their light maps here: those of the
    // level's own geometry are in its surfaces.
    INT& MoverLightMap() { return iBrushPoly; }
    INT MoverLightMap() const { return iBrushPoly; }

    // Functions that correct and transform the polygon's shape
    void Reverse();
    INT Fix(); // removes repeated vertices and returns the number of vertices left
    INT RemoveColinears();
    INT CalcNormal(UBOOL bSilent = 0); // computes the polygon's Normal; returns 1 if the polygon has no area
    // Removes repeated vertices, and computes the normal and the texture axes if they are missing. Returns 0
    // if the polygon is valid, and -1 if it has no area. If NoError isn't set, a polygon without area is a
    // fatal error.
    INT Finalize(UBOOL NoError);
    FLOAT Area() const; // twice the polygon's area
    void Transform(const FModelCoords& Coords, const FVector& PreSubtract, const FVector& PostAdd,
                   FLOAT Orientation);

    // Functions that split the polygon by a plane. FrontPoly and BackPoly receive the parts. If both are
    // null, the functions only return the polygon's position relative to the plane. A part can have one
    // vertex more than the polygon, and more than MAX_VERTICES vertices are a fatal error. So if the polygon
    // already has MAX_VERTICES vertices, divide it with SplitInHalf first.
    INT SplitWithPlane(const FVector& PlaneBase, const FVector& PlaneNormal, FPoly* FrontPoly,
                       FPoly* BackPoly, UBOOL VeryPrecise = 0) const;
    INT SplitWithNode(const UModel* Model, INT iNode, FPoly* FrontPoly, FPoly* BackPoly,
                      UBOOL VeryPrecise = 0) const;
    INT SplitWithPlaneFast(FPlane Plane, FPoly* FrontPoly, FPoly* BackPoly) const;
    void SplitInHalf(FPoly* OtherHalf);
    // cuts off the part of the polygon behind the plane; returns the number of vertices left
    INT Split(const FVector& Normal, const FVector& Base, UBOOL NoOverflow = 0);

    // Functions that compare this polygon with a point or another polygon
    UBOOL Faces(const FPoly& Test) const;
    UBOOL IsBackfaced(const FVector& Point) const { return ((Point - Base) | Normal) < 0.f; }
    UBOOL IsCoplanar(const FPoly& Test) const;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FPoly& Poly);
};
static_assert(sizeof(FPoly) == 280);

// The polygons of a brush.
class ENGINE_API KV_RECORD UPolys : public UObject
{
    KV_OBJECT_CLASS(UPolys, UObject, CLASS_StaysLinked)
public:
    TTransArray<FPoly> PolyArray;

    UPolys() : PolyArray(this) {}
    void Serialize(FArchive& Ar) override;
};
