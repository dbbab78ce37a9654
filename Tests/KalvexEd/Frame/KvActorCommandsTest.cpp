// Each command of the actor menu that changes polygons is one undo step.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "KvEditorWindowsTest.h"
#include "KvStateCheck.h"
#include "Main/KvCommandIds.h"
#include "Main/KvSheets.h"

// Runs four menu commands on a level with a selected mover and selected surfaces, and records a
// checksum of the level before the first command and after each one. Four undos must then pass
// through the same checksums backwards, and four redos through them forwards. If a command took
// two undo steps, the first undo would miss the expected checksum.
TEST_F(FEditorWindowsTest, FacesAreChangedInOneStep)
{
    Run(
        []
        {
            const auto Exec = [](const TCHAR* Cmd)
            {
                GEditor->Exec(Cmd);
                EXPECT_EQ(GEditor->LastError, TEXT("")) << appToUtf8(Cmd);
            };
            const auto Choose = [](INT Command)
            {
                WWindow::SendCommand(GEditorFrame->hWnd, Command);
                PumpMessages();
            };
            TArray<FVector> Hexagon;
            for (const auto& [X, Y] : std::initializer_list<std::pair<INT, INT>>{
                     {128, 0}, {64, 112}, {-64, 112}, {-128, 0}, {-64, -112}, {64, -112}})
                Hexagon.AddItem(FVector(X, Y, 0));
            GEditor->SetBuilderBrush(MakePrism(Hexagon, FVector(0, 0, 128)), TEXT("Column"));
            Exec(TEXT("BRUSH SUBTRACT"));
            Exec(TEXT("BRUSH ADDMOVER"));
            Exec(TEXT("ACTOR SELECT ALL"));

            Exec(TEXT("POLY SELECT ALL"));
            // The window is opened before the commands run, so the check in the loop shows whether
            // it follows changes of the selection while it is open.
            Choose(CMD_ShowSurfaceProperties);

            std::vector<DWORD> States = {GetLevelChecksum(GEditor->EditLevel)};
            for (const INT Command : {CMD_SeparateFaces, CMD_MoverShowPolys, CMD_MirrorX, CMD_MergeFaces})
            {
                Choose(Command);
                States.push_back(GetLevelChecksum(GEditor->EditLevel));
                EXPECT_NE(States.back(), States[States.size() - 2]) << Command;
                // Separating faces changes the number of selected surfaces, which the window of surface properties shows.
                EXPECT_EQ(appAtoi(*GSurfaceSheet->GetText()),
                          appAtoi(*AskEditor(TEXT("POLYS"), TEXT("NUMSELECTED"))))
                    << Command;
            }
            // States has five entries, so i starts at 4 and is lowered before each pass: the body
            // sees 3, 2, 1 and 0. The comparison uses the value before lowering, which ends the
            // loop at 0 although i is unsigned.
            for (size_t i = States.size() - 1; i-- > 0;)
            {
                Exec(TEXT("TRANSACTION UNDO"));
                EXPECT_EQ(GetLevelChecksum(GEditor->EditLevel), States[i]) << i;
            }
            for (size_t i = 1; i < States.size(); i++)
            {
                Exec(TEXT("TRANSACTION REDO"));
                EXPECT_EQ(GetLevelChecksum(GEditor->EditLevel), States[i]) << i;
            }
        });
}
