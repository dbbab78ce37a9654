#pragma once
// Sheets, dialogs and tools that the main window opens and closes without knowing their classes. The file of such a class has
// a constant of this type, and no other file lists it:
//
//     static const FToolWindow Tool(TOOL_SearchActors, OpenSearch, [] { delete std::exchange(GDlgSearchActors, nullptr); });
//
// Open makes the window and sets its global. GEditorFrame owns it.

enum EToolWindow
{
    // Made hidden with the main window, in this order, before there is an engine: whatever fills them asks GEditor first.
    TOOL_SurfaceSheet,
    TOOL_BuildSheet,
    TOOL_Progress,
    TOOL_SearchActors,
    TOOL_ScaleLights,
    TOOL_TexReplace,

    // Made hidden at the start, too, with an engine and a level
    TOOL_CinerollSheet,

    // Opened when they are asked for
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
