#pragma once
// The bar at the bottom: a line for commands, and the switches of grids and of the current view.

#include "KvBar.h"
#include "KvPictureButton.h"

class WBottomBar : public WBar
{
    KV_WINDOW_CLASS(WBottomBar, "Window")
public:
    WBottomBar(FName InPersistentName, WWindow* InOwnerWindow);
    void UpdateButtons(); // as the back-end's settings are

    void OnCreate() override;
    void OnSize(DWORD, INT, INT) override { PositionChildControls(); }
    void OnCommand(INT Command) override;

private:
    void PositionChildControls();
    void ButtonClicked(INT Id);

    // The command line, and those that were sent from it, the oldest first
    void OnLogCommandEnter();
    void OnLogCommandSelChange();
    void AddCommandToMRU(const FString& Command);
    void RefreshComboBox();
    TArray<FString> CommandHistory;

    void OnDragGridSizeSelChange();

    WCustomLabel CommandLabel;
    WComboBox CommandCombo;
    WButton LogWndButton;
    WPictureButton SnapVertexCheck, DragGridCheck;
    WComboBox GridSizeCombo;
    WPictureButton RotGridCheck, MaximizeButton;
};
