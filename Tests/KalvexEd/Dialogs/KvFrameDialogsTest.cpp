// Dialogs that the main window opens before it changes the layout of its views.

#include <gtest/gtest.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

TEST_F(FEditorWindowsTest, ViewsAreLaidOutAsChosen)
{
    RunWithStandIn(
        []
        {
            const auto Configure = [](INT Preset, const char* Button)
            {
                FUser::InNextDialog(
                    [=](const FUser& User)
                    {
                        if (Preset)
                            User.Press(Preset);
                        User.PressText(Button);
                    });
                FUser(*GEditorFrame).Choose(CMD_ViewportsConfigure);
            };
            Configure(ID_ViewLayout3, "OK");
            EXPECT_EQ(GLevelFrame->Frames.size(), 2u);
            const UViewport* View = GLevelFrame->Frames[0]->Viewport;
            Configure(ID_ViewLayout0, "Cancel");
            EXPECT_EQ(GLevelFrame->Frames[0]->Viewport, View);
            Configure(0, "OK"); // the dialog starts with the last choice
            EXPECT_EQ(GLevelFrame->Frames.size(), 2u);
        });
}
