// The script editor's text control: it must not change the texts that it shows, and its character positions
// must be the same as in the program's strings.

#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;

namespace
{
std::string ToText(const FTextRange& Range)
{
    return std::to_string(Range.Start) + "-" + std::to_string(Range.End);
}
} // namespace

TEST_F(FWindowTest, ATextComesOutOfItsEditorAsItWentIn)
{
    Run(
        []
        {
            WWindow Window;
            Window.PerformCreateWindowEx(TEXT("Script"), WS_Visible, 0, 0, 300, 200);
            WRichEdit Edit(&Window, 5);
            Edit.OpenWindow();
            Edit.MoveWindow(0, 0, 300, 200);

            const FString Text = TEXT("// Ж\u00A0ä\u2028\tend  \n\nclass Crate;\n");
            Edit.StreamTextIn(*Text);
            EXPECT_EQ(Edit.StreamTextOut(), *Text);
            Edit.StreamTextIn(TEXT("a\r\nb\rc"));
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("a\nb\nc"));

            // Scrolling to a line works before the window is shown.
            FString Lines;
            for (INT i = 0; i < 300; i++)
                Lines += FString::Printf(TEXT("Line %i\n"), i);
            Window.Show(0);
            Edit.StreamTextIn(*Lines);
            Edit.SetSelection(0, 0);
            Edit.ScrollToLine(120);
            Window.MoveWindow(0, 0, 300, 150);
            Window.Show(1);
            PumpMessages();
            EXPECT_EQ(Edit.GetTopLine(), 120);

            FTextRange Found = {0, 0};
            std::vector<std::string> Matches;
            while (Edit.FindText(TEXT("line 1"), Found.End, 90, 0, Found))
                Matches.push_back(ToText(Found));
            EXPECT_THAT(Matches, ElementsAre("7-13", "70-76",
                                             // the search finds only matches that end before position 90
                                             "78-84"));
            EXPECT_FALSE(Edit.FindText(TEXT("line 1"), 0, -1, 1, Found));
            EXPECT_FALSE(Edit.FindText(TEXT(""), 0, -1, 0, Found));
            Edit.SetSelection(70, 76);
            EXPECT_EQ(ToText(Edit.GetSelection()), "70-76");
            EXPECT_LE(Edit.GetTopLine(), 10);
        });
}

TEST_F(FWindowTest, OnlyTypingIsLimited)
{
    Run(
        []
        {
            WWindow Window;
            Window.PerformCreateWindowEx(TEXT("Script"), WS_Visible, 0, 0, 300, 200);
            WRichEdit Edit(&Window, 5);
            Edit.OpenWindow();
            Edit.MoveWindow(0, 0, 300, 200);
            Edit.SetFocus();
            PumpMessages();
            Edit.LimitTyping(5);
            FUser::TypeText("ab\ncdef");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("ab\ncd"));
            appClipboardCopy(TEXT("xyz"));
            Edit.SetSelection(0, 1);
            FUser::Key("Ctrl+V");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("xb\ncd"));
            FUser::Key("Ctrl+Z");
            FUser::Key("Ctrl+Y");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("xb\ncd"));

            // LimitUndo limits the number of undo steps. Replacing the whole text counts as one step.
            Edit.LimitTyping(100);
            Edit.LimitUndo(3);
            Edit.StreamTextIn(TEXT("1"));
            for (const char* Step : {"2", "3", "4", "5"})
            {
                Edit.SetSelection(0, -1);
                FUser::TypeText(Step);
            }
            for (INT i = 0; i < 5; i++)
                FUser::Key("Ctrl+Z");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("2"));
            FUser(Window).Press(5, Qt::RightButton);
            QWidget* Menu = QApplication::activePopupWidget();
            ASSERT_TRUE(Menu);
            EXPECT_FALSE(Menu->findChild<QAction*>(QStringLiteral("edit-undo"))->isEnabled());
            EXPECT_TRUE(Menu->findChild<QAction*>(QStringLiteral("edit-redo"))->isEnabled());
            Menu->close();
            // activates the window again: the offscreen display has no window manager that would do it
            Window.BringWindowToTop();
            FUser::Key("Ctrl+Y");
            FUser::Key("Ctrl+Y");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("4"));
            Edit.SetSelection(0, -1);
            FUser::TypeText("6");
            for (INT i = 0; i < 5; i++)
                FUser::Key("Ctrl+Z");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("2"));

            Edit.LimitTyping(5);
            Edit.StreamTextIn(TEXT("longer than five"));
            FUser::Key("Ctrl+Z"); // nothing to undo: loading a text has cleared the undo history
            FUser::TypeText("!");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("longer than five"));
            Edit.SetReadOnly(1);
            FUser::Key("Backspace");
            EXPECT_EQ(Edit.StreamTextOut(), TEXT("longer than five"));
        });
}
