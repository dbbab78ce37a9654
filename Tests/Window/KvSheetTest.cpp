// Property sheets, modeless dialogs, and moving windows into other ones.

#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;

namespace
{
constexpr FDialogItem FlagItems[] = {{ITEM_CheckBox, 1055, 7, 7, 60, 12, TEXT("Masked")},
                                     {ITEM_CheckBox, 1056, 7, 21, 60, 12, TEXT("Invisible")}};
constexpr FDialogItem StatItems[] = {{ITEM_Label, 1111, 7, 7, 100, 12},
                                     {ITEM_Button, 28000, 7, 60, 50, 14, TEXT("&Refresh")}};
constexpr FDialogItem SearchItems[] = {{ITEM_Edit, 1065, 7, 7, 100, 14},
                                       {ITEM_Button, ID_Cancel, 7, 24, 50, 14, TEXT("Close")}};
constexpr FDialogTemplate Dialogs[] = {{155, TEXT("Flags"), TEXT("Flags"), 90, 40, FlagItems},
                                       {169, TEXT("Stats"), TEXT("Stats"), 120, 80, StatItems},
                                       {701, TEXT("Search"), TEXT("Search"), 120, 50, SearchItems}};
// The tests never use this object by name. They pass only the template numbers 155, 169 and 701,
// so the object has to exist while they run.
const FProgramTables Tables({.Dialogs = Dialogs});

using FEvents = std::vector<std::string>;

// Both pages of a sheet write into one shared list, so the list also shows the order of events
// across pages. The page keeps only a reference, so the list must outlive it.
class WTestPage : public WPropertyPage
{
    KV_WINDOW_CLASS(WTestPage, "WindowTest")
public:
    WTestPage(INT Template, WPropertySheet* Sheet, FEvents& InEvents)
        : WPropertyPage(NAME_None, Template, Sheet)
        , Events(InEvents)
    {
    }
    void OnShowWindow(UBOOL Show) override
    {
        Events.push_back(appToUtf8(*GetText()) + (Show ? " seen" : " hidden"));
    }
    // A left click on check box 1055 is noted as "1055:0". For the right click on 1056 and the
    // press of button 28000, the control's number arrives as the value instead, as in "1973:1056"
    // and "1975:28000".
    void OnCommand(INT Command) override
    {
        Events.push_back(std::to_string(Command) + ":" + std::to_string(GetCommandValue()));
    }
    void Refresh() override { Events.push_back("refresh"); }

    FEvents& Events;
};
} // namespace

TEST_F(FWindowTest, ASheetKeepsItsPagesWhenItIsHidden)
{
    Run(
        []
        {
            WWindow Frame;
            Frame.PerformCreateWindowEx(TEXT("Frame"), WS_Visible, 0, 0, 300, 300);
            FEvents Events;
            for (const UBOOL Inside : {0, 1}) // tests the property sheet on its own, then as a child window
            {
                // The sheet is declared before its pages, so the pages are destroyed first.
                WPropertySheet Sheet(NAME_None, &Frame);
                WTestPage Flags(155, &Sheet, Events), Stats(169, &Sheet, Events);
                Inside ? Sheet.OpenChildWindow() : Sheet.OpenWindow(TEXT("Build"));
                Sheet.AddPage(&Flags);
                Sheet.AddPage(&Stats);
                // The first page added already counts as seen inside the sheet, although the sheet
                // itself is still hidden.
                EXPECT_FALSE(Sheet.IsVisible());
                // Taking the events out with exchange leaves an empty list, so that the next check
                // sees only what happened since.
                EXPECT_THAT(std::exchange(Events, {}), ElementsAre("Flags seen"));
                // The templates are 90 and 120 units wide, but both pages must get the same width,
                // including the one that was not shown yet.
                EXPECT_EQ(Flags.GetClientRect().XL, Stats.GetClientRect().XL);
                // The controls of a page must exist as soon as it is added, not only when its tab
                // is first opened.
                Stats.GetItem<WLabel>(1111).SetText(TEXT("never seen yet"));

                Sheet.Show(1);
                PumpMessages();
                const FUser User(Sheet);
                User.Press(1055);
                User.Press(1056, Qt::RightButton);
                User.ClickAt({80, 10}); // clicks the second tab
                User.Press(28000);
                EXPECT_EQ(Sheet.GetCurrent(), 1);
                Sheet.RefreshPages();
                // Changing the tab hides the old page before it shows the new one. RefreshPages
                // reaches the hidden page too, hence two refreshes.
                EXPECT_THAT(std::exchange(Events, {}),
                            ElementsAre("1055:0", "1973:1056", "Flags hidden", "Stats seen", "1975:28000",
                                        "refresh", "refresh"));
                // The remaining steps close the sheet by its own button and by Esc, and are run
                // only for the sheet with its own window.
                if (Inside)
                    continue;
                User.PressText("Hide");
                EXPECT_FALSE(Sheet.IsVisible());
                Sheet.Show(1);
                PumpMessages();
                User.Key("Esc");
                EXPECT_FALSE(Sheet.IsVisible());
                // The click from before must survive both ways of hiding, which shows that the
                // controls were kept and not created anew.
                EXPECT_EQ(Flags.GetItem<WCheckBox>(1055).IsChecked(), CHECK_On);
            }
        });
}

TEST_F(FWindowTest, AModelessDialogOpensAgainAfterItsEnd)
{
    Run(
        []
        {
            WWindow Frame;
            Frame.PerformCreateWindowEx(TEXT("Frame"), WS_Visible, 0, 0, 300, 300);
            PumpMessages();
            WDialog Dialog(NAME_None, 701, &Frame);
            for (INT i = 0; i < 2; i++)
            {
                // The dialog is created hidden and must not take the activation away from the
                // frame.
                Dialog.DoModeless(0);
                PumpMessages();
                EXPECT_FALSE(Dialog.IsVisible());
                EXPECT_TRUE(QApplication::activeWindow() &&
                            QApplication::activeWindow()->windowTitle() == "Frame");
                Dialog.Show(1);
                PumpMessages();
                const FUser User(Dialog);
                User.Type(1065, "Light");
                EXPECT_EQ(Dialog.GetItem<WEdit>(1065).GetText(), TEXT("Light"));
                // The first round ends with Esc and the second with the Close button. Both must
                // destroy the window but leave the object ready for another DoModeless.
                i ? User.Press(ID_Cancel) : User.Key("Esc");
                EXPECT_EQ(Dialog.hWnd, 0u);
            }
        });
}

TEST_F(FWindowTest, AWindowGoesIntoAnotherOneAndComesBack)
{
    Run(
        []
        {
            WWindow Frame, Other, Tool;
            Frame.PerformCreateWindowEx(TEXT("Frame"), WS_Menu | WS_Visible, 0, 0, 300, 300);
            Other.PerformCreateWindowEx(TEXT("Other"), WS_Visible, 0, 0, 300, 300);
            Tool.PerformCreateWindowEx(TEXT("Tool"), WS_Tool | WS_Visible, 50, 60, 200, 150, Frame.hWnd);
            Tool.SetParent(Other.hWnd);
            // This position counts only inside the other window. It must not replace the place on
            // the desktop, 50, 60, 200, 150, to which the tool window returns below.
            Tool.MoveWindow(10, 10, 80, 80);
            PumpMessages();
            EXPECT_TRUE(Tool.IsVisible());
            Other.Show(0);
            EXPECT_FALSE(Tool.IsVisible());
            Tool.SetParent(0);
            PumpMessages();
            const FWindowRect Rect = Tool.GetWindowRect();
            EXPECT_THAT(std::vector<INT>({Rect.X, Rect.Y, Rect.XL, Rect.YL}), ElementsAre(50, 60, 200, 150));
            // The other window is still hidden here, so the tool window must no longer depend on
            // it.
            EXPECT_TRUE(Tool.IsVisible());

            Tool.SetParent(Other.hWnd);
            Other.MaybeDestroy();
            EXPECT_EQ(Tool.hWnd, 0u); // the tool window was destroyed with its parent
        });
}
