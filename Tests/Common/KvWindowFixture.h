#pragma once
// Windows on a screen that nobody sees.

#include <gtest/gtest.h>

#include "KvPrintTo.h"
#include "KvProgram.h"
#include "KvScratchFolder.h"
#include "Window.h"

class FWindowTest : public testing::Test, protected FScratchFolder
{
protected:
    FWindowTest()
    {
        setenv("HOME", Scratch.c_str(), 1);
        setenv("QT_QPA_PLATFORM", "offscreen", 1);
    }
    // Runs inside the started core, which a process can start once.
    template<class T>
    void Run(T Action, const TCHAR* CommandLine = TEXT("test"))
    {
        const auto Main = [&]
        {
            InitWindowing();
            Action();
            return 0;
        };
        EXPECT_EQ(RunProgram({.CommandLine = CommandLine, .Main = Main}), 0);
    }
};
