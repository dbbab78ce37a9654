#include <set>
#include "KvWorldFixture.h"

// A corridor along X, divided into zones by portals every 100 units
class FZonesTest : public FWorldTest
{
protected:
    UModel* BuildCorridor(INT NumParts, const FBuildOptions& Options = {})
    {
        Cut(MakeBox(FVector(0, -50, 0), FVector(100 * NumParts, 50, 100)));
        for (INT i = 1; i < NumParts; i++)
        {
            const FLOAT X = 100 * i;
            Add(Prism({FVector(X, -60, -10), FVector(X, 60, -10), FVector(X, 60, 110), FVector(X, -60, 110)},
                      FVector(0.f)),
                PF_NotSolid | PF_Portal | PF_Invisible);
        }
        UModel* Model = new (Package) UModel(nullptr, 0);
        BuildModel(Model, Brushes, Options);
        return Model;
    }
    // Turns all brushes around the origin, and moves them, as the level editor does. This rounds their corners.
    void Move(const FVector& Offset, INT Yaw)
    {
        const FCoords Coords = GMath.UnitCoords * FRotator(0, Yaw, 0);
        for (FBuildBrush& Brush : Brushes)
        {
            FBox Box(0);
            for (const FPoly& Poly : Brush.Polys)
                Box += FBox(Poly.Vertex, Poly.NumVertices);
            const FVector Pivot = (Box.Min + Box.Max) * 0.5f;
            for (FPoly& Poly : Brush.Polys)
                Poly.Transform(FModelCoords(Coords, Coords), Pivot, Pivot.TransformVectorBy(Coords) + Offset,
                               1.f);
        }
    }
    static FVector GetCentre(const UModel* Model, const FBspNode& Node)
    {
        FVector Centre(0.f);
        for (INT i = 0; i < Node.NumVertices; i++)
            Centre += Model->GetCorner(Node, i) / Node.NumVertices;
        return Centre;
    }
};

TEST_F(FZonesTest, PortalsPartZonesAndWallsKnowTheirOwn)
{
    UModel* Model = BuildCorridor(3);
    EXPECT_EQ(Model->NumZones, 4);
    INT Zones[3];
    for (INT i = 0; i < 3; i++)
        Zones[i] = ZoneAt(Model, FVector(50 + 100 * i, 0, 50));
    EXPECT_THAT(Zones, testing::UnorderedElementsAre(1, 2, 3));
    EXPECT_EQ(Model->Zones[Zones[0]].Connectivity, 1 << Zones[0] | 1 << Zones[1]);
    EXPECT_EQ(Model->Zones[Zones[1]].Connectivity, 0b1110);

    // Each wall and each portal must have the right zones on both sides.
    for (const FBspNode& Node : Model->Nodes)
    {
        const FVector Centre = GetCentre(Model, Node);
        EXPECT_EQ(Node.iZone[1], ZoneAt(Model, Centre + FVector(Node.Plane)));
        EXPECT_EQ(Node.iZone[0],
                  Node.NodeFlags & NF_NotSolid ? ZoneAt(Model, Centre - FVector(Node.Plane)) : 0);
    }
}

// Two rooms and a block in one of them have almost the same plane at X 0. The space between such planes is
// too thin for a zone of its own. The wall there must still have the zone from which it is seen, because it
// isn't drawn otherwise.
TEST_F(FZonesTest, WallsKnowTheirZoneAlsoBesideAnAlmostEqualPlane)
{
    Cut(MakeBox(FVector(-0.008f, -256, 0), FVector(256, 0, 128)));
    Cut(MakeBox(FVector(0, 0, 0), FVector(240, 256, 128)));
    Add(MakeBox(FVector(0.005f, 64, 0), FVector(64, 128, 16)));
    UModel* Model = Build();
    for (const FBspNode& Node : Model->Nodes)
    {
        const FVector Centre = GetCentre(Model, Node);
        if (const INT Zone = ZoneAt(Model, Centre + FVector(Node.Plane)))
        {
            EXPECT_EQ(Node.iZone[1], Zone) << Centre.X << " " << Centre.Y << " " << Centre.Z;
        }
    }
}

// A portal fits into a doorway, but lies slightly in front of it or behind it. The slit beside it doesn't join the zones.
// This is also true for a building that was turned.
TEST_F(FZonesTest, PortalsCloseTheirDoorwayAlsoFromSlightlyOutside)
{
    for (const INT Yaw : {0, 1800, 2500, 4600})
        for (const auto& [X, NumZones] : {std::pair(-10.f, 3), {-10.5f, 3}, {10.9f, 3}, {-20.f, 2}})
        {
            Brushes.Empty();
            Cut(MakeBox(FVector(-200, -200, 0), FVector(-10, 200, 200)));
            Cut(MakeBox(FVector(10, -200, 0), FVector(200, 200, 200)));
            Cut(MakeBox(FVector(-10, -50, 0), FVector(10, 50, 100)));
            Add(Prism({FVector(X, -50, 0), FVector(X, 50, 0), FVector(X, 50, 100), FVector(X, -50, 100)},
                      FVector(0.f)),
                PF_NotSolid | PF_Portal | PF_Invisible);
            Move(FVector(1500, -1300, 100), Yaw);
            EXPECT_EQ(Build()->NumZones, NumZones) << X << " " << Yaw;
        }
}

// The water in a narrow pool is a box, one side of which is almost at the pool's edge. The slit beside it doesn't join
// water and air.
TEST_F(FZonesTest, WaterAlmostFillsItsPool)
{
    CutRoom();
    Cut(MakeBox(FVector(0, 0, -64), FVector(32, 64, 0)));
    Add(MakeBox(FVector(0.8f, 0, -64), FVector(32, 64, -8)), PF_NotSolid | PF_Portal);
    EXPECT_EQ(Build()->NumZones, 3);
}

// The water of a pool consists of two sheets, and the top of a rock is slightly below one of them.
TEST_F(FZonesTest, WaterOfSeveralSheetsStaysTogether)
{
    CutRoom();
    Cut(MakeBox(FVector(-200, -100, -64), FVector(200, 100, 0)));
    Add(MakeBox(FVector(-100, -50, -64), FVector(-50, 50, -8.5f)));
    for (const FLOAT X : {-200.f, 0.f})
        Add(Prism({FVector(X, -100, -8), FVector(X + 200, -100, -8), FVector(X + 200, 100, -8),
                   FVector(X, 100, -8)},
                  FVector(0.f)),
            PF_NotSolid | PF_Portal);
    EXPECT_EQ(Build()->NumZones, 3);
}

// Two rooms have doorways to a hall. The building was turned and is far away from the world's origin, so the corners of
// its brushes are rounded. No wall closes the doorways.
TEST_F(FZonesTest, DoorwaysOfTurnedBuildingsAreOpen)
{
    for (const INT Yaw : {1350, 2900, 5700, 8350, 11950})
    {
        Brushes.Empty();
        for (const FLOAT Y : {0.f, 1024.f})
        {
            Cut(MakeBox(FVector(0, Y, 0), FVector(496, Y + 496, 128)));
            Cut(MakeBox(FVector(496, Y + 200, 0), FVector(512, Y + 248, 96)));
        }
        Cut(MakeBox(FVector(512, 0, 0), FVector(1008, 1520, 128)));
        Move(FVector(8500, -7300, 2100), Yaw);
        EXPECT_EQ(Build()->NumZones, 2) << Yaw;
    }
}

// An invisible collision hull fills a doorway. It blocks players, but not the view.
TEST_F(FZonesTest, InvisibleHullsBelongToTheZoneAroundThem)
{
    Cut(MakeBox(FVector(-200, -200, 0), FVector(-10, 200, 200)));
    Cut(MakeBox(FVector(10, -200, 0), FVector(200, 200, 200)));
    Cut(MakeBox(FVector(-10, -50, 0), FVector(10, 50, 100)));
    Add(MakeBox(FVector(-10, -50, 0), FVector(10, 50, 100)), PF_Semisolid | PF_Invisible);
    UModel* Model = Build();
    EXPECT_EQ(Model->NumZones, 2);
    EXPECT_EQ(ZoneAt(Model, FVector(0, 0, 50)), 1);
    EXPECT_TRUE(Trace(Model, FVector(-100, 0, 50), FVector(0, 0, 50)));
    // The floor in the doorway is drawn, although it is completely below the hull.
    EXPECT_TRUE(std::any_of(Model->Nodes.begin(), Model->Nodes.end(),
                            [&](const FBspNode& Node)
                            {
                                const FVector Centre = GetCentre(Model, Node);
                                return Node.Plane.Z > 0.9f && std::fabs(Centre.X) < 10 && Centre.Z == 0 &&
                                       Node.iZone[1] == 1;
                            }));
}

// A window pane or an invisible hull fills a doorway. A portal and a picture inside it, or on its side, are as if it were
// open space.
TEST_F(FZonesTest, TransparentSolidsHidePortalsAndPicturesNowhere)
{
    for (const DWORD Flags : {PF_Translucent, PF_Invisible})
        for (const FLOAT X : {0.f, 2.f, -2.f})
        {
            Brushes.Empty();
            Cut(MakeBox(FVector(-200, -200, 0), FVector(-10, 200, 200)));
            Cut(MakeBox(FVector(10, -200, 0), FVector(200, 200, 200)));
            Cut(MakeBox(FVector(-10, -50, 0), FVector(10, 50, 100)));
            Add(MakeBox(FVector(-2, -50, 0), FVector(2, 50, 100)), PF_Semisolid | Flags);
            const auto Sheet = [X](FLOAT Size)
            {
                return Prism({FVector(X, -Size, 50 - Size), FVector(X, Size, 50 - Size),
                              FVector(X, Size, 50 + Size), FVector(X, -Size, 50 + Size)},
                             FVector(0.f));
            };
            Add(Sheet(50), PF_NotSolid | PF_Portal | PF_Invisible);
            Add(Sheet(20), PF_NotSolid | PF_Masked | PF_TwoSided);
            UModel* Model = Build();
            EXPECT_EQ(Model->NumZones, 3) << Flags << " " << X;
            EXPECT_TRUE(Trace(Model, FVector(-100, 0, 50), FVector(100, 0, 50), FVector(17, 17, 39)));
            const auto IsPicture = [&](const FBspNode& Node)
            { return (Model->Surfs(Node.iSurf).PolyFlags & PF_Masked) && Node.iZone[0] && Node.iZone[1]; };
            EXPECT_TRUE(std::any_of(Model->Nodes.begin(), Model->Nodes.end(), IsPicture))
                << Flags << " " << X;
        }
}

// Users can select only the two visible sides of a window pane, and make these translucent. The room behind the pane must
// be visible then.
TEST_F(FZonesTest, EdgesOfWindowPanesNeedntBeTransparent)
{
    for (const DWORD Flags : {PF_Translucent, EPolyFlags(0)})
    {
        Brushes.Empty();
        Cut(MakeBox(FVector(-200, -200, 0), FVector(-10, 200, 200)));
        Cut(MakeBox(FVector(10, -200, 0), FVector(200, 200, 200)));
        Cut(MakeBox(FVector(-10, -50, 0), FVector(10, 50, 100)));
        Add(MakeBox(FVector(-2, -50, 0), FVector(2, 50, 100)), PF_Semisolid);
        for (FPoly& Poly : Brushes.Last().Polys)
            if (Poly.Normal.X != 0)
                Poly.PolyFlags |= Flags;
        EXPECT_EQ(Build()->NumZones, Flags ? 2 : 3);
    }
}

TEST_F(FZonesTest, OpenSpaceHasAZoneInAnyCase)
{
    FBuildOptions Options;
    Options.SeparatesZones = 0;
    UModel* Model = BuildCorridor(3, Options);
    EXPECT_EQ(Model->NumZones, 2);
    EXPECT_EQ(ZoneAt(Model, FVector(50, 0, 50)), 1);
    EXPECT_EQ(ZoneAt(Model, FVector(250, 0, 50)), 1);
    EXPECT_EQ(ZoneAt(Model, FVector(50, 0, 150)), 0);
}

TEST_F(FZonesTest, TheLastZonesShareANumberWhenThereAreTooMany)
{
    UModel* Model = BuildCorridor(70);
    EXPECT_EQ(Model->NumZones, MAX_ZONES);
    EXPECT_THAT(Log.Of(NAME_Warning),
                testing::ElementsAre("70 zones are too many: the last ones share number 63"));
    std::set<INT> Zones;
    for (INT i = 0; i < 70; i++)
        Zones.insert(ZoneAt(Model, FVector(50 + 100 * i, 0, 50)));
    EXPECT_EQ(Zones.size(), 63u);
    EXPECT_FALSE(Zones.contains(0));
}

// Builds sixteen rooms with doorways that aren't in line. Each room is a zone. If a free line connects two
// points in different rooms, the level must store that the two zones are visible from each other. The first
// and the last room are in opposite corners, and no line passes through all the doorways between them. So
// these two zones must not count as visible from each other.
TEST_F(FZonesTest, ZonesThatSeeEachOtherKnowIt)
{
    constexpr INT NumRooms = 4;
    constexpr FLOAT Size = 256;
    for (INT X = 0; X < NumRooms; X++)
        for (INT Y = 0; Y < NumRooms; Y++)
        {
            const FVector Corner(X * Size, Y * Size, 0);
            Cut(MakeBox(Corner + FVector(8, 8, 0), Corner + FVector(Size - 8, Size - 8, 128)));
            const FLOAT Door = 40 + 37 * ((X + 2 * Y) % 4);
            const auto AddDoor = [&](const FVector& Along, const FVector& Across)
            {
                const FVector Middle = Corner + Across * Size + Along * Door;
                Cut(MakeBox(Middle - Across * 8, Middle + Across * 8 + Along * 48 + FVector(0, 0, 96)));
                const FVector Low = Middle - Along * 10 - FVector(0, 0, 10), Side = Along * 68, Up(0, 0, 116);
                Add(Prism({Low, Low + Side, Low + Side + Up, Low + Up}, FVector(0.f)),
                    PF_NotSolid | PF_Portal | PF_Invisible);
            };
            if (X + 1 < NumRooms)
                AddDoor(FVector(0, 1, 0), FVector(1, 0, 0));
            if (Y + 1 < NumRooms)
                AddDoor(FVector(1, 0, 0), FVector(0, 1, 0));
        }
    UModel* Model = Build();
    ASSERT_EQ(Model->NumZones, NumRooms * NumRooms + 1);

    const auto CanSee = [&](INT From, INT To) { return (Model->Zones[From].Visibility >> To & 1) != 0; };
    const auto GetRandomLocation = []
    { return FVector(appFrand(9, 1015), appFrand(9, 1015), appFrand(1, 127)); };
    INT NumClear = 0;
    for (INT i = 0; i < 20000; i++)
    {
        const FVector A = GetRandomLocation(), B = GetRandomLocation();
        const INT ZoneA = ZoneAt(Model, A), ZoneB = ZoneAt(Model, B);
        if (!ZoneA || !ZoneB || ZoneA == ZoneB || !Model->FastLineCheck(A, B))
            continue;
        NumClear++;
        ASSERT_TRUE(CanSee(ZoneA, ZoneB)) << A.X << " " << A.Y << " to " << B.X << " " << B.Y;
    }
    EXPECT_GT(NumClear, 50);
    const INT First = ZoneAt(Model, FVector(128, 128, 64)), Last = ZoneAt(Model, FVector(900, 900, 64));
    EXPECT_TRUE(CanSee(First, ZoneAt(Model, FVector(384, 128, 64))));
    EXPECT_FALSE(CanSee(First, Last) || CanSee(Last, First));
}
