// Opens, moves, nests and deletes windows at random, also while their handlers run.

#include <gmock/gmock.h>
#include <QPointer>
#include <random>
#include "KvUser.h"
#include "KvWindowFixture.h"

namespace
{
constexpr FDialogItem Items[] = {{ITEM_Label, 0, 4, 4, 60, 10, TEXT("Label")},
                                 {ITEM_GroupBox, 0, 4, 16, 60, 20, TEXT("Group")},
                                 {ITEM_Button, 101, 4, 40, 60, 12, TEXT("Button")},
                                 {ITEM_BitmapButton, 102, 4, 54, 60, 12, TEXT("Bitmap")},
                                 {ITEM_CheckBox, 103, 4, 68, 60, 12, TEXT("Check")},
                                 {ITEM_PictureRadio, 104, 4, 82, 20, 12},
                                 {ITEM_Edit, 105, 4, 96, 60, 12},
                                 {ITEM_ListBox, 106, 70, 4, 60, 40},
                                 {ITEM_CheckList, 107, 70, 48, 60, 40},
                                 {ITEM_Tree, 108, 70, 92, 60, 40},
                                 {ITEM_ComboBox, 109, 136, 4, 60, 12, TEXT(""), COMBO_Editable},
                                 {ITEM_Tabs, 110, 136, 20, 60, 14},
                                 {ITEM_TrackBar, 111, 136, 36, 60, 14},
                                 {ITEM_ScrollBar, 112, 136, 52, 60, 10},
                                 {ITEM_ProgressBar, 113, 136, 66, 60, 10}};
constexpr FDialogTemplate Dialogs[] = {{7, TEXT("All"), TEXT("All controls"), 200, 140, Items}};
constexpr FWindowTables Tables = {Dialogs};

constexpr INT EndModal = 999;

struct FRandomWindows;

// A dialog with every type of control. Its event handlers perform further random actions on the test's
// windows, such as moving or deleting one.
class WRandom : public WDialog
{
    KV_WINDOW_CLASS(WRandom, "WindowTest")
public:
    explicit WRandom(FRandomWindows& InTestWindows) : WDialog(NAME_None, 7), TestWindows(InTestWindows) {}

    void OnInitDialog() override
    {
        for (const TCHAR* Text : {TEXT("One"), TEXT("Two")})
        {
            GetItem<WListBox>(106).AddString(Text);
            GetItem<WCheckListBox>(107).AddString(Text);
            GetItem<WTreeView>(108).AddItem(Text, 0, 1);
            GetItem<WComboBox>(109).AddString(Text);
            GetItem<WTabControl>(110).AddTab(Text);
        }
        if (IsModal)
            PostCommand(hWnd, EndModal);
        GetItem<WListBox>(106).SelectionChangeDelegate = FDelegate(this, &WRandom::OnChange);
        GetItem<WTreeView>(108).SelectionChangeDelegate = FDelegate(this, &WRandom::OnChange);
        GetItem<WTabControl>(110).SelectionChangeDelegate = FDelegate(this, &WRandom::OnChange);
        GetItem<WTrackBar>(111).ChangeDelegate = FDelegate(this, &WRandom::OnChange);
        GetItem<WScrollBar>(112).ChangeDelegate = FDelegate(this, &WRandom::OnChange);
    }
    void OnCommand(INT Command) override { Command == EndModal ? EndDialogTrue() : OnChange(); }
    void OnSize(DWORD, INT, INT) override { OnChange(); }
    void OnTimer() override { OnChange(); }
    void OnSetFocus() override { OnChange(); }
    void OnChange();

    FRandomWindows& TestWindows;
    UBOOL IsModal = 0; // a modal dialog, which closes itself soon after it was opened
};

struct FRandomWindows
{
    std::mt19937 Random;
    std::vector<std::unique_ptr<WRandom>> Windows;
    INT Depth = 0, Thrown = 0;

    INT Pick(size_t Count) { return INT(Random() % Count); }

    void RunRandomAction()
    {
        if (Windows.size() < 5 && !Pick(3))
            // Creates only the window object. RunRandomAction opens the window when it picks this object, now
            // or in a later call.
            Windows.push_back(std::make_unique<WRandom>(*this));
        if (Windows.empty())
            return;
        WRandom& Window = *Windows[Pick(Windows.size())];
        WRandom& Other = *Windows[Pick(Windows.size())];
        if (!Window.hWnd)
            return Window.DoModeless(Pick(4) > 0, &Tables);
        switch (Pick(12))
        {
        case 0: return Delete(Window);
        case 1: return Window.MaybeDestroy();
        case 2: return Window._CloseWindow();
        case 3:
        case 4:
            return Depth ? RunNestedActions() : Window.SetParent(IsInside(Other, Window) ? 0 : Other.hWnd);
        case 5: return Window.Show(Pick(2));
        case 6: return Window.SetTimer(Pick(3));
        case 7: return Window.MoveWindow(Pick(50), Pick(50), 100 + Pick(300), 100 + Pick(300));
        case 8: return WWindow::PostCommand(Window.hWnd, 1);
        case 9: return WWindow::SendCommand(Window.hWnd, 2);
        case 10: return RunModal();
        case 11: return Throw();
        }
    }
    void Delete(WRandom& Window)
    {
        const auto Place = std::find_if(Windows.begin(), Windows.end(),
                                        [&](const auto& Each) { return Each.get() == &Window; });
        // Moves the object out of the list, so that it is deleted only at the end of this function. Its
        // destructor can call event handlers, and these can call RunRandomAction. By then, the object must
        // not be in the list any more.
        const std::unique_ptr<WRandom> Gone = std::move(*Place);
        Windows.erase(Place);
    }
    void RunModal()
    {
        WRandom Dialog(*this);
        Dialog.IsModal = 1;
        Dialog.DoModal(&Tables);
    }
    void Throw()
    {
        if (!Depth)
            return;
        Thrown++;
        throw TEXT("Random");
    }

    // Calls RunRandomAction up to two times, each for one random action on a window. Event handlers call this
    // function, so that windows also change while handlers run. Does nothing if the handlers are nested too
    // deeply.
    void RunNestedActions()
    {
        if (Depth > 2)
            return;
        const TScopedValue<INT> Deeper(Depth, Depth + 1);
        for (INT i = Pick(3); i > 0; i--)
            RunRandomAction();
    }

    static QWidget* FindWidget(const WWindow& Window)
    {
        for (QWidget* Widget : QApplication::allWidgets())
            if (Widget->property("Handle") == Window.hWnd)
                return Widget;
        return nullptr;
    }
    static bool IsInside(const WWindow& Inner, const WWindow& Outer)
    {
        QWidget* Widget = FindWidget(Inner);
        return !Widget || &Inner == &Outer || FindWidget(Outer)->isAncestorOf(Widget);
    }

    // Clicks at a random point of a random window.
    void Click()
    {
        if (Windows.empty())
            return;
        const QWidget* Widget = FindWidget(*Windows[Pick(Windows.size())]);
        if (!Widget || !Widget->isVisible() || !Widget->window()->isVisible())
            return;
        const QPointer<QWindow> Target = Widget->window()->windowHandle();
        const QPoint Point =
            Widget->mapTo(Widget->window(), QPoint(Pick(Widget->width()), Pick(Widget->height())));
        const Qt::MouseButton Button = Pick(5) ? Qt::LeftButton : Qt::RightButton;
        QTest::mousePress(Target, Button, {}, Point);
        if (Target)
            QTest::mouseRelease(Target, Button, {}, Point);
    }
};

void WRandom::OnChange()
{
    TestWindows.RunNestedActions();
}
} // namespace

TEST_F(FWindowTest, WindowsMayComeAndGoInAnyOrder)
{
    Run(
        []
        {
            FRandomWindows TestWindows;
            INT Caught = 0;
            for (INT i = 0; i < 150; i++)
                try
                {
                    TestWindows.RunRandomAction();
                    TestWindows.Click();
                    PumpMessages();
                }
                catch (const TCHAR*)
                {
                    Caught++;
                }
            EXPECT_EQ(Caught, TestWindows.Thrown);
            EXPECT_GT(Caught, 0);
            TestWindows.Depth = 9;
            TestWindows.Windows.clear();
            PumpMessages();
            EXPECT_EQ(WWindow::_Windows.Num(), 0);
            for (const QWidget* Widget : QApplication::allWidgets())
                // All windows of the test are destroyed. The only widget that may remain is the one by which
                // the toolkit represents the desktop.
                EXPECT_EQ(Widget->windowType(), Qt::Desktop);
        });
}
