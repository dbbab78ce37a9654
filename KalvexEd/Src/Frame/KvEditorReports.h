#pragma once
// What the back-end tells the program.

#include "Main/KvEditorGlobals.h"

// Hears everything but reports, such as that an object goes: for windows that keep objects, builders or values. Each says by
// the virtual functions of its base what it needs to know.
class FEditorListener : public FEditorWindows
{
public:
    FEditorListener();
    ~FEditorListener() override;
    FEditorListener(const FEditorListener&) = delete;
    FEditorListener& operator=(const FEditorListener&) = delete;
};

// Chooses the window that gets the reports, as commands. It comes before the back-end.
void NE_EdInit(FWindowHandle Frame, FWindowHandle);

// Connects the back-end.
void ListenToEditor(UEditorEngine& Editor);
