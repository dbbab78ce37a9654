#pragma once
// The bar below the menu. Each button does the same as a row of the menu: it sends that row's command to the
// main window.

#include "KvBar.h"

class WTopBar : public WBar
{
    KV_WINDOW_CLASS(WTopBar, "Window")
public:
    using WBar::WBar;
    void UpdateButtons() {} // nothing to update: these buttons have no state

    void OnCreate() override;
    void OnCommand(INT Command) override;

private:
    std::vector<std::unique_ptr<WButton>> Buttons;
};
