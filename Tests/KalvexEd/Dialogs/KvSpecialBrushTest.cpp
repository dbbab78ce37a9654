// Tests the dialog for special brushes. Each of its presets, such as "Water", stands for a combination of
// flags. When the user confirms the dialog, it must send these flags to the engine in the command BRUSH ADD.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

TEST_F(FEditorWindowsTest, PresetsOfSpecialBrushesSendTheirFlags)
{
    RunWithStandIn(
        []
        {
            FUser(*GEditorFrame).Choose(CMD_BrushAddSpecial);
            ASSERT_TRUE(GDlgAddSpecial);
            const FUser User(*GDlgAddSpecial);
            const auto Send = [&]
            {
                TakeCommands();
                User.Press(ID_Ok);
                const std::vector<std::string> Commands = TakeCommands();
                return Commands.size() == 1 ? Commands[0] : std::to_string(Commands.size()) + " commands";
            };
            // The dialog opens with the preset "Masked Decoration". Its flags are PF_Masked (2) and
            // PF_NotSolid (8).
            EXPECT_EQ(Send(), "BRUSH ADD FLAGS=10");
            for (const auto& [Preset, Flags] : {std::pair{"Invisible Collision Hull", 0x21},
                                                {"Vexal Disapear", 0x800048},
                                                {"Regular Brush", 0},
                                                {"Semisolid Pillar", 0x20},
                                                {"Transparent Window", 0xC},
                                                {"Water", 0x400000C},
                                                {"Zone Portal", 0x4000009},
                                                {"Vexal Appear", 0xA00048}})
            {
                User.Pick(ID_SpecialPreset, Preset);
                EXPECT_EQ(Send(), "BRUSH ADD FLAGS=" + std::to_string(Flags)) << Preset;
            }
            // Makes the brush solid and two-sided. The dialog must keep the other flags of "Vexal Appear",
            // the predefined combination of flags that was chosen last.
            User.Press(ID_SpecialSolid);
            User.Press(ID_SpecialTwoSided);
            EXPECT_EQ(Send(), "BRUSH ADD FLAGS=" + std::to_string(0xA00140));
            User.Press(ID_CloseDialog);
            EXPECT_FALSE(GDlgAddSpecial->IsVisible());
            FUser(*GEditorFrame).Choose(CMD_BrushAddSpecial);
            EXPECT_EQ(Send(), "BRUSH ADD FLAGS=" + std::to_string(0xA00140));
        });
}
