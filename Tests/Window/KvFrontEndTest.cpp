// Tests a dialog with several pages, used with the keyboard.

#include <gmock/gmock.h>

#include "KvFrontEndIds.h"
#include "KvUser.h"
#include "KvWindowFixture.h"

namespace
{
// The log that the pages of one dialog share. It lives outside the dialog, so a test can still
// read it when the pages are gone.
struct FPageLog
{
    std::string Events;
    // The number of pages that exist now, shown or not. The constructor of a page adds one, and
    // the deleter in PageCounter takes it off again.
    INT NumPages = 0;
};

// A page whose first button opens another page.
class WTestPage : public WFrontEndPage
{
    KV_WINDOW_CLASS(WTestPage, "Startup")
public:
    // Next is declared before Id, so its control number is chosen from InTemplateId: Id has no
    // value yet at that point.
    WTestPage(INT InTemplateId, WFrontEndDialog* InFrontEnd, FPageLog& InPageLog)
        : WFrontEndPage(NAME_None, InTemplateId, InFrontEnd)
        , Next(this, InTemplateId == 162 ? 3021 : 3024, FDelegate(this, &WTestPage::OpenNext))
        , PageLog(InPageLog)
        , Id(InTemplateId)
        , PageCounter(&PageLog.NumPages, [](INT* Count) { --*Count; })
    {
        PageLog.NumPages++;
    }
    void OnPageActivated() override { PageLog.Events += std::to_string(Id) + " "; }
    const TCHAR* GetCancelText() override { return TEXT("Leave"); }
    void OnOk() override { PageLog.Events += "ok "; }
    void OnFinish() override { PageLog.Events += "finish "; }
    // Template 162 leads to 165, and any other template leads to 161, so two steps from the first
    // page give 162, 165, 161.
    void OpenNext() { FrontEnd->Advance(new WTestPage(Id == 162 ? 165 : 161, FrontEnd, PageLog)); }

    WButton Next;
    FPageLog& PageLog;
    const INT Id;
    // Owns nothing: it points at the counter in the log, and its deleter lowers that counter when
    // the page is destroyed. The log must therefore outlive its pages. It is declared after
    // PageLog because its initializer reads that reference.
    std::shared_ptr<INT> PageCounter;
};
} // namespace

TEST_F(FWindowTest, PagesLeadOnAndBack)
{
    Run(
        []
        {
            FPageLog PageLog;
            {
                WFrontEndDialog Dialog(NAME_None);
                Dialog.Advance(new WTestPage(162, &Dialog, PageLog));
                const auto Act = [&](const FUser& User)
                {
                    User.Key("Return"); // presses the first button, which has the focus
                    User.Key("Return");
                    // Opening a page keeps the earlier ones alive, so the page from Advance above
                    // and the two opened by Return make three.
                    EXPECT_EQ(PageLog.NumPages, 3);
                    EXPECT_EQ(PageLog.Events, "162 165 161 ");
                    User.Press(ID_Ok); // "OK" returns to the previous page
                    EXPECT_EQ(PageLog.Events, "162 165 161 ok 165 ");
                    // Going back with Esc activates page 162 but adds no "ok", unlike the OK
                    // button.
                    User.Key("Esc");
                    EXPECT_EQ(PageLog.Events, "162 165 161 ok 165 162 ");
                    User.Key("Esc"); // on the first page, Esc closes the dialog
                };
                // Act has to be handed over first, because DoModal returns only after the dialog
                // has closed.
                FUser::InNextDialog(Act);
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 0);
                PumpMessages();
                // The two pages that the user went back from are gone. The first one stays, so the
                // same dialog can be shown again.
                EXPECT_EQ(PageLog.NumPages, 1);

                FUser::InNextDialog([](const FUser& User) { User.PressText("Leave"); });
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 0);
                // Drops what the first two runs left, so the "162" expected below comes from
                // showing the dialog a third time.
                PageLog.Events.clear();
                FUser::InNextDialog([](const FUser& User) { User.Press(ID_Ok); });
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 1);
                EXPECT_EQ(PageLog.Events, "162 ok finish ");
            }
            // The inner block has destroyed the dialog, and its last page with it.
            EXPECT_EQ(PageLog.NumPages, 0);
            EXPECT_TRUE(QApplication::allWidgets().isEmpty());
        });
}

// A player who has changed a volume presses Enter to keep it.
TEST_F(FWindowTest, EnterAcceptsOptions)
{
    Run(
        []
        {
            FPageLog PageLog;
            WFrontEndDialog Dialog(NAME_None);
            Dialog.Advance(new WTestPage(DIALOG_Options, &Dialog, PageLog));
            const auto Act = [&](const FUser& User)
            {
                // Each round ends back on the options page, so the second control is tested from
                // the same state as the first.
                for (const INT Id : {ID_SoundOff, ID_SoundVolume})
                {
                    Dialog.Advance(new WTestPage(DIALOG_SoundOptions, &Dialog, PageLog));
                    User.Find(Id)->setFocus();
                    // Forgets the activation of the sound page, so that only the effect of Return
                    // is compared.
                    PageLog.Events.clear();
                    User.Key("Return");
                    EXPECT_EQ(PageLog.Events, "ok " + std::to_string(DIALOG_Options) + " ");
                }
                // Without this Esc on the first page, DoModal would not return.
                User.Key("Esc");
            };
            FUser::InNextDialog(Act);
            Dialog.DoModal(hInstanceWindow);
        });
}
