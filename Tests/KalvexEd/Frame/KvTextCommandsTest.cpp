// The engine must know every text command that the editor's menus, keys, tool bars, browsers and dialogs
// send.

#include <set>
#include "Bars/KvBars.h"
#include "Browsers/KvBrowser.h"
#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvSheets.h"

namespace
{
// Presses all buttons of a window, and returns the commands that they send.
std::vector<std::string> PressAll(const WWindow& Window)
{
    UEditorStandIn::Commands.clear();
    for (QWidget* Frame : QApplication::allWidgets())
        if (Frame->property("Handle") == Window.hWnd)
            for (QAbstractButton* Button : Frame->findChildren<QAbstractButton*>())
                Button->click();
    PumpMessages();
    return std::exchange(UEditorStandIn::Commands, {});
}

std::set<std::string> FindTexts()
{
    std::set<std::string> Texts;
    for (const FFrameTables* Tables = FFrameTables::First; Tables; Tables = Tables->Next)
        for (const FTextCommand& Row : Tables->Texts)
            Texts.insert(appToUtf8(Row.Text));
    for (INT i = 0; i < BROWSER_Count; i++)
        if (const FPackageFiles* Files = FBrowserEntry::Find(i)->Files)
            Texts.insert(appToUtf8(Files->LoadCommand));
    // Presses all buttons of the button bar and of the surface sheet, a window for the properties of selected
    // surfaces. The surface sheet stays hidden here. If it were shown, it would disable its buttons, because
    // no surface is selected, and disabled buttons send no commands.
    for (const WWindow* Window : {static_cast<WWindow*>(GButtonBar), static_cast<WWindow*>(GSurfaceSheet)})
        for (const std::string& Text : PressAll(*Window))
            Texts.insert(Text);
    return Texts;
}

// Runs a text command while no level is open, and returns the engine's answer. Most commands need a level, so
// they only report an error. The error message begins with the part of the command that the engine knows. For
// example, the answer to "ACTOR ADD CLASS=Light" is "ACTOR ADD: There is no level".
std::string AskWithoutLevel(const std::string& Text)
{
    FEditorWindows NoWindows;
    const TScopedValue<FEditorWindows*> Windows(GEditor->Windows, &NoWindows);
    const TScopedValue<ULevel*> Level(GEditor->EditLevel, nullptr);
    FStringOutputDevice Answer;
    GEditor->Exec(appToUtf16(Text).c_str(), Answer);
    return appToUtf8(*Answer);
}

// Returns whether the engine understands all words of a command. Commands that parse some words themselves,
// such as "ACTOR RESET SCALE", are executed, because only then do they report unknown words.
UBOOL IsKnown(const std::string& Text)
{
    const std::string Answer = AskWithoutLevel(Text), Words = Answer.substr(0, Answer.find(':'));
    if (Answer.empty())
        return 1;
    if (!Text.starts_with(Words))
        return 0;
    const std::string Rest = Text.substr(Words.size()), Next = Rest.substr(0, Rest.find(' ', 1));
    if (Next.empty() || Next.find('=') != std::string::npos)
        return 1;
    GEditor->Exec(appToUtf16(Text).c_str());
    return !GEditor->LastError;
}
} // namespace

TEST_F(FEditorWindowsTest, TheEngineKnowsAllCommandsOfTheWindows)
{
    RunWithStandIn(
        []
        {
            const std::set<std::string> Texts = FindTexts();
            EXPECT_TRUE(Texts.contains("TRANSACTION UNDO") && Texts.contains("ACTOR UNHIDE ALL") &&
                        Texts.contains("POLY TEXMULT UU=-1 VV=1"));
            UEditorStandIn::RecordsOnly = 0;
            for (const std::string& Text : Texts)
                EXPECT_TRUE(IsKnown(Text)) << Text;
        });
}
