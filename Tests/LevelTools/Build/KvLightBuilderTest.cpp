#include <set>
#include "KvLevelFixture.h"
#include "World/KvMoversInModel.h"

class FLightTest : public FLevelTest
{
protected:
    AActor* AddLight(const FVector& Location, UBOOL IsSpecialLit = 0)
    {
        AActor* Light = Add(Location);
        Light->bStatic = 1;
        Light->LightType = LT_Steady;
        Light->LightRadius = 20;
        Light->bSpecialLit = IsSpecialLit;
        return Light;
    }
    INT FindSurf(const FVector& Start, const FVector& End)
    {
        const auto Hit = Trace(Level->Model, Start, End);
        return Hit ? Level->Model->Nodes(Hit->Item).iSurf : INDEX_NONE;
    }
    // Returns how much of the light arrives at the point of the surface's light map nearest to Location, or
    // -1 if the surface has no light map for this light.
    INT GetShareAt(const AActor* Wanted, INT iSurf, const FVector& Location)
    {
        const UModel& Model = *Level->Model;
        const FLightMapIndex* Index = Model.GetLightMapIndex(iSurf);
        if (!Index)
            return -1;
        const FVector Point = Location.TransformPointBy(Model.GetLightGrid(iSurf));
        EXPECT_NEAR(Point.Z, 0, 0.1);
        AActor* Light;
        for (INT i = 0; const BYTE* Shares = Model.GetLight(*Index, i, Light); i++)
            if (Light == Wanted)
                return Shares[appRound(Point.Y) * Index->IndexU + appRound(Point.X)];
        return -1;
    }
};

TEST_F(FLightTest, LightArrivesWhereNothingIsInBetween)
{
    AActor* Light = AddLight(FVector(-300, 0, 200));
    AActor* Special = AddLight(FVector(-300, 0, 100), 1);
    BuildLights(Level);
    const INT Floor = FindSurf(FVector(-300, 0, 200), FVector(-300, 0, -100));
    const FVector Below(-300, 0, 0), Aside(-300, 400, 0), BehindWall(100, 300, 0), BehindDoorway(40, 0, 0);
    EXPECT_NEAR(GetShareAt(Light, Floor, Below), 255 * 0.6875 * 0.6875, 5);
    EXPECT_GT(GetShareAt(Light, Floor, Below), GetShareAt(Light, Floor, Aside));
    EXPECT_GT(GetShareAt(Light, Floor, Aside), 0);
    EXPECT_EQ(GetShareAt(Light, Floor, BehindWall), 0);
    EXPECT_GT(GetShareAt(Light, Floor, BehindDoorway), 0);
    EXPECT_EQ(GetShareAt(Special, Floor, Below), -1);
}

// Two rooms touch the plane X = 0 from both sides. A lamp is exactly on this wall of its room, or in the corner below
// the ceiling.
TEST_F(FLightTest, ALampExactlyOnAWallLightsItsRoom)
{
    for (const FLOAT Side : {-1.f, 1.f})
        for (const FLOAT Z : {200.f, 256.f})
        {
            Brushes.Empty();
            Cut(MakeBox(FVector(-200, 0, 0), FVector(0, 200, 256)));
            Cut(MakeBox(FVector(0, 300, 0), FVector(200, 500, 256)));
            BuildModel(Level->Model, Brushes);
            const FLOAT Y = Side < 0 ? 100 : 400;
            AActor* Light = AddLight(FVector(0, Y, Z));
            BuildLights(Level);
            const FVector Below(Side * 50, Y, 0);
            const INT Floor = FindSurf(Below + FVector(0, 0, 100), Below - FVector(0, 0, 100));
            EXPECT_GT(GetShareAt(Light, Floor, Below), 0) << Side << " " << Z;
            Level->Actors.RemoveItem(Light);
        }
}

// Invisible collision hulls and window panes are semisolid. Light passes through them.
TEST_F(FLightTest, TransparentSolidsCastNoShadow)
{
    for (const DWORD PolyFlags : {PF_Invisible, PF_Translucent, EPolyFlags(0)})
    {
        Brushes.Empty();
        CutRoom();
        Add(MakeBox(FVector(-50, -50, 50), FVector(50, 50, 60)), PF_Semisolid | PolyFlags);
        BuildModel(Level->Model, Brushes);
        AActor* Light = AddLight(FVector(0, 0, 200));
        BuildLights(Level);
        const INT Floor = FindSurf(FVector(0, 0, 40), FVector(0, 0, -40));
        EXPECT_EQ(GetShareAt(Light, Floor, FVector(0, 0, 0)) > 0, PolyFlags != 0) << PolyFlags;
        Level->Actors.RemoveItem(Light);
    }
}

// All points of a lit slope must get light, even at its edges: a surface casts no shadow on itself.
TEST_F(FLightTest, SurfacesDontShadeThemselves)
{
    Add(Prism({FVector(-400, -200, 0), FVector(-100, -200, 0), FVector(-100, -200, 77)}, FVector(0, 333, 0)));
    BuildModel(Level->Model, Brushes);
    AActor* Light = AddLight(FVector(-300, 0, 200));
    BuildLights(Level);
    const INT Slope = FindSurf(FVector(-200, 0, 200), FVector(-200, 0, 0));
    const FLightMapIndex* Index = Level->Model->GetLightMapIndex(Slope);
    ASSERT_TRUE(Index);
    AActor* Found;
    const BYTE* Shares = Level->Model->GetLight(*Index, 0, Found);
    ASSERT_EQ(Found, Light);
    for (INT i = 0; i < Index->IndexU * Index->IndexV; i++)
        EXPECT_GT(Shares[i], 0);
}

// The side of a thin step is narrower than the distance that the points of a light map keep from edges.
TEST_F(FLightTest, ThinStepsAreLit)
{
    for (const FLOAT Height : {1.f, 0.5f})
        for (const FLOAT Middle : {Height / 2, 256 - Height / 2}) // on the floor, and below the ceiling
        {
            Brushes.Empty();
            CutRoom();
            const FVector Centre(0, 0, Middle), Extent(200, 200, Height / 2);
            Add(MakeBox(Centre - Extent, Centre + Extent));
            BuildModel(Level->Model, Brushes);
            for (const FVector& Out :
                 {FVector(1, 0, 0), FVector(-1, 0, 0), FVector(0, 1, 0), FVector(0, -1, 0)})
            {
                AActor* Light = AddLight(Out * 300 + FVector(0, 0, 128));
                BuildLights(Level);
                const INT Side = FindSurf(Centre + Out * 300, Centre);
                EXPECT_GT(GetShareAt(Light, Side, Centre + Out * 200), 0)
                    << Middle << " " << Out.X << " " << Out.Y;
                Level->Actors.RemoveItem(Light);
            }
        }
}

// A lamp near the floor lights only the upper edge of a shallow pit's side. This side is lower than the usual distance
// between two points of a light map.
TEST_F(FLightTest, TheEdgesOfSmallSurfacesHaveTheirOwnLight)
{
    Brushes.Empty();
    CutRoom();
    Cut(MakeBox(FVector(0, -100, -16), FVector(64, 100, 0)));
    BuildModel(Level->Model, Brushes);
    AActor* Light = AddLight(FVector(-200, 0, 10));
    BuildLights(Level);
    const INT Side = FindSurf(FVector(32, 0, -8), FVector(100, 0, -8));
    EXPECT_GT(GetShareAt(Light, Side, FVector(64, 0, -1)), 0);
    EXPECT_EQ(GetShareAt(Light, Side, FVector(64, 0, -15)), 0);
}

// The points of a light map in solid space take the light of the nearest open place. Otherwise these floors would be almost
// black, although a lamp is right above: below a flat roof, between two crates, and on a step that other steps cover.
TEST_F(FLightTest, SolidSpaceDoesntDarkenTheFloorBesideIt)
{
    const struct
    {
        std::function<void()> Build;
        FVector Point;
    } Floors[] = {
        {[this] {
             Cut(Prism({FVector(-300, -99, 0), FVector(300, -99, 0), FVector(0, -99, 150)},
                       FVector(0, 198, 0)));
         },
         FVector(-297, 0, 0)},
        {[this]
         {
             CutRoom().Add(MakeBox(FVector(-200, -100, 0), FVector(3, 100, 60)));
             Add(MakeBox(FVector(23, -100, 0), FVector(200, 100, 60)));
         },
         FVector(13, 0, 0)},
        {[this]
         {
             CutRoom();
             for (INT i = 0; i < 3; i++)
                 Add(MakeBox(FVector(16 * i, -100, 0), FVector(48, 100, 8 * (i + 1))));
         },
         FVector(30, 0, 16)},
    };
    for (const auto& Floor : Floors)
    {
        Brushes.Empty();
        Floor.Build();
        BuildModel(Level->Model, Brushes);
        AActor* Light = AddLight(FVector(Floor.Point.X / 2, 0, 60));
        BuildLights(Level);
        const INT iSurf = FindSurf(Floor.Point + FVector(0, 0, 1), Floor.Point - FVector(0, 0, 1));
        for (const FLOAT Offset : {-16.f, 0.f, 16.f}) // all points of the light map that are blended here
            EXPECT_GT(GetShareAt(Light, iSurf, Floor.Point + FVector(Offset, 0, 0)), 20)
                << Floor.Point.X << " " << Offset;
        Level->Actors.RemoveItem(Light);
    }
}

// A shelf on a wall covers points of the wall's light map. Brushes elsewhere that end at the same heights don't change its
// light.
TEST_F(FLightTest, BrushesElsewhereDontChangeTheLight)
{
    AActor* Light = AddLight(FVector(300, 0, 230));
    std::set<INT> Shares;
    for (const UBOOL HasBoxesBelow : {0, 1})
        for (const UBOOL HasBoxesAbove : {0, 1})
        {
            Brushes.Empty();
            CutRoom();
            for (const FLOAT X : {-400.f, -200.f, 0.f, 200.f})
                for (const FLOAT Y : {-400.f, 300.f})
                {
                    if (HasBoxesBelow)
                        Add(MakeBox(FVector(X, Y, 0), FVector(X + 100, Y + 100, 80)));
                    if (HasBoxesAbove)
                        Add(MakeBox(FVector(X, Y, 112), FVector(X + 100, Y + 100, 256)));
                }
            Add(MakeBox(FVector(400, -200, 80), FVector(512, 200, 112)));
            BuildModel(Level->Model, Brushes);
            BuildLights(Level);
            const INT Wall = FindSurf(FVector(500, 0, 150), FVector(520, 0, 150));
            Shares.insert(GetShareAt(Light, Wall, FVector(512, 0, 96)));
        }
    EXPECT_EQ(Shares.size(), 1);
}

// A ramp that moves was stretched to eight times its length. It gets the same light as a ramp that was built so long.
TEST_F(FLightTest, StretchedMoversAreLitByTheirRealSlope)
{
    AActor* Light = AddLight(FVector(-250, 250, 150));
    INT Shares[2];
    for (const UBOOL IsStretched : {0, 1})
    {
        const FLOAT Length = IsStretched ? 20 : 160;
        AMover* Ramp = Add<AMover>(FVector(-300, 200, 0));
        UModel* Model = new (Package) UModel(Ramp, 1);
        Model->Polys->PolyArray +=
            Prism({FVector(0, 0, 0), FVector(Length, 0, 0), FVector(Length, 0, 80)}, FVector(0, 100, 0));
        BuildMover(Ramp);
        Ramp->KeyBase = Ramp->Location = FVector(-300, 200, 0);
        if (IsStretched)
            Ramp->BrushScale.Scale.X = 8;
        BuildLights(Level);
        const FMoversInModel Movers(Level);
        const FVector Slope(-220, 250, 40);
        Shares[IsStretched] =
            GetShareAt(Light, FindSurf(Slope + FVector(0, 0, 50), Slope - FVector(0, 0, 20)), Slope);
        Level->Actors.RemoveItem(Ramp);
    }
    EXPECT_GT(Shares[0], 0);
    EXPECT_NEAR(Shares[0], Shares[1], 25); // the points of a stretched light map are farther apart
}

TEST_F(FLightTest, AHugeSurfaceGetsACoarseGrid)
{
    Add(MakeBox(FVector(-64, -64, 1000), FVector(64, 64, 4e11f)));
    BuildModel(Level->Model, Brushes);
    BuildLights(Level);
    for (const FLightMapIndex& Index : Level->Model->LightMap)
        EXPECT_TRUE(Index.IndexU > 0 && Index.IndexV > 0);
}

// A shutter below a lamp is shown open in the editor, but casts its shadow where it is closed, also at the level's origin.
TEST_F(FLightTest, MoversCastTheirShadowFromTheChosenKey)
{
    AActor* Light = AddLight(FVector(-300, 0, 200));
    AMover* Shutter = Add<AMover>(FVector(0, 0, 0));
    UModel* Model = new (Package) UModel(Shutter, 1);
    Model->Polys->PolyArray += MakeBox(FVector(-340, -40, 100), FVector(-260, 40, 110));
    BuildMover(Shutter);
    Shutter->Location = Shutter->KeyOffsets[1] = Shutter->MoveFromPos = FVector(0, 150, 0);
    Shutter->TargetKey = 1;
    BuildLights(Level);
    const INT Floor = FindSurf(FVector(-300, 0, 50), FVector(-300, 0, -100));
    EXPECT_EQ(GetShareAt(Light, Floor, FVector(-300, 0, 0)), 0);
    EXPECT_GT(GetShareAt(Light, Floor, FVector(-300, 150, 0)), 0);
}

TEST_F(FLightTest, AMoverTakesItsLightAlong)
{
    AActor* Light = AddLight(FVector(-300, 0, 100));
    AMover* Door = AddDoor(FVector(0, 0, 64), FVector(48, 8, 64));
    BuildLights(Level);
    const FMoversInModel Movers(Level);
    const auto FaceAt = [&](const FVector& Point)
    { return FindSurf(Point - FVector(100, 0, 0), Point + FVector(100, 0, 0)); };
    const FVector Face(-8, 30, 20), Movement(-100, 0, 0);
    const INT Share = GetShareAt(Light, FaceAt(Face), Face);
    EXPECT_GT(Share, 0);
    Door->Location += Movement;
    Level->BrushTracker->Update(Door);
    EXPECT_EQ(GetShareAt(Light, FaceAt(Face + Movement), Face + Movement), Share);
}
