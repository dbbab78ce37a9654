#pragma once
// Windows that open with the editor and go with it. The file of such a class has a constant of this type, and no other file
// lists it:
//
//     static const FStartWindow Start(START_BuildSheet, OpenBuildSheet, [] { delete std::exchange(GBuildSheet, nullptr); });
//
// Open makes the window hidden and sets its global. GEditorFrame owns it.

enum EStartWindow
{
    // Before there is an engine: whatever fills them asks GEditor first.
    START_SurfaceSheet,
    START_BuildSheet,
    START_Progress,
    START_SearchActors,
    START_ScaleLights,
    START_TexReplace,

    // With an engine and a level
    START_CinerollSheet,
};

class FStartWindow
{
public:
    FStartWindow(EStartWindow InWindow, void (*InOpen)(), void (*InClose)());

    static void Open(EStartWindow Window);
    static void Close(EStartWindow Window);

private:
    static const FStartWindow* Find(EStartWindow Window);

    const EStartWindow Window;
    void (*const OpenWindow)();
    void (*const CloseWindow)();
    const FStartWindow* const Next;
    static const FStartWindow* First;
};
