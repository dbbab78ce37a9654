#pragma once
// The browser of sounds: plays them, and brings them into packages.

#include "KvPackageBrowser.h"

class WBrowserSound : public WPackageBrowser
{
    KV_WINDOW_CLASS(WBrowserSound, "Window")
public:
    explicit WBrowserSound(WWindow* InOwner);

    void OnCreate() override;
    void OnCommand(INT Command) override;
    void PositionChildControls() override;
    FString GetCurrentPathName() override;

    // Commands
    void OnSave();
    void OnImport();
    void OnExport();
    void OnDelete();
    void OnPlay();
    void OnStop();

private:
    void RefreshList() override;
    void OnListSoundsSelChange();
    FString GetSound(); // with its group; empty: none is selected

    WListBox SoundList;
    WLabel DetailsLabel, FileTypeLabel;
};
