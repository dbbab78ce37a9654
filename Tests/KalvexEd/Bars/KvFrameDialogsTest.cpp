// What the main window asks before it imports something or lays out its views anew.

#include <gmock/gmock.h>
#include "Bars/KvFrameDialogs.h"
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Level/KvLevelFrame.h"

using testing::ElementsAre;

TEST_F(FEditorWindowsTest, DialogsHandOnWhatWasChosen)
{
    RunWithStandIn(
        []
        {
            const auto Answer = [](std::vector<INT> Items, const char* Button)
            {
                FUser::InNextDialog(
                    [=](const FUser& User)
                    {
                        for (const INT Item : Items)
                            User.Press(Item);
                        User.PressText(Button);
                    });
            };

            for (const std::vector<INT>& Items : {std::vector<INT>{}, {1084, 1108}})
            {
                Answer(Items, "OK");
                EXPECT_TRUE(WDlgBrushImport(GEditorFrame).DoModal(TEXT("My shape.t3d")));
            }
            Answer({1084}, "Cancel");
            EXPECT_FALSE(WDlgBrushImport(GEditorFrame).DoModal(TEXT("My shape.t3d")));
            EXPECT_THAT(TakeNotes(), ElementsAre("BRUSH IMPORT FILE=\"My shape.t3d\" MERGE=off FLAGS=8",
                                                 "BRUSH IMPORT FILE=\"My shape.t3d\" MERGE=on FLAGS=0"));

            for (const INT bExisting : {0, 1})
            {
                WDlgMapImport Dialog(GEditorFrame);
                Answer(bExisting ? std::vector<INT>{1084} : std::vector<INT>{}, "OK");
                EXPECT_TRUE(Dialog.DoModal());
                EXPECT_EQ(Dialog.bIntoExisting, bExisting);
            }

            constexpr INT Configure = 40292, LastPreset = 1179;
            const FUser Frame(*GEditorFrame);
            Answer({LastPreset}, "OK");
            Frame.Choose(Configure);
            EXPECT_EQ(GLevelFrame->Frames.size(), 2u);
            const UViewport* View = GLevelFrame->Frames[0]->Viewport;
            Answer({1174}, "Cancel");
            Frame.Choose(Configure);
            EXPECT_EQ(GLevelFrame->Frames[0]->Viewport, View);
            Answer({}, "OK");
            Frame.Choose(Configure);
            EXPECT_EQ(GLevelFrame->Frames.size(), 2u);
        });
}
