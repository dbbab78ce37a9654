#pragma once
// The browser of meshes: shows one in motion.

#include "KvBrowser.h"
#include "Main/KvEngineViews.h"

// How fast a mesh takes on the pose of another sequence: 0 at once, 10 slowest. Each movement of the bar counts.
class WDlgTweenRate : public WDialog
{
    KV_WINDOW_CLASS(WDlgTweenRate, "KalvexEd")
public:
    WDlgTweenRate(WWindow* InOwner, FLOAT& InRate);
    void OnInitDialog() override;

private:
    void OnChange();
    void ShowTime();

    WButton OkButton;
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
    void OnCommand(INT Command) override;
    void PositionChildControls() override;
    void RefreshAll() override;
    void SetCaption(const TCHAR* Tail = TEXT("")) override; // its own window names the mesh
    FString GetCurrentPathName() override { return GetCurrentMeshName(); }

    // Commands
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
    FInnerView View;      // opens with the first mesh
    INT CurrentFrame = 0; // that it stands on; -1: it plays
    FLOAT TweenRate = 0;
};
