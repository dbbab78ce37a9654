// Tests the asset browsers: each can be a window or a tab, and is the same after a restart of the editor.

#include <gmock/gmock.h>
#include <random>
#include "Browsers/KvBrowserMaster.h"
#include "Frame/KvBrowserCommands.h"
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "KvInProcess.h"

using testing::Contains;
using testing::Each;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

static constexpr INT Count = INT(std::size(GBrowsers));

// The expected state and location of all browsers
class FExpectedBrowsers
{
public:
    void Toggle(INT Index)
    {
        IsDocked[Index] = !IsDocked[Index];
        Tab = IsDocked[Index] ? Index : FindFirst();
    }

    void Check() const
    {
        EXPECT_EQ(GBrowserMaster->GetCurrent(), Tab);
        for (const INT i : GetAll())
        {
            SCOPED_TRACE(appToUtf8(GBrowsers[i]->Kind.Name));
            EXPECT_EQ(GBrowsers[i]->bDocked, IsDocked[i]);
            EXPECT_EQ(GBrowsers[i]->IsVisible(), !IsDocked[i] || i == Tab);
            if (GBrowsers[i]->Kind.MenuID && (!IsDocked[i] || i == Tab))
                CheckMenu(*GBrowsers[i]);
        }
    }

    static std::vector<INT> GetAll()
    {
        std::vector<INT> Result;
        for (INT i = 0; i < Count; i++)
            if (FBrowserEntry::Find(i))
                Result.push_back(i);
        return Result;
    }

private:
    INT FindFirst() const
    {
        const auto First = std::ranges::find(IsDocked, 1);
        return First == std::end(IsDocked) ? INDEX_NONE : INT(First - IsDocked);
    }
    static void CheckMenu(const WBrowser& Browser)
    {
        const FUser User(Browser.bDocked ? *GBrowserMaster : Browser);
        const QAction* Row = User.FindMenuRow(CMD_Dock);
        ASSERT_TRUE(Row);
        EXPECT_EQ(Row->isChecked(), bool(Browser.bDocked));
        if (!Browser.Kind.Files)
            return;
        const QAction* Recent = User.FindMenuRow(CMD_FirstRecent);
        ASSERT_EQ(Recent != nullptr, bool(Browser.Kind.Files->ListsRecent));
        if (!Recent)
            return;
        EXPECT_THAT(Recent->text().toStdString(), EndsWith("." + appToUtf8(Browser.Kind.Files->Extension)));
    }

    UBOOL IsDocked[Count] = {};
    INT Tab = INDEX_NONE;
};

TEST_F(FEditorWindowsTest, BrowsersKeepTheirStateAfterARestart)
{
    const std::vector<INT> All = FExpectedBrowsers::GetAll();
    std::vector<INT> ToggledBrowsers = All;
    std::minstd_rand Random(7);
    std::generate_n(std::back_inserter(ToggledBrowsers), 50, [&] { return All[Random() % All.size()]; });
    FExpectedBrowsers Expected;
    RunInChildProcess(
        [&]
        {
            FExpectedBrowsers ExpectedNow;
            RunWithStandIn(
                [&]
                {
                    for (const INT i : All)
                    {
                        const FBrowserKind& Kind = GBrowsers[i]->Kind;
                        if (Kind.Files)
                            GConfig->SetString(Kind.Name, TEXT("MRUItem0"),
                                               *(FString(TEXT("\\A.")) + Kind.Files->Extension),
                                               GetEditorIni());
                        ShowBrowser(i);
                    }
                    for (size_t Step = 0; Step < ToggledBrowsers.size(); Step++)
                    {
                        const INT i = ToggledBrowsers[Step];
                        if (GBrowsers[i]->bDocked)
                            FUser(*GBrowserMaster)
                                .ClickTab(ID_BrowserTabs, appToUtf8(GBrowsers[i]->Kind.Description).c_str());
                        FUser(*GBrowsers[i]).PressTool(CMD_Dock);
                        ExpectedNow.Toggle(i);
                        // Checks the browsers only after the test has docked each of them once, which the
                        // first steps of this loop do. The check expects a recent file in the menu of each
                        // browser. The test has stored these files in the settings above. But a browser reads
                        // them only when its window is created, and docking creates the window anew.
                        if (Step >= All.size())
                            ExpectedNow.Check();
                    }
                });
        });
    for (const INT i : ToggledBrowsers)
        Expected.Toggle(i);
    RunWithStandIn(
        [&]
        {
            Expected.Check();
            EXPECT_EQ(GBrowserMaster->IsVisible(), GBrowserMaster->GetCurrent() != INDEX_NONE);
        });
}

// The Delete key in a browser must not delete the selected actors, as it would in the main window.
TEST_F(FEditorWindowsTest, DeleteInABrowserDeletesNoActors)
{
    RunWithStandIn(
        []
        {
            for (const UBOOL IsDocked : {0, 1})
                for (const INT i : FExpectedBrowsers::GetAll())
                {
                    SCOPED_TRACE(appToUtf8(GBrowsers[i]->Kind.Name));
                    ShowBrowser(i);
                    if (IsDocked)
                        FUser(*GBrowsers[i]).PressTool(CMD_Dock);
                    TakeCommands();
                    FUser::Key("Del");
                    EXPECT_THAT(TakeCommands(), Each(Not(HasSubstr("DELETE"))));
                }
            GEditorFrame->BringWindowToTop();
            FUser::Key("Del");
            EXPECT_THAT(TakeCommands(), Contains(HasSubstr("DELETE")));
        });
}
