#pragma once
// Lets the main window open and close dialogs and other windows without including their classes. Each of
// these windows registers itself with a constant in its own file:
//
//     static const TToolWindow<WBuildSheet, GBuildSheet> Tool(TOOL_BuildSheet);

#include "Frame/KvEditorFrame.h"

enum EToolWindow
{
    // Windows that are created hidden with the main window, in this order. The engine doesn't exist yet, so
    // their code must check that GEditor isn't null.
    TOOL_SurfaceSheet,
    TOOL_BuildSheet,
    TOOL_Progress,
    TOOL_SearchActors,
    TOOL_ScaleLights,
    TOOL_TexReplace,

    // Windows that are created hidden at the start, after the engine and the level
    TOOL_CinerollSheet,

    // Windows that are created when the user opens them
    TOOL_AddSpecial,
    TOOL_2DShapeEditor,
};

class FToolWindow
{
public:
    FToolWindow(EToolWindow InTool, void (*InOpen)(), void (*InClose)());

    static void Open(EToolWindow Tool);
    static void Close(EToolWindow Tool);
    static void CloseAll();

private:
    static const FToolWindow* Find(EToolWindow Tool);

    const EToolWindow Tool;
    void (*const OpenWindow)();
    void (*const CloseWindow)();
    const FToolWindow* const Next;
    static const FToolWindow* First;
};

// A window of the class T, to which the global pointer Window refers while it exists. Dialogs are hidden at first.
template<class T, auto& Window>
class TToolWindow : public FToolWindow
{
public:
    explicit TToolWindow(EToolWindow InTool)
        : FToolWindow(InTool, Open, [] { delete std::exchange(Window, nullptr); })
    {
    }

private:
    static void Open()
    {
        Window = new T(GEditorFrame);
        if constexpr (std::is_base_of_v<WDialog, T>)
            Window->DoModeless(0);
    }
};
