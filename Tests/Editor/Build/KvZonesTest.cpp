/*
 * Builds a straight corridor from brushes and checks how portals divide its open space into
 * numbered zones. The tests look up the zone at the middle of each part, at X = 50, 150, 250 and
 * so on. Number 0 stands for solid space, so three parts give four zones.
 */
#include <set>
#include "KvWorldFixture.h"

// A corridor along X, parted by portals every 100 units
class FZonesTest : public FWorldTest
{
protected:
    UModel* BuildCorridor(INT NumParts, const FBuildOptions& Options = {})
    {
        Cut(MakeBox(FVector(0, -50, 0), FVector(100 * NumParts, 50, 100)));
        for (INT i = 1; i < NumParts; i++)
        {
            const FLOAT X = 100 * i;
            // The sheet reaches 10 units beyond the corridor on each side, so no gap is left
            // around it that would join the two parts.
            Add(Prism({FVector(X, -60, -10), FVector(X, 60, -10), FVector(X, 60, 110), FVector(X, -60, 110)},
                      FVector(0.f)),
                PF_NotSolid | PF_Portal | PF_Invisible);
        }
        UModel* Model = new (Package) UModel(nullptr, 0);
        BuildModel(Model, Brushes, Options);
        return Model;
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
    // Bits 1 to 3 are set: the middle zone connects to itself and to both neighbours, whichever
    // numbers they got.
    EXPECT_EQ(Model->Zones[Zones[1]].Connectivity, 0b1110);

    // Each wall, and each portal on both sides
    for (const FBspNode& Node : Model->Nodes)
    {
        // Steps one normal from the centre of the polygon to either side. Behind a solid wall the
        // zone must be 0.
        FVector Centre(0.f);
        for (INT i = 0; i < Node.NumVertices; i++)
            Centre += Model->Points(Model->Verts(Node.iFirstVert + i).iPoint) / Node.NumVertices;
        EXPECT_EQ(Node.iZone[1], ZoneAt(Model, Centre + FVector(Node.Plane)));
        EXPECT_EQ(Node.iZone[0],
                  Node.NodeFlags & NF_NotSolid ? ZoneAt(Model, Centre - FVector(Node.Plane)) : 0);
    }
}

TEST_F(FZonesTest, OpenSpaceHasAZoneInAnyCase)
{
    FBuildOptions Options;
    Options.bZones = 0;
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
    // Numbers 1 to 62 go to one part each, and the remaining 8 of the 70 parts share 63.
    EXPECT_EQ(Zones.size(), 63u);
    EXPECT_FALSE(Zones.contains(0));
}
