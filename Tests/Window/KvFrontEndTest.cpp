// A dialog of pages, led by the keyboard.

#include <QApplication>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

#include "KvWindowFixture.h"

namespace
{
struct FVisits
{
    std::string Notes;
    INT Alive = 0;
};

// Its first button opens a further page.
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
    void OnOk() override { Visits.Notes += "ok "; }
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
                const auto Press = [](Qt::Key Key)
                {
                    QTest::keyClick(QApplication::focusWidget(), Key);
                    PumpMessages();
                };
                const auto Act = [&]
                {
                    while (!QApplication::focusWidget())
                        PumpMessages();
                    Press(Qt::Key_Return); // the first button has the focus
                    Press(Qt::Key_Return);
                    EXPECT_EQ(Visits.Alive, 3);
                    EXPECT_EQ(Visits.Notes, "162 165 161 ");
                    Dialog.OkButton.ClickDelegate(); // stores, and leaves the page
                    EXPECT_EQ(Visits.Notes, "162 165 161 ok 165 ");
                    Press(Qt::Key_Escape);
                    EXPECT_EQ(Visits.Notes, "162 165 161 ok 165 162 ");
                    Press(Qt::Key_Escape); // leaves the first one, and so the dialog
                };
                QTimer::singleShot(0, Act);
                EXPECT_EQ(Dialog.DoModal(hInstanceWindow), 0);
                PumpMessages();
                EXPECT_EQ(Visits.Alive, 1);
            }
            EXPECT_EQ(Visits.Alive, 0);
            EXPECT_TRUE(QApplication::allWidgets().isEmpty());
        });
}
