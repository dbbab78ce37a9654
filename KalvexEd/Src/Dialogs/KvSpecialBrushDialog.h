#pragma once
// Adds the builder brush with polygon flags: water, windows, portals and the like.

#include "Main/KvEditorGlobals.h"

class WDlgAddSpecial : public WDialog
{
    KV_WINDOW_CLASS(WDlgAddSpecial, "KalvexEd")
public:
    explicit WDlgAddSpecial(WWindow* InOwnerWindow);

    void OnInitDialog() override;
    void OnClose() override { Show(0); } // its settings stay
    void OnPrefabSelChange();
    void OnOk();

    WComboBox PrefabCombo;
    WButton OkButton, CloseButton;

private:
    DWORD SpecialFlags = 0; // of the preset that was chosen last
};
