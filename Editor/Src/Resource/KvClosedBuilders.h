#pragma once

#include "KvEditorWindows.h"

// Removes all brush builders while this object exists, and creates them again afterwards. Brush builders are
// script objects that make the shapes of new brushes, such as boxes and stairs. Their classes can be replaced
// only while there are no such objects.
class FClosedBuilders
{
public:
    explicit FClosedBuilders(FEditorWindows& InWindows) : Windows(InWindows) { Windows.ForgetBuilders(); }
    ~FClosedBuilders() { Windows.RecreateBuilders(); }
    FClosedBuilders(const FClosedBuilders&) = delete;
    FClosedBuilders& operator=(const FClosedBuilders&) = delete;

private:
    FEditorWindows& Windows;
};
