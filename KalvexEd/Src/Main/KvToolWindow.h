#pragma once
// Lets the main window open and close dialogs and other windows without including their classes. Each of
// these windows registers itself with a constant in its own file. The constant contains two functions: the
// first one creates the window and sets its global pointer, and the second one deletes the window.
//
//     static const FToolWindow Tool(
//         TOOL_BuildSheet, [] { GBuildSheet = new WBuildSheet(GEditorFrame); },
//         [] { delete std::exchange(GBuildSheet, nullptr); });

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
