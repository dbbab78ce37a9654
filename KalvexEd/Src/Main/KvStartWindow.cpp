/*
 * Links the registered windows into a list, in which Open and Close look up a window and call its
 * function, or do nothing if it isn't registered.
 */
#include "KvStartWindow.h"

// Initialized at compile time, so it's ready before any constructor runs.
const FStartWindow* FStartWindow::First = nullptr;

FStartWindow::FStartWindow(EStartWindow InWindow, void (*InOpen)(), void (*InClose)())
    : Window(InWindow)
    , OpenWindow(InOpen)
    , CloseWindow(InClose)
    , Next(First)
{
    First = this;
}

const FStartWindow* FStartWindow::Find(EStartWindow Window)
{
    const FStartWindow* Found = First;
    while (Found && Found->Window != Window)
        Found = Found->Next;
    return Found;
}

void FStartWindow::Open(EStartWindow Window)
{
    if (const FStartWindow* Found = Find(Window))
        Found->OpenWindow();
}

void FStartWindow::Close(EStartWindow Window)
{
    if (const FStartWindow* Found = Find(Window))
        Found->CloseWindow();
}
