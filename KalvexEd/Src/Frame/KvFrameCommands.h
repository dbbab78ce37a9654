#pragma once
// Commands of the main window: what menus, keys and bars ask for, and what the back-end reports. Each number has one row in
// all tables; new ones count on from 40400. Those without a row do nothing.
//
// Tables enter themselves.

#include <span>
#include "Main/KvEditorGlobals.h"

// Only tells the back-end something.
struct FFrameText
{
    INT Id;
    const TCHAR* Text;
    UBOOL bRedraw = 0; // all views of the level
};

// Does something else. A row can stand for several numbers: Run gets how far the command's is from the first.
// WWindow::GetCommandValue has what was sent with it.
struct FFrameAction
{
    INT Id;
    void (*Run)(INT Index);
    INT Count = 1;
};

class FFrameTables
{
public:
    explicit FFrameTables(std::span<const FFrameText> InTexts, std::span<const FFrameAction> InActions = {});

    const std::span<const FFrameText> Texts;
    const std::span<const FFrameAction> Actions;
    const FFrameTables* const Next;
    static const FFrameTables* First;
};

UBOOL RunFrameCommand(INT Id); // returns whether it has a row

// For windows that edit something other than the level: whether they may hand this key on to the main window. Of its keys with
// Ctrl only those that save and play the level are, as the others would change the level behind the window.
UBOOL IsKeyForMainWindow(INT Key);

// Tells the back-end what the user asked for, in a menu, by a key, a button or the command line. If it fails, a message says
// why. Returns whether it is done.
UBOOL SendToEditor(const TCHAR* Text);

// An answer of the back-end
FString AskEditor(const TCHAR* Topic, const TCHAR* Item);

// What many commands end with
void RedrawLevel(); // its views
void RefreshBars();
void RecreateBuilders(); // those of brushes, with the settings that they have
void UpdateMenu();       // marks the style of the views
void ShowCodeFrame();    // in front of the others
void ShowError(const TCHAR* Text);
