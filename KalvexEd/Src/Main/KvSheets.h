#pragma once
// What the main window asks of the sheets.

#include "Window.h"

// Properties of the selected surfaces
class SurfaceSheet : public WPropertySheet
{
public:
    using WPropertySheet::WPropertySheet;

    virtual void RefreshFlagsPage() = 0;
    virtual void RefreshStats() = 0;
};

// What is built, and how
class BuildSheet : public WPropertySheet
{
public:
    using WPropertySheet::WPropertySheet;

    virtual void Build() = 0; // all that its boxes choose, as one change
    virtual void BuildGeometry() = 0;
    virtual void BuildLighting() = 0;
    virtual void BuildPaths() = 0;
    virtual void RefreshStats() = 0;
};

// The ride of a cut scene
class WCinerollSheet : public WWindow
{
public:
    using WWindow::WWindow;

    virtual void RefreshPages() = 0;
    virtual void OpenProperties() = 0; // of the selected actors, which the sheet shows on its right
};
