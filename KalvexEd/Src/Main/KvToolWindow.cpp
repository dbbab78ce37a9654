/*
 * Links the registered tool windows into a list, so that they can be opened and closed by their
 * EToolWindow value; a value that isn't registered is ignored.
 */
#include "KvToolWindow.h"

const FToolWindow* FToolWindow::First = nullptr;

FToolWindow::FToolWindow(EToolWindow InTool, void (*InOpen)(), void (*InClose)())
    : Tool(InTool)
    , OpenWindow(InOpen)
    , CloseWindow(InClose)
    , Next(First)
{
    First = this;
}

const FToolWindow* FToolWindow::Find(EToolWindow Tool)
{
    const FToolWindow* Found = First;
    while (Found && Found->Tool != Tool)
        Found = Found->Next;
    return Found;
}

void FToolWindow::Open(EToolWindow Tool)
{
    if (const FToolWindow* Found = Find(Tool))
        Found->OpenWindow();
}

void FToolWindow::Close(EToolWindow Tool)
{
    if (const FToolWindow* Found = Find(Tool))
        Found->CloseWindow();
}

// Also calls CloseWindow for windows that aren't open, so that function must accept a null window
// pointer.
void FToolWindow::CloseAll()
{
    for (const FToolWindow* Each = First; Each; Each = Each->Next)
        Each->CloseWindow();
}
