#pragma once
// Converts file names for menus and for commands, and remembers the folders of file dialogs.

#include "Main/KvEditorGlobals.h"

// The kinds of files in which maps and brushes are stored as text, for file dialogs
constexpr FFileKind TextKinds[] = {{TEXT("Kalvex Text"), TEXT("*.t3d")}, AllFiles};

// Returns the full path of the file. The list of recent files stores full paths, so that it doesn't contain a
// file twice under different names.
FString ToAbsolutePath(const FString& File);
FString ToMenuText(const FString& Text); // doubles each "&", which otherwise marks a menu's shortcut letter

// Returns whether a command to the back-end can contain this file name. If not, shows a message.
UBOOL CheckFileName(const FString& File);

// Both functions send the back-end the command COMMAND FILE="..." followed by Options. ExecFile returns the
// error message, or an empty text, and writes other messages to Answer. SendFile shows the error message, and
// returns whether the command succeeded.
FString ExecFile(const TCHAR* Command, const FString& File, const FString& Options = FString(),
                 FOutputDevice& Answer = *GLog);
UBOOL SendFile(const TCHAR* Command, const FString& File, const FString& Options = FString());

// Remembers the folder of a file. The next file dialog for the same kind of files starts in this folder.
// WriteFolders stores the folders of pictures, sound files, brushes and 2D shapes in the editor's settings.
// The folders of maps and packages are forgotten when the editor exits.
void RememberFolder(ELastDir Dir, const FString& File);
void ReadFolders();
void WriteFolders();
