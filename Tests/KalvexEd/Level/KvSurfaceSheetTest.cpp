// The dialog for selected surfaces: one click changes one property, and leaves all others as they are.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvSheets.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;

namespace
{
// Returns the flags "masked" and "two-sided" of the first Count surfaces.
std::vector<DWORD> GetFlags(INT Count)
{
    std::vector<DWORD> Flags;
    // The level needs at least Count surfaces, so a room must have been subtracted before.
    for (INT i = 0; i < Count; i++)
        Flags.push_back(GEditor->EditLevel->Model->Surfs(i).PolyFlags & (PF_Masked | PF_TwoSided));
    return Flags;
}
// Selects exactly the first Count surfaces and deselects the rest, leaving their other flags
// alone. The flags are written directly, so the windows learn of it only through ReportSelection,
// and the messages must be handled before the sheet shows the new selection.
void Select(INT Count)
{
    TArray<FBspSurf>& Surfs = GEditor->EditLevel->Model->Surfs;
    for (INT i = 0; i < Surfs.Num(); i++)
        Surfs(i).PolyFlags = i < Count ? Surfs(i).PolyFlags | PF_Selected : Surfs(i).PolyFlags & ~PF_Selected;
    GEditor->ReportSelection();
    PumpMessages();
}
} // namespace

TEST_F(FEditorWindowsTest, OneFlagChangesAndTheOthersStay)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("BRUSH SUBTRACT"));
            // The growing selections give three different surfaces: the first gets both flags, the
            // second only 256 (two-sided), the third none. Both boxes of the sheet therefore begin
            // in a mixed state.
            Select(1);
            GEditor->Exec(TEXT("POLY SET SETFLAGS=2 CLEARFLAGS=0"));
            Select(2);
            GEditor->Exec(TEXT("POLY SET SETFLAGS=256 CLEARFLAGS=0"));
            Select(3);
            const std::vector<DWORD> Before = GetFlags(3);
            ASSERT_THAT(Before, ElementsAre(0x102, 0x100, 0));

            FUser(*GEditorFrame).Choose(CMD_ShowSurfaceProperties);
            const FUser Sheet(*GSurfaceSheet);
            EXPECT_THAT(appToUtf8(*GSurfaceSheet->GetText()), testing::StartsWith("3 Surfaces"));
            Sheet.Press(ID_SurfaceMasked);
            // Pressing a mixed box clears the flag on all surfaces, and the next press sets it on
            // all. The two-sided flag, 0x100, must stay as it was on each surface.
            EXPECT_THAT(GetFlags(3), ElementsAre(0x100, 0x100, 0));
            Sheet.Press(ID_SurfaceMasked);
            EXPECT_THAT(GetFlags(3), ElementsAre(0x102, 0x102, 2));
            // Each press is a step of its own, so two undos bring back the mixed state.
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            EXPECT_EQ(GetFlags(3), Before);
            Sheet.Press(ID_SurfaceTwoSided);
            EXPECT_THAT(GetFlags(3), ElementsAre(2, 0, 0));

            Sheet.Key("Escape");
            EXPECT_FALSE(GSurfaceSheet->IsShown);
            EXPECT_THAT(GetFlags(3), ElementsAre(2, 0, 0));
        });
}

TEST_F(FEditorWindowsTest, StatsFollowTheLight)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("BRUSH SUBTRACT"));
            GEditor->ClickLocation = FVector(64, 64, 64); // the light's position, inside of the room
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Light"));
            // The new light must not stay selected, or SELECTED=1 below would still light the
            // level with it.
            GEditor->Exec(TEXT("SELECT NONE"));
            Select(1);
            FUser(*GEditorFrame).Choose(CMD_ShowSurfaceProperties);
            GSurfaceSheet->SetCurrent(2);
            PumpMessages();
            const FUser Sheet(*GSurfaceSheet);
            const auto GetLights = [&]
            {
                // The label is updated by messages, so they are handled before its text is read.
                PumpMessages();
                return qobject_cast<QLabel*>(Sheet.Find(ID_SurfaceStatsLights))->text().toStdString();
            };
            EXPECT_EQ(GetLights(), "1");
            // With SELECTED=1, only the selected lights light the level. None is selected, so the level gets
            // dark.
            GEditor->Exec(TEXT("LIGHT APPLY SELECTED=1"));
            EXPECT_EQ(GetLights(), "0");
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            EXPECT_EQ(GetLights(), "1");
        });
}

TEST_F(FEditorWindowsTest, TexturesMoveTurnAndGrow)
{
    RunWithStandIn(
        []
        {
            // Subtracting must really happen, because Select needs the surfaces of a room. After
            // that, commands are only recorded again, and the surfaces stay as they are.
            UEditorStandIn::RecordsOnly = 0;
            GEditor->Exec(TEXT("BRUSH SUBTRACT"));
            UEditorStandIn::RecordsOnly = 1;
            Select(2);
            FUser(*GEditorFrame).Choose(CMD_ShowSurfaceProperties);
            GSurfaceSheet->SetCurrent(1);
            PumpMessages();
            // Drops what was sent while the sheet was opened, so that the list below begins with
            // the first button.
            TakeCommands();
            const FUser Sheet(*GSurfaceSheet);
            for (const INT Id : {ID_SurfacePanU16, ID_SurfacePanV64, ID_SurfaceTurn90, ID_SurfaceTurn45,
                                 ID_SurfaceFlipU, ID_SurfaceAlignFloor})
                Sheet.Press(Id);
            // A turn sends UU = VV = cosine and UV = -VU = sine of its angle: 0 and 1 for 90
            // degrees, and 0.707107 for both at 45 degrees.
            EXPECT_THAT(TakeCommands(),
                        ElementsAre("POLY TEXPAN U=16.000000", "POLY TEXPAN V=64.000000",
                                    "POLY TEXMULT UU=0.000000 VV=0.000000 UV=1.000000 VU=-1.000000",
                                    "POLY TEXMULT UU=0.707107 VV=0.707107 UV=0.707107 VU=-0.707107",
                                    "POLY TEXMULT UU=-1 VV=1", "POLY TEXALIGN FLOOR"));

            const auto Scale = [&](const char* U, const char* V)
            {
                Sheet.Type(ID_SurfaceScaleU, U);
                Sheet.Type(ID_SurfaceScaleV, V);
                Sheet.Press(ID_SurfaceApplyScaleUV);
                return TakeCommands();
            };
            // U is valid each time, yet nothing may be sent: one bad field stops the whole
            // command, and U isn't scaled alone.
            for (const char* Bad : {"0", "wide", "10000000", ""})
                EXPECT_THAT(Scale("2", Bad), ElementsAre()) << Bad;
            // No scale has been picked for this button yet, so it must send nothing. Its command
            // would otherwise appear in the list checked next.
            Sheet.Press(ID_SurfaceApplyScale);
            // The command carries the reciprocal of the typed scale: 1 / 2 = 0.5 and 1 / 4 = 0.25.
            // A comma is accepted as decimal sign.
            EXPECT_THAT(Scale("2", "4,0"), ElementsAre("POLY TEXSCALE UU=0.500000 VV=0.250000"));
            Sheet.Press(ID_SurfaceScaleRelative);
            Sheet.Pick(ID_SurfaceScale, "0.5");
            Sheet.Press(ID_SurfaceApplyScale);
            // The single scale applies to both directions: 1 / 0.5 = 2.
            EXPECT_THAT(TakeCommands(), ElementsAre("POLY TEXSCALE RELATIVE UU=2.000000 VV=2.000000"));
        });
}
