#pragma once
// Adds the builder brush to the level with polygon flags, such as water, window or zone portal.

#include "Main/KvEditorGlobals.h"

class WDlgAddSpecial : public WDialog
{
    KV_WINDOW_CLASS(WDlgAddSpecial, "KalvexEd")
public:
    explicit WDlgAddSpecial(WWindow* InOwnerWindow);

    void OnInitDialog() override;
    void OnClose() override { Show(0); } // hides the dialog instead of closing it, to keep its settings
    void OnPrefabSelChange();
    void OnOk() override;

    WComboBox PrefabCombo;
    WButton CloseButton;

private:
    DWORD SpecialFlags = 0; // polygon flags that the chosen preset adds to those of the check boxes
};
