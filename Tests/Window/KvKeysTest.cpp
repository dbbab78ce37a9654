// Tests which window handles a key: first the one with the focus, then the windows around it, and last the
// main window with its accelerator table.

#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;

namespace
{
constexpr INT Undo = 40019, Redo = 40020, Delete = 40023, Add = 40046, Save = 40007, Help = 40001;
constexpr FAccelerator Keys[] = {{'Z', MOUSE_Ctrl, Undo}, {'Y', MOUSE_Ctrl, Redo}, {WK_Delete, 0, Delete},
                                 {'A', MOUSE_Ctrl, Add},  {'L', MOUSE_Ctrl, Save}, {WK_F1, 0, Help}};
constexpr FMenuRow Rows[] = {{MENU_Popup, TEXT("&File")}, {Save, TEXT("&Save\tCtrl+W")}, {MENU_End}};
constexpr FMenuTemplate Menus[] = {{101, Rows}};
constexpr FDialogItem Items[] = {{ITEM_Edit, 1065, 7, 7, 100, 14},
                                 {ITEM_CheckBox, 1108, 7, 24, 100, 14, TEXT("&Merge")},
                                 {ITEM_Button, ID_Ok, 7, 42, 50, 14, TEXT("OK"), CONTROL_Default}};
constexpr FDialogTemplate Dialogs[] = {{19804, TEXT("Group"), TEXT("Group"), 120, 60, Items}};
const FProgramTables Tables({Dialogs, Menus, Keys});

class WMain : public WWindow
{
    KV_WINDOW_CLASS(WMain, "WindowTest")
public:
    WMain()
    {
        PerformCreateWindowEx(TEXT("Main"), WS_Menu | WS_Visible, 0, 0, 300, 200);
        SetMenu(std::make_unique<FMenu>(101));
        Line.OpenWindow(TEXT(""), COMBO_Editable);
        Line.MoveWindow(0, 0, 200, 24);
        PumpMessages();
    }
    void OnKeyDown(INT Key) override { PostCommand(hWnd, FindAccelerator(Key, GetKeyFlags())); }
    void OnCommand(INT Command) override
    {
        if (Command)
            Commands.push_back(Command);
    }
    std::vector<INT> Press(std::initializer_list<const char*> Keys)
    {
        for (const char* Key : Keys)
            FUser::Key(Key);
        PumpMessages();
        return std::exchange(Commands, {});
    }

    WComboBox Line{this, 1};
    std::vector<INT> Commands;
};
} // namespace

TEST_F(FWindowTest, AFieldKeepsTheKeysThatItCanUse)
{
    Run(
        []
        {
            WMain Main;
            FUser(Main).Type(1, "map new");
            EXPECT_THAT(Main.Press({"Ctrl+A", "Delete"}), ElementsAre());
            EXPECT_EQ(Main.Line.GetText(), TEXT(""));
            EXPECT_THAT(Main.Press({"Ctrl+Z"}), ElementsAre());
            EXPECT_EQ(Main.Line.GetText(), TEXT("map new"));
            EXPECT_THAT(Main.Press({"Ctrl+Y", "Ctrl+Y", "Delete"}), ElementsAre());
            EXPECT_EQ(Main.Line.GetText(), TEXT(""));
            EXPECT_THAT(Main.Press({"Ctrl+L", "Ctrl+W"}),
                        // the menu shows Ctrl+W, but the accelerator table doesn't contain it
                        ElementsAre(Save));
        });
}

TEST_F(FWindowTest, FloatingWindowsHandOnOnlySomeKeysAndDialogsNone)
{
    Run(
        []
        {
            WMain Main;
            WWindow Browser(NAME_None, &Main);
            Browser.PerformCreateWindowEx(TEXT("Browser"), WS_Menu | WS_Visible, 0, 0, 200, 200, Main.hWnd);
            WListBox List(&Browser, 2);
            List.OpenWindow();
            List.SetFocus();
            PumpMessages();
            EXPECT_THAT(Main.Press({"Delete", "Ctrl+L", "F1", "A", "Ctrl+Y"}), ElementsAre(Save, Help, Redo));

            // While the text field has no changes to undo, Ctrl+Z goes to the main window.
            WEdit Name(&Browser, 3);
            Name.OpenWindow();
            Name.SetText(TEXT("Stone"));
            Name.SetFocus();
            EXPECT_THAT(Main.Press({"Ctrl+Z", "Ctrl+Y"}), ElementsAre(Undo, Redo));
            FUser::TypeText("s");
            EXPECT_THAT(Main.Press({"Ctrl+Z", "Ctrl+Z", "Ctrl+Y", "Ctrl+Y"}), ElementsAre());

            FUser::InNextDialog(
                [&](const FUser& User)
                {
                    EXPECT_THAT(Main.Press({"Ctrl+L", "F1", "Delete"}), ElementsAre());
                    User.Press(1108);
                    for (INT i = 0; i < 3; i++)
                        User.Key("Tab"); // moves the focus past the default button to a check box
                    User.Key("Return");  // Return presses the default button, whatever has the focus
                });
            WDialog Dialog(NAME_None, 19804, &Main);
            EXPECT_EQ(Dialog.DoModal(), 1);
            EXPECT_THAT(Main.Press({"Ctrl+L"}), ElementsAre(Save));
        });
}

// On the number pad, Delete and the decimal point are the same key. It deletes only while Num Lock is off.
TEST_F(FWindowTest, TheNumberPadHasADeleteKeyToo)
{
    Run(
        []
        {
            constexpr DWORD Position = 91;
            WMain Main;
            Main.SetFocus();
            PumpMessages();
            for (const Qt::Key Key : {Qt::Key_Delete, Qt::Key_Period})
            {
                QKeyEvent Event(QEvent::KeyPress, Key, Qt::KeypadModifier, Position, 0, 0);
                QCoreApplication::sendEvent(QApplication::focusWidget(), &Event);
            }
            EXPECT_THAT(Main.Press({}), ElementsAre(Delete));
        });
}

// A child window with a title bar: shortcuts such as Ctrl+F4 must not close it.
TEST_F(FWindowTest, AFrameInsideAWindowHasNoKeysOfItsOwn)
{
    Run(
        []
        {
            WMain Main;
            WWindow View;
            View.PerformCreateWindowEx(TEXT("View"), WS_Child | WS_Caption | WS_Visible, 10, 30, 150, 100,
                                       Main.hWnd);
            View.SetFocus();
            PumpMessages();
            // Alt must not move the focus to the menu bar.
            QTest::keyClick(QApplication::focusWindow(), Qt::Key_Alt);
            EXPECT_THAT(Main.Press({"Ctrl+W", "Ctrl+F4", "Alt+F4", "Delete"}), ElementsAre(Delete));
            EXPECT_TRUE(View.IsVisible());
        });
}
