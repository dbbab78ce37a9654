// Queries on a BSP model: point, line and box checks, zones, and near vertices.

#include "Engine.h"
#include "KvLineWalk.h"

// ---- Planes in world coordinates ---------------------------------------------------------------------------

// Provides the planes of the level's BSP tree. They are stored in world coordinates, so GetPlane returns them
// unchanged. FBrushPlanes does the same for a brush, whose planes must be transformed to world coordinates
// first.
struct FLevelPlanes
{
    static constexpr UBOOL IsLevel = 1;
    const FPlane& GetPlane(const FBspNode& Node) const { return Node.Plane; }
};

// Provides the planes of a brush, transformed to world coordinates. If the brush is scaled, its normals need
// the inverse scale. Otherwise they would no longer be perpendicular to their planes.
struct FBrushPlanes
{
    static constexpr UBOOL IsLevel = 0;
    FCoords Points, Normals;

    explicit FBrushPlanes(const AActor* Owner)
        : Points(Owner->ToWorld())
        , Normals(Points.Inverse().Transpose())
    {
    }
    FPlane GetPlane(const FBspNode& Node) const
    {
        const FVector Normal = Node.Plane.TransformVectorBy(Normals).SafeNormal();
        return FPlane((Node.Plane * Node.Plane.W).TransformPointBy(Points), Normal);
    }
};

UBOOL FIntersectPlanes2(FVector& Point, FVector& Direction, const FPlane& A, const FPlane& B)
{
    guard(FIntersectPlanes2);
    Direction = A ^ B;
    const FLOAT SizeSquared = Direction.SizeSquared();
    if (SizeSquared < 1.0000001e-6f)
    {
        Point = Direction = FVector(0.f);
        return 0;
    }
    Point = ((B ^ Direction) * A.W + (Direction ^ A) * B.W) / SizeSquared;
    Direction /= std::sqrt(SizeSquared);
    return 1;
    unguard;
}

// ---- Collision hulls ---------------------------------------------------------------------------------------

// Returns how far a box with the half-size Extent reaches from its centre along a normal
static FLOAT PushOut(const FVector& Normal, const FVector& Extent)
{
    return std::fabs(Normal.X * Extent.X) + std::fabs(Normal.Y * Extent.Y) + std::fabs(Normal.Z * Extent.Z);
}

// Returns the signs of a normal's components as a sum of bits. X adds 1 if it is negative, and 2 if it is
// positive. In the same way, Y adds 4 or 8, and Z adds 16 or 32. A component that is 0 adds nothing.
static DWORD GetSigns(const FVector& N)
{
    const auto GetSign = [](FLOAT F) { return F < 0.f ? 1u : F > 0.f ? 2u : 0u; };
    return GetSign(N.X) | GetSign(N.Y) << 2 | GetSign(N.Z) << 4;
}

// Returns whether the tested box is beside a convex hull, in front of one of its sharp edges. The hull's own
// planes can't tell this. The test moves each of them outwards by the size of the box, and then treats the
// box as a point. But the moved planes of two faces that form a sharp edge meet far in front of this edge.
// The box would collide with the empty space in between.
//
// So this function tests an additional plane at the edge, which cuts off this space. Take a wedge whose upper
// and lower face meet in a horizontal edge. The additional plane goes through this edge and is vertical.
//
// In general, an edge gets such a plane if its two faces look in opposite directions along one of the axes X,
// Y and Z, as the faces of the wedge look up and down. The plane contains the edge and is parallel to this
// axis.
template<class TTest>
static UBOOL IsSeparatedByEdge(const FPlane* Planes, const DWORD* Signs, INT Num, TTest&& Separates)
{
    static const FVector Axes[] = {FVector(1.f, 0.f, 0.f), FVector(0.f, 1.f, 0.f), FVector(0.f, 0.f, 1.f)};
    for (INT i = 1; i < Num; i++)
        for (INT j = 0; j < i; j++)
            for (INT Axis = 0; Axis < 3; Axis++)
            {
                const DWORD Both = 3u << (2 * Axis);
                if (((Signs[i] | Signs[j]) & Both) != Both)
                    continue;
                const FVector& A = Axes[Axis];
                FVector Point, Direction;
                if (((A ^ Planes[i]) | (A ^ Planes[j])) <= 0.001f ||
                    !FIntersectPlanes2(Point, Direction, Planes[i], Planes[j]))
                    continue;
                FVector Normal = A ^ Direction;
                if (!Normal.Normalize())
                    continue; // the edge and the axis are parallel, so they don't define a plane
                const FLOAT Sign = (Normal | Planes[i]) < 0.f ? -1.f : 1.f;
                if (Separates(FPlane(Point, Normal * Sign), INDEX_NONE))
                    return 1;
            }
    return 0;
}

// Returns whether the tested object, a box that may be moving, doesn't touch a hull. The hull is the convex
// shape of a solid leaf of the BSP tree. The function Separates is called for one plane of the hull after
// another. When it returns 1, the object can't touch the hull, and the remaining planes needn't be tested.
template<class TPlanes, class TTest>
static UBOOL IsSeparatedFromHull(const UModel& Model, INT iHull, const TPlanes& WorldPlanes,
                                 TTest&& Separates)
{
    FPlane Planes[UModel::MAX_HULL_PLANES];
    DWORD Signs[UModel::MAX_HULL_PLANES];
    INT Num = 0;
    const INT* Entry = &Model.LeafHulls(iHull);
    for (; *Entry != INDEX_NONE; Entry++)
    {
        if (Num == UModel::MAX_HULL_PLANES)
            continue;
        const INT iNode = *Entry & ~UModel::HULL_FLIPPED;
        const FPlane Plane = WorldPlanes.GetPlane(Model.Nodes(iNode));
        Planes[Num] = *Entry & UModel::HULL_FLIPPED ? Plane.Flip() : Plane;
        if (Separates(Planes[Num], iNode))
            return 1;
        Signs[Num] = GetSigns(Planes[Num]);
        Num++;
    }
    if constexpr (TPlanes::IsLevel)
    {
        FLOAT Box[6]; // the collision hull's bounding box: minimum X, Y and Z, then maximum X, Y and Z
        std::memcpy(Box, Entry + 1, sizeof(Box));
        // Also tests the six sides of the hull's bounding box. The planes tested above are moved outwards by
        // the size of the tested object. At sharp edges of the hull, they then enclose empty space far in
        // front of it. The sides of the bounding box cut this space off.
        //
        // A moving object hits the hull when it has reached all of its planes. So the plane that it reaches
        // last is reported as the one that was hit. If a wall of the hull lies exactly on a side of the box,
        // the wall should be reported, and not the side. Therefore four sides are moved outwards by 0.1
        // units: the object reaches such a side first, and then the wall.
        //
        // The sides at the maximum X and Y are moved inwards instead. The object reaches them after the wall,
        // and stops 0.1 units behind it. This has no advantage, but don't change it: a server and a client
        // with different offsets would compute different movements.
        if (Separates(FPlane(0.f, 0.f, -1.f, 0.1f - Box[2]), INDEX_NONE) ||
            Separates(FPlane(0.f, 0.f, 1.f, Box[5] + 0.1f), INDEX_NONE) ||
            Separates(FPlane(-1.f, 0.f, 0.f, 0.1f - Box[0]), INDEX_NONE) ||
            Separates(FPlane(1.f, 0.f, 0.f, Box[3] - 0.1f), INDEX_NONE) ||
            Separates(FPlane(0.f, -1.f, 0.f, 0.1f - Box[1]), INDEX_NONE) ||
            Separates(FPlane(0.f, 1.f, 0.f, Box[4] - 0.1f), INDEX_NONE))
            return 1;
    }
    return IsSeparatedByEdge(Planes, Signs, Num, Separates);
}

// The search of the BSP tree uses a slightly larger box than the test of the collision hulls, so that no hull
// is missed.
static constexpr FLOAT TreeExtentScale = 1.1f;

// ---- Point checks ------------------------------------------------------------------------------------------

template<class TPlanes>
class TBoxPointCheck
{
public:
    TBoxPointCheck(UModel* InModel, FCheckResult& InHit, const FVector& InExtent, DWORD InExtraFlags,
                   const TPlanes& InPlanes)
        : Model(InModel)
        , Hit(InHit)
        , Start(InHit.Location)
        , Extent(InExtent)
        , ExtraFlags(InExtraFlags)
        , Planes(InPlanes)
    {
    }

    // Returns whether the box is in open space. If not, Hit receives a position outside of the solid leaf,
    // and the direction towards it as the normal.
    UBOOL IsFree(INT iNode, UBOOL Outside)
    {
        UBOOL Result = 1;
        for (;;)
        {
            const FBspNode& Node = Model->Nodes(iNode);
            const FPlane Plane = Planes.GetPlane(Node);
            const FLOAT Reach = PushOut(Plane, Extent) * TreeExtentScale;
            const FLOAT Distance = Plane.PlaneDot(Start);
            if (Distance > -Reach && !IsChildFree(iNode, 1, Node.ChildOutside(1, Outside, ExtraFlags)))
                Result = 0;
            if (Distance > Reach)
                return Result;
            Outside = Node.ChildOutside(0, Outside, ExtraFlags);
            if (Node.iChild[0] == INDEX_NONE)
                return IsLeafFree(Node, Outside) && Result;
            iNode = Node.iChild[0];
        }
    }

private:
    UBOOL IsChildFree(INT iNode, INT Side, UBOOL Outside)
    {
        const FBspNode& Node = Model->Nodes(iNode);
        return Node.iChild[Side] == INDEX_NONE ? IsLeafFree(Node, Outside)
                                               : IsFree(Node.iChild[Side], Outside);
    }

    UBOOL IsLeafFree(const FBspNode& Node, UBOOL Outside)
    {
        if (Outside || Node.iCollisionHull == INDEX_NONE)
            return 1;
        FLOAT HullBest = Best;
        FPlane BestPlane;
        INT BestItem = INDEX_NONE;
        const auto Separates = [&](const FPlane& Plane, INT Item)
        {
            const FLOAT Distance = Plane.PlaneDot(Start);
            if (Distance >= PushOut(Plane, Extent))
                return 1;
            if (Distance > 0.f && Distance < HullBest)
            {
                HullBest = Distance;
                BestPlane = Plane;
                BestItem = Item;
            }
            return 0;
        };
        if (IsSeparatedFromHull(*Model, Node.iCollisionHull, Planes, Separates))
            return 1;
        if (HullBest < Best)
        {
            Best = HullBest;
            Hit.Location = Start + BestPlane * (1.02f * (PushOut(BestPlane, Extent) - Best));
            Hit.Normal = BestPlane;
            Hit.Item = BestItem;
        }
        return 0;
    }

    const UModel* Model;
    FCheckResult& Hit;
    FVector Start, Extent;
    DWORD ExtraFlags;
    const TPlanes& Planes;
    FLOAT Best = 100000.f;
};

template<class TPlanes>
static INT PointCheckWith(const TPlanes& Planes, UModel* Model, FCheckResult& Hit, const FVector& Extent,
                          DWORD ExtraNodeFlags)
{
    if (!Extent.IsZero())
        return TBoxPointCheck<TPlanes>(Model, Hit, Extent, ExtraNodeFlags, Planes)
            .IsFree(0, Model->RootOutside);
    UBOOL Outside = Model->RootOutside;
    for (INT iNode = 0;;)
    {
        const FBspNode& Node = Model->Nodes(iNode);
        const INT Side = Planes.GetPlane(Node).PlaneDot(Hit.Location) > 0.f;
        Outside = Node.ChildOutside(Side, Outside);
        if (Node.iChild[Side] == INDEX_NONE)
        {
            Hit.Item = iNode * 2 + Side;
            return Outside;
        }
        iNode = Node.iChild[Side];
    }
}

INT UModel::PointCheck(FCheckResult& Hit, AActor* Owner, FVector Location, FVector Extent,
                       DWORD ExtraNodeFlags)
{
    guard(UModel::PointCheck);
    Hit.Primitive = this;
    Hit.Time = 0.f;
    Hit.Normal = FVector(0.f);
    Hit.Location = Location;
    Hit.Actor = Owner;
    if (!Nodes.Num())
        return RootOutside;
    const INT Result = Owner ? PointCheckWith(FBrushPlanes(Owner), this, Hit, Extent, ExtraNodeFlags)
                             : PointCheckWith(FLevelPlanes(), this, Hit, Extent, ExtraNodeFlags);
    checktext(Hit.Actor == Owner, "Hit.Actor==Owner");
    return Result;
    unguard;
}

// ---- Line checks -------------------------------------------------------------------------------------------

template<class TPlanes>
class TLineCheck
{
public:
    TLineCheck(const UModel* InModel, FCheckResult& InHit, DWORD InExtraFlags, const TPlanes& InPlanes)
        : Model(InModel)
        , Hit(InHit)
        , ExtraFlags(InExtraFlags)
        , Planes(InPlanes)
    {
    }

    // Returns whether the line from Start to End runs only through open space. Otherwise Hit receives the
    // point where the line enters solid space.
    //
    // The function descends the BSP tree from the node iNode. Where the line crosses the plane of a node, the
    // function cuts the line in two. It calls itself for the first part, and then continues with the second
    // part, which begins at the plane. iLast is the node at whose plane the line was cut at Start. If solid
    // space begins there, this plane is the wall that the line has hit.
    UBOOL IsFree(FVector Start, const FVector& End, INT iNode, UBOOL Outside, INT iLast)
    {
        constexpr FLOAT Slack = 0.001f;
        while (iNode != INDEX_NONE)
        {
            const FBspNode& Node = Model->Nodes(iNode);
            const FPlane& Plane = Planes.GetPlane(Node);
            const FLOAT StartDistance = Plane.PlaneDot(Start), EndDistance = Plane.PlaneDot(End);
            if (StartDistance > -Slack && EndDistance > -Slack)
            {
                Outside = Node.ChildOutside(1, Outside, ExtraFlags & ~UModel::FROM_SOLID);
                iNode = Node.iChild[1];
            }
            else if (StartDistance < Slack && EndDistance < Slack)
            {
                Outside = Node.ChildOutside(0, Outside, ExtraFlags & ~UModel::FROM_SOLID);
                iNode = Node.iChild[0];
            }
            else
            {
                const FVector Middle =
                    Start + (Start - End) * (StartDistance / (EndDistance - StartDistance));
                const INT Side = StartDistance > 0.f;
                if (!IsFree(Start, Middle, Node.iChild[Side], Node.ChildOutside(Side, Outside, ExtraFlags),
                            iLast))
                    return 0;
                Outside = Node.ChildOutside(!Side, Outside, ExtraFlags);
                Start = Middle;
                iLast = iNode;
                iNode = Node.iChild[!Side];
            }
        }
        if (Outside)
        {
            PassedOutside = 1;
            return 1;
        }
        if (!PassedOutside && (ExtraFlags & UModel::FROM_SOLID))
            return 1;
        Hit.Location = Start;
        Hit.Normal = Planes.GetPlane(Model->Nodes(iLast));
        Hit.Item = iLast;
        return 0;
    }

private:
    const UModel* Model;
    FCheckResult& Hit;
    DWORD ExtraFlags;
    const TPlanes& Planes;
    UBOOL PassedOutside = 0;
};

// ---- Moving box and fast line checks -----------------------------------------------------------------------

template<class TPlanes>
class TBoxLineCheck
{
public:
    TBoxLineCheck(const UModel* InModel, FCheckResult& InHit, const FVector& InStart, const FVector& InEnd,
                  const FVector& InExtent, const TPlanes& InPlanes)
        : Model(InModel)
        , Hit(InHit)
        , Start(InStart)
        , End(InEnd)
        , Extent(InExtent)
        , Planes(InPlanes)
    {
    }

    void Walk(INT iNode, UBOOL Outside)
    {
        for (;;)
        {
            const FBspNode& Node = Model->Nodes(iNode);
            const FPlane& Plane = Planes.GetPlane(Node);
            const FLOAT Reach = PushOut(Plane, Extent) * TreeExtentScale;
            const FLOAT StartDistance = Plane.PlaneDot(Start), EndDistance = Plane.PlaneDot(End);
            const UBOOL IsNeeded[] = {StartDistance <= Reach || EndDistance <= Reach,
                                      StartDistance >= -Reach || EndDistance >= -Reach};
            const INT Near = EndDistance <= StartDistance;
            if (IsNeeded[Near])
            {
                const UBOOL NearOutside = Node.ChildOutside(Near, Outside);
                if (Node.iChild[Near] == INDEX_NONE)
                    CheckLeaf(iNode, NearOutside);
                else
                    Walk(Node.iChild[Near], NearOutside);
            }
            if (!IsNeeded[!Near])
                return;
            Outside = Node.ChildOutside(!Near, Outside);
            if (Node.iChild[!Near] == INDEX_NONE)
                return CheckLeaf(iNode, Outside);
            iNode = Node.iChild[!Near];
        }
    }

    UBOOL HasHit = 0;

private:
    void CheckLeaf(INT iNode, UBOOL Outside)
    {
        const INT iHull = Model->Nodes(iNode).iCollisionHull;
        if (Outside || iHull == INDEX_NONE)
            return;
        FLOAT Entry = -1.f, Exit = Hit.Time;
        FVector Normal(0.f);
        INT Item = iNode;
        const auto Separates = [&](const FPlane& Plane, INT PlaneItem)
        {
            constexpr FLOAT Parallel = 0.00001f;
            const FLOAT Push = PushOut(Plane, Extent);
            const FLOAT StartDistance = Plane.PlaneDot(Start), EndDistance = Plane.PlaneDot(End);
            const FLOAT Approach = StartDistance - EndDistance;
            FLOAT Distance = StartDistance - Push;
            if (StartDistance > EndDistance && Distance >= -Push && Distance < 0.f)
                Distance = 0.f; // a line that starts slightly behind the plane counts as touching it
            if (Approach > Parallel)
            {
                if (Distance > Entry * Approach)
                {
                    Entry = Distance / Approach;
                    Normal = Plane;
                    if (PlaneItem != INDEX_NONE)
                        Item = PlaneItem;
                }
            }
            else if (Approach < -Parallel)
                Exit = Min(Exit, Distance / Approach);
            else if (StartDistance > Push && EndDistance > Push)
                return UBOOL(1);
            return UBOOL(Entry >= Exit);
        };
        if (IsSeparatedFromHull(*Model, iHull, Planes, Separates) || Entry <= -1.f || Exit <= 0.f)
            return;
        Hit.Time = Entry;
        Hit.Normal = Normal;
        Hit.Item = Item;
        HasHit = 1;
    }

    const UModel* Model;
    FCheckResult& Hit;
    FVector Start, End, Extent;
    const TPlanes& Planes;
};

// Reports hits half a unit early, so that nothing gets into a wall.
static FLOAT BackOff(FLOAT Time, FLOAT Length)
{
    return Length > 0.f ? Clamp(Time - 0.5f / Length, 0.f, 1.f) : 0.f;
}

template<class TPlanes>
static INT LineCheckWith(const TPlanes& Planes, UModel* Model, FCheckResult& Hit, const FVector& End,
                         const FVector& Start, const FVector& Extent, DWORD ExtraNodeFlags)
{
    const FVector Delta = End - Start;
    const FLOAT Length = Delta.Size();
    if (!Extent.IsZero())
    {
        Hit.Time = 2.f;
        TBoxLineCheck<TPlanes> Check(Model, Hit, Start, End, Extent, Planes);
        Check.Walk(0, Model->RootOutside);
        if (!Check.HasHit)
            return 1;
        Hit.Time = BackOff(Hit.Time, Length);
        Hit.Location = Start + Delta * Hit.Time;
        return Hit.Time == 1.f;
    }
    if (TLineCheck<TPlanes>(Model, Hit, ExtraNodeFlags, Planes).IsFree(Start, End, 0, Model->RootOutside, 0))
        return 1;
    const FLOAT Time = Length > 0.f ? ((Hit.Location - Start) | Delta) / Delta.SizeSquared() : 0.f;
    Hit.Time = BackOff(Time, Length);
    Hit.Location = Start + Delta * Hit.Time;
    if ((Delta | Hit.Normal) > 0.f)
        Hit.Normal = -Hit.Normal;
    return 0;
}

INT UModel::LineCheck(FCheckResult& Hit, AActor* Owner, FVector End, FVector Start, FVector Extent,
                      DWORD ExtraNodeFlags)
{
    guard(UModel::LineCheck);
    Hit.Actor = Owner;
    Hit.Primitive = this;
    if (!Nodes.Num())
    {
        if (RootOutside)
            return 1;
        Hit.Time = 0.f;
        Hit.Normal = FVector(0.f, 0.f, 1.f);
        Hit.Location = Start;
        return 0;
    }
    return Owner ? LineCheckWith(FBrushPlanes(Owner), this, Hit, End, Start, Extent, ExtraNodeFlags)
                 : LineCheckWith(FLevelPlanes(), this, Hit, End, Start, Extent, ExtraNodeFlags);
    unguard;
}

// The last wall on the way down to a leaf decides whether the leaf is open: space in front of a wall is open, and space
// behind it is solid.
struct FOpenWay
{
    BYTE IsOpen;

    FOpenWay Enter(const FBspNode& Node, BYTE Side) const
    {
        return {Node.NodeFlags & NF_NotSolid ? IsOpen : Side};
    }
    UBOOL IsClear() const { return IsOpen; }
};

BYTE UModel::FastLineCheck(FVector End, FVector Start) const
{
    guard(UModel::FastLineCheck);
    return BYTE(
        IsLineClear(Nodes.GetData(), End, Start, Nodes.Num() ? 0 : INDEX_NONE, FOpenWay{RootOutside != 0}));
    unguard;
}

// ---- Zones, nearest vertices and bounding boxes ------------------------------------------------------------

FPointRegion UModel::PointRegion(AZoneInfo* Zone, FVector Location) const
{
    guard(UModel::PointRegion);
    checktext(Zone, "Zone!=NULL");
    if (!Nodes.Num())
        return FPointRegion(Zone, INDEX_NONE, 0);
    const FBspNode* Node;
    INT iNode = 0, Side;
    do
    {
        Node = &Nodes(iNode);
        Side = Node->Plane.PlaneDot(Location) >= 0.f;
        iNode = Node->iChild[Side];
    } while (iNode != INDEX_NONE);
    const BYTE ZoneNumber = NumZones ? Node->iZone[Side] : 0;
    if (Zones[ZoneNumber].ZoneActor)
        Zone = Zones[ZoneNumber].ZoneActor;
    return FPointRegion(Zone, Node->iLeaf[Side], ZoneNumber);
    unguard;
}

// Searches for the vertex nearest to a point within Radius. Reduces Radius to the distance of the vertex
// found.
struct FVertexSearch
{
    const UModel* Model;
    FVector Center;
    FVector& Found;
    INT& iFound;
    FLOAT Radius;
    UBOOL HasFound = 0;

    void Try(INT iPoint)
    {
        const FVector& Point = Model->Points(iPoint);
        const FLOAT DistanceSquared = (Point - Center).SizeSquared();
        if (DistanceSquared >= Radius * Radius)
            return;
        Radius = std::sqrt(DistanceSquared);
        Found = Point;
        iFound = iPoint;
        HasFound = 1;
    }
    void Walk(INT iNode)
    {
        while (iNode != INDEX_NONE)
        {
            const FBspNode& Node = Model->Nodes(iNode);
            const FLOAT Distance = Node.Plane.PlaneDot(Center);
            if (Distance >= -Radius && Node.iChild[1] != INDEX_NONE)
                Walk(Node.iChild[1]);
            if (Distance > Radius)
                return;
            if (Distance > -Radius)
                for (INT iPlane = iNode; iPlane != INDEX_NONE; iPlane = Model->Nodes(iPlane).iPlane)
                {
                    const FBspNode& Coplanar = Model->Nodes(iPlane);
                    if (Coplanar.iSurf != INDEX_NONE)
                        Try(Model->Surfs(Coplanar.iSurf).iBase);
                    for (INT i = 0; i < Coplanar.NumVertices; i++)
                        Try(Model->Verts(Coplanar.iFirstVert + i).iPoint);
                }
            if (Distance > Radius)
                return;
            iNode = Node.iChild[0];
        }
    }
};

FLOAT UModel::FindNearestVertex(const FVector& SourcePoint, FVector& DestPoint, FLOAT MinRadius,
                                INT& VertexIndex) const
{
    guard(UModel::FindNearestVertex);
    FVertexSearch Search{this, SourcePoint, DestPoint, VertexIndex, MinRadius};
    Search.Walk(Nodes.Num() ? 0 : INDEX_NONE);
    return Search.HasFound ? Search.Radius : -1.f;
    unguard;
}

static void FilterSphere(FBspNode* Nodes, INT iNode, const FPlane& Sphere)
{
    while (iNode != INDEX_NONE)
    {
        FBspNode& Node = Nodes[iNode];
        Node.NodeFlags &= ~(NF_SphereInFront | NF_SphereBehind);
        const FLOAT Distance = Node.Plane.PlaneDot(Sphere);
        if (Distance < -Sphere.W)
        {
            Node.NodeFlags |= NF_SphereBehind;
            iNode = Node.iChild[0];
            continue;
        }
        if (Distance > Sphere.W)
            Node.NodeFlags |= NF_SphereInFront;
        else
            FilterSphere(Nodes, Node.iChild[0], Sphere);
        iNode = Node.iChild[1];
    }
}

void UModel::PrecomputeSphereFilter(const FPlane& Sphere)
{
    guard(UModel::PrecomputeSphereFilter);
    if (Nodes.Num())
        FilterSphere(Nodes.GetData(), 0, Sphere);
    unguard;
}

FBox UModel::GetRenderBoundingBox(const AActor* Owner, UBOOL Exact) const
{
    guard(UModel::GetRenderBoundingBox);
    if (!Owner)
        return BoundingBox;
    const FCoords World = Owner->ToWorld();
    if (!Exact || !Polys)
        return BoundingBox.TransformBy(World);
    FBox Box(0);
    for (const FPoly& Poly : Polys->PolyArray)
        for (INT i = 0; i < Poly.NumVertices; i++)
            Box += Poly.Vertex[i].TransformPointBy(World);
    return Box;
    unguard;
}
