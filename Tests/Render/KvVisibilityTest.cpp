#include "Actor/KvZoneInfo.h"
#include "KvPictureFixture.h"

// A hall with two doorways, which are portals, and a room behind each of them
class FVisibilityTest : public FPictureTest
{
protected:
    FVisibilityTest()
    {
        CutRoom();
        for (const FLOAT Side : {-1.f, 1.f})
        {
            const auto Box = [&](FLOAT X1, FLOAT X2, FLOAT Y, FLOAT Height) {
                Cut(MakeBox(FVector(Min(Side * X1, Side * X2), -Y, 0),
                            FVector(Max(Side * X1, Side * X2), Y, Height)));
            };
            Box(512, 576, 64, 128);
            Box(576, 1024, 400, 256);
            Add(Prism({FVector(Side * 544, -64, 0), FVector(Side * 544, 64, 0), FVector(Side * 544, 64, 128),
                       FVector(Side * 544, -64, 128)},
                      FVector(0.f)),
                PF_NotSolid | PF_Portal | PF_Invisible);
        }
        BuildModel(Level->Model, Brushes);
    }
    INT ZoneOf(const FVector& Point) { return ZoneAt(Level->Model, Point); }
};

TEST_F(FVisibilityTest, SeesThroughPortalsOnly)
{
    const FVector Hall(0, 0, 64), Left(-800, 0, 64), Right(800, 0, 64);
    const auto Sees = [&](const FVector& From, INT Yaw)
    {
        FSceneNode Frame;
        Frame.Viewport = Viewport;
        Frame.X = 64, Frame.Y = 48;
        FVector Location = From;
        FRotator Rotation(0, Yaw, 0);
        Frame.ComputeRenderCoords(Location, Rotation);
        FVisibility Visibility(Frame, *Level);
        Visibility.Walk([](const FSeenPolygon&) {});
        std::string Seen;
        for (const auto& [Name, Place] : {std::pair("H", Hall), {"L", Left}, {"R", Right}})
            if (Visibility.IsZoneSeen(ZoneOf(Place)))
                Seen += Name;
        return Seen;
    };
    EXPECT_EQ(Sees(Hall, 0), "HR");
    EXPECT_EQ(Sees(Hall, 32768), "HL");
    EXPECT_EQ(Sees(Hall, 16384), "H");
    // From the left room, the camera looks through both doorways: into the hall, and into the right room
    // behind it.
    EXPECT_EQ(Sees(Left, 0), "HLR");
    EXPECT_EQ(Sees(FVector(-800, 390, 64), 0), "L");
    // Looks past the door frame into a corner of the hall.
    EXPECT_EQ(Sees(FVector(-800, 300, 64), 65536 - 3600), "HL");
}

// The viewer walks through the right doorway. The picture must have no gaps, wherever the eye is. This also
// holds if warp zones join the two doorways: the hall is then seen through the other one.
TEST_F(FVisibilityTest, TheWayThroughADoorIsNeverBlack)
{
    for (const UBOOL HasWarps : {0, 1})
    {
        AWarpZoneInfo* Warps[2];
        for (INT i = 0; i < 2 && HasWarps; i++)
        {
            const FLOAT Side = i ? 1.f : -1.f;
            Warps[i] = new (Package) AWarpZoneInfo;
            Warps[i]->XLevel = Level;
            Warps[i]->WarpFrame = FCoords(FVector(Side * 544, 0, 64), FVector(-Side, 0, 0),
                                          FVector(0, -Side, 0), FVector(0, 0, 1));
            Level->Model->Zones[ZoneOf(FVector(Side * 800, 0, 64))].ZoneActor = Warps[i];
        }
        if (HasWarps)
        {
            Warps[0]->OtherZone = Warps[1];
            Warps[1]->OtherZone = Warps[0];
        }
        for (const FLOAT X : {540.f, 543.f, 543.5f, 543.9f, 544.f, 544.1f, 545.f})
            for (const INT Yaw : {0, 3000, 32768})
            {
                DrawView(FVector(X, 0, 64), FRotator(0, Yaw, 0));
                INT NumBlack = 0;
                for (INT i = 0; i < 64 * 48; i++)
                    NumBlack += GetPixel(i % 64, i / 64) == 0;
                EXPECT_EQ(NumBlack, 0) << X << ", " << Yaw << ", " << HasWarps;
            }
    }
}

TEST_F(FVisibilityTest, PlainViewsTellZonesAndNodesApart)
{
    Viewport->Actor->RendMap = VIEW_Zones;
    DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
    const DWORD Wall = GetPixel(10, 24), Beyond = GetPixel(32, 24);
    EXPECT_NE(Wall, Beyond);
    EXPECT_EQ(GetPixel(54, 24), Wall);
    Viewport->Actor->RendMap = VIEW_BspCuts;
    DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
    EXPECT_NE(GetPixel(32, 47), GetPixel(32, 24));
    for (INT Y = 0; Y < 48; Y++)
        for (INT X = 0; X < 64; X++)
            ASSERT_NE(GetPixel(X, Y), 0u) << X << ", " << Y;
}
