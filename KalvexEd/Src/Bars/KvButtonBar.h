#pragma once
// The bar on the left: groups of buttons above each other, which scroll where they have no room.

#include "KvButtonGroup.h"

class WButtonBar : public WBar
{
    KV_WINDOW_CLASS(WButtonBar, "Window")
public:
    WButtonBar(FName InPersistentName, WWindow* InOwnerWindow);
    void UpdateButtons(); // as the back-end's settings are
    void WriteSettings() const;

    // Brush builders
    void RecreateBuilders(); // with their settings
    void ForgetBuilders();
    void ForgetClass(const UObject* Class); // its button does nothing from now on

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
