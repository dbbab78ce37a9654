#pragma once
// Passes the notifications of the editor engine (UEditorEngine) to the editor's windows.

#include "Main/KvEditorGlobals.h"

// The base class of windows that keep pointers to objects, or show their values. The editor engine notifies
// these windows by calling their functions. For example, it calls ForgetObject before an object is destroyed.
// A window overrides the functions that it needs.
//
// The function Report isn't called for these windows. Reports (EEditorReport) are commands, such as opening a
// context menu, and only the main window runs them.
class FEditorListener : public FEditorWindows
{
public:
    FEditorListener();
    ~FEditorListener() override;
    FEditorListener(const FEditorListener&) = delete;
    FEditorListener& operator=(const FEditorListener&) = delete;
};

// Sets the window that receives the reports of the editor engine. For example, REPORT_Mode reports that the
// edit mode has changed. The window receives each report as a command, like those of its menu. The number of
// the command is the value in EEditorReport. Call this before the editor engine starts.
void NE_EdInit(FWindowHandle Frame, FWindowHandle);

// Connects the editor engine to the editor's windows. From then on, the engine sends its notifications, such
// as ForgetObject, to all listeners (FEditorListener), and its reports (EEditorReport) to the main window.
void ListenToEditor(UEditorEngine& Editor);
