// Tests a dialog with several pages, used with the keyboard.

#include <gmock/gmock.h>

#include "KvUser.h"
#include "KvWindowFixture.h"

namespace
{
struct FVisits
{
    std::string Notes;
    INT Alive = 0;
};

// A page whose first button opens another page.
class WTestPage : public WFrontEndPage
{
    KV_WINDOW_CLASS(WTestPage, "Startup")
public:
    WTestPage(INT InTemplateId, WFrontEndDialog* InFrontEnd, FVisits& InVisits)
        : WFrontEndPage(NAME_None, InTemplateId, InFrontEnd)
        , Next(this, InTemplateId == 162 ? 3021 : 3024, FDelegate(this, &WTestPage::OpenNext))
        , Visits(InVisits)
        , Id(InTemplateId)
        , Life(&Visits.Alive, [](INT* Count) { --*Count; })
    {
        Visits.Alive++;
    }
    void OnPageActivated() override { Visits.Notes += std::to_string(Id) + " "; }
    const TCHAR* GetCancelText() override { return TEXT("Leave"); }
    void OnOk() override { Visits.Notes += "ok "; }
    void OnFinish() override { Visits.Notes += "finish "; }
    void OpenNext() { FrontEnd->Advance(new WTestPage(Id == 162 ? 165 : 161, FrontEnd, Visits)); }

    WButton Next;
    FVisits& Visits;
    const INT Id;
    std::shared_ptr<INT> Life;
};
} // namespace

TEST_F(FWindowTest, PagesLeadOnAndBack)
{
    Run(
        []
        {
            FVisits Visits;
            {
                WFrontEndDialog Dialog(NAME_None);
                Dialog.Advance(new WTestPage(162, &Dialog, Visits));
                const auto Act = [&](const FUser& User)
                {
                    User.Key("Return"); // presses the first button, which has the focus
                    User.Key("Return");
                    EXPECT_EQ(Visits.Alive, 3);
                    EXPECT_EQ(Visits.Notes, "162 165 161 ");
                    User.Press(ID_Ok); // "OK" returns to the previous page
                    EXPECT_EQ(Visits.Notes, "162 165 161 ok 165 ");
                    User.Key("Esc");
                    EXPECT_EQ(Visits.Notes, "162 165 161 ok 165 162 ");
                    User.Key("Esc"); // on the first page, Esc closes the dialog
                };
                FUser::InNextDialog(Act);
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 0);
                PumpMessages();
                EXPECT_EQ(Visits.Alive, 1);

                FUser::InNextDialog([](const FUser& User) { User.PressText("Leave"); });
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 0);
                Visits.Notes.clear();
                FUser::InNextDialog([](const FUser& User) { User.Press(ID_Ok); });
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 1);
                EXPECT_EQ(Visits.Notes, "162 ok finish ");
            }
            EXPECT_EQ(Visits.Alive, 0);
            EXPECT_TRUE(QApplication::allWidgets().isEmpty());
        });
}
