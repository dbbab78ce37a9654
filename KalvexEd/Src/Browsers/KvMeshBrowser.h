#pragma once
// The browser of meshes: shows the selected mesh and plays its animations.

#include "KvBrowser.h"
#include "Main/KvEngineViews.h"

// Sets how long a mesh blends from one animation to the next: 0 switches at once, 10 is slowest. Each
// movement of the slider takes effect at once, so there is no Cancel button.
class WDlgTweenRate : public WDialog
{
    KV_WINDOW_CLASS(WDlgTweenRate, "KalvexEd")
public:
    WDlgTweenRate(WWindow* InOwner, FLOAT& InRate);
    void OnInitDialog() override;

private:
    void OnChange();
    void ShowTime();

    WTrackBar RateBar;
    WLabel TimeLabel;
    FLOAT& Rate;
};

class WBrowserMesh : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserMesh, "Window")
public:
    explicit WBrowserMesh(WWindow* InOwner);

    void OnCreate() override;
    void OnDestroy() override;
    void PositionChildControls() override;
    void RefreshAll() override;
    void SetCaption() override; // the caption of a floating window ends with the name of the selected mesh
    FString GetCurrentPathName() override { return GetCurrentMeshName(); }

    // Functions that run the mesh browser's commands
    void OnPlay();
    void OnStop();
    void OnTweenRate();

private:
    FString GetCurrentMeshName() { return MeshCombo.GetString(MeshCombo.GetCurrent()); }
    void RefreshAnimList();
    void RefreshViewport();
    void OnMeshSelectionChange();
    void OnAnimSelectionChange();

    WComboBox MeshCombo;
    WListBox AnimList;
    FEmbeddedViewport View; // shows the selected mesh; not opened before there is a mesh to show
    INT CurrentFrame = 0;   // the animation frame shown while stopped; -1 while the animation plays
    FLOAT TweenRate = 0;
};
