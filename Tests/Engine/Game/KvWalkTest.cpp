// Plays the sample game from beginning to end by the commands in Wyldmoor.walk, and records the input.
// Another process replays the recording, and saves an image that contains a picture of each place.

#include <map>

#include "KvGameFixture.h"
#include "KvGuide.h"
#include "KvInProcess.h"

class FWalkTest : public FGameTest
{
protected:
    UBOOL IsBurning() const
    {
        const AActor* Fire = Find(TEXT("Fire"));
        return Fire && Fire->LightBrightness > 0;
    }

    // Saves all pictures in one image file, four in each row.
    UBOOL SaveOverview(const TArray<TArray<FColor>>& Pictures)
    {
        constexpr INT Columns = 4;
        const INT SizeX = Viewport->ThumbnailX, SizeY = Viewport->ThumbnailY;
        Viewport->ThumbnailX = SizeX * Columns;
        Viewport->ThumbnailY = SizeY * ((Pictures.Num() + Columns - 1) / Columns);
        Viewport->Thumbnail.Empty();
        for (INT Y = 0; Y < Viewport->ThumbnailY; Y++)
            for (INT X = 0; X < Viewport->ThumbnailX; X++)
            {
                const INT iPicture = Y / SizeY * Columns + X / SizeX;
                Viewport->Thumbnail.AddItem(Pictures.IsValidIndex(iPicture)
                                                ? Pictures(iPicture)(Y % SizeY * SizeX + X % SizeX)
                                                : FColor(0, 0, 0, 0));
            }
        return Viewport->SaveThumbnail(*appFromHostPath(SHEET), 0);
    }

    // Plays the game. For each place that the player reaches, writes the frame's number and the place's name
    // to the file "Places".
    void Record()
    {
        std::ofstream Places(Scratch / "Places");
        FGuide Guide(Game, [this](FLOAT Seconds) { TickUnseen(Seconds); });
        Guide.OnPlace = [&](const std::string& Name)
        { Places << Game->InputReplay.GetFrameNum() << " " << Name << "\n"; };
        std::ifstream Text(WALK);
        EXPECT_EQ(Guide.RunCommands({std::istreambuf_iterator<char>(Text), {}}), "");
    }
    void Replay()
    {
        constexpr INT SizeX = 480, SizeY = 360;
        Viewport->CloseWindow();
        Viewport->OpenWindow(0, 0, SizeX, SizeY, INDEX_NONE, INDEX_NONE);
        TArray<TArray<FColor>> Pictures;
        std::ifstream Places(Scratch / "Places");
        INT Frame, FirstFire = 0;
        for (std::string Name; Places >> Frame >> Name;)
        {
            while (Game->InputReplay.Replaying() && Game->InputReplay.GetFrameNum() < Frame)
            {
                TickUnseen(0);
                if (!FirstFire && IsBurning())
                    FirstFire = Game->InputReplay.GetFrameNum();
            }
            if (Name == "Beacon")
            {
                EXPECT_EQ(FirstFire, Frame);
            }
            Game->Draw(Viewport);
            ASSERT_TRUE(Viewport->MakeThumbnail(SizeX, SizeY, 1));
            Pictures.AddItem(Viewport->Thumbnail);
        }
        EXPECT_TRUE(FirstFire);
        EXPECT_TRUE(SaveOverview(Pictures));
    }
};

TEST_F(FWalkTest, TheBeaconBurnsAgain)
{
    EXPECT_EQ(GetWaitStatus([&] { Play(u"Wyldmoor -RECORD=Walk", [&] { Record(); }); }), 0);
    Play(u"-REPLAY=Walk", [&] { Replay(); });
}
