// Dialogs that the main window opens before it changes the layout of its views.

#include <gtest/gtest.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

// Checks the dialog behind CMD_ViewportsConfigure three times in a row: OK applies a preset,
// Cancel leaves the views alone, and OK without a choice applies the earlier one again.
TEST_F(FEditorWindowsTest, ViewsAreLaidOutAsChosen)
{
    RunWithStandIn(
        []
        {
            constexpr INT FirstPreset = 1174, LastPreset = 1179;
            const auto Configure = [](INT Preset, const char* Button)
            {
                // The answer is set up before the command, because the dialog opens while Choose
                // is still running.
                FUser::InNextDialog(
                    [=](const FUser& User)
                    {
                        if (Preset)
                            User.Press(Preset);
                        User.PressText(Button);
                    });
                FUser(*GEditorFrame).Choose(CMD_ViewportsConfigure);
            };
            Configure(LastPreset, "OK");
            EXPECT_EQ(GLevelFrame->Frames.size(), 2u);
            const UViewport* View = GLevelFrame->Frames[0]->Viewport;
            Configure(FirstPreset, "Cancel");
            // Comparing the viewport itself, not the number of views, would also reveal views that
            // were rebuilt.
            EXPECT_EQ(GLevelFrame->Frames[0]->Viewport, View);
            Configure(0, "OK"); // the dialog starts with the last choice
            EXPECT_EQ(GLevelFrame->Frames.size(), 2u);
        });
}
