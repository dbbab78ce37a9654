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

    virtual void Build() = 0; // what its boxes say, as one change
    virtual void RefreshStats() = 0;
    virtual UBOOL IsVisibleOnly() = 0;  // only from brushes and lights that aren't hidden
    virtual UBOOL IsSelectedOnly() = 0; // only with selected lights, and those in selected zones
};

// The ride of a cut scene
class WCinerollSheet : public WWindow
{
public:
    using WWindow::WWindow;

    virtual void RefreshPages() = 0;
};
