#pragma once
// Lets the main window open and close sheets, dialogs and tools without including their classes. Each such
// class registers itself with a constant in its own file:
//
//     static const FToolWindow Tool(TOOL_SearchActors, OpenSearch, [] { delete std::exchange(GDlgSearchActors, nullptr); });
//
// InOpen creates the window and sets its global pointer. GEditorFrame owns the window.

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
