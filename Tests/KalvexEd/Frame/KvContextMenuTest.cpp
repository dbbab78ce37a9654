// The menus that a right click opens, and what their commands do.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

namespace
{
class FContextMenuTest : public FEditorWindowsTest
{
protected:
    // Opens the context menu for a click that the engine has reported. Returns the menu's rows, with disabled
    // ones in brackets.
    static std::vector<std::string> Open(EEditorReport Report)
    {
        WWindow::SendCommand(GEditorFrame->hWnd, Report);
        PumpMessages();
        std::vector<std::string> Rows;
        const QWidget* Menu = QApplication::activePopupWidget();
        for (const QAction* Action : Menu ? Menu->actions() : QList<QAction*>())
            if (!Action->isSeparator())
                Rows.push_back(Action->isEnabled() ? Action->text().toStdString()
                                                   : "(" + Action->text().toStdString() + ")");
        return Rows;
    }
    static void Close()
    {
        while (QWidget* Menu = QApplication::activePopupWidget())
            Menu->close();
    }
    static void Add(const TCHAR* Class)
    {
        GEditor->Exec(*FString::Printf(TEXT("ACTOR ADD CLASS=%s"), Class));
        EXPECT_EQ(GEditor->LastError, TEXT(""));
    }
    static INT Count(const TCHAR* Class)
    {
        INT Result = 0;
        for (const AActor* Actor : GEditor->EditLevel->Actors)
            Result += Actor && FString(Actor->GetClass()->GetName()) == Class;
        return Result;
    }
};
} // namespace

TEST_F(FContextMenuTest, MenuTextsDescribeTheSelection)
{
    Run(
        []
        {
            Add(TEXT("Light"));
            EXPECT_THAT(Open(REPORT_ActorMenu),
                        testing::AllOf(Contains("Light &Properties (1 Selected)"),
                                       Contains("Set as Light Defaults"), Contains("&Select All Light"),
                                       Contains("&Edit Script")));
            Close();

            Add(TEXT("PlayerStart"));
            GEditor->Exec(TEXT("ACTOR SELECT ALL"));
            EXPECT_THAT(Open(REPORT_ActorMenu),
                        testing::AllOf(Contains("Actor &Properties (2 Selected)"),
                                       Contains("(Set as Actor Defaults)"), Contains("(&Edit Script)"),
                                       Contains("(&Make Current)")));
            Close();

            GEditor->CurrentClass = nullptr;
            GEditor->CurrentTexture = nullptr;
            EXPECT_THAT(Open(REPORT_LevelMenu),
                        ElementsAre("&Add Light here", "Favorites", "&Grid", "&Pivot", "&Level Properties"));
            Close();
            EXPECT_THAT(
                Open(REPORT_SurfaceMenu),
                testing::AllOf(Contains("Surface &Properties (0 Selected)\tF5"), Contains("Apply &Texture")));
            Close();
            GEditor->CurrentClass = ALight::StaticClass();
            EXPECT_THAT(Open(REPORT_SurfaceMenu), Contains("&Add Light Here"));
            Close();

            GEditor->Exec(TEXT("BRUSH ADDMOVER"));
            GEditor->Exec(TEXT("ACTOR KEYFRAME NUM=1"));
            Open(REPORT_ActorMenu);
            std::vector<std::string> Marked;
            for (const QAction* Row : QApplication::activePopupWidget()->actions())
                for (const QAction* Inner : Row->menu() ? Row->menu()->actions() : QList<QAction*>())
                    if (Inner->isChecked())
                        Marked.push_back(Inner->text().toStdString());
            EXPECT_THAT(Marked, ElementsAre("Key &1")) << "the key that a mover shows";
            Close();
        });
}

// The context menu offers to add an actor of the class that is selected in the editor, here a brush. The
// engine must refuse this, because other commands make brushes. After the refusal, the same surfaces must be
// selected as before, and the menu's list of favourite classes must not contain the brush.
TEST_F(FContextMenuTest, ARefusedActorChangesNothing)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("BRUSH SUBTRACT"));
            GEditor->Exec(TEXT("POLY SELECT ALL"));
            GEditor->CurrentClass = FindObject<UClass>(ANY_OUTER, TEXT("Brush"));
            std::string Message;
            FUser::InNextDialog(
                [&](const FUser& User)
                {
                    Message = User.GetTexts();
                    User.PressText("OK");
                });
            Open(REPORT_SurfaceMenu);
            FUser(*GEditorFrame).Choose(CMD_AddClassOnSurface);
            EXPECT_THAT(Message, testing::HasSubstr("needs a shape"));
            EXPECT_THAT(Open(REPORT_SurfaceMenu), Contains("Surface &Properties (6 Selected)\tF5"));
            EXPECT_FALSE(FUser(*GEditorFrame).FindMenuRow(CMD_AddFavoriteOnSurface)) << "it is no favourite";
            Close();
        });
}

// The menu lists up to five favourite actor classes. A sixth class replaces the least used one. The list
// stays when another map is opened.
TEST_F(FContextMenuTest, FavouritesOutliveTheirMap)
{
    Run(
        []
        {
            const FUser User(*GEditorFrame);
            for (const TCHAR* Class : {TEXT("Light"), TEXT("PlayerStart"), TEXT("PathNode"), TEXT("Keypoint"),
                                       TEXT("Trigger"), TEXT("ZoneInfo")})
            {
                GEditor->CurrentClass = FindObject<UClass>(ANY_OUTER, Class);
                ASSERT_TRUE(GEditor->CurrentClass) << appToUtf8(Class);
                Open(REPORT_LevelMenu);
                User.Choose(CMD_AddClassAtPoint);
                EXPECT_EQ(Count(Class), 1) << appToUtf8(Class);
            }
            GEditor->CurrentClass = nullptr;
            GEditor->Exec(TEXT("MAP NEW"));
            UObject::CollectGarbage(RF_Native);
            Open(REPORT_LevelMenu);
            User.Choose(CMD_AddFavorite);
            Open(REPORT_SurfaceMenu);
            User.Choose(CMD_AddFavoriteOnSurface2);
            EXPECT_EQ(Count(TEXT("ZoneInfo")), 1);
            EXPECT_EQ(Count(TEXT("PlayerStart")), 1);
        });
}
