#pragma once
// The commands of the main window. They are sent by menus, keyboard shortcuts and tool bars, and by the
// editor engine (UEditorEngine). KvCommandIds.h gives each command a name. Tables in several files define
// what the commands do, with one row for each command. A command that is in no table does nothing.
//
// Each file with commands registers its tables by defining a constant of the class FFrameTables.

#include <span>
#include "Main/KvEditorGlobals.h"

// A command of the main window that only sends a text command, such as "BRUSH ADD", to the editor engine
// (UEditorEngine)
struct FTextCommand
{
    INT Id;
    const TCHAR* Text;
};

// A row in a table of the main window's commands: the command with the number Id calls the function Run. A
// row can also handle several commands with consecutive numbers. Count is then the number of these commands,
// and Index tells Run which of them was sent, counted from 0. If a value was sent with the command,
// WWindow::GetCommandValue returns it.
struct FFrameAction
{
    INT Id;
    void (*Run)(INT Index);
    INT Count = 1;
};

class FFrameTables
{
public:
    explicit FFrameTables(std::span<const FTextCommand> InTexts,
                          std::span<const FFrameAction> InActions = {});

    const std::span<const FTextCommand> Texts;
    const std::span<const FFrameAction> Actions;
    const FFrameTables* const Next;
    static const FFrameTables* First;
};

// Runs the main window's command with this number. Returns 0 if no table of commands (FFrameTables) contains
// it.
UBOOL RunFrameCommand(INT Id);

// Returns whether a window that edits something other than the level may pass this key on to the main window.
// Of the Ctrl shortcuts, only those that save and play the map may be passed on: the others would change the
// level behind the window.
UBOOL IsKeyForMainWindow(INT Key);

// Sends a text command, such as "BRUSH ADD", to the editor engine. If the command fails, shows a message and
// returns 0.
UBOOL SendToEditor(const TCHAR* Text);

// Asks the editor engine for a value, and returns the answer as text. For example, the topic "MAP" and the
// item "BRUSHES" ask for the number of the level's brushes.
FString AskEditor(const TCHAR* Topic, const TCHAR* Item);

// Functions that update the editor's windows at the end of many commands
void RedrawLevel(); // redraws all views of the level
void RefreshBars();
void RecreateBuilders(); // creates the brush builders again and keeps their settings
void UpdateMenu();       // updates the menu rows for floating and fixed views
void ShowCodeFrame();    // opens the script editor, or brings it to the front
void ShowError(const TCHAR* Text);

// Shows a window and gives it the focus. If it is already open, brings it to the front.
void ShowInFront(WWindow& Window);
