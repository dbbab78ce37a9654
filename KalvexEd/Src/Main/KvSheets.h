#pragma once
// Base classes of three windows with tabs: the surface properties, the build options and the cut scene
// window. They declare the functions that the main window calls.

#include "Window.h"

// The sheet with the properties of the selected surfaces
class SurfaceSheet : public WPropertySheet
{
public:
    using WPropertySheet::WPropertySheet;

    virtual void RefreshFlagsPage() = 0;
    virtual void RefreshStats() = 0;
};

// The sheet with the build options and the level's statistics
class BuildSheet : public WPropertySheet
{
public:
    using WPropertySheet::WPropertySheet;

    virtual void Build() = 0; // runs all checked parts of the build as one undo step
    virtual void BuildGeometry() = 0;
    virtual void BuildLighting() = 0;
    virtual void BuildPaths() = 0;
    virtual void RefreshStats() = 0;
};

// The window that edits and plays a cut scene's camera path
class WCinerollSheet : public WWindow
{
public:
    using WWindow::WWindow;

    virtual void RefreshPages() = 0;
    virtual void OpenProperties() = 0; // shows the selected actors' properties at the right of the sheet
};
