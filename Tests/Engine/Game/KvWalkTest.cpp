// The sample game from its beginning to its end. A guide plays it as Wyldmoor.walk tells, and his input is recorded. Another
// process plays that back and makes a sheet of pictures, one of each place.

#include <map>

#include "KvGameFixture.h"
#include "KvGuide.h"
#include "KvInProcess.h"
#include "KvSheet.h"

class FWalkTest : public FGameTest
{
protected:
    UBOOL IsBurning() const
    {
        for (const AActor* Actor : Game->GLevel->Actors)
            if (Actor && appStricmp(Actor->GetName(), TEXT("Fire")) == 0)
                return Actor->LightBrightness > 0;
        return 0;
    }

    // Tells the frames of all places and that of the burning beacon.
    void Record()
    {
        std::ofstream Places(Scratch / "Places");
        FGuide Guide(Game, [this](FLOAT Seconds) { TickUnseen(Seconds); });
        Guide.OnPlace = [&](const std::string& Name)
        { Places << Game->InputReplay.GetFrameNum() << " " << Name << "\n"; };
        std::ifstream Text(WALK);
        EXPECT_EQ(Guide.Follow({std::istreambuf_iterator<char>(Text), {}}), "");
    }
    void Replay()
    {
        constexpr INT SizeX = 480, SizeY = 360;
        Viewport->CloseWindow();
        Viewport->OpenWindow(0, 0, SizeX, SizeY, INDEX_NONE, INDEX_NONE);
        FPictureSheet Sheet(4, SizeX, SizeY);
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
            Sheet.Add(Viewport);
        }
        EXPECT_TRUE(FirstFire);
        EXPECT_TRUE(Sheet.Save(SHEET));
    }
};

TEST_F(FWalkTest, TheBeaconBurnsAgain)
{
    EXPECT_EQ(StatusOf([&] { Play(u"Wyldmoor -RECORD=Walk", [&] { Record(); }); }), 0);
    Play(u"-REPLAY=Walk", [&] { Replay(); });
}
