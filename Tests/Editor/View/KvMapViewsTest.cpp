// Tests what the editor's views show after another level was opened.

#include "KvEditorViewTest.h"
#include "KvMathTest.h"

using FMapViewsTest = FEditorViewTest;

TEST_F(FMapViewsTest, ViewsBeginAtThePlayerStartAndStayWhenTheLevelIsReloaded)
{
    const FVector Start = FindActor(TEXT("PlayerStart"))->Location, Place(-40, 0, 90);
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Light; ACTOR DELETE"));
    Editor->ClickLocation.Z = 200;
    View->Actor->Location = Place;
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; MAP NEW; MAP LOAD FILE=@Map.kvnr"));
    EXPECT_THAT(View->Actor->Location, IsNear(Start));
    View->Actor->Location = Place;
    // An actor that is added in the top view is level with the player start, because nothing was clicked yet.
    Click(View, FVector(20, 20, 0));
    Run(TEXT("ACTOR ADD CLASS=Light"));
    EXPECT_NEAR(FindActor(TEXT("Light"))->Location.Z, Start.Z, 16);

    Run(TEXT("ACTOR SELECT OFCLASS CLASS=PlayerStart; ACTOR DELETE"));
    View->Actor->ViewZoom = 1234;
    Editor->RunWithoutLevel([] {}); // closes and reopens the level, as compiling classes does
    EXPECT_THAT(View->Actor->Location, IsNear(Place));
    EXPECT_EQ(View->Actor->ViewZoom, 1234);
}

// After a build, surfaces have new numbers. A wall must not get the stored light of another wall of the same
// size.
TEST_F(FMapViewsTest, ARoomKeepsItsLightWhileAnotherOneIsBuilt)
{
    UViewport* Room = AddView(VIEW_Lit, FVector(-200, 250, 100));
    Room->Actor->ShowFlags = SHOW_PlayersView;
    const auto LookRound = [&]
    {
        std::vector<BYTE> Picture;
        for (const INT Yaw : {0, 16384, 32768, 49152})
        {
            Room->Actor->Rotation.Yaw = Yaw;
            Editor->Draw(Room, 1, nullptr, nullptr);
            Picture.insert(Picture.end(), Room->ScreenPointer,
                           Room->ScreenPointer + 4 * Room->SizeX * Room->SizeY);
        }
        return Picture;
    };
    const std::vector<BYTE> Before = LookRound();
    const auto CountChangedPixels = [&]
    {
        INT Count = 0;
        const std::vector<BYTE> Now = LookRound();
        for (size_t i = 0; i < Now.size(); i++)
            Count += std::abs(Now[i] - Before[i]) > 2;
        return Count;
    };
    // A few pixels may differ, because a rebuild can split the walls at other places.
    const INT Few = INT(Before.size()) / 1000;
    SetBox(FVector(-2000, -512, 0), FVector(-976, 512, 256));
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_LE(CountChangedPixels(), Few);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_LE(CountChangedPixels(), Few);
}
