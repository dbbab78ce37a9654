#pragma once

#include "KvEditorWindows.h"

// Closes the brush builders while this object exists, so that their classes can change.
class FBuildersAway
{
public:
    explicit FBuildersAway(FEditorWindows& InWindows) : Windows(InWindows) { Windows.ForgetBuilders(); }
    ~FBuildersAway() { Windows.RecreateBuilders(); }
    FBuildersAway(const FBuildersAway&) = delete;
    FBuildersAway& operator=(const FBuildersAway&) = delete;

private:
    FEditorWindows& Windows;
};
