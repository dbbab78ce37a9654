// Recorded games.

#include <gmock/gmock.h>

#include "KvGameFixture.h"
#include "KvInProcess.h"
#include "Net/KvDemo.h"

class FDemoTest : public FGameTest
{
protected:
    FString Exec(const FString& Command)
    {
        FStringOutputDevice Answer;
        EXPECT_TRUE(Viewport->Exec(*Command, Answer)) << appToUtf8(*Command);
        return FString(*Answer);
    }
    FString GetDemo() const { return appFromHostPath((Scratch / "Walk").c_str()); }
    void Play300Frames(std::vector<FVector>& Places)
    {
        EXPECT_THAT(appToUtf8(*Exec(TEXT("DEMOREC ") + GetDemo())), testing::HasSubstr("started"));
        for (INT i = 0; i < 300; i++)
        {
            if (i == 60 || i == 240)
                Game->InputEvent(Viewport, IK_Up, i == 60 ? IST_Press : IST_Release);
            if (i == 150)
                Game->InputEvent(Viewport, IK_Right, IST_Press);
            Tick();
            Places.push_back(Viewport->Actor->Location);
        }
    }
};

TEST_F(FDemoTest, AWalkPassesTheSamePlacesAtTheSameFrames)
{
    InProcess(
        [&]
        {
            Play(u"Wyldmoor",
                 [&]
                 {
                     Tick(30);
                     std::vector<FVector> Places;
                     Play300Frames(Places);
                     EXPECT_THAT(appToUtf8(*Exec(TEXT("DEMOPLAY Other"))), testing::HasSubstr("active"));
                     EXPECT_THAT(appToUtf8(*Exec(TEXT("STOPDEMO"))), testing::HasSubstr("(300 frames)"));
                     EXPECT_FALSE(Game->GLevel->DemoRecDriver);
                     EXPECT_GT((Places.back() - Places.front()).Size2D(), 100);
                     WriteFile("places", std::string(reinterpret_cast<const char*>(Places.data()),
                                                     Places.size() * sizeof(FVector)));
                 });
        });
    EXPECT_EQ(ReadFile("Walk.dem").substr(0, 12), std::string(12, '\0')); // frame 0, time 0

    const std::string Bytes = ReadFile("places");
    const FVector* Places = reinterpret_cast<const FVector*>(Bytes.data());
    Play(u"Entry",
         [&]
         {
             Exec(TEXT("DEMOPLAY ") + GetDemo() + TEXT("?noframecap"));
             INT NumCompared = 0;
             for (INT i = 0; i < 400 && (i < 100 || Game->GLevel != Game->GEntry); i++)
             {
                 Tick();
                 const UDemoRecDriver* Demo = Cast<UDemoRecDriver>(Game->GLevel->DemoRecDriver);
                 if (!Demo || Demo->DemoEnded || Demo->ServerConnection->State != USOCK_Open)
                     continue;
                 ASSERT_EQ(Viewport->Actor->XLevel, Game->GLevel);
                 const FVector Place = Places[Demo->FrameNum - 1];
                 ASSERT_LT((Viewport->Actor->Location - Place).Size(), 1) << Demo->FrameNum;
                 NumCompared++;
             }
             EXPECT_GT(NumCompared, 150);
             EXPECT_EQ(Game->GLevel, Game->GEntry); // it is over
         });
}

TEST_F(FDemoTest, ADamagedOneEndsWithAMessage)
{
    Play(u"Entry",
         [&]
         {
             const std::string Header(12, '\0');
             for (const std::string& Content :
                  {std::string(), std::string("abc"), Header, Header + "\xff\xff\xff\xff",
                   Header + std::string("\0\4\0\0", 4), Header + std::string("\1\0\0\0\1", 5)})
             {
                 WriteFile("Walk.dem", Content);
                 Viewport->Actor->ProgressLines[0].Empty();
                 Exec(TEXT("DEMOPLAY ") + GetDemo());
                 EXPECT_TRUE(Game->GPendingLevel);
                 Tick(3);
                 EXPECT_FALSE(Game->GPendingLevel);
                 EXPECT_NE(Viewport->Actor->ProgressLines[0], TEXT("")) << testing::PrintToString(Content);
             }
             EXPECT_THAT(appToUtf8(*Exec(TEXT("DEMOPLAY Nothing"))), testing::HasSubstr("failed"));
             EXPECT_FALSE(Game->GPendingLevel);
         });
}
