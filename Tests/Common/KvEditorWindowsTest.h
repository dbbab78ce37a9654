#pragma once
// Starts the level editor with all of its windows, on an offscreen display. Tests use the windows through
// class FUser (KvUser.h). RunWithStandIn replaces the editor's engine by a stand-in, which records the
// commands that it gets instead of executing them. TakeCommands returns the recorded commands.
//
//     TEST_F(FEditorWindowsTest, KeysSendCommands)
//     {
//         RunWithStandIn([this] {
//             FUser(*GEditorFrame).Choose(CMD_Undo);
//             EXPECT_THAT(TakeCommands(), ElementsAre("TRANSACTION UNDO"));
//         });
//     }

#include <gtest/gtest.h>
#include "KvEditorStandIn.h"
#include "Platform/KvPlatform.h"
#include "KvPrintTo.h"
#include "Host/KvProgram.h"
#include "KvScratchFolder.h"
#include "KvUser.h"
#include "Main/KvEditorGlobals.h"
#include "Main/KvEditorMain.h"
#include "Main/KvCommandIds.h"
#include "Main/KvControlIds.h"

class FEditorWindowsTest : public testing::Test, protected FScratchFolder
{
protected:
    FEditorWindowsTest()
    {
        setenv("HOME", Scratch.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
        PrepareEditor();
    }

    // Runs the editor with its real engine, and Action in place of the message loop. The editor exits when
    // Action returns. A process can do this only once.
    template<class T>
    void Run(T Action, const TCHAR* CommandLine = TEXT("test -server"))
    {
        const auto Work = [&]
        {
            UEditorStandIn::RecordsOnly = IsStandIn;
            const TScopedValue<UBOOL> InLoop(GIsRunning, 1);
            GLastDirs[DIR_Maps] = appFromHostPath(Scratch); // file dialogs for maps open in this folder
            FUser::WatchForForgottenDialogs();
            PumpMessages();
            TakeCommands();
            Action();
            UEditorStandIn::RecordsOnly = 0;
        };
        const auto Main = [&]
        {
            if (IsStandIn)
                UseStandIn();
            // Deletes autosave files of an earlier run: the editor would ask about them, and wait for an
            // answer.
            GFileManager->DeleteDirectory(*(FString(appUserDir()) + TEXT("Autosave")), 0, 1);
            return RunEditor(Work);
        };
        EXPECT_EQ(RunProgram({.CommandLine = CommandLine, .Package = EditorSettingsPackage, .Main = Main}),
                  0);
    }

    template<class T>
    void RunWithStandIn(T Action)
    {
        IsStandIn = 1;
        Run(Action);
    }

    // Returns the commands that the editor engine's stand-in has recorded since the last call.
    static std::vector<std::string> TakeCommands() { return std::exchange(UEditorStandIn::Commands, {}); }

    // Updates views and windows, as an iteration of the message loop does.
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
        // The engine loads classes only from packages that have a file or a code module. The package of class
        // UEditorStandIn has neither, because the class is part of the test program. A package counts as
        // having a module if its DllHandle isn't null, so any pointer will do.
        static_cast<UPackage*>(Class->GetOuter())->DllHandle = Class;
        GConfig->SetString(TEXT("Engine.Engine"), TEXT("EditorEngine"), Class->GetPathName());
    }

    UBOOL IsStandIn = 0;
};
