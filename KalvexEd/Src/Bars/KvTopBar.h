#pragma once
// The bar below the menu. A click posts the command of the same menu row to the main window.

#include "KvBar.h"

class WTopBar : public WBar
{
    KV_WINDOW_CLASS(WTopBar, "Window")
public:
    using WBar::WBar;
    void UpdateButtons() {} // they always look the same

    void OnCreate() override;
    void OnCommand(INT Command) override;

private:
    std::vector<std::unique_ptr<WButton>> Buttons;
};
