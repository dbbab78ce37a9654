#pragma once
// The bar at the left edge of the editor's main window: a column of button groups with a scroll bar.

#include "KvButtonGroup.h"

class WButtonBar : public WBar
{
    KV_WINDOW_CLASS(WButtonBar, "Window")
public:
    WButtonBar(FName InPersistentName, WWindow* InOwnerWindow);
    void UpdateButtons(); // updates the buttons after the edit mode or camera speed has changed
    void WriteSettings() const;

    // Functions for the buttons of brush builders
    void RecreateBuilders(); // creates the brush builders again, with the settings of the old ones
    void ForgetBuilders();
    void ForgetClass(const UObject* Class); // disables the button of a deleted brush builder class

    void OnCreate() override;
    void OnSize(DWORD, INT, INT) override { RefreshScrollBar(); }
    void OnCommand(INT Command) override;
    void OnMouseWheel(INT Steps) override;

private:
    WButtonGroup& AddGroup(const TCHAR* Name);
    void AddBuilders();
    void AddUserButtons();

    void ScrollTo(INT Pos);
    void OnVScroll() { ScrollTo(ScrollBar.GetPos()); }
    void RefreshScrollBar();
    void PositionChildControls();
    INT GetHeightOfAllGroups() const;

    std::vector<std::unique_ptr<WButtonGroup>> Groups;
    WVScrollBar ScrollBar;
    INT ScrollPos = 0;
};
