#pragma once
// Starts the level editor with all of its windows, on a screen that nobody sees. KvUser.h acts in them.
//
//     TEST_F(FEditorWindowsTest, KeysReachTheBackEnd)
//     {
//         RunWithStandIn([this] {
//             FUser(*GEditorFrame).Choose(40019);
//             EXPECT_THAT(TakeNotes(), ElementsAre("TRANSACTION UNDO"));
//         });
//     }

#include <gtest/gtest.h>
#include "KvEditorStandIn.h"
#include "KvPlatform.h"
#include "KvPrintTo.h"
#include "KvProgram.h"
#include "KvScratchFolder.h"
#include "KvUser.h"
#include "Main/KvEditorGlobals.h"
#include "Main/KvEditorMain.h"

class FEditorWindowsTest : public testing::Test, protected FScratchFolder
{
protected:
    FEditorWindowsTest()
    {
        setenv("HOME", Scratch.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        PrepareEditor();
    }

    // With the real back-end. Action works in the place of the program's loop; the editor ends after it. A process can do
    // this once.
    template<class T>
    void Run(T Action, const TCHAR* CommandLine = TEXT("test -server"))
    {
        const auto Work = [&]
        {
            UEditorStandIn::bNotes = bStandIn;
            const TScopedValue<UBOOL> InLoop(GIsRunning, 1);
            GLastDirs[DIR_Maps] = appFromHostPath(Scratch); // file dialogs begin there
            PumpMessages();
            TakeNotes();
            Action();
            UEditorStandIn::bNotes = 0;
        };
        const auto Main = [&]
        {
            if (bStandIn)
                UseStandIn();
            // The start would tell of what an earlier run has left unsaved, and wait for an answer.
            GFileManager->DeleteDirectory(*(FString(appUserDir()) + TEXT("Autosave")), 0, 1);
            return RunEditor(Work);
        };
        EXPECT_EQ(RunProgram({.CommandLine = CommandLine, .Package = EditorSettingsPackage, .Main = Main}),
                  0);
    }

    template<class T>
    void RunWithStandIn(T Action)
    {
        bStandIn = 1;
        Run(Action);
    }

    // What the stand-in was told since the last call
    static std::vector<std::string> TakeNotes() { return std::exchange(UEditorStandIn::Notes, {}); }

    // Lets views and windows follow, as the program's loop does.
    static void Tick()
    {
        PumpMessages();
        GEditor->Tick(0.1f);
        PumpMessages();
    }

private:
    static void UseStandIn()
    {
        UClass* Class = UEditorStandIn::StaticClass();
        static_cast<UPackage*>(Class->GetOuter())->DllHandle = Class; // it has no module of its own
        GConfig->SetString(TEXT("Engine.Engine"), TEXT("EditorEngine"), Class->GetPathName());
    }

    UBOOL bStandIn = 0;
};
