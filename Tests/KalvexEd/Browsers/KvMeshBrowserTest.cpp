// The mesh browser plays animations. The views of all browsers stay when another map is opened.

#include <QApplication>
#include <gmock/gmock.h>
#include "Browsers/KvBrowserMaster.h"
#include "Frame/KvBrowserCommands.h"
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

TEST_F(FEditorWindowsTest, AnimationsPlayAndStepFrameByFrame)
{
    RunWithStandIn(
        []
        {
            ShowBrowser(BROWSER_Mesh);
            const FUser User(*GBrowserMesh);
            User.Pick(ID_Meshes, "Crawler");
            EXPECT_EQ(GBrowserMesh->GetText(), TEXT("Mesh Browser - Crawler"));
            // The at() call throws if the mesh has fewer than two sequences.
            const std::string Second = User.GetList(ID_MeshSequences).at(1);
            // Drops the commands sent while the browser opened and the mesh was picked, so that
            // the comparison below starts with the play button.
            TakeCommands();
            User.PressTool(CMD_MeshPlay);
            User.ClickRow(ID_MeshSequences, Second.c_str());
            User.PressTool(CMD_MeshStop);
            User.PressTool(CMD_MeshStop);
            // MISC1 follows the row of the sequence and MISC2 the frame. Clicking the second row
            // turns MISC1 from 0 to 1. While playing, MISC2 is -1. The first press of stop gives
            // frame 0, and the next one steps to frame 1.
            const std::string Start = "CAMERA UPDATE NAME=MeshViewer MESH=\"Crawler\" FLAGS=";
            EXPECT_THAT(TakeCommands(), ElementsAre(Start + "25220 REN=18 MISC1=0 MISC2=-1",
                                                    Start + "25220 REN=18 MISC1=1 MISC2=-1",
                                                    Start + "8832 REN=18 MISC1=1 MISC2=0",
                                                    Start + "8832 REN=18 MISC1=1 MISC2=1"));

            const FWindowRect Browser = GBrowserMesh->GetWindowRect();
            FUser::InNextDialog(
                [&](const FUser& Dialog)
                {
                    // The dialog opens beside the browser, so that the mesh stays visible.
                    EXPECT_GE(QApplication::activeWindow()->x(), Browser.X + Browser.XL);
                    Dialog.Press(ID_Ok);
                });
            User.PressTool(CMD_MeshTweenRate);
        });
}

TEST_F(FEditorWindowsTest, ViewsOfBrowsersOutliveMapsAndTextures)
{
    Run(
        []
        {
            for (INT i = 0; i < 6; i++)
                ShowBrowser(i);
            FUser(*GBrowserMesh).Pick(ID_Meshes, "Crawler");
            FUser(*GBrowserMesh).PressTool(CMD_MeshPlay);
            // The texture made last is the current one, so the deletion below hits Two and leaves
            // One alone.
            for (const TCHAR* Name : {TEXT("One"), TEXT("Two")})
            {
                GEditor->Exec(
                    *FString::Printf(TEXT("TEXTURE NEW NAME=%s CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=Mine"),
                                     Name),
                    *GLog);
                FUser(*GBrowserTexture).PressTool(CMD_TextureProperties);
            }
            Tick();
            GEditor->Exec(TEXT("MAP LOAD FILE=\"..\\Maps\\Entry.kvnr\""), *GLog);
            ASSERT_EQ(GEditor->LastError, TEXT(""));
            GBrowserMaster->RefreshAll();
            Tick();
            // The properties of Two are still open here, so its dialog has to cope with losing the
            // texture.
            FUser(*GBrowserTexture).Choose(CMD_TextureDelete);
            EXPECT_FALSE(FindObject<UTexture>(nullptr, TEXT("Mine.Two")));
            FUser(*GBrowserMesh).PressTool(CMD_MeshStop);
            FUser(*GBrowserTexture).Choose(CMD_TextureZoom64);
            FUser(*GBrowserTexture).PressTool(CMD_Dock);
            Tick();
        });
}
