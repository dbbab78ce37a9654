// The editor starts with all its windows, and ends.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"

using testing::ElementsAre;

TEST_F(FEditorWindowsTest, MenusAndKeysReachTheBackEnd)
{
    RunWithStandIn(
        []
        {
            const FUser User(*GEditorFrame);
            User.Choose(40019);
            GEditorFrame->SetFocus();
            User.Key("Ctrl+S");
            EXPECT_THAT(TakeNotes(), ElementsAre("TRANSACTION UNDO", "BRUSH SUBTRACT"));
        });
}
