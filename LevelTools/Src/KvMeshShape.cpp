// Builds shapes from triangles, such as boxes and solids of revolution, and makes meshes from them. These
// meshes have no bones: an animation stores the position of each vertex in each frame.

#include "KvShapeMesh.h"

// ---- Building shapes ---------------------------------------------------------------------------------------

void FMeshShape::SetMaterial(UTexture* Texture, DWORD PolyFlags)
{
    // Quad gives its faces the last material in this list, so a call affects only faces that are
    // added later.
    Materials.push_back({Texture, PolyFlags});
}

// Adds a four-cornered face as two triangles that share the first corner. Corners may coincide: a
// triangle that uses a point index twice is left out, which lets Revolve close a shape at its
// axis.
void FMeshShape::Quad(const INT (&iPoints)[4], FLOAT U0, FLOAT V0, FLOAT U1, FLOAT V1)
{
    // Each face stores the index of the last material, which would be -1 if the list were empty.
    if (Materials.empty())
        SetMaterial(nullptr);
    const FCorner Corners[] = {
        {iPoints[0], U0, V1}, {iPoints[1], U1, V1}, {iPoints[2], U1, V0}, {iPoints[3], U0, V0}};
    // The triangles are corners 0, 1, 2 and 0, 2, 3. For the points 5, 5, 6, 7, the first is
    // dropped and 5, 6, 7 remains.
    for (const INT i : {1, 2})
        if (const FFace Face{{Corners[0], Corners[i], Corners[i + 1]}, INT(Materials.size()) - 1};
            Face.Corners[0].iPoint != Face.Corners[1].iPoint &&
            Face.Corners[1].iPoint != Face.Corners[2].iPoint &&
            Face.Corners[2].iPoint != Face.Corners[0].iPoint)
            Faces.push_back(Face);
}

void FMeshShape::Box(const FVector& Min, const FVector& Max)
{
    // The shape may already contain points, so the corner numbers below count from here.
    const INT First = INT(Points.size());
    // Bits 0, 1 and 2 of the corner number choose the maximum of X, Y and Z. Corner 5, for
    // example, is at Max.X, Min.Y, Max.Z.
    for (INT i = 0; i < 8; i++)
        Points.emplace_back(i & 1 ? Max.X : Min.X, i & 2 ? Max.Y : Min.Y, i & 4 ? Max.Z : Min.Z);
    // The corners of each side of a box. The first edge of each side is horizontal, so that its texture is
    // upright.
    static constexpr INT Sides[][4] = {{1, 3, 7, 5}, {2, 0, 4, 6}, {3, 2, 6, 7},
                                       {0, 1, 5, 4}, {4, 5, 7, 6}, {0, 2, 3, 1}};
    for (const auto& Side : Sides)
        Quad({First + Side[0], First + Side[1], First + Side[2], First + Side[3]});
}

// Turns an outline around the vertical axis through Middle. X is the distance from the axis and Z
// the height; Y is ignored. An outline point on the axis becomes a single point instead of a ring.
// With 8 sides, the X values 0, 10, 0 give 10 points and 16 triangles.
void FMeshShape::Revolve(const std::vector<FVector>& Outline, INT Sides, const FVector& Middle)
{
    std::vector<INT> Rings;
    for (const FVector& Point : Outline)
    {
        Rings.push_back(INT(Points.size()));
        for (INT i = 0; i < (Point.X ? Sides : 1); i++)
        {
            // A full turn is 65536. Multiplying before dividing keeps rounding errors from adding
            // up: with 6 sides, point 3 is at exactly 32768, not at 3 * 10922 = 32766.
            const INT Angle = 65536 * i / Sides;
            Points.push_back(Middle +
                             FVector(Point.X * GMath.CosTab(Angle), Point.X * GMath.SinTab(Angle), Point.Z));
        }
    }
    // Side number Sides is side 0 again, which closes the ring. On the axis, all sides share one
    // point.
    const auto GetPoint = [&](size_t iRing, INT iSide)
    { return Rings[iRing] + (Outline[iRing].X ? iSide % Sides : 0); };
    const FLOAT Last = FLOAT(Outline.size() - 1);
    // V falls from 1 at the first outline point to 0 at the last, in equal steps whatever their
    // distance. U reaches 1 at the seam, although the points there also have U 0 in the first
    // quad. This works because texture coordinates belong to face corners, not to points.
    for (size_t i = 0; i + 1 < Outline.size(); i++)
        for (INT j = 0; j < Sides; j++)
            Quad({GetPoint(i, j), GetPoint(i, j + 1), GetPoint(i + 1, j + 1), GetPoint(i + 1, j)},
                 FLOAT(j) / Sides, 1 - (i + 1) / Last, FLOAT(j + 1) / Sides, 1 - i / Last);
}

// ---- Levels of detail --------------------------------------------------------------------------------------

// Orders a mesh's points for level of detail. Repeatedly finds the point whose removal changes the shape the
// least, and merges it into its nearest neighbour. Replacement contains this neighbour for each removed
// point. The neighbour can be removed later, too, so Representative contains for each point the one that
// stands for it at present.
FDetailOrder OrderByDetail(const std::vector<FVector>& Points, const std::vector<FMeshShape::FFace>& Faces)
{
    const INT Count = INT(Points.size());
    std::vector<INT> Representative(Count), Replacement(Count, 0);
    for (INT i = 0; i < Count; i++)
        Representative[i] = i;
    // Points maps a new position to the original point, and Positions is its inverse. Replacements
    // is indexed by new position and also contains new positions.
    FDetailOrder Result{std::vector<INT>(Count), std::vector<INT>(Count), std::vector<_WORD>(Count)};
    std::vector<bool> IsRemoved(Count);
    // Fills the order from the back, so the points that matter least come last and any lower
    // detail uses only the first ones. A point's replacement is still present when the point is
    // removed, so it always gets a lower position.
    for (INT Position = Count - 1; Position >= 0; Position--)
    {
        // Each merge changes the remaining triangles, so these values are computed afresh for
        // every removal. The time grows with the number of points times the number of faces.
        std::vector<FLOAT> Area(Count, 0.f), Nearest(Count, 1e30f);
        std::vector<INT> Neighbour(Count, INDEX_NONE);
        for (const FMeshShape::FFace& Face : Faces)
        {
            INT i[3];
            for (INT k = 0; k < 3; k++)
                i[k] = Representative[Face.Corners[k].iPoint];
            // Earlier merges have collapsed this triangle to a line or a point.
            if (i[0] == i[1] || i[1] == i[2] || i[2] == i[0])
                continue;
            // This is twice the triangle's area. The factor doesn't matter, because losses are
            // only compared with each other.
            const FLOAT Size = ((Points[i[1]] - Points[i[0]]) ^ (Points[i[2]] - Points[i[0]])).Size();
            for (INT k = 0; k < 6; k++)
            {
                // Visits each edge in both directions: 0-1, 1-2, 2-0, then 0-2, 1-0, 2-1. So each
                // corner sees both of its neighbours.
                const INT From = i[k % 3], To = i[(k + 1 + k / 3) % 3];
                Area[From] += Size;
                if (const FLOAT Distance = (Points[From] - Points[To]).Size(); Distance < Nearest[From])
                {
                    Nearest[From] = Distance;
                    Neighbour[From] = To;
                }
            }
        }
        INT Least = INDEX_NONE;
        // A point without a neighbour is in no remaining triangle, so removing it costs nothing.
        const auto GetLoss = [&](INT i) { return Neighbour[i] == INDEX_NONE ? 0.f : Area[i] * Nearest[i]; };
        for (INT i = 0; i < Count; i++)
            if (!IsRemoved[i] && (Least == INDEX_NONE || GetLoss(i) < GetLoss(Least)))
                Least = i;
        IsRemoved[Least] = true;
        Result.Points[Position] = Least;
        Result.Positions[Least] = Position;
        Replacement[Least] = Neighbour[Least];
        // Points that were merged into this one earlier must move on with it. If 7 was merged into
        // 4, and 4 is now merged into 2, both are represented by 2.
        if (Neighbour[Least] != INDEX_NONE)
            for (INT& i : Representative)
                if (i == Least)
                    i = Neighbour[Least];
    }
    // This has to wait until the loop is done, because a replacement gets its position only when
    // it is removed itself. Points that had no neighbour keep 0.
    for (INT i = 0; i < Count; i++)
        if (Replacement[i] != INDEX_NONE)
            Result.Replacements[Result.Positions[i]] = _WORD(Result.Positions[Replacement[i]]);
    return Result;
}

// ---- Creating meshes ---------------------------------------------------------------------------------------

static BYTE PackTexCoord(FLOAT F)
{
    // Coordinates outside 0 to 1 are clamped, so a texture can't repeat across a face. 0.25
    // becomes 64, and 1 becomes 255.
    return BYTE(Clamp(appRound(F * 255), 0, 255));
}

static INT AddTexture(UMesh* Mesh, UTexture* Texture)
{
    // Materials with the same texture share one entry.
    return Mesh->Textures.AddUnique(Texture);
}

// FrameVerts must be set before this call, and the mesh's vertices must be stored in the sequence
// given by Order. IsMirrored reverses the corners of each face, because mirroring the positions
// would otherwise turn the faces inside out.
void SetFaces(ULodMesh* Mesh, const FMeshShape& Shape, const FDetailOrder& Order, UBOOL IsMirrored)
{
    // Adds the materials in the shape's order, so that the faces' material indices stay valid.
    for (const FMeshShape::FMaterial& Material : Shape.Materials)
        Mesh->Materials.AddItem({Material.PolyFlags, AddTexture(Mesh, Material.Texture)});
    for (const FMeshShape::FFace& Face : Shape.Faces)
    {
        FMeshFace& New = Mesh->Faces(Mesh->Faces.AddZeroed());
        New.MaterialIndex = _WORD(Face.Material);
        for (INT i = 0; i < 3; i++)
        {
            const FMeshShape::FCorner& Corner = Face.Corners[IsMirrored ? 2 - i : i];
            const FMeshWedge Wedge{_WORD(Order.Positions[Corner.iPoint]),
                                   {PackTexCoord(Corner.U), PackTexCoord(Corner.V)}};
            INT iWedge = 0;
            // Corners share a wedge only if the point and both packed texture coordinates are
            // equal. A point on a texture seam therefore gets several wedges.
            while (iWedge < Mesh->Wedges.Num() &&
                   std::memcmp(&Mesh->Wedges(iWedge), &Wedge, sizeof(FMeshWedge)) != 0)
                iWedge++;
            if (iWedge == Mesh->Wedges.Num())
                Mesh->Wedges.AddItem(Wedge);
            New.iWedge[i] = _WORD(iWedge);
        }
    }
    for (const _WORD Replacement : Order.Replacements)
        Mesh->LodIndicesA.AddItem(Replacement);
    Mesh->LodVerts = Mesh->FrameVerts;
    // Keeps a third of the vertices but at least 10, if there are that many: 90 give 30, 24 give
    // 10, and 6 give 6.
    Mesh->LodMinVerts = Min(Mesh->FrameVerts, Max(10, Mesh->FrameVerts / 3));
}

using FFrames = std::vector<std::vector<FVector>>;

// Packs the positions of all frames into small integers. First scales the mesh up as far as the range of
// these integers allows, and stores the inverse scale in the mesh.
static void SetFrames(UMesh* Mesh, const FFrames& Frames)
{
    FBox Box(0);
    for (const std::vector<FVector>& Frame : Frames)
        Box += FBox(Frame.data(), INT(Frame.size()));
    // The scale is applied from the origin, so what counts is the greatest distance from it on
    // either side, not the size of the box.
    const auto Reach = [&](INT Axis) { return Max(-Box.Min.Component(Axis), Box.Max.Component(Axis)); };
    // One factor for all axes keeps the proportions. It is halved until every frame fits; after
    // two halvings it is 16, and the mesh gets the scale 1/16.
    FLOAT Factor = 64;
    while (Max(Reach(0), Reach(1)) * Factor > FMeshPackedVert::MaxXY ||
           Reach(2) * Factor > FMeshPackedVert::MaxZ)
        Factor /= 2;
    std::vector<FVector> All;
    for (INT iFrame = 0; iFrame < INT(Frames.size()); iFrame++)
    {
        std::vector<FVector> Packed;
        for (const FVector& Point : Frames[iFrame])
        {
            const FMeshPackedVert Vert = FMeshPackedVert::Pack(Point * Factor);
            // Frames follow one another: with 20 vertices per frame, vertex 3 of frame 2 is at 43.
            // Packed.size() is the number of the current vertex, so the point must be added to
            // Packed afterwards.
            Mesh->Verts(iFrame * Mesh->FrameVerts + INT(Packed.size())) = Vert;
            Packed.push_back(Vert.Vector());
        }
        // The bounds are made from the packed positions, so they include the rounding and are in
        // the same units as the vertices.
        Mesh->BoundingBoxes(iFrame) = FBox(Packed.data(), INT(Packed.size()));
        Mesh->BoundingSpheres(iFrame) = FSphere(Packed.data(), INT(Packed.size()));
        All.insert(All.end(), Packed.begin(), Packed.end());
    }
    Mesh->BoundingBox = FBox(All.data(), INT(All.size()));
    Mesh->BoundingSphere = FSphere(All.data(), INT(All.size()));
    Mesh->SetScale(FVector(1 / Factor));
}

// Makes a mesh with a single frame. The points keep their order, so the faces' point indices are
// used unchanged.
UMesh* MakeMesh(const FMeshShape& Shape, UPackage* Package, const TCHAR* Name)
{
    guard(MakeMesh);
    UMesh* Mesh = new (Package, Name, RF_Public) UMesh(INT(Shape.Faces.size()), INT(Shape.Points.size()), 1);
    SetFrames(Mesh, {Shape.Points});
    for (INT i = 0; i < Mesh->Tris.Num(); i++)
    {
        const FMeshShape::FFace& Face = Shape.Faces[i];
        FMeshTriangle& Triangle = Mesh->Tris(i);
        for (INT k = 0; k < 3; k++)
        {
            Triangle.iVertex[k] = _WORD(Face.Corners[k].iPoint);
            Triangle.TexCoords[k] = {PackTexCoord(Face.Corners[k].U), PackTexCoord(Face.Corners[k].V)};
        }
        Triangle.PolyFlags = Shape.Materials[Face.Material].PolyFlags;
        Triangle.TextureIndex = AddTexture(Mesh, Shape.Materials[Face.Material].Texture);
    }
    return Mesh;
    unguard;
}

ULodMesh* MakeLodMesh(const FMeshShape& Shape, UPackage* Package, const TCHAR* Name,
                      const std::vector<FShapeSequence>& Sequences)
{
    guard(MakeLodMesh);
    // The order comes from the unmoved shape and applies to all frames, so a vertex number means
    // the same point throughout the animation.
    const FDetailOrder Order = OrderByDetail(Shape.Points, Shape.Faces);
    FFrames Frames;
    const auto AddFrame = [&](const auto& Move)
    {
        std::vector<FVector>& Frame = Frames.emplace_back();
        for (const INT iPoint : Order.Points)
            Frame.push_back(Move(Shape.Points[iPoint]));
    };
    TArray<FMeshAnimSeq> Seqs;
    for (const FShapeSequence& Sequence : Sequences)
    {
        FMeshAnimSeq& Seq = Seqs(Seqs.AddZeroed());
        Seq.Name = FName(Sequence.Name);
        // Must be read before the sequence's own frames are added. After a sequence of 10 frames,
        // the next one starts at 10.
        Seq.StartFrame = INT(Frames.size());
        Seq.NumFrames = Sequence.NumFrames;
        Seq.Rate = Sequence.Rate;
        // The time never reaches 1: four frames are at 0, 0.25, 0.5 and 0.75. So a looping
        // movement doesn't show its first position twice.
        for (INT i = 0; i < Sequence.NumFrames; i++)
            AddFrame([&](const FVector& Point)
                     { return Sequence.Move(FLOAT(i) / Sequence.NumFrames, Point); });
    }
    // Without any animation frames, the mesh still needs one frame to hold its shape.
    if (Frames.empty())
        AddFrame([](const FVector& Point) { return Point; });

    // Created only now, because the number of frames must be known. It has no plain triangles, as
    // SetFaces stores the faces in another form.
    ULodMesh* Mesh = new (Package, Name, RF_Public) ULodMesh(0, INT(Shape.Points.size()), INT(Frames.size()));
    Mesh->AnimSeqs = Seqs;
    SetFrames(Mesh, Frames);
    SetFaces(Mesh, Shape, Order, 0);
    return Mesh;
    unguard;
}
