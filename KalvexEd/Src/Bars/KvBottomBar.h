#pragma once
// The bar at the bottom of the editor: the command line, the grid switches, and the switch that maximises the
// current view.

#include "KvBar.h"
#include "KvPictureButton.h"

class WBottomBar : public WBar
{
    KV_WINDOW_CLASS(WBottomBar, "Window")
public:
    WBottomBar(FName InPersistentName, WWindow* InOwnerWindow);
    void UpdateButtons(); // makes the buttons show the current settings of the editor's back-end

    void OnCreate() override;
    void OnSize(DWORD, INT, INT) override { PositionChildControls(); }
    void OnCommand(INT Command) override;

private:
    void PositionChildControls();
    void ButtonClicked(INT Id);

    // Functions for the command line, and the history of its commands, oldest first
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
