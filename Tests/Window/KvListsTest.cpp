// Lists, trees, combo boxes, tabs and bars: they report only changes that the user makes.

#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;

namespace
{
// A window that records what its controls report
class WTestWindow : public WWindow
{
    KV_WINDOW_CLASS(WTestWindow, "WindowTest")
public:
    // Writes a command as "command:value". A press of button 9 gives "1975:9", while a click on
    // check box 7 gives "7:0".
    void OnCommand(INT Command) override
    {
        Events.push_back(std::to_string(Command) + ":" + std::to_string(GetCommandValue()));
    }
    // Reads the text while the report is being made, so a test also notices a report that comes
    // before the combo box has its new text.
    void OnPick() { Events.push_back("pick " + appToUtf8(*Combo.GetText())); }
    void OnEnter() { Events.push_back("enter " + appToUtf8(*Combo.GetText())); }
    void OnSelect() { Events.push_back("select"); }
    void OnOpen() { Events.push_back("open"); }

    // Shows Control in the upper part of this window. Opens the window first, if it isn't open yet.
    template<class T>
    FUser Open(T& Control, DWORD Style = 0, INT YL = 100)
    {
        // A test can show several controls one after another. Later calls find the window open and
        // only add the next control to it.
        if (!hWnd)
            PerformCreateWindowEx(TEXT("Chooser"), WS_Visible, 0, 0, 240, 240);
        Control.OpenWindow(TEXT(""), Style);
        // Each control gets the same upper left corner, so positions such as {4, 8} in the tests
        // count from the corner of the control shown last.
        Control.MoveWindow(0, 0, 240, YL);
        PumpMessages();
        return FUser(*this);
    }
    // Hands over the events and leaves the list empty, so each check sees only what has happened
    // since the previous one.
    std::vector<std::string> TakeEvents() { return std::exchange(Events, {}); }

    // The number after "this" identifies the control. Tests pass it to FUser, and it comes back in
    // events such as "1979:3". A control has to be opened before a user can reach it.
    WComboBox Combo{this, 1};
    WListBox List{this, 2};
    WCheckListBox CheckList{this, 3};
    WTreeView Tree{this, 4};
    WTabControl Tabs{this, 5};
    WScrollBar Scroll{this, 6};
    WCheckBox Check{this, 7};
    WButton OtherButton{this, 9};
    std::vector<std::string> Events;
};
} // namespace

TEST_F(FWindowTest, OnlyAPickedRowAndEnterAreChoicesInAComboBox)
{
    Run(
        []
        {
            WTestWindow Window;
            Window.Combo.SelectionChangeDelegate = FDelegate(&Window, &WTestWindow::OnPick);
            Window.Combo.EnterDelegate = FDelegate(&Window, &WTestWindow::OnEnter);
            const FUser User = Window.Open(Window.Combo, COMBO_Editable, 24);
            Window.OtherButton.OpenWindow();
            Window.OtherButton.MoveWindow(0, 100, 80, 24);
            for (const TCHAR* Line : {TEXT("delete"), TEXT("map save"), TEXT("map new")})
                Window.Combo.AddString(Line);

            // "dele" is the beginning of the row "delete", so a combo box that completes text
            // would show itself here.
            User.Type(1, "dele");
            EXPECT_EQ(Window.Combo.GetText(), TEXT("dele")); // the combo box doesn't complete the typed text
            Window.Combo.AddString(TEXT("duplicate"));
            EXPECT_EQ(Window.Combo.GetText(), TEXT("dele"));
            // The text is now "delete", the same as a row. Even so, typing it is not a pick.
            User.TypeText("te");
            User.Press(9); // moves the focus away, which must not report the typed text
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("1975:9"));
            User.Type(1, "");
            // Moving through the rows changes the text without a report. Return then reports the
            // text that is shown, "map save".
            for (const char* Key : {"Down", "Down", "Up"})
                User.Key(Key);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());
            User.Key("Return");
            User.Pick(1, "map new");
            User.Pick(1, "map new"); // picking the row that is already the current one is reported, too
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("enter map save", "pick map new", "pick map new"));
        });
}

TEST_F(FWindowTest, AClosedListShowsOnlyWhatWasPicked)
{
    Run(
        []
        {
            WTestWindow Window;
            Window.Combo.SelectionChangeDelegate = FDelegate(&Window, &WTestWindow::OnPick);
            const FUser User = Window.Open(Window.Combo, LIST_Sorted, 24);
            for (const TCHAR* Size : {TEXT("small"), TEXT("Large"), TEXT("medium")})
                Window.Combo.AddString(Size);
            EXPECT_THAT(User.GetList(1), ElementsAre("Large", "medium", "small"));
            // The search ignores case, so "SMALL" finds "small". It is the last of the sorted
            // rows, which leaves rows above it for the wheel and the Up key to move to if they
            // wrongly changed the choice.
            Window.Combo.SetCurrent(Window.Combo.FindStringExact(TEXT("SMALL")));

            QWidget* Box = User.Find(1);
            // A delta of 120 is one notch of a usual mouse wheel, turned upwards.
            QWheelEvent Wheel({5, 5}, {5, 5}, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(Box, &Wheel);
            Box->setFocus();
            User.Key("Up"); // opens the list of the combo box
            // Moves within the open list only. Esc then drops that move, and the text stays
            // "small".
            User.Key("Up");
            User.Key("Esc");
            EXPECT_EQ(Window.Combo.GetText(), TEXT("small"));
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());
            // The letter leads to "medium". Together with Return it makes a single report, not one
            // for each key.
            User.Key("M");
            User.Key("Return");
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("pick medium"));
        });
}

TEST_F(FWindowTest, ListsKeepOrderValuesAndSelection)
{
    Run(
        []
        {
            WTestWindow Window;
            Window.List.SelectionChangeDelegate = FDelegate(&Window, &WTestWindow::OnSelect);
            Window.List.DoubleClickDelegate = FDelegate(&Window, &WTestWindow::OnOpen);
            const FUser User = Window.Open(Window.List, LIST_Sorted | LIST_MultiSelect);
            // Stores the length of each name as its value, to show that values move with their
            // rows: "crate" is added second but sorted to row 0, where the value 5 is expected.
            for (const TCHAR* Name : {TEXT("Light10"), TEXT("crate"), TEXT("Light1")})
                Window.List.SetItemData(Window.List.AddString(Name), appStrlen(Name));
            // The order ignores case; otherwise "crate" would come after the names with a capital
            // L.
            EXPECT_THAT(User.GetList(2), ElementsAre("crate", "Light1", "Light10"));
            EXPECT_EQ(Window.List.FindString(TEXT("light1")), 1);
            EXPECT_EQ(Window.List.FindStringExact(TEXT("LIGHT10")), 2);
            // An exact search needs the whole text. "Light" only begins two of the rows, so it
            // finds none.
            EXPECT_EQ(Window.List.FindStringExact(TEXT("Light")), INDEX_NONE);
            EXPECT_EQ(Window.List.GetItemData(0), 5);
            EXPECT_EQ(Window.List.GetCurrent(), INDEX_NONE);
            Window.List.SetCurrent(1);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());

            // With Ctrl held, the click adds row 2 to row 1, which SetCurrent has selected, so two
            // rows are selected.
            User.ClickRow(2, "Light10", Qt::LeftButton, Qt::ControlModifier);
            EXPECT_EQ(Window.List.GetSelectedCount(), 2);
            EXPECT_EQ(Window.List.GetSelectedItems()(1), 2);
            // Replaces the whole selection with row 0, without a report. The one "select" below
            // comes from the click.
            Window.List.SetCurrent(0);
            EXPECT_EQ(Window.List.GetSelectedCount(), 1);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("select"));
            // Row 0 is already the only selected row, so the double click changes no selection and
            // gives just "open".
            User.DoubleClickRow(2, "crate");
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("open"));
        });
}

TEST_F(FWindowTest, MarksInACheckListBelongToTheUser)
{
    Run(
        []
        {
            WTestWindow Window;
            const FUser User = Window.Open(Window.CheckList, LIST_MultiSelect);
            for (const TCHAR* Group : {TEXT("Doors"), TEXT("Lights")})
                Window.CheckList.AddString(Group);
            // The value of a row in this list is its check mark, so this marks "Doors". The clicks
            // below then turn "Lights" on and "Doors" off.
            Window.CheckList.SetItemData(0, 1);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());
            User.ClickMark(3, "Lights");
            User.ClickMark(3, "Doors");
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("1979:3", "1979:3"));
            EXPECT_EQ(Window.CheckList.GetItemData(0), 0);
            EXPECT_EQ(Window.CheckList.GetItemData(1), 1);
            User.ClickRow(3, "Doors"); // selects the row without changing its check mark
            EXPECT_EQ(Window.CheckList.GetItemData(0), 0);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());
        });
}

TEST_F(FWindowTest, ATreeIsFilledWhenItsRowsOpen)
{
    Run(
        []
        {
            WTestWindow Window;
            Window.Tree.SelectionChangeDelegate = FDelegate(&Window, &WTestWindow::OnSelect);
            Window.Tree.DoubleClickDelegate = FDelegate(&Window, &WTestWindow::OnOpen);
            // Adds the child rows when their parent is opened for the first time. The event it
            // records shows how often that happens.
            Window.Tree.OnFill = [&](INT Item)
            {
                Window.Events.push_back("fill " + appToUtf8(*Window.Tree.GetItemText(Item)));
                Window.Tree.AddItem(TEXT("Pawn"), Item, 1);
                Window.Tree.AddItem(TEXT("Light"), Item);
            };
            const FUser User = Window.Open(Window.Tree);
            // Parent 0 puts the row at the top level. GetCurrentItem also returns 0 when there is
            // no current row, as at the end of this test.
            const INT Actor = Window.Tree.AddItem(TEXT("Actor"), 0, 1);
            User.OpenRow(4, "Actor");
            User.OpenRow(4, "Actor"); // a second click on the arrow closes the row
            User.OpenRow(4, "Actor");
            // The row was opened, closed and opened again but filled once. A second filling would
            // add its children twice.
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("fill Actor"));

            // The right button selects the row before it reports 1976, so a handler of that
            // command can already use the current item.
            User.ClickRow(4, "Light", Qt::RightButton);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("select", "1976:4"));
            const INT Light = Window.Tree.GetCurrentItem();
            EXPECT_EQ(Window.Tree.GetItemText(Light), TEXT("Light"));
            EXPECT_TRUE(Window.Tree.DeleteItem(Light));
            // The row is gone, so deleting it again fails and returns FALSE.
            EXPECT_FALSE(Window.Tree.DeleteItem(Light));
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());
            // "Pawn" was selected automatically when "Light" was deleted. A click on it is reported nevertheless.
            User.ClickRow(4, "Pawn");
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("select"));
            User.DoubleClickRow(4, "Pawn");
            // The double click may record other events as well; only "open" matters here.
            EXPECT_THAT(Window.TakeEvents(), testing::Contains("open"));
            EXPECT_TRUE(Window.Tree.DeleteItem(Actor)); // deletes the row and its child rows
            EXPECT_EQ(Window.Tree.GetCurrentItem(), 0);
        });
}

TEST_F(FWindowTest, TabsBarsAndBoxesReportWhatTheUserDoes)
{
    Run(
        []
        {
            WTestWindow Window;
            Window.Tabs.SelectionChangeDelegate = FDelegate(&Window, &WTestWindow::OnSelect);
            const FUser User = Window.Open(Window.Tabs, 0, 30);
            // The values differ from the positions, so a mix-up is noticed: "Tab 3" is at index 1
            // and has the value 3.
            for (INT Value : {7, 3})
                Window.Tabs.AddTab(*FString::Printf(TEXT("Tab %i"), Value), Value);
            User.ClickTab(5, "Tab 3");
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("select"));
            EXPECT_EQ(Window.Tabs.GetlParam(Window.Tabs.GetCurrent()), 3);
            // Neither going back to the first tab nor removing all tabs is a choice of the user,
            // so no event follows.
            Window.Tabs.SetCurrent(Window.Tabs.GetIndexFromlParam(7));
            Window.Tabs.Empty();
            EXPECT_THAT(Window.TakeEvents(), ElementsAre());

            constexpr INT Long = 1000000; // a scroll bar's position that doesn't fit into 16 bits
            Window.Scroll.ChangeDelegate = FDelegate(&Window, &WTestWindow::OnSelect);
            Window.Open(Window.Scroll, 0, 16);
            Window.Scroll.SetRange(0, Long);
            Window.Scroll.SetSteps(4, 16);
            // One past the end of the range is cut back to the end.
            Window.Scroll.SetPos(Long + 1);
            EXPECT_EQ(Window.Scroll.GetPos(), Long);
            User.ClickAt({4, 8}); // clicks the arrow button of the scroll bar
            EXPECT_EQ(Window.Scroll.GetPos(), Long - 4);
            // The thumb is at the far right, so this hits the track before it and moves by the
            // large step: 1000000 - 4 - 16 = 999980 would be wrong only if the steps were mixed
            // up.
            User.ClickAt({100, 8});
            EXPECT_EQ(Window.Scroll.GetPos(), Long - 20);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("select", "select"));

            Window.Open(Window.Check, 0, 20);
            std::string States;
            // The first click on an undecided box leaves it unchecked, the second checks it and
            // the third unchecks it, hence "010".
            Window.Check.SetCheck(CHECK_Undecided);
            for (INT i = 0; i < 3; i++)
            {
                User.ClickAt({8, 10});
                States += std::to_string(Window.Check.IsChecked());
            }
            EXPECT_EQ(States, "010");
            User.ClickAt({8, 10}, Qt::RightButton);
            // Each left click sends the number of the box as the command. SetCheck sends nothing,
            // and the right button sends 1973 with the number as the value.
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("7:0", "7:0", "7:0", "1973:7"));

            Window.Open(Window.OtherButton, 0, 20);
            User.Press(9);
            EXPECT_FALSE(Window.OtherButton.IsChecked());
            // A plain button stays unchecked when pressed. Once SetCheck has turned it on, each
            // press switches it: off, then on.
            Window.OtherButton.SetCheck(CHECK_On);
            User.Press(9);
            EXPECT_FALSE(Window.OtherButton.IsChecked());
            User.Press(9);
            EXPECT_TRUE(Window.OtherButton.IsChecked());
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("1975:9", "1975:9", "1975:9"));
        });
}

// Buttons that don't fit into a tool bar are in a menu at its end.
TEST_F(FWindowTest, ANarrowToolBarLosesNoButton)
{
    Run(
        []
        {
            constexpr FToolButton Buttons[] = {
                {0, 31, TEXT("One")}, {1, 32, TEXT("Two")}, {2, 33, TEXT("Three")}};
            WTestWindow Window;
            WToolBar Bar(&Window, 8);
            const FUser User = Window.Open(Bar, 0, 30);
            Bar.SetButtons(Buttons, CBitmap(), 24);
            // Leaves too little room for the three buttons, so "Three" has to move into the menu.
            Bar.MoveWindow(0, 0, 50, 30);
            PumpMessages();
            // Near the right end of the bar, which is 50 wide, is the button that opens the menu.
            // A choice there is reported like a press of the tool button, with its command 33.
            User.ClickAt({45, 15});
            User.Choose(33);
            EXPECT_THAT(Window.TakeEvents(), ElementsAre("33:0"));
        });
}
