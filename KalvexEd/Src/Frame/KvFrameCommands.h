#pragma once
// The main window's commands, sent by menus, shortcuts and bars, and by the back-end's reports. Each command
// has a name (KvCommandIds.h), and one row in one of the tables. Commands without a row do nothing.
//
// Each file with commands registers its tables by defining a constant of the class FFrameTables.

#include <span>
#include "Main/KvEditorGlobals.h"

// A command of the main window that is passed on to the editor's back-end (UEditorEngine). Text is the
// back-end's name for the command, such as "BRUSH ADD".
struct FTextCommand
{
    INT Id;
    const TCHAR* Text;
    UBOOL bRedraw = 0; // after the command, redraws all views of the level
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

UBOOL RunFrameCommand(INT Id); // runs a main window command; returns whether a table contains it

// Returns whether a window that edits something other than the level may pass this key on to the main window.
// Of the Ctrl shortcuts, only those that save and play the map may be passed on: the others would change the
// level behind the window.
UBOOL IsKeyForMainWindow(INT Key);

// Sends a command of the user to the back-end. Shows a message if it fails. Returns whether it succeeded.
UBOOL SendToEditor(const TCHAR* Text);

// Returns the back-end's answer to a query.
FString AskEditor(const TCHAR* Topic, const TCHAR* Item);

// Functions that update the editor's windows at the end of many commands
void RedrawLevel(); // redraws all views of the level
void RefreshBars();
void RecreateBuilders(); // creates the brush builders again and keeps their settings
void UpdateMenu();       // updates the menu rows for floating and fixed views
void ShowCodeFrame();    // opens the script editor, or brings it to the front
void ShowError(const TCHAR* Text);
