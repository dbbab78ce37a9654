// Message boxes with questions, and the ways to close them.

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
