#pragma once
// Base class of tests that open windows on an offscreen display.

#include <gtest/gtest.h>

#include "Host/KvProgram.h"
#include "KvPrintTo.h"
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
    // Starts the core in a child process and runs some code there, because a process can start the core only
    // once.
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
