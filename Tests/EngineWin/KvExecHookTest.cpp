// Tests the console commands that open windows.

#include "KvEngineWin.h"
#include "KvWindowFixture.h"

// The player has typed the command before. Since then, he has clicked the game, or minimised the log window.
TEST_F(FWindowTest, ShowLogBringsTheLogToTheFront)
{
    Run(
        []
        {
            WWindow Game;
            Game.PerformCreateWindowEx(TEXT("Game"), WS_Visible, 0, 0, 200, 200);
            WLog Log(TEXT("Game.log"), TEXT("GameLog"));
            GLogWindow = &Log;
            Log.OpenWindow(0);
            for (const UBOOL IsMinimized : {0, 1})
            {
                Game.BringWindowToTop();
                Log.SetMinimized(IsMinimized);
                PumpMessages();
                FExecHook().Exec(TEXT("ShowLog"), *GLog);
                PumpMessages();
                EXPECT_TRUE(Log.HasFocus());
                EXPECT_FALSE(Log.IsMinimized());
            }
        });
}
