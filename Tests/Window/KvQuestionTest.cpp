// Message boxes with questions, the ways to close them, and the window that they belong to.

#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

TEST_F(FWindowTest, LeavingAQuestionMeansNoWhereItCanBeLeft)
{
    Run(
        []
        {
            const auto Ask = [](EMessageBox Kind)
            { return GDesktop->MessageBox(TEXT("Save?"), TEXT("Map"), Kind); };
            const auto Close = [](const FUser&) { QApplication::activeModalWidget()->close(); };
            const auto Escape = [](const FUser&) { FUser::Key("Esc"); };
            for (const EMessageBox Kind : {MESSAGEBOX_YesNo, MESSAGEBOX_OkCancel})
            {
                FUser::InNextDialog(Close);
                FUser::InNextDialog(Escape);
                FUser::InNextDialog([](const FUser&) { FUser::Key("Return"); });
                EXPECT_FALSE(Ask(Kind));
                EXPECT_FALSE(Ask(Kind));
                EXPECT_TRUE(Ask(Kind));
            }
            FUser::InNextDialog(
                [&](const FUser& Question)
                {
                    Close(Question);
                    Escape(Question);
                    EXPECT_TRUE(QApplication::activeModalWidget());
                    Question.PressText("Yes");
                });
            EXPECT_TRUE(Ask(MESSAGEBOX_MustAnswer));
        });
}

// When a dialog closes, the desktop activates the window that the dialog belongs to. This must be the window
// in which the user was typing, even if the main window has opened the dialog.
TEST_F(FWindowTest, DialogsBelongToTheWindowInUse)
{
    Run(
        []
        {
            WWindow Main, Script;
            Main.PerformCreateWindowEx(TEXT("Main"), WS_Visible, 0, 0, 200, 100);
            Script.PerformCreateWindowEx(TEXT("Script"), WS_Visible, 0, 0, 200, 100, Main.hWnd);
            PumpMessages();
            const auto ExpectDialog = [&](const char* Button)
            {
                FUser::InNextDialog(
                    [=, &Script](const FUser& Dialog)
                    {
                        EXPECT_EQ(QApplication::activeModalWidget()->parentWidget(),
                                  FUser(Script).GetWindow());
                        Dialog.PressText(Button);
                    });
            };
            ExpectDialog("Cancel");
            AskForFile(&Main, {});
            // The next ones open before the desktop has activated a window again.
            for (INT i = 0; i < 2; i++)
            {
                ExpectDialog("OK");
                GDesktop->MessageBox(TEXT("Saved"), TEXT("Map"), MESSAGEBOX_Note);
            }
        });
}
