#pragma once
// Passes the back-end's notifications to the editor's windows.

#include "Main/KvEditorGlobals.h"

// A window that keeps pointers to objects, or shows their values, derives from this and overrides the
// notifications that it needs, such as ForgetObject. Reports (EEditorReport) go only to the main window.
class FEditorListener : public FEditorWindows
{
public:
    FEditorListener();
    ~FEditorListener() override;
    FEditorListener(const FEditorListener&) = delete;
    FEditorListener& operator=(const FEditorListener&) = delete;
};

// Sets the window that receives the back-end's reports as commands. Call this before the back-end starts.
void NE_EdInit(FWindowHandle Frame, FWindowHandle);

// Connects the back-end to the editor's windows. From then on, the back-end sends its notifications, such as
// ForgetObject, to all listeners (FEditorListener), and its reports (EEditorReport) to the main window.
void ListenToEditor(UEditorEngine& Editor);
