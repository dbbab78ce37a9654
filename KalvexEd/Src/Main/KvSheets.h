#pragma once
// Base classes of the editor's sheets, with the functions that the main window calls.

#include "Window.h"

// Properties of the selected surfaces
class SurfaceSheet : public WPropertySheet
{
public:
    using WPropertySheet::WPropertySheet;

    virtual void RefreshFlagsPage() = 0;
    virtual void RefreshStats() = 0;
};

// Build options and statistics
class BuildSheet : public WPropertySheet
{
public:
    using WPropertySheet::WPropertySheet;

    virtual void Build() = 0; // builds all checked parts as one undo step
    virtual void BuildGeometry() = 0;
    virtual void BuildLighting() = 0;
    virtual void BuildPaths() = 0;
    virtual void RefreshStats() = 0;
};

// Edits and plays a cut scene's camera path
class WCinerollSheet : public WWindow
{
public:
    using WWindow::WWindow;

    virtual void RefreshPages() = 0;
    virtual void OpenProperties() = 0; // shows the selected actors' properties at the right of the sheet
};
